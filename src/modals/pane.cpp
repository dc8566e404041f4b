#include "modals/pane.h"

#include "modals/pieces.h"
#include "net/session.h"
#include "ui/fieldtap.h"
#include "ui/focus.h"
#include "ui/ink.h"
#include "ui/ui.h"

std::string g_emailPending;
bool g_revealPrivate = false;

namespace {

const int BAR_ROOM = 80; // height of the bar of unsaved changes at the bottom of the window
const int STATUS_H = 36;
const float SLIDE_MS = 220;

unsigned g_paneTick = 0; // when turnPage was called
RECT g_pane{};

struct PaneField {
    int slot;
    int scrollBy; // how far to scroll until all of it is visible
};
std::vector<PaneField> g_paneFields; // in Tab order
unsigned g_paneFrame = 0;            // g_paintAt of the frame that painted them

void listField(int slot, const RECT& r) {
    int above = r.top - g_fieldClip.top, below = r.bottom - g_fieldClip.bottom;
    int margin = px(2 * STATUS_H); // for its label, its hint, and an error at the top of the pane
    g_paneFields.push_back({slot, above < 0 ? above - margin : below > 0 ? below + margin : 0});
}

int slideShift() {
    float rest = g_reducedMotion ? 0 : 1 - std::min(1.0f, (GetTickCount() - g_paneTick) / SLIDE_MS);
    if (rest > 0) g_animating = true;
    return int(px(6) * powf(rest, 4));
}

void statusBox(RECT r, const std::wstring& text, COLORREF colour) {
    COLORREF ground = soft(C.panel, colour, 0.12f);
    fillR(r, 9 * g_dpi, ground);
    strokeR(r, 9 * g_dpi, colour, 1, 100);
    textOrTip(text, {r.left + px(12), r.top, r.right - px(12), r.bottom}, F[FONT_SMALL], ink(colour, ground));
}

// The bar appears with the first change. If it would cover the field in which the user types, scrolls that field up.
void makeRoomForBar(bool shows, int barTop) {
    static bool showed = false;
    if (std::exchange(showed, shows) || !shows) return;
    for (const EditSlot& f : g_f) {
        int covered = f.curRect.bottom + px(16) - barTop;
        if (!f.shown || f.hwnd != GetFocus() || covered <= 0) continue;
        g_scrollTo[SCROLL_SETTINGS] = g_scroll[SCROLL_SETTINGS] += covered;
    }
}

} // namespace

// ---- the frame ----

int settingsNavWidth(RECT window) { return std::min<int>(px(272), (window.right - window.left) / 3); }

void paintSettingsPage(RECT window, const std::wstring& title, const std::wstring& description, const PagePainter& page,
                       const PagePainter& beside) {
    int left = window.left + settingsNavWidth(window), x = left + px(44), top = window.top;
    int w = std::min<int>(window.right - x - px(110), px(760));
    closeRound(window);
    txt(title, {x, top + px(24), x + w, top + px(64)}, F[FONT_HERO], C.text);
    textOrTip(description, {x, top + px(62), window.right - px(16), top + px(82)}, F[FONT_SMALL], C.textMuted);
    PageColumn head{x, top, w};
    if (beside) beside(head);

    RECT pane{left, top + px(title.empty() ? 20 : description.empty() ? 80 : 100), window.right, window.bottom};
    paintPane(window, pane, x, w, g_settingsMsgBad ? g_settingsMsg : L"", [&page](PageColumn& col) {
        if (!g_settingsMsg.empty()) {
            statusBox(col.row(px(STATUS_H)), g_settingsMsg, g_settingsMsgBad ? RED : GREEN);
            col.y += px(48);
        }
        page(col);
    });
}

void paintPane(RECT window, RECT pane, int x, int w, const std::wstring& error, const PagePainter& page) {
    bool unsaved = anyDraftDirty();
    int barTop = window.bottom - px(BAR_ROOM);
    makeRoomForBar(unsaved, barTop);
    int scrolled = int(lroundf(g_scroll[SCROLL_SETTINGS])), top = pane.top + px(4) + slideShift() - scrolled;
    bool pinned = !error.empty() && scrolled > px(4);
    RECT errorBox{x, pane.top, x + w, pane.top + px(STATUS_H)};

    // Text fields are windows above the painted frame. Clip them, or they would cover the error and the bar.
    g_pane = g_fieldClip = pane;
    if (pinned) g_fieldClip.top = errorBox.bottom;
    if (unsaved) g_fieldClip.bottom = std::min<int>(pane.bottom, barTop);
    bool blocked = std::exchange(g_hoverBlocked, !hovered(g_fieldClip)); // what is scrolled out of view has no hover
    size_t regions = g_ctx->hits.size(), inner = g_scrollAreas.size();
    PageColumn col{x, top, w};
    g_paneFields.clear();
    g_paneFrame = g_paintAt;
    g_fieldTap = listField;
    {
        Clip clip(pane);
        page(col);
    }
    clipHits(regions, pane);
    g_hoverBlocked = blocked;
    g_fieldClip = {};
    g_fieldTap = nullptr;

    if (pinned) {
        statusBox(errorBox, error, RED);
        hit(errorBox);
    }
    int height = col.y - top + px(20) + (unsaved ? px(BAR_ROOM) : 0);
    scrollArea(pane, SCROLL_SETTINGS, height - (pane.bottom - pane.top));
    // The pane's area comes before those in the page: where several overlap, the last one scrolls.
    std::rotate(g_scrollAreas.begin() + long(inner), g_scrollAreas.end() - 1, g_scrollAreas.end());
    if (lroundf(g_scroll[SCROLL_SETTINGS]) != scrolled) g_animating = true; // the page has become shorter
    unsavedBar(window, x, w);
}

