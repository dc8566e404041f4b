// Frees the memory of what is neither visible nor in use. It is downloaded or laid out again when needed.
#include "app/packets/dispatcher.h"
#include "messages/composer/send.h"
#include "messages/view/list.h"
#include "messages/view/previews.h"
#include "messages/view/select.h"
#include "messages/view/voiceplayer.h"
#include "modals/backdrop.h"
#include "modals/stack.h"
#include "platform/kept.h"
#include "platform/pictures.h"
#include "store/caches.h"
#include "store/messages.h"
#include "store/pages.h"
#include "store/screen.h"
#include "ui/draw.h"
#include "ui/frame.h"
#include "ui/text.h"
#include "voice/audio.h"

static const uint32_t FRESH_MS = 30000; // what was used in this time stays while the user is there

bool onScreen(uint32_t stamp) { return int32_t(stamp - g_paintAt) >= 0; }

// ---- downloads ----

static size_t weightOf(const Dl& dl) {
    size_t picture = 0;
    if (dl.image) picture = size_t(dl.image->GetWidth()) * dl.image->GetHeight() * 4 * dl.image->GetFrameCount();
    return dl.bytes.size() + picture;
}

// Keeps only a blurred placeholder, or the first frame of an avatar. A frame that needs the picture downloads it again.
static void keepPlaceholder(Dl& dl) {
    if (!dl.tiny && !dl.icon) {
        std::unique_ptr<Gdiplus::Bitmap> small(screenCopy(dl.image.get(), 24));
        dl.tiny.reset(smoothTiny(small.get()));
    }
    Dl rest;
    rest.tiny = dl.tiny;
    rest.tinyTried = dl.tinyTried;
    rest.lastUse = dl.lastUse;
    rest.icon = dl.icon;
    if (dl.icon && dl.image->GetFrameCount() > 1) rest.image.reset(screenCopy(dl.image.get(), INT_MAX)); // first frame
    std::swap(dl, rest); // after an assignment the bytes would keep their memory
}

// Frees downloads that are neither visible nor in use, except those of the last `sparedMs`.
static void trimDownloads(uint32_t sparedMs, uint32_t now) {
    // Of small pictures, such as avatars, 400 stay. With more than 800 downloads no more placeholders are kept.
    const size_t LIGHT = size_t((48 << 10) * qv_screenScale() * qv_screenScale()), LIGHT_KEPT = 400, MOST = 800;
    const auto isSmall = [&](const Dl& dl) { return weightOf(dl) && weightOf(dl) <= LIGHT; }; // a placeholder weighs 0
    auto small = size_t(std::ranges::count_if(g_dl, isSmall, &decltype(g_dl)::value_type::second));
    const uint32_t LONG_AGO_MS = 600000;
    const ModalState* viewer = findModal(Mo::Image);
    const size_t ROOM = 8 << 20; // for paused photos; a slow connection hardly loads more while they are kept
    size_t parts = 0;            // of photos that have paused, in bytes
    for (auto it = g_dl.begin(); it != g_dl.end();) {
        auto here = it++;
        const std::string& fid = here->first;
        Dl& dl = here->second;
        const bool paused = dl.state == DL_NONE && !dl.bytes.empty();       // not visible, but probably soon again
        const bool hasNoData = dl.state == DL_NONE && !paused && !dl.image; // at most a placeholder
        bool inUse = !dl.saves.empty() || fid == g_voicePlayWhenReady || (viewer && viewer->fid == fid);
        if (dl.state == DL_LOADING || dl.state == DL_FAILED || inUse || onScreen(dl.lastUse)) continue;
        if (hasNoData) {
            if (now - dl.lastUse >= LONG_AGO_MS) g_dl.erase(here);
            continue;
        }

        dl.full.reset();
        if (paused && now - dl.lastUse < 10 * sparedMs && std::exchange(parts, parts + dl.bytes.size()) < ROOM)
            continue;
        if (now - dl.lastUse < sparedMs) continue;
        if (isSmall(dl) && small-- <= LIGHT_KEPT) continue;
        g_clips.erase(fid);
        if (dl.image && g_dl.size() <= MOST) keepPlaceholder(dl);
        else g_dl.erase(here);
    }
}

static void trimGifs(uint32_t sparedMs, uint32_t now) {
    std::erase_if(g_gifs, [&](const auto& entry) {
        const GifImg& gif = entry.second;
        return gif.state == GIF_READY && !onScreen(gif.usedAt) && now - gif.usedAt >= sparedMs;
    });
}

void makeRoomForPictures() {
    const uint32_t JUST_NOW_MS = 2000;                       // spares popups, which have frames of their own
    if (qv::pictureBytes() < qv::PICTURE_BUDGET / 2) return; // a usual animation needs up to a third
    trimDownloads(JUST_NOW_MS, GetTickCount());
    trimGifs(JUST_NOW_MS, GetTickCount());
}

