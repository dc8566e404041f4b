// Sound devices over the desktop library, which asks for samples or brings them on a thread of its own.
#include "platform/audio_names.h"
#include "platform/internal.h"

struct QvWave {
    SDL_AudioDeviceID device = 0;
    bool capture = false;
    HANDLE event = nullptr; // signalled once for each finished buffer
    std::mutex mx;          // guards the two below
    std::deque<WAVEHDR*> queue;
    size_t pos = 0; // in the first buffer of the queue
};

// --- The queue --------------------------------------------------------------------------------------------------

// The owner may look at the flag without a lock, so it comes last.
static void finish(WAVEHDR* h) { __atomic_fetch_or(&h->dwFlags, DWORD(WHDR_DONE), __ATOMIC_RELEASE); }

// Copies between the device's stream and the queued buffers until one of them ends; the bytes moved.
static size_t transfer(QvWave* d, uint8_t* stream, size_t length) {
    size_t moved = 0;
    while (moved < length && !d->queue.empty()) {
        WAVEHDR* h = d->queue.front();
        char* at = h->lpData + d->pos;
        const size_t n = std::min(h->dwBufferLength - d->pos, length - moved);
        if (n && d->capture) memcpy(at, stream + moved, n);
        else if (n) memcpy(stream + moved, at, n);
        moved += n;
        d->pos += n;
        if (d->pos < h->dwBufferLength) break;
        if (d->capture) h->dwBytesRecorded = h->dwBufferLength;
        d->queue.pop_front();
        d->pos = 0;
        finish(h);
        SetEvent(d->event);
    }
    return moved;
}

static void record(void* data, Uint8* stream, int length) {
    QvWave* d = static_cast<QvWave*>(data);
    std::lock_guard lock(d->mx);
    transfer(d, stream, size_t(length)); // what finds no buffer is lost
}

static void play(void* data, Uint8* stream, int length) {
    QvWave* d = static_cast<QvWave*>(data);
    std::lock_guard lock(d->mx);
    const size_t moved = transfer(d, stream, size_t(length));
    memset(stream + moved, 0, size_t(length) - moved);
}

static MMRESULT enqueue(QvWave* d, WAVEHDR* h) {
    if (!d) return MMSYSERR_BADDEVICEID;
    // The library goes on calling for a device that was unplugged, with silence.
    if (SDL_GetAudioDeviceStatus(d->device) == SDL_AUDIO_STOPPED) return MMSYSERR_BADDEVICEID;
    std::lock_guard lock(d->mx);
    h->dwFlags &= ~WHDR_DONE;
    if (d->capture) h->dwBytesRecorded = 0;
    d->queue.push_back(h);
    return MMSYSERR_NOERROR;
}

static MMRESULT reset(QvWave* d) {
    if (!d) return MMSYSERR_BADDEVICEID;
    if (d->capture) SDL_PauseAudioDevice(d->device, 1);
    std::lock_guard lock(d->mx);
    for (WAVEHDR* h : d->queue) {
        if (d->capture) h->dwBytesRecorded = 0;
        finish(h);
    }
    d->queue.clear();
    d->pos = 0;
    SetEvent(d->event);
    return MMSYSERR_NOERROR;
}

// --- Devices ----------------------------------------------------------------------------------------------------

// Not before sound is wanted: without a sound server the library looks for new devices ten times a second from then on.
static void startSound() {
    static const bool started = SDL_GetCurrentAudioDriver() || SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    (void)started; // without it there are no devices
}

static std::string deviceName(UINT_PTR index, bool capture) {
    const char* name = index < UINT_PTR(INT32_MAX) ? SDL_GetAudioDeviceName(int(index), capture) : nullptr;
    return name ? name : "";
}

static UINT deviceCount(bool capture) {
    startSound();
    return UINT(std::max(SDL_GetNumAudioDevices(capture), 0));
}

std::vector<std::wstring> qv::soundDeviceNames(bool capture) {
    std::vector<std::wstring> names(deviceCount(capture));
    for (size_t i = 0; i < names.size(); i++) names[i] = qv::wide(deviceName(i, capture));
    return names;
}

template <class Caps>
static MMRESULT describe(UINT_PTR index, Caps* caps, bool capture) {
    if (index >= deviceCount(capture)) return MMSYSERR_BADDEVICEID;
    *caps = {};
    caps->wChannels = capture ? 1 : 2;
    qv::copyText(caps->szPname, std::size(caps->szPname), qv::wide(deviceName(index, capture)));
    return MMSYSERR_NOERROR;
}

