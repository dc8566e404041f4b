// The loudspeakers: a thread mixes what there is to hear into blocks of 20 ms and hands them to the output device.
// It ends by itself when it may (stopWhenIdle) and there is nothing more.
#include <pthread.h>

#include "base/text.h"
#include "store/prefs.h"
#include "ui/window.h"
#include "voice/audio.h"

namespace {

const size_t BLOCK = 960; // samples, 48 kHz
const int IN_FLIGHT = 4;  // blocks

struct Block {
    WAVEHDR header;
    int16_t samples[BLOCK];

    // The device sets the flag from its own thread.
    bool played() const { return __atomic_load_n(&header.dwFlags, __ATOMIC_ACQUIRE) & WHDR_DONE; }
};

void notify(unsigned notice, LPARAM detail = 0) {
    if (g_hwnd) PostMessageW(g_hwnd, WM_QV_NOTICE, notice, detail);
}

// ---- what there is to hear; under g_audio.m ----

bool silent() { return !g_audio.clipPlaying; }

void addClip(int (&mix)[BLOCK]) {
    Audio& a = g_audio;
    if (!a.clipPlaying) return;
    const float volume = g_prefs.vmvol;
    for (size_t i = 0; i < BLOCK && a.clipPos < a.clipPcm.size(); i++)
        mix[i] += int(float(a.clipPcm[a.clipPos++]) * volume);
    if (a.clipPos < a.clipPcm.size()) return;
    a.clipPlaying = false;
    a.clipPos = 0;
    notify(NOTICE_REPAINT);
}

// ---- the thread ----

// False: silence, and nobody wants the output kept open for it.
bool fill(Block& block) {
    int mix[BLOCK] = {};
    {
        std::lock_guard lock(g_audio.m);
        if (silent() && g_audio.stopWhenIdle) return false;
        addClip(mix);
    }
    for (size_t i = 0; i < BLOCK; i++) block.samples[i] = int16_t(std::clamp(mix[i], -32768, 32767));
    return true;
}

// Decided under the lock under which startPlayback looks: whoever has just begun to play something is not left alone.
bool endsNow() {
    std::lock_guard lock(g_audio.m);
    if (!silent() || !g_audio.stopWhenIdle) return false;
    g_audio.playing = false;
    return true;
}

HWAVEOUT openDevice(int device, HANDLE event) {
    WAVEFORMATEX format; // 48 kHz, mono, 16 bits
    HWAVEOUT out = nullptr;
    for (UINT id : {UINT(device), UINT(WAVE_MAPPER)})
        if (waveOutOpen(&out, id, &format, DWORD_PTR(event), 0, CALLBACK_EVENT) == MMSYSERR_NOERROR) return out;
    return nullptr;
}

void noDevice() {
    std::lock_guard lock(g_audio.m);
    notify(NOTICE_NO_SPEAKERS, g_audio.clipPlaying); // someone has pressed play, and hears nothing
    g_audio.clipPlaying = false;
    g_audio.clipId.clear();
    g_audio.playing = false;
    notify(NOTICE_REPAINT);
}

void playBlocks(HWAVEOUT out, HANDLE event) {
    Block blocks[IN_FLIGHT];
    for (Block& b : blocks) {
        b.header.lpData = reinterpret_cast<char*>(b.samples);
        b.header.dwBufferLength = sizeof b.samples;
        waveOutPrepareHeader(out, &b.header, sizeof b.header);
        b.header.dwFlags |= WHDR_DONE;
    }
    while (g_audio.playing) {
        int queued = 0;
        for (Block& b : blocks) {
            bool free = b.played();
            if (free && fill(b)) free = waveOutWrite(out, &b.header, sizeof b.header) != MMSYSERR_NOERROR;
            queued += !free;
        }
        if (!queued && endsNow()) break;
        WaitForSingleObject(event, 100);
    }
    waveOutReset(out);
    for (Block& b : blocks) waveOutUnprepareHeader(out, &b.header, sizeof b.header);
}

void playback(int device) {
    pthread_setname_np(pthread_self(), "audio output");
    HANDLE event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    if (HWAVEOUT out = openDevice(device, event)) {
        playBlocks(out, event);
        waveOutClose(out);
    } else {
        noDevice();
    }
    CloseHandle(event);
}

} // namespace

void Audio::startPlayback() {
    {
        std::lock_guard lock(m);
        stopWhenIdle = false;
        if (playing) return;
    }
    if (outThread.joinable()) outThread.join(); // it has ended by itself
    playing = true;
    outThread = std::thread(playback, audioDeviceId(false));
}

void Audio::stopPlayback() {
    playing = false;
    if (outThread.joinable()) outThread.join();
    std::lock_guard lock(m);
    clipPlaying = false; // paused: nobody moves it on
}

int audioDeviceId(bool input) {
    const std::wstring wanted = W(input ? g_prefs.indev : g_prefs.outdev);
    if (wanted.empty()) return -1;
    const int count = int(input ? waveInGetNumDevs() : waveOutGetNumDevs());
    for (int i = 0; i < count; i++) {
        WAVEINCAPSW in{};
        WAVEOUTCAPSW out{};
        if (input) waveInGetDevCapsW(UINT_PTR(i), &in, sizeof in);
        else waveOutGetDevCapsW(UINT_PTR(i), &out, sizeof out);
        if (wanted == (input ? in.szPname : out.szPname)) return i;
    }
    return -1;
}