void followEdits() {
    static bool unsaved = false;
    const bool firstChange = !std::exchange(unsaved, anyDraftDirty()) && unsaved;
    // "Saved" is no longer true. But the user still needs to read where the code for a new address was sent.
    if (firstChange && !g_settingsMsgBad && g_emailPending.empty()) g_settingsMsg.clear();
}

void turnPage() {
    g_settingsMsg.clear();
    g_paneTick = GetTickCount();
    for (int area : {SCROLL_SETTINGS, SCROLL_PANEL}) g_scroll[area] = g_scrollTo[area] = 0;
    startAnim();
    repaint();
}

bool tabInPane(int slot, bool backwards) {
    auto at = std::ranges::find(g_paneFields, slot, &PaneField::slot);
    if (g_paneFrame != g_paintAt || at == g_paneFields.end()) return false; // the last frame didn't paint it in a pane
    size_t count = g_paneFields.size();
    PaneField next = g_paneFields[(at - g_paneFields.begin() + (backwards ? count - 1 : 1)) % count];
    g_scrollTo[SCROLL_SETTINGS] = g_scroll[SCROLL_SETTINGS] = std::max(0.0f, g_scroll[SCROLL_SETTINGS] + next.scrollBy);
    tabInto(next.slot);
    repaint();
    UpdateWindow(g_hwnd); // paint now: the next letter is meant for that field
    return true;
}

const RECT& paneRect() { return g_pane; }

bool inPane(int top, int height) { return top < g_pane.bottom && top + height > g_pane.top; }

// ---- pieces of a page ----

COLORREF cardColour() { return mix(C.panel, C.raised, 0.9f); }

void card(RECT r) {
    // The card of a long list is cut off just outside the pane.
    r.top = std::max<int>(r.top, g_pane.top - px(24));
    r.bottom = std::min<int>(r.bottom, g_pane.bottom + px(24));
    if (r.top < r.bottom) fillR(r, 12 * g_dpi, cardColour());
}

void cardLine(const PageColumn& col) {
    fillRect({col.x + px(14), col.y, col.right() - px(14), col.y + std::max(1, px(1))},
             mix(cardColour(), C.border, 0.55f));
}

void pageHeading(PageColumn& col, const std::wstring& text) {
    fieldLabel(col.x, col.y, col.w, text);
    col.y += px(26);
}

void fieldLabel(int x, int y, int w, const std::wstring& text) {
    txt(text, {x, y, x + w, y + px(20)}, F[FONT_LABEL], C.textDim);
}

void pageHint(const PageColumn& col, const std::wstring& text, int height) {
    textOrTip(text, col.row(height), F[FONT_SMALL], C.textMuted);
}

void note(PageColumn& col, Ic ic, COLORREF colour, const std::wstring& text) {
    int left = col.x + px(42), right = col.right() - px(16), h = textHeight(text, F[FONT_SMALL], right - left);
    RECT r = col.row(h + px(24));
    fillR(r, 10 * g_dpi, soft(C.panel, colour, 0.11f));
    icon(ic, col.x + 15 * g_dpi, (r.top + r.bottom - 17 * g_dpi) / 2, 17 * g_dpi, ink(colour));
    txt(text, {left, r.top + px(12), right, r.bottom}, F[FONT_SMALL], C.textDim, DT_WORDBREAK);
    col.y = r.bottom + px(16);
}

void offlineNote(PageColumn& col) {
    if (g_net.answers()) return;
    note(col, Ic::Signal, AMBER, L"You're offline. Some settings can't be changed until Quorvel has reconnected.");
}

void switchCard(PageColumn& col, const std::wstring& title, const std::wstring& text, bool on, Action onClick,
                HFONT titleFont) {
    const int left = col.x + px(16), right = col.right() - px(66),
              height = textHeight(text, F[FONT_SMALL], right - left);
    const RECT r = col.row(px(44) + height);
    card(r);
    txt(title, {left, r.top + px(12), right, r.top + px(32)}, titleFont ? titleFont : F[FONT_BODY], C.text);
    txt(text, {left, r.top + px(33), right, r.bottom}, F[FONT_SMALL], C.textMuted, DT_WORDBREAK);
    toggle({r.left, r.top, r.right - px(16), r.bottom}, on, std::move(onClick));
    col.y = r.bottom;
}

void searchField(int slot, RECT r, const wchar_t* cue) {
    const HWND box = g_f[slot].hwnd;
    wchar_t shown[256] = {};
    SendMessageW(box, EM_GETCUEBANNER, (WPARAM)shown, std::size(shown));
    if (wcscmp(shown, cue)) SendMessageW(box, EM_SETCUEBANNER, FALSE, (LPARAM)cue);
    field(slot, r, {}, C.panel, 0, px(32));
    icon(Ic::Search, r.left + px(10), r.top + (r.bottom - r.top - px(17)) / 2, 17 * g_dpi, C.textMuted);
}

void loadingRows(PageColumn& col, int count, int height) {
    for (int i = 0; i < count; i++, col.y += px(height + 8)) shimmerBlock(col.row(px(height)), 10 * g_dpi);
}

void textOrTip(const std::wstring& text, RECT r, HFONT font, COLORREF colour) {
    txt(text, r, font, colour);
    if (!text.empty() && textSize(font, text) > r.right - r.left) tip(r, text);
}

RECT ChipFlow::next(int width) {
    width = std::min(width, col.w);
    if (x + width > col.right()) {
        x = col.x;
        col.y += height + gap;
    }
    int left = std::exchange(x, x + width + gap);
    return {left, col.y, left + width, col.y + height};
}
