/*
 * Records on a thread of its own, which encodes each frame and adds the packet and its loudness to
 * lists under the mutex. That goes on until the turn ends, the microphone is unplugged or the time
 * limit is reached. The lists outlive the thread, and the next start() clears them.
 */
#include "voice/recorder.h"

#include "base/sleep.h"
#include "store/prefs.h"
#include "voice/devices.h"
#include "voice/microphone.h"
#include "voice/sound/codec.h"
#include "voice/sound/gate.h"

VoiceRec g_vrec;

using sound::FRAME;
static const size_t LEVELS = 160; // frames of 20 ms
static const unsigned LONGEST_MS = 300000;

void VoiceRec::start() {
    // Comes before clearing, or an earlier recording could still add frames to the emptied lists.
    stop();
    {
        std::lock_guard lock(mutex);
        packets.clear();
        levels.clear();
    }
    muted = ended = false;
    g_audio.followPrefs();
    startTick = GetTickCount();
    // The thread gets its own copy of the device's name, so it needn't read g_prefs.
    running.begin([this, device = g_prefs.indev](const DeviceTurns::Turn& turn) { loop(device, turn); });
}

void VoiceRec::stop() {
    // loop() checks its turn under the same mutex before it adds a frame, so nothing is added once
    // this has returned.
    std::lock_guard lock(mutex);
    running.end();
}

void VoiceRec::end() {
    stop();
    ended = true;
}

void VoiceRec::loop(const std::string& chosen, const DeviceTurns::Turn& turn) {
    Microphone microphone(chosen, turn);
    if (!turn) return;
    if (!microphone.handle()) {
        turn.end();
        PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_RECORDER_NO_MICROPHONE, 0);
        return;
    }
    if (replacesChosenDevice(microphone.handle(), chosen)) postNotice(NOTICE_NO_MICROPHONE, DEVICE_REPLACED);
    sound::Preamp preamp;
    sound::Encoder encoder(false);
    microphone.start();
    for (;;) {
        qv::isBestSoundDevice(microphone.handle()); // also updates, twice a second, what the next line returns
        muted = qv::isSoundDeviceMuted(microphone.handle());
        const bool there = microphone.next([&](short* samples, DWORD) {
            const std::span frame(samples, FRAME);
            preamp.apply(frame, g_audio.prefs.invol);
            std::string packet = encoder.encode(frame, 32);
            std::lock_guard lock(mutex);
            if (!turn || stoodStill()) return;
            if (!packet.empty()) packets.push_back(std::move(packet));
            // For example, -35 dB gives (-35 + 60) / 50 = 0.5.
            levels.push_back(std::clamp((sound::levelOf(frame) + 60) / 50, 0.0f, 1.0f)); // 0 to 1: -60 to -10 dB
            if (levels.size() > LEVELS) levels.pop_front();
        });
        if (!turn || stoodStill()) return; // after the computer has slept, the recording waits as a draft
        if (!there) {                      // unplugged; what was recorded can still be sent
            PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_NO_MICROPHONE, DEVICE_ENDED_RECORDING);
            return;
        }
        // The unsigned difference stays right when the tick count wraps around to 0. The limit is
        // five minutes.
        if (GetTickCount() - startTick >= LONGEST_MS) {
            PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_RECORDER_LIMIT, 0);
            return;
        }
    }
}
