// Decodes the frames of shared screens on a thread, in the size in which they are shown. Frames don't depend on each
// other, so only the newest is kept, and it is decoded only after the previous one has been drawn.
#include <condition_variable>

#include "modals/requests.h"
#include "net/session.h"
#include "platform/capture.h"
#include "store/records.h"
#include "ui/ui.h"
#include "voice/calls.h"
#include "voice/share.h"

namespace {

using Clock = std::chrono::steady_clock;
// Between two pictures of my own screen while it is shown small.
const auto PREVIEW_INTERVAL = std::chrono::milliseconds(200);

struct DecSlot {
    long long uid = 0;
    std::shared_ptr<const std::string> jpeg; // the newest frame
    SIZE box;                                // size in which it was last drawn
    bool stale = false;                      // `picture` was made from an older frame or for another size
    bool shown = false;                      // drawn since it was decoded
    Clock::time_point notBefore;
    std::shared_ptr<Gdiplus::Bitmap> picture;

    bool wanted() const { return jpeg && stale && shown; }
};

// My own screen and the one that I watch. Frames of others are dropped, so that they can't fill the memory.
enum { WATCHED, OWN };
std::shared_ptr<DecSlot> g_decs[2];
std::mutex g_decm; // guards the slots
std::condition_variable g_decWake;
std::jthread g_decoder;

DecSlot* slotOf(long long uid) {
    for (auto& slot : g_decs)
        if (slot && slot->uid == uid) return slot.get();
    return nullptr;
}

// The slot may be removed from g_decs meanwhile; then the result is dropped with it.
void decodeNewest(std::shared_ptr<DecSlot> slot, std::unique_lock<std::mutex>& lock, const std::stop_token& stop) {
    auto jpeg = slot->jpeg;
    SIZE box = slot->box;
    slot->stale = false;
    if (slot == g_decs[OWN] && !g_selfBig) slot->notBefore = Clock::now() + PREVIEW_INTERVAL;
    lock.unlock();
    std::shared_ptr<Gdiplus::Bitmap> picture = decodeFrame(*jpeg, box, qv::Effort(stop));
    lock.lock();
    if (!picture) return; // keep the last good one
    slot->picture = picture;
    slot->shown = false;
    if (!g_framePosted.exchange(true) && g_hwnd) PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_REPAINT, 0);
}

void runDecoder(const std::stop_token& stop) {
    pthread_setname_np(pthread_self(), "share decoder");
    std::unique_lock lock(g_decm);
    while (!stop.stop_requested()) {
        std::shared_ptr<DecSlot> next;
        for (auto& slot : g_decs)
            if (slot && slot->wanted() && (!next || slot->notBefore < next->notBefore)) next = slot;
        if (!next) g_decWake.wait(lock);
        else if (auto due = next->notBefore; due > Clock::now()) g_decWake.wait_until(lock, due);
        else decodeNewest(std::move(next), lock, stop);
    }
}

// Returns the current picture, and requests a better one if the size has changed.
std::shared_ptr<Gdiplus::Bitmap> pictureFor(long long uid, SIZE box) {
    std::lock_guard lock(g_decm);
    DecSlot* slot = slotOf(uid);
    if (!slot) return nullptr;
    if (box.cx != slot->box.cx || box.cy != slot->box.cy) {
        slot->box = box;
        slot->stale = true;
        slot->notBefore = {};
    }
    slot->shown = true;
    if (slot->wanted()) g_decWake.notify_one();
    return slot->picture;
}

void sendWatch(long long uid, bool on) {
    g_net.send(Pkt("stream_watch").s("uid", uid).s("on", int(on)).s("c", "jpeg"));
    if (Request* sent = lastSent("stream_watch"); sent && on) sent->shows = [uid] { return framesCome(uid); };
}

} // namespace

// ---- frames ----

void expectFrames(long long uid) {
    std::lock_guard lock(g_decm);
    g_decs[uid == g_me.id ? OWN : WATCHED] = std::make_shared<DecSlot>(DecSlot{.uid = uid});
    if (!g_decoder.joinable()) g_decoder = std::jthread(runDecoder);
}

void queueScreenFrame(SvIn frame) {
    if (frame.codec != "jpeg") return;
    std::lock_guard lock(g_decm);
    DecSlot* slot = slotOf(frame.uid);
    if (!slot) return;
    slot->jpeg = std::make_shared<const std::string>(std::move(frame.data));
    slot->stale = true;
    if (slot->wanted()) g_decWake.notify_one();
}

bool framesCome(long long uid) {
    std::lock_guard lock(g_decm);
    const DecSlot* slot = slotOf(uid);
    return slot && slot->jpeg;
}

bool drawStream(long long uid, RECT r) {
    SIZE box{r.right - r.left, r.bottom - r.top};
    auto picture = box.cx > 0 && box.cy > 0 ? pictureFor(uid, box) : nullptr;
    if (!picture) return false;
    SIZE has{int(picture->GetWidth()), int(picture->GetHeight())}, size = fitInto(has, box);
    if (std::abs(size.cx - has.cx) <= 1 && std::abs(size.cy - has.cy) <= 1) size = has; // rounding error; don't scale
    g_g->DrawImage(picture.get(), r.left + (box.cx - size.cx) / 2, r.top + (box.cy - size.cy) / 2, size.cx, size.cy);
    return true;
}

void dropDecoder(long long uid) {
    std::lock_guard lock(g_decm);
    for (auto& slot : g_decs)
        if (slot && slot->uid == uid) slot.reset();
}

void dropStreams() {
    std::lock_guard lock(g_decm);
    for (auto& slot : g_decs) slot.reset();
}

void stopScreenDecoder() {
    {
        std::lock_guard lock(g_decm); // else the thread could miss this just before it waits
        g_decoder.request_stop();
    }
    g_decWake.notify_one();
    if (g_decoder.joinable()) g_decoder.join();
}

// ---- choosing what to watch ----

void watchStream(long long uid) {
    if (!g_myVoice || uid == g_watching) return;
    stopWatching();
    g_selfBig = uid == g_me.id;
    if (g_selfBig) return; // my own frames come anyway
    g_watching = uid;
    expectFrames(uid);
    sendWatch(uid, true);
}

void stopWatching() {
    if (long long uid = std::exchange(g_watching, 0)) {
        sendWatch(uid, false);
        dropDecoder(uid);
    }
    g_stageFull = g_selfBig = false;
    repaint();
}

void watchAgain() {
    if (!g_watching) return;
    const VoiceState& sharer = voiceOf(g_watching);
    if (sharer.stream && sharer.cid == g_myVoice) sendWatch(g_watching, true);
    else stopWatching();
}

long long stagedStream() { return g_watching ? g_watching : g_streaming && g_selfBig ? g_me.id : 0; }
