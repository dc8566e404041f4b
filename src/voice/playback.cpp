// The loudspeakers: a thread mixes what there is to hear into blocks of 10 ms and hands them to the output device.
// It ends by itself when it may (stopWhenIdle) and there is nothing more.
#include <pthread.h>

#include "store/prefs.h"
#include "ui/anim.h"
#include "voice/devices.h"
#include "voice/sound/mixer.h"

using sound::BLOCK;

namespace {

// ---- what there is to hear; under g_audio.m ----

bool mayEnd() { return g_audio.stopWhenIdle && !g_audio.clipPlaying && g_audio.mixer->silent(); }

float volumeOf(long long uid) {
    if (g_audio.prefs.deaf || g_audio.localMute.count(uid)) return 0;
    auto gain = g_audio.gains.find(uid);
    return g_audio.prefs.outvol * (gain == g_audio.gains.end() ? 1 : gain->second);
}

void addClip(sound::Sum& sum) {
    Audio& a = g_audio;
    if (!a.clipPlaying) return;
    sound::add(sum, a.clipPcm, a.clipPos, a.prefs.vmvol);
    if (a.clipPos < a.clipPcm.size()) return;
    a.clipPlaying = false;
    a.clipPos = 0;
    postNotice(NOTICE_REPAINT);
}

void forgetWhatPlays() {
    g_audio.mixer->forgetSpeakers();
    g_audio.mixer->forgetSounds();
    g_audio.clipPlaying = false; // paused: nobody moves it on
}

// ---- the device ----

class Loudspeakers {
public:
    static constexpr int BLOCKS = 8;

    explicit Loudspeakers(const std::string& chosen)
        : event(CreateEventW(nullptr, FALSE, FALSE, nullptr)), device(openAudioDevice(false, chosen, event)) {
        for (int i = 0; device && i < BLOCKS; i++) {
            headers[i].lpData = reinterpret_cast<char*>(samples[i]);
            headers[i].dwBufferLength = sizeof samples[i];
            waveOutPrepareHeader(device, &headers[i], sizeof headers[i]);
        }
    }
    ~Loudspeakers() {
        if (device) {
            waveOutReset(device);
            for (WAVEHDR& h : headers) waveOutUnprepareHeader(device, &h, sizeof h);
            waveOutClose(device);
        }
        CloseHandle(event);
    }
    Loudspeakers(const Loudspeakers&) = delete;

    HWAVEOUT handle() const { return device; }
    void wait() { WaitForSingleObject(event, 100); }

    int queued() { // the device sets the flags from its own thread
        while (played < written && __atomic_load_n(&headers[played % BLOCKS].dwFlags, __ATOMIC_ACQUIRE) & WHDR_DONE)
            played++;
        return int(written - played);
    }

    bool write(const sound::Sum& sum) { // false: unplugged
        const size_t at = written++ % BLOCKS;
        for (size_t i = 0; i < BLOCK; i++) samples[at][i] = sound::limited(float(sum[i]));
        return waveOutWrite(device, &headers[at], sizeof headers[at]) == MMSYSERR_NOERROR;
    }

private:
    HANDLE event;
    const HWAVEOUT device;
    WAVEHDR headers[BLOCKS];
    int16_t samples[BLOCKS][BLOCK];
    uint64_t written = 0, played = 0;
};

// How many blocks wait at the device in a call. Each is delay; but a busy machine, or a device that takes several at
// once, needs more than two.
class Reserve {
public:
    int blocks(bool ranDry) {
        constexpr DWORD CALM_MS = 5000;
        const DWORD now = GetTickCount();
        if (!ranDry && now - changedAt < CALM_MS) return count;
        const bool again = ranDry && now - dryAt < CALM_MS; // once is chance
        if (again || !ranDry) count = std::clamp(count + (again ? 1 : -1), FEWEST, Loudspeakers::BLOCKS);
        if (ranDry) dryAt = now;
        changedAt = now;
        return count;
    }

private:
    static constexpr int FEWEST = 2;
    int count = FEWEST;
    DWORD changedAt = GetTickCount(), dryAt = changedAt - 60000;
};

// ---- the thread ----

// False: silence, and nobody wants the output kept open for it.
bool mix(sound::Sum& sum) {
    std::lock_guard lock(g_audio.m);
    if (mayEnd()) return false;
    g_audio.mixer->addTo(sum, volumeOf);
    addClip(sum);
    g_audio.mixedAt = preciseMs();
    return true;
}

// Decided under the lock under which startPlayback looks: whoever has just begun to play something is not left alone.
bool endsNow() {
    std::lock_guard lock(g_audio.m);
    if (!mayEnd()) return false;
    g_audio.playing = false;
    return true;
}

bool playOn(Loudspeakers& out, const std::function<bool()>& holds) {
    Reserve reserve;
    for (bool begun = false; g_audio.playing; begun = true) {
        const int wanted = g_audio.stopWhenIdle ? Loudspeakers::BLOCKS : reserve.blocks(begun && !out.queued());
        if (!holds()) return false;
        for (sound::Sum sum{}; out.queued() < wanted && mix(sum); sum = {})
            if (!out.write(sum)) return false;
        if (!out.queued() && endsNow()) break;
        out.wait();
    }
    return true;
}

void playback(const std::string& chosen) {
    pthread_setname_np(pthread_self(), "audio output");
    const auto inCall = [] { return !g_audio.stopWhenIdle; };
    if (withDevice<Loudspeakers>(false, chosen, g_audio.playing, inCall, playOn)) return;
    std::lock_guard lock(g_audio.m);
    postNotice(NOTICE_NO_SPEAKERS, g_audio.clipPlaying ? DEVICE_MISSING_FOR_CLIP : DEVICE_MISSING);
    forgetWhatPlays();
    g_audio.clipId.clear();
    g_audio.playing = false;
    postNotice(NOTICE_REPAINT);
}

// Outside a call nobody is heard: frames that were under way when I left would keep the output open.
void hear(long long uid, std::optional<uint32_t> sequence, sound::Coded frame) {
    constexpr double BARELY_MS = 6; // of the ten between two blocks
    std::lock_guard lock(g_audio.m);
    if (!g_audio.playing || g_audio.stopWhenIdle) return;
    g_audio.mixer->hear(uid, sequence, std::move(frame), preciseMs() - g_audio.mixedAt > BARELY_MS);
}

} // namespace

void Audio::startPlayback() {
    followPrefs();
    {
        std::lock_guard lock(m);
        stopWhenIdle = false;
        if (playing) return;
    }
    if (outThread.joinable()) outThread.join(); // it has ended by itself
    playing = true;
    outThread = std::thread(playback, g_prefs.outdev);
}

void Audio::stopPlayback() {
    playing = false;
    if (outThread.joinable()) outThread.join();
    std::lock_guard lock(m);
    forgetWhatPlays();
}

void Audio::clearSpeakers() {
    std::lock_guard lock(m);
    mixer->forgetSpeakers();
}

void Audio::onVoiceSeq(long long uid, uint32_t seq, const std::string& frame) { hear(uid, seq, {frame}); }

void Audio::onVoice(long long uid, const std::string& frame, const std::string& codec) {
    hear(uid, std::nullopt, {frame, codec == "o"});
}
