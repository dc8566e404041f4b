#include "messages/composer/recorder.h"

#include "base/diskwork.h"
#include "base/sleep.h"
#include "base/text.h"
#include "messages/composer/attached.h"
#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "messages/view/voiceplayer.h"
#include "platform/platform.h"
#include "store/prefs.h"
#include "servers/actions.h"
#include "ui/ui.h"
#include "voice/devices.h"
#include "voice/media.h"
#include "voice/microphone.h"
#include "voice/sound/codec.h"
#include "voice/sound/gate.h"

bool g_vrecActive = false, g_vrecShown = false;
long long g_vrecCid = 0;

using sound::FRAME;
static const size_t LEVELS = 160, SHORTEST = 25; // frames of 20 ms
static const unsigned LONGEST_MS = 300000;

void VoiceRec::start() {
    stop();
    {
        std::lock_guard lock(mutex);
        packets.clear();
        levels.clear();
    }
    failed = muted = false;
    g_audio.followPrefs();
    startTick = GetTickCount();
    running.begin([this, device = g_prefs.indev](const DeviceTurns::Turn& turn) { loop(device, turn); });
}

void VoiceRec::stop() {
    std::lock_guard lock(mutex);
    running.end();
}

void VoiceRec::loop(const std::string& chosen, const DeviceTurns::Turn& turn) {
    Microphone microphone(chosen, turn);
    if (!turn) return;
    if (!microphone.handle()) {
        failed = true;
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
            levels.push_back(std::clamp((sound::levelOf(frame) + 60) / 50, 0.0f, 1.0f)); // 0 to 1: -60 to -10 dB
            if (levels.size() > LEVELS) levels.pop_front();
        });
        if (!turn || stoodStill()) return; // after the computer has slept, the recording waits as a draft
        if (!there) {                      // unplugged; what was recorded can still be sent
            PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_NO_MICROPHONE, DEVICE_ENDED_RECORDING);
            return;
        }
        if (GetTickCount() - startTick >= LONGEST_MS) {
            PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_RECORDER_LIMIT, 0);
            return;
        }
    }
}

// ---- the file ----

namespace {

// Other clients know a voice message by this file name. The file is for the next run. `waits`: it becomes a draft.
PendingFile saveRecording(bool waits) {
    static int number = 0;
    std::vector<std::string> frames;
    {
        std::lock_guard lock(g_vrec.mutex);
        frames = g_vrec.packets;
    }
    const std::wstring folder = qv::wide(qv::tempDir()) + L"/voice-" + std::to_wstring(++number);
    PendingFile f{.path = folder + L"/voice-message.ogg", .name = L"voice-message.ogg"};
    f.bytes = std::make_shared<const std::string>(oggOpus(frames));
    f.seen->size = (long long)f.bytes->size();
    f.seen->state = SeenFile::READY;
    const auto write = [=] { return CreateDirectoryW(folder.c_str(), nullptr) && writeFile(f.path, *f.bytes); };
    onDisk(write, [waits](bool written) {
        if (waits && !written)
            toast(L"The recording isn't saved", L"It stays in its channel until you close Quorvel. Is the disk full?",
                  AMBER, Ic::Info, 6000);
    });
    return f;
}

bool longEnough() {
    std::lock_guard lock(g_vrec.mutex);
    return g_vrec.packets.size() >= SHORTEST;
}

} // namespace

void startVoiceMessage(long long cid) {
    voicePause(); // the microphone would record a voice message that is playing
    g_vrec.start();
    g_vrecActive = true;
    g_vrecCid = cid;
}

bool finishVoiceMessage(bool send) {
    g_vrec.stop();
    g_vrecActive = false;
    g_focusField = FIELD_COMPOSER; // it was hidden during the recording
    repaint();
    if (!send) return false;
    if (!longEnough()) {
        toast(L"Too short", L"Hold on a little longer - voice messages need at least half a second.", AMBER, Ic::Mic,
              3000);
        return false;
    }
    // If the message can't be sent now, the composer goes on showing the recorder.
    g_vrecActive = true;
    if (uploadRuns() || !onlineOrToast()) return false;
    g_vrecActive = false;
    startUpload({.cid = g_vrecCid, .replyTo = std::exchange(g_replyTo, 0), .files = {saveRecording(false)}});
    return true;
}

void leaveVoiceMessage(bool tells) {
    if (!g_vrecActive) return;
    g_vrec.stop();
    g_vrecActive = false;
    if (!longEnough()) return;
    returnToDrafts({.cid = g_vrecCid, .files = {saveRecording(true)}}, Returned::NeverSent);
    if (tells)
        toast(L"Recording stopped", L"Your voice message is saved as a draft in its channel.", AMBER, Ic::Mic, 4500);
}