static MMRESULT openDevice(QvWave** out, UINT index, const WAVEFORMATEX* f, DWORD_PTR event, bool capture) {
    startSound();
    QvWave* d = new QvWave;
    d->capture = capture;
    d->event = reinterpret_cast<HANDLE>(event);
    SDL_AudioSpec wanted = {}, obtained;
    wanted.freq = int(f->nSamplesPerSec);
    wanted.format = AUDIO_S16LSB;
    wanted.channels = Uint8(f->nChannels);
    wanted.samples = Uint16(f->nSamplesPerSec / 100); // 10 ms: no frame of voice waits for the rest of a period
    wanted.callback = capture ? record : play;
    wanted.userdata = d;
    const std::string name = deviceName(index, capture); // one that is gone gives the default device
    {
        // The library looks for a free place in its table without a lock, and three of our threads open devices.
        static std::mutex& mx = *new std::mutex;
        std::lock_guard lock(mx);
        d->device = SDL_OpenAudioDevice(name.empty() ? nullptr : name.c_str(), capture, &wanted, &obtained, 0);
    }
    if (!d->device) {
        SDL_TLSCleanup(); // what the library keeps for each thread it was called on; ours come and go
        delete d;
        return MMSYSERR_BADDEVICEID;
    }
    *out = d;
    // Who opens a device also feeds it, and on a busy machine must not wait its turn: two blocks last 20 ms. The
    // library asks the system, then the desktop's service for this; where both refuse, nothing changes.
    SDL_SetThreadPriority(SDL_THREAD_PRIORITY_HIGH);
    if (!capture) SDL_PauseAudioDevice(d->device, 0);
    return MMSYSERR_NOERROR;
}

static MMRESULT closeDevice(QvWave* d) {
    if (!d) return MMSYSERR_BADDEVICEID;
    SDL_CloseAudioDevice(d->device); // waits for a running callback
    SDL_TLSCleanup();
    delete d;
    return MMSYSERR_NOERROR;
}

static MMRESULT pause(QvWave* d, bool on) {
    if (!d) return MMSYSERR_BADDEVICEID;
    SDL_PauseAudioDevice(d->device, on);
    return MMSYSERR_NOERROR;
}

static MMRESULT prepare(QvWave* d, WAVEHDR* h, bool on) {
    if (!d) return MMSYSERR_BADDEVICEID;
    h->dwFlags = on ? h->dwFlags | WHDR_PREPARED : h->dwFlags & ~WHDR_PREPARED;
    return MMSYSERR_NOERROR;
}

// --- The calls --------------------------------------------------------------------------------------------------

UINT waveInGetNumDevs() { return deviceCount(true); }
UINT waveOutGetNumDevs() { return deviceCount(false); }
MMRESULT waveInGetDevCapsW(UINT_PTR index, WAVEINCAPSW* caps, UINT) { return describe(index, caps, true); }
MMRESULT waveOutGetDevCapsW(UINT_PTR index, WAVEOUTCAPSW* caps, UINT) { return describe(index, caps, false); }

MMRESULT waveInOpen(HWAVEIN* out, UINT index, const WAVEFORMATEX* f, DWORD_PTR callback, DWORD_PTR, DWORD) {
    return openDevice(out, index, f, callback, true);
}
MMRESULT waveOutOpen(HWAVEOUT* out, UINT index, const WAVEFORMATEX* f, DWORD_PTR callback, DWORD_PTR, DWORD) {
    return openDevice(out, index, f, callback, false);
}

MMRESULT waveInPrepareHeader(HWAVEIN d, WAVEHDR* h, UINT) { return prepare(d, h, true); }
MMRESULT waveOutPrepareHeader(HWAVEOUT d, WAVEHDR* h, UINT) { return prepare(d, h, true); }
MMRESULT waveInUnprepareHeader(HWAVEIN d, WAVEHDR* h, UINT) { return prepare(d, h, false); }
MMRESULT waveOutUnprepareHeader(HWAVEOUT d, WAVEHDR* h, UINT) { return prepare(d, h, false); }
MMRESULT waveInAddBuffer(HWAVEIN d, WAVEHDR* h, UINT) { return enqueue(d, h); }
MMRESULT waveOutWrite(HWAVEOUT d, WAVEHDR* h, UINT) { return enqueue(d, h); }
MMRESULT waveInStart(HWAVEIN d) { return pause(d, false); }
MMRESULT waveInStop(HWAVEIN d) { return pause(d, true); }
MMRESULT waveInReset(HWAVEIN d) { return reset(d); }
MMRESULT waveOutReset(HWAVEOUT d) { return reset(d); }
MMRESULT waveOutSetVolume(HWAVEOUT, DWORD) { return MMSYSERR_NOERROR; } // the client mixes by itself
MMRESULT waveInClose(HWAVEIN d) { return closeDevice(d); }
MMRESULT waveOutClose(HWAVEOUT d) { return closeDevice(d); }
