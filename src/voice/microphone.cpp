/*
 * Records through a ring of six buffers: start() queues them all, and next() passes on the
 * finished ones, oldest first, and queues each again.
 */
#include "voice/microphone.h"

#include "voice/audio.h"

Microphone::Microphone(const std::string& chosen, const DeviceTurns::Turn& turn)
    : turn(turn), event(CreateEventW(nullptr, FALSE, FALSE, nullptr)), device(openAudioDevice(true, chosen, event)) {}

Microphone::~Microphone() {
    if (device) qv::closeSoundDevice(device);
    CloseHandle(event);
}

void Microphone::start() {
    for (int i = 0; i < BUFFERS; i++) {
        headers[i].lpData = reinterpret_cast<char*>(samples[i]);
        headers[i].dwBufferLength = sizeof samples[i];
        if (!qv::queueSound(device, &headers[i])) headers[i].dwFlags |= WHDR_DONE; // unplugged: next() will notice
    }
}

bool Microphone::next(const std::function<void(int16_t*, DWORD)>& use) {
    WaitForSingleObject(event, 200);
    // The event resets itself and doesn't count, so one wake-up may stand for several finished
    // buffers.
    for (int n = 0; n < BUFFERS && turn; n++) {
        WAVEHDR& h = headers[oldest];
        if (!(__atomic_load_n(&h.dwFlags, __ATOMIC_ACQUIRE) & WHDR_DONE)) break;
        // A partly filled buffer is queued again without being passed on, because `use` expects
        // whole frames.
        if (h.dwBytesRecorded == sizeof samples[oldest]) use(samples[oldest], h.spokenAt);
        if (!qv::queueSound(device, &h)) return false; // unplugged
        oldest = (oldest + 1) % BUFFERS;
    }
    return true;
}
