// The microphone in a call or a test: a thread measures each frame, decides whether it is sent, codes and sends it.
#include <pthread.h>

#include "net/session.h"
#include "store/prefs.h"
#include "voice/calls.h"
#include "voice/devices.h"
#include "voice/microphone.h"
#include "voice/sound/codec.h"
#include "voice/sound/gate.h"

namespace {

// Counts every frame, sent or not, and goes on from call to call: those who listen can tell a pause from a delay.
uint32_t sequence = 0;

void send(const std::string& frame) {
    if (frame.empty() || g_udpv.send(sequence, frame)) return;
    g_net.sendVoice(Pkt("va").s("d", frame).s("c", "o").s("q", (long long)sequence));
}

class Mouth {
public:
    void take(std::span<int16_t> frame) {
        sequence++;
        preamp.apply(frame, g_audio.prefs.invol);
        const float level = g_audio.level = sound::levelOf(frame);
        const bool talking = g_audio.talking = passes(level);
        if (talking) send(encoder.encode(frame, g_audio.prefs.vkbps));
    }

private:
    bool passes(float level) {
        const auto& prefs = g_audio.prefs;
        if (!g_audio.forVoice || prefs.mute || !g_voiceSpeak) {
            gate.shut();
            return false;
        }
        return prefs.ptt ? gate.byKey(GetAsyncKeyState(prefs.pttkey) & 0x8000) : gate.byVoice(level, prefs.insens);
    }

    sound::Preamp preamp;
    sound::Gate gate;
    sound::Encoder encoder;
};

bool listenTo(Microphone& microphone) {
    Mouth mouth;
    microphone.start();
    while (g_audio.capturing)
        if (!microphone.next(g_audio.capturing, [&](int16_t* frame) { mouth.take({frame, sound::FRAME}); }))
            return false;
    return true;
}

void capture(const std::string& chosen) {
    pthread_setname_np(pthread_self(), "microphone");
    if (!withDevice<Microphone>(audioDeviceId(true, chosen), NOTICE_NO_MICROPHONE, listenTo))
        postNotice(NOTICE_NO_MICROPHONE);
    g_audio.level = sound::SILENCE_DB;
    g_audio.talking = false;
    g_audio.capturing = false;
}

} // namespace

void Audio::startCapture(bool call) {
    followPrefs();
    if (call) forVoice = true;
    if (capturing) return;
    if (micThread.joinable()) micThread.join(); // it has ended by itself
    capturing = true;
    micThread = std::thread(capture, g_prefs.indev);
}

void Audio::stopCapture() {
    forVoice = false;
    capturing = false;
    if (micThread.joinable()) micThread.join();
}
