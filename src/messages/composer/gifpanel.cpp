/*
 * Searches for GIFs and posts the chosen one as a message. A key stores the wanted query and its
 * time; TIMER_GIF or a paint then lets gifQueryTick() send it once typing has paused. Each paint
 * lays g_gifResults out afresh in two columns, and a click posts the URL to the channel the picker
 * was opened for. Query, loading state and results are global and outlive the panel, so
 * openGifPanel() has to bring them back to the popular GIFs.
 */
#include "messages/composer/gifpanel.h"

#include "base/text.h"
#include "messages/composer/bar.h"
#include "messages/composer/emojipanel.h"
#include "messages/composer/panelplace.h"
#include "messages/composer/send.h"
#include "modals/actions.h"
#include "net/session.h"
#include "store/account.h"
#include "store/caches.h"
#include "ui/control.h"
#include "ui/ui.h"

bool g_gifLoading = false;
unsigned g_gifPendingAt = 0;
std::string g_gifQuery;
static std::string g_gifPendingQ; // typed but not sent yet
std::wstring g_gifErr;

// The old results are not cleared here, so paint() can go on showing them, with dots in the search
// box, while the answer is on its way.
static void search(const std::string& query) {
    g_gifQuery = query;
    g_gifLoading = true;
    g_gifErr.clear();
    g_net.send(Pkt("gif_search").s("q", query));
}

// The unsigned subtraction stays right when the tick count wraps around. Once sent, the two
// queries are equal, so further calls do nothing until a key changes the pending one.
void gifQueryTick() {
    const unsigned SETTLED_MS = 400;
    if (g_gifPendingQ == g_gifQuery || GetTickCount() - g_gifPendingAt < SETTLED_MS) return;
    KillTimer(g_hwnd, TIMER_GIF);
    search(g_gifPendingQ);
}

void forgetGifSearch() {
    KillTimer(g_hwnd, TIMER_GIF);
    g_gifLoading = false;
    g_gifQuery.clear();
    g_gifPendingQ.clear();
    g_gifErr.clear();
    g_gifResults.clear();
}

namespace {

// Cuts the query to its maximum length without splitting a character.
std::string queryOf(std::wstring typed) {
    const size_t MOST = 60;
    std::ranges::replace(typed, L'\u3000', L' '); // the wide blank of Japanese input methods
    std::string q = trim(U(typed));
    if (q.size() <= MOST) return q;
    // The limit counts UTF-8 bytes. With "a" and 30 two-byte letters (61 bytes), byte 60 is the
    // second half of a letter, so the cut moves back to 59.
    size_t end = MOST;
    while (end && (q[end] & 0xC0) == 0x80) end--;
    return q.substr(0, end);
}

void typeInto(Overlay* o, UINT msg, unsigned key) {
    if (!writeInBox(o->hwnd, o->search, msg, key, 40)) return;
    g_gifPendingQ = queryOf(o->search);
    g_gifPendingAt = GetTickCount();
    o->scroll = 0;
    // Setting the same timer again restarts it, so each accepted key puts the search off.
    SetTimer(g_hwnd, TIMER_GIF, 450, nullptr); // just after SETTLED_MS
}

// `item` points into g_gifResults, so a tile must not be kept beyond the paint that laid it out.
struct Tile {
    const GifItem* item;
    RECT r; // relative to the scrolled content
};

std::vector<Tile> layOut(int width, int& height) {
    int gap = px(8), cw = (width - gap) / 2, ends[2] = {0, 0};
    std::vector<Tile> tiles;
    for (const GifItem& item : g_gifResults) {
        // A GIF without a known width gets a fixed height, which also avoids dividing by zero. In
        // a column of 196, 320x240 becomes 147 high; 100x300 would be 588 and is cut to 260 at
        // normal scaling.
        int h = item.w > 0 ? std::clamp(int((long long)item.h * cw / item.w), px(60), px(260)) : px(120);
        // The next tile goes into the shorter column, or the left one if they are equal.
        int column = ends[1] < ends[0], x = column * (cw + gap);
        tiles.push_back({&item, {x, ends[column], x + cw, ends[column] + h}});
        ends[column] += h + gap;
    }
    height = std::max(ends[0], ends[1]);
    return tiles;
}

// The overlay's paint callback and the click handlers share ownership of this; `o` is only a plain
// pointer back, so there is no cycle.
struct GifPicker {
    Overlay* o = nullptr;
    RECT anchor{};
    long long cid = 0;

    void send(const std::string& url) {
        // When offline, the picker stays open and nothing is posted.
        if (!onlineOrToast()) return;
        destroyOverlay(o);
        sendMessageText(cid, url, true);
    }

