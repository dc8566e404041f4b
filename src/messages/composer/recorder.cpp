#include "messages/composer/recorder.h"

#include <opus/opus.h>

#include "base/sleep.h"
#include "base/text.h"
#include "messages/composer/drafts.h"
#include "messages/composer/pending.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "platform/platform.h"
#include "store/prefs.h"
#include "servers/actions.h"
#include "ui/ui.h"
#include "voice/devices.h"
#include "voice/media.h"
#include "voice/microphone.h"

bool g_vrecActive = false, g_vrecShown = false;
long long g_vrecCid = 0;

namespace {

using sound::FRAME, sound::RATE;
const size_t LEVELS = 160, SHORTEST = 25; // frames
const unsigned LONGEST_MS = 300000;

// Takes the constant part out of the signal and applies the microphone's volume. Returns the loudness, 0 to 1.
class Cleaner {
public:
    float clean(short* frame) {
        double sum = 0;
        for (int i = 0; i < FRAME; i++) {
            float x = frame[i];
            y = 0.995f * y + (x - before);
            before = x;
            float out = std::clamp(y * g_audio.prefs.invol, -32768.0f, 32767.0f);
            frame[i] = short(out);
            sum += double(frame[i]) * frame[i];
        }
        double db = 10 * log10(sum / FRAME / (1 << 30) + 1e-12);
        return float(std::clamp((db + 60) / 50, 0.0, 1.0));
    }

private:
    float before = 0, y = 0;
};

} // namespace

void VoiceRec::start() {
    stop();
    {
        std::lock_guard lock(mutex);
        packets.clear();
        levels.clear();
    }
    failed = false;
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
    if (standsIn(microphone.handle(), chosen)) postNotice(NOTICE_NO_MICROPHONE, DEVICE_REPLACED);
    std::unique_ptr<OpusEncoder, void (*)(OpusEncoder*)> encoder(
        opus_encoder_create(RATE, 1, OPUS_APPLICATION_VOIP, nullptr), opus_encoder_destroy);
    if (!encoder) return;
    opus_encoder_ctl(encoder.get(), OPUS_SET_BITRATE(32000));
    opus_encoder_ctl(encoder.get(), OPUS_SET_COMPLEXITY(8));
    opus_encoder_ctl(encoder.get(), OPUS_SET_SIGNAL(OPUS_SIGNAL_VOICE));
    opus_int32 lookahead = 0;
    opus_encoder_ctl(encoder.get(), OPUS_GET_LOOKAHEAD(&lookahead));
    preSkip = lookahead;

    Cleaner cleaner;
    microphone.start();
    for (;;) {
        const bool there = microphone.next([&](short* frame, DWORD) {
            float level = cleaner.clean(frame);
            unsigned char data[1500];
            int n = opus_encode(encoder.get(), frame, FRAME, data, sizeof data);
            std::lock_guard lock(mutex);
            if (!turn || stoodStill()) return;
            if (n > 0) packets.emplace_back(reinterpret_cast<char*>(data), size_t(n));
            levels.push_back(level);
            if (levels.size() > LEVELS) levels.pop_front();
        });
        if (!turn || stoodStill()) return; // what was said before the sleep waits for whoever comes back
        if (!there) {                      // unplugged; what was said so far can still be sent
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

void little(std::string& out, uint32_t value, int bytes) {
    for (int i = 0; i < bytes; i++) out += char(value >> (8 * i));
}

std::string packOgg(const std::vector<std::string>& frames, int preSkip) {
    const size_t MOST_LACING = 255, MOST_FRAMES = 50;
    uint32_t serial = GetTickCount() ^ 0x51554F52, sequence = 0;
    std::string out, head = "OpusHead", tags = "OpusTags", vendor = "Quorvel";
    head += char(1); // version
    head += char(1); // channels
    little(head, uint32_t(preSkip), 2);
    little(head, RATE, 4);
    little(head, 0, 3); // gain, mapping family
    little(tags, uint32_t(vendor.size()), 4);
    tags += vendor;
    little(tags, 0, 4);
    oggPage(out, {head}, 2, 0, serial, sequence++);
    oggPage(out, {tags}, 0, 0, serial, sequence++);

    std::vector<std::string> page;
    size_t lacing = 0;
    int64_t granule = preSkip;
    for (const std::string& frame : frames) {
        size_t needed = frame.size() / 255 + 1;
        if (lacing + needed > MOST_LACING || page.size() >= MOST_FRAMES) {
            oggPage(out, page, 0, granule, serial, sequence++);
            page.clear();
            lacing = 0;
        }
        page.push_back(frame);
        lacing += needed;
        granule += FRAME;
    }
    oggPage(out, page, 4, granule, serial, sequence);
    return out;
}

// Others know a voice message by this file name. Where the disk has no room for it, it stays in memory.
PendingFile saveRecording() {
    static int number = 0;
    std::vector<std::string> frames;
    {
        std::lock_guard lock(g_vrec.mutex);
        frames = g_vrec.packets;
    }
    std::string data = packOgg(frames, g_vrec.preSkip);
    std::wstring folder = qv::wide(qv::tempDir()) + L"/voice-" + std::to_wstring(++number);
    PendingFile f{.path = folder + L"/voice-message.ogg", .name = L"voice-message.ogg", .size = (long long)data.size()};
    CreateDirectoryW(folder.c_str(), nullptr);
    if (writeFile(f.path, data)) return lookAtFile(f), f;
    toast(L"The recording isn't saved", L"It waits in its channel until Quorvel closes. Is the disk full?", AMBER,
          Ic::Info, 6000);
    f.bytes = std::make_shared<const std::string>(std::move(data));
    return f;
}

bool longEnough() {
    std::lock_guard lock(g_vrec.mutex);
    return g_vrec.packets.size() >= SHORTEST;
}

} // namespace

void startVoiceMessage(long long cid) {
    g_vrec.start();
    g_vrecActive = true;
    g_vrecCid = cid;
}

bool finishVoiceMessage(bool send) {
    g_vrec.stop();
    g_vrecActive = false;
    g_focusField = FIELD_COMPOSER; // the recording had taken its place
    repaint();
    if (!send) return false;
    if (!longEnough()) {
        toast(L"Too short", L"Hold on a little longer - voice messages need at least half a second.", AMBER, Ic::Mic,
              3000);
        return false;
    }
    // It stays in the bar, to be sent when there is a line, no other upload, and room on the disk.
    g_vrecActive = true;
    if (uploadRuns() || !onlineOrToast()) return false;
    PendingFile recording = saveRecording();
    if (recording.bytes) return false;
    g_vrecActive = false;
    startUpload({.cid = g_vrecCid, .replyTo = std::exchange(g_replyTo, 0), .files = {std::move(recording)}});
    return true;
}

void leaveVoiceMessage() {
    if (!g_vrecActive) return;
    g_vrec.stop();
    g_vrecActive = false;
    if (longEnough()) returnToDrafts({.cid = g_vrecCid, .files = {saveRecording()}}, Returned::Silently);
}
