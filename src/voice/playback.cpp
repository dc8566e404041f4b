// Playback: a thread opens the output device, which requests the sound in blocks of 10 ms. If stopWhenIdle is set, both
// end when there is nothing left to play.
#include <pthread.h>

#include "store/prefs.h"
#include "ui/anim.h"
#include "voice/devices.h"
#include "voice/sound/mixer.h"

using sound::BLOCK;

namespace {

// ---- what to play; guarded by g_audio.m ----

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
    g_audio.clipPlaying = false; // the clip is paused, because nothing plays any more
}

// Returns false if playback is over. It ends under the lock that startPlayback uses, so that a sound that begins at the
// same moment is not dropped.
bool mix(sound::Sum& sum, const DeviceTurns::Turn& turn) {
    std::lock_guard lock(g_audio.m);
    if (mayEnd()) turn.end();
    if (!turn) return false;
    g_audio.mixer->addTo(sum, volumeOf);
    addClip(sum);
    g_audio.mixedAt = preciseMs();
    return true;
}

// ---- the device ----

// Mixes each block on the device's own thread, just when the device needs it: blocks in a queue would delay the sound.
class Loudspeakers {
public:
    Loudspeakers(const std::string& chosen, const DeviceTurns::Turn& turn)
        : turn(turn), event(CreateEventW(nullptr, FALSE, FALSE, nullptr)),
          device(openAudioDevice(false, chosen, event)) {
        if (!device) return;
        header.lpData = reinterpret_cast<char*>(samples);
        header.dwBufferLength = sizeof samples;
        qv::playFrom(device, [this] {
            if (!writeBlock()) SetEvent(event);
        });
    }
    ~Loudspeakers() {
        if (device) qv::closeSoundDevice(device);
        CloseHandle(event);
    }
    Loudspeakers(const Loudspeakers&) = delete;

    QvWave* handle() const { return device; }
    bool unplugged() const { return gone; }

    void wait() { WaitForSingleObject(event, 100); } // until playback ends or the device is unplugged

private:
    bool writeBlock() {
        sound::Sum sum{};
        if (!mix(sum, turn)) return false;
        for (size_t i = 0; i < BLOCK; i++) samples[i] = sound::limited(float(sum[i]));
        gone = !qv::queueSound(device, &header);
        return !gone;
    }

    const DeviceTurns::Turn turn;
    HANDLE event;
    QvWave* const device;
    std::atomic<bool> gone{false};
    WAVEHDR header;
    int16_t samples[BLOCK];
};

// ---- the thread ----

void playback(const std::string& chosen, const DeviceTurns::Turn& turn) {
    pthread_setname_np(pthread_self(), "audio output");
    const auto inCall = [] { return !g_audio.stopWhenIdle; };
    const auto playOn = [&](Loudspeakers& out, const std::function<bool()>& isStillBest) {
        while (turn && !out.unplugged() && isStillBest()) out.wait();
        return !turn;
    };
    if (withDevice<Loudspeakers>(false, chosen, turn, inCall, playOn)) return; // otherwise there is no device
    std::lock_guard lock(g_audio.m);
    if (!turn) return;
    postNotice(NOTICE_NO_SPEAKERS, g_audio.clipPlaying ? DEVICE_MISSING_FOR_CLIP : DEVICE_MISSING);
    forgetWhatPlays();
    g_audio.clipId.clear();
    turn.end();
    postNotice(NOTICE_REPAINT);
}

// Ignores voice outside a call: late frames of the last call would keep the output open.
void hear(long long uid, std::optional<uint32_t> sequence, sound::Coded frame) {
    constexpr double BARELY_MS = 6; // since the last block; the next one is mixed after 10 ms
    std::lock_guard lock(g_audio.m);
    if (!g_audio.playing || g_audio.stopWhenIdle) return;
    g_audio.mixer->addVoiceFrame(uid, sequence, std::move(frame), preciseMs() - g_audio.mixedAt > BARELY_MS);
}

} // namespace

void Audio::startPlayback() {
    followPrefs();
    {
        std::lock_guard lock(m);
        stopWhenIdle = false;
        if (playing) return;
    }
    playing.begin([chosen = g_prefs.outdev](const DeviceTurns::Turn& turn) { playback(chosen, turn); });
}

void Audio::stopPlayback() {
    std::lock_guard lock(m);
    playing.end();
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
