// Sound devices over the desktop library, which asks for samples or brings them on a thread of its own.
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <filesystem>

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

// Three of our threads open devices, and the library changes its table of them without a lock.
namespace {
struct Table {
    std::mutex mx;
    std::condition_variable closed;
    std::vector<SDL_AudioDeviceID> open;
};
} // namespace

static Table& table() {
    static Table& only = *new Table;
    return only;
}

// From its start on the library has a connection to the server, and it ends with the server.
static bool serverStays() {
    std::error_code gone;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd", gone)) {
        pollfd end{atoi(entry.path().filename().c_str()), 0, 0};
        sockaddr_un peer = {};
        socklen_t size = sizeof peer - 1;
        if (getpeername(end.fd, reinterpret_cast<sockaddr*>(&peer), &size) || peer.sun_family != AF_UNIX) continue;
        if (std::string_view(peer.sun_path).ends_with("/native") && poll(&end, 1, 0) == 0) return true;
    }
    return false;
}

// The library numbers the devices of the server that it met when it started. When the server has started again the
// numbers stand for others, and one that came later is never found. So the library starts anew for whoever wants sound
// while no device is open. Not before: without a server it looks for new devices ten times a second from then on.
static void meetServer(std::unique_lock<std::mutex>& lock) {
    if (serverStays()) return; // the library hears of what is plugged in; and it aborts when a server dies as they meet
    auto& open = table().open;
    const auto ended = [](SDL_AudioDeviceID id) { return SDL_GetAudioDeviceStatus(id) == SDL_AUDIO_STOPPED; };
    // What ended with the server is closed by its thread as soon as that looks.
    table().closed.wait_for(lock, std::chrono::milliseconds(500), [&] { return std::ranges::none_of(open, ended); });
    if (!open.empty()) return;
    // A server that is away for a moment must not find its sound card taken by us.
    static bool served = false;
    const char* driver = SDL_GetCurrentAudioDriver();
    served |= driver && !strcmp(driver, "pulseaudio");
    SDL_AudioQuit();
    SDL_AudioInit(served ? "pulseaudio" : nullptr); // without it there are no devices
}

static std::string deviceName(UINT_PTR index, bool capture) {
    const char* name = index < UINT_PTR(INT32_MAX) ? SDL_GetAudioDeviceName(int(index), capture) : nullptr;
    return name ? name : "";
}

std::vector<std::wstring> qv::soundDeviceNames(bool capture) {
    std::unique_lock lock(table().mx);
    meetServer(lock);
    std::vector<std::wstring> names(size_t(std::max(SDL_GetNumAudioDevices(capture), 0)));
    for (size_t i = 0; i < names.size(); i++) names[i] = qv::wide(deviceName(i, capture));
    return names;
}

template <class Caps>
static MMRESULT describe(UINT_PTR index, Caps* caps, bool capture) {
    const std::vector<std::wstring> names = qv::soundDeviceNames(capture);
    if (index >= names.size()) return MMSYSERR_BADDEVICEID;
    *caps = {};
    caps->wChannels = capture ? 1 : 2;
    qv::copyText(caps->szPname, std::size(caps->szPname), names[index]);
    return MMSYSERR_NOERROR;
}

static MMRESULT openDevice(QvWave** out, UINT index, const WAVEFORMATEX* f, DWORD_PTR event, bool capture) {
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
    {
        std::unique_lock lock(table().mx);
        if (index == WAVE_MAPPER) meetServer(lock);          // who knows a number has just met it
        const std::string name = deviceName(index, capture); // one that is gone gives the default device
        d->device = SDL_OpenAudioDevice(name.empty() ? nullptr : name.c_str(), capture, &wanted, &obtained, 0);
        if (d->device) table().open.push_back(d->device);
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
    {
        std::lock_guard lock(table().mx);
        SDL_CloseAudioDevice(d->device); // waits for a running callback
        std::erase(table().open, d->device);
    }
    table().closed.notify_all();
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

UINT waveInGetNumDevs() { return UINT(qv::soundDeviceNames(true).size()); }
UINT waveOutGetNumDevs() { return UINT(qv::soundDeviceNames(false).size()); }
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