    void showEmoji() {
        RECT at = anchor;
        at.left--; // a different anchor, or this would count as a second click on the same button
        destroyOverlay(o);
        openEmojiPanel(at, insertEmoji, L"Emoji");
    }

    void tile(RECT r, const GifItem& item, const std::shared_ptr<GifPicker>& self) {
        fillR(r, 8 * g_dpi, C.raised);
        if (Gdiplus::Bitmap* picture = gifFor(item.prev)) {
            animFrame(picture);
            Gdiplus::GraphicsPath shape;
            roundPath(shape, float(r.left), float(r.top), float(r.right - r.left), float(r.bottom - r.top), 8 * g_dpi);
            auto state = g_g->Save();
            g_g->SetClip(&shape);
            g_g->DrawImage(picture, r.left, r.top, r.right - r.left, r.bottom - r.top);
            g_g->Restore(state);
        }
        float over = hovT(r);
        if (over > 0.01f) strokeR(r, 8 * g_dpi, C.accent, 2 * g_dpi, BYTE(255 * over));
        // The URL is copied because the results may have been replaced by the time of the click.
        hit(r, about(item.url, [self, url = item.url] { self->send(url); }));
    }

    void results(const RECT& area, const std::shared_ptr<GifPicker>& self) {
        int height = 0;
        auto tiles = layOut(area.right - area.left, height);
        // Clamped after the layout because a new answer can make the content shorter. Content of
        // 900 in an area of 380 scrolls to 520 at most.
        o->scroll = std::clamp(o->scroll, 0.0f, float(std::max(0, height - int(area.bottom - area.top))));
        Clip clip(area);
        size_t regions = g_ctx->hits.size();
        for (const Tile& t : tiles) {
            RECT r = t.r;
            OffsetRect(&r, area.left, area.top - int(lroundf(o->scroll)));
            // Tiles out of sight are skipped, so their pictures are not requested through gifFor()
            // either.
            if (r.bottom > area.top && r.top < area.bottom) tile(r, *t.item, self);
        }
        clipHits(regions, area);
    }

    void paint(RECT client, const std::shared_ptr<GifPicker>& self) {
        gifQueryTick();
        RECT box = panelSearch(client, o, g_gifKlipy ? L"Search KLIPY" : L"Search GIPHY", true, C.accent);
        panelTabs(box, true, about("emoji", [self] { self->showEmoji(); }));
        RECT area{px(10), px(54), client.right - px(10), client.bottom - px(26)};
        int cx = (area.left + area.right) / 2, cy = (area.top + area.bottom) / 2;
        if (!g_gifsOn) {
            txt(L"GIF search isn't set up on this server yet.", area, F[FONT_SMALL], C.textMuted, TEXT_CENTRE);
        } else if (!g_gifErr.empty()) {
            txt(g_gifErr, area, F[FONT_SMALL], C.textMuted, TEXT_CENTRE);
        } else if (g_gifLoading && g_gifResults.empty()) {
            typingDots(cx - px(12), cy, C.accent);
        } else {
            if (g_gifLoading) typingDots(box.right - px(30), (box.top + box.bottom) / 2, C.accent);
            results(area, self);
        }
        txt(g_gifKlipy ? L"Powered by KLIPY" : L"Powered by GIPHY",
            {px(12), client.bottom - px(24), client.right - px(12), client.bottom - px(6)}, F[FONT_CAPTION],
            C.textMuted, TEXT_RIGHT);
    }
};

} // namespace

void openGifPanel(RECT anchor, long long cid) {
    if (toggleGuard(anchor)) return;
    closeOverlays(OV_ANCHORED);
    int w = px(420), h = px(460);
    POINT at = panelPlace(anchor, w, h);
    // Without this, the first paint would find the last panel's unsent query and search for it.
    g_gifPendingQ.clear();
    KillTimer(g_hwnd, TIMER_GIF);
    if (g_gifResults.empty() || !g_gifQuery.empty() || !g_gifErr.empty()) search(""); // for what is popular now
    auto picker = std::make_shared<GifPicker>();
    picker->anchor = anchor;
    picker->cid = cid;
    Overlay* o = createOverlay(OV_PICKER, at.x, at.y, w, h, [picker](RECT client) {
        if (picker->o) picker->paint(client, picker); // null until createOverlay() has returned
    });
    picker->o = o;
    o->onChar = [o](wchar_t c) { typeInto(o, WM_CHAR, c); };
    o->onKey = [o](unsigned vk) {
        typeInto(o, WM_KEYDOWN, vk);
        return true;
    };
}