// ---- the voice message that was played last ----

static void dropClip(uint32_t now) {
    std::lock_guard lock(g_audio.m);
    if (g_audio.clipPlaying || g_audio.clipPcm.empty() || now - g_clipUsed <= 60000) return;
    std::vector<int16_t>().swap(g_audio.clipPcm);
    g_audio.clipId.clear();
    g_audio.clipPos = 0;
}

// ---- messages ----

static const size_t KEPT_MESSAGES = 40;

// Returns how many of the open channel's oldest messages are neither in view nor among the newest.
static size_t beyondView(const ChanState& chan) {
    auto inView = [&](const Msg& m) { return m.seenTick && m.seenTick == chan.shownAt; };
    auto shown = std::ranges::find_if(chan.msgs, inView);
    if (messageInView(g_selChan) && shown != chan.msgs.end()) return size_t(shown - chan.msgs.begin());
    // At the end of the list the view follows new messages, even in a hidden window: so the newest ones are kept.
    size_t kept = std::max<size_t>(KEPT_MESSAGES, size_t(std::count_if(shown, chan.msgs.end(), inView)));
    return chan.msgs.size() - std::min(kept, chan.msgs.size());
}

static bool inUse(const Msg& m) {
    bool selected = g_selOn && m.mid == std::min(g_selA, g_selB).mid;
    return m.mid && (selected || m.mid == g_replyTo || m.mid == g_editing);
}

// Frees the oldest messages of the open channel if they have not been visible for a while.
static void trimOpenChannel(ChanState& chan, bool aggressive, uint32_t now) {
    const size_t FEW = 20; // fewer are not worth a cut
    const uint32_t age = aggressive ? 0 : FRESH_MS;
    auto stale = [&](const Msg& m) { return !inUse(m) && now - m.seenTick > age; };
    size_t old = size_t(std::ranges::find_if_not(chan.msgs, stale) - chan.msgs.begin()), most = beyondView(chan);
    // While the newest messages are in view, the list grows all the time. It is cut only after it has doubled.
    if (old > most ? most < KEPT_MESSAGES : old < FEW) return;
    chan.msgs.erase(chan.msgs.begin(), chan.msgs.begin() + long(std::min(old, most)));
    chan.more = true;
}

static void trimClosedChannel(ChanState& chan) {
    if (chan.msgs.size() > KEPT_MESSAGES) {
        chan.msgs.erase(chan.msgs.begin(), chan.msgs.end() - KEPT_MESSAGES);
        chan.msgs.shrink_to_fit();
        chan.more = true;
    }
    for (Msg& m : chan.msgs) {
        if (!m.layout) continue;
        m.layout.reset();
        m.layoutW = -1;
    }
}

// Cuts long lists of messages, because they make each new message slower. Not while the user reads further up.
void trimLongLists() {
    constexpr size_t LONG_LIST = 300; // for the open channel, where the user scrolls up and down
    const uint32_t now = GetTickCount();
    std::erase_if(g_msgBorn, [=](const auto& entry) { return now - entry.second > 1000; }); // their animation has ended
    for (auto& [cid, chan] : g_chan) {
        const bool open = cid == g_selChan;
        if (chan.msgs.size() <= (open ? LONG_LIST : 2 * KEPT_MESSAGES) || historyOutstanding(chan)) continue;
        if (open && showsNewest(cid)) trimOpenChannel(chan, true, now); // true: also what was just visible
        else if (!open && now - chan.shownAt >= FRESH_MS) trimClosedChannel(chan);
    }
}

void memoryCleanup(bool aggressive) {
    uint32_t now = GetTickCount(), sparedMs = FRESH_MS;
    static uint32_t before = 0; // tick of the last aggressive call; 0: the user has been there since
    if (!aggressive) before = 0;
    if (aggressive) { // everything visible was painted after the last call, also popups and what lies under dialogs
        sparedMs = now - std::exchange(before, now);
        if (sparedMs > 2 * FRESH_MS) sparedMs = INT_MAX; // long ago: everything visible has to be painted first
    }
    trimDownloads(sparedMs, now);
    trimGifs(sparedMs, now);
    dropClip(now);
    for (auto& [cid, chan] : g_chan) {
        if (historyOutstanding(chan)) continue; // the page that is coming must join the loaded messages
        if (cid == g_selChan) trimOpenChannel(chan, aggressive, now);
        else if (aggressive || now - chan.shownAt >= FRESH_MS) trimClosedChannel(chan);
    }
    if (aggressive) {
        forgetBackdrops();
        g_emojiCache.clear();
        for (const auto& clean : qv_cacheCleaners()) clean();
        InvalidateRect(nullptr, nullptr, FALSE); // so that everything is there when the user comes back
    }
    SetProcessWorkingSetSize(GetCurrentProcess(), size_t(-1), size_t(-1)); // gives unused memory back
}
