// The microphone in a call or a test: a thread measures each frame, and encodes and sends it if it is to be heard.
#include <pthread.h>

#include "base/sleep.h"
#include "net/session.h"
#include "store/prefs.h"
#include "voice/calls.h"
#include "voice/devices.h"
#include "voice/microphone.h"
#include "voice/recorder.h"
#include "voice/sound/codec.h"
#include "voice/sound/gate.h"

namespace {

// Counts all frames, sent or not, and goes on from call to call, so that listeners can tell a pause from a delay.
uint32_t sequence = 0;

void send(const std::string& frame) {
    if (frame.empty() || g_udpv.send(sequence, frame)) return;
    g_net.sendVoice(Pkt("va").s("d", frame).s("c", "o").s("q", (long long)sequence));
}

class VoiceSender {
public:
    explicit VoiceSender(const DeviceTurns::Turn& turn) : turn(turn) {}

    void take(std::span<int16_t> frame, DWORD recordedAt) {
        sequence++;
        preamp.apply(frame, g_audio.prefs.invol);
        const float level = g_audio.level = ear.levelOf(frame);
        const bool talking = g_audio.talking = mustBeSent(level, recordedAt);
        const std::string coded = talking ? encoder.encode(frame, g_audio.prefs.vkbps) : "";
        if (!stoodStill() && turn) send(coded); // I may have hung up since, or the computer may have slept
    }

private:
    bool mustBeSent(float level, DWORD recordedAt) {
        constexpr int FRAME_MS = sound::FRAME / sound::MS;
        const auto& prefs = g_audio.prefs;
        qv_talkWith(prefs.ptt ? int(prefs.pttkey) : 0);
        // The call doesn't hear the voice message that I record.
        const bool allowed = g_audio.forVoice && !prefs.mute && g_voiceSpeak && !g_vrec.running;
        const bool open = allowed && (!prefs.ptt || GetAsyncKeyState(prefs.pttkey) & 0x8000); // is pressed
        if (open && !wasOpen) openedAt = GetTickCount();
        wasOpen = open;
        // A frame that had to wait may have been recorded before I was unmuted.
        if (!allowed || int(recordedAt - openedAt) < -FRAME_MS) {
            gate.shut();
            return false;
        }
        return prefs.ptt ? gate.byKey(open) : gate.byVoice(level, prefs.insens);
    }

    const DeviceTurns::Turn turn;
    bool wasOpen = false;
    DWORD openedAt = 0;
    sound::Preamp preamp;
    sound::Ear ear;
    sound::Gate gate;
    sound::Encoder encoder;
};

void fallSilent() {
    g_audio.level = sound::SILENCE_DB;
    g_audio.talking = g_audio.mutedBySystem = false;
}

void reportSystemMute(const QvWave* device) {
    const bool muted = qv::isSoundDeviceMuted(device);
    if (g_audio.mutedBySystem.exchange(muted) == muted) return;
    if (muted) postNotice(NOTICE_NO_MICROPHONE, DEVICE_MUTED);
    else postNotice(NOTICE_REPAINT);
}

// Returns true if the turn is over.
bool listenTo(Microphone& microphone, const DeviceTurns::Turn& turn, const std::function<bool()>& isStillBest) {
    VoiceSender sender(turn);
    const auto listen = [&](int16_t* frame, DWORD recordedAt) { sender.take({frame, sound::FRAME}, recordedAt); };
    g_micFailAt = 0;
    microphone.start();
    while (turn && isStillBest() && microphone.next(listen)) reportSystemMute(microphone.handle());
    fallSilent();
    return !turn;
}

void capture(const std::string& chosen, const DeviceTurns::Turn& turn) {
    pthread_setname_np(pthread_self(), "microphone");
    // Also without a microphone: the push-to-talk key must not type letters into a text field.
    qv_talkWith(g_audio.prefs.ptt ? int(g_audio.prefs.pttkey) : 0);
    const auto always = [] { return true; };
    const auto listen = [&](Microphone& m, const std::function<bool()>& isStillBest) {
        return listenTo(m, turn, isStillBest);
    };
    if (!withDevice<Microphone>(true, chosen, turn, always, listen)) postNotice(NOTICE_NO_MICROPHONE, DEVICE_MISSING);
    qv_talkWith(0);
    turn.end();
}

} // namespace

void Audio::startCapture(bool call) {
    followPrefs();
    if (call) forVoice = true;
    if (capturing) return;
    capturing.begin([chosen = g_prefs.indev](const DeviceTurns::Turn& turn) { capture(chosen, turn); });
}

void Audio::stopCapture() {
    forVoice = false;
    capturing.end();
    fallSilent();
    qv_talkWith(0);
}
