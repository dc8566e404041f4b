#include "messages/composer/recorder.h"

#include "base/diskwork.h"
#include "base/text.h"
#include "messages/composer/attached.h"
#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "messages/view/voiceplayer.h"
#include "modals/actions.h"
#include "platform/platform.h"
#include "ui/ui.h"
#include "voice/media.h"
#include "voice/recorder.h"

bool g_vrecActive = false, g_vrecShown = false;
long long g_vrecCid = 0;

static const size_t SHORTEST = 25; // frames of 20 ms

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
