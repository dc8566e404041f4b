/*
 * Computes where a popup goes and paints its top row. The two painting functions are chained: the
 * box that panelSearch() returns tells panelTabs() where to begin, and both have to agree on the
 * width kept free for the tabs.
 */
#include "messages/composer/panelplace.h"

#include "ui/control.h"
#include "ui/ui.h"

POINT panelPlace(RECT anchor, int w, int h) {
    const int EDGE = 4, GAP = 6; // physical pixels
    RECT work = workArea({anchor.left, anchor.top});
    // The lower bound wins: a panel larger than the work area keeps its top left corner visible
    // and runs out at the other side.
    auto inside = [](int at, int low, int high) { return std::max(low, std::min(at, high)); };
    // With a work area down to 1080, an anchor from 660 to 700 and h = 400, below would end at
    // 1106, so y becomes 660 - 400 - 6 = 254.
    int y = anchor.bottom + h + GAP <= work.bottom ? anchor.bottom + GAP : anchor.top - h - GAP;
    return {inside(anchor.left, work.left + EDGE, work.right - w - EDGE),
            inside(y, work.top + EDGE, work.bottom - h - EDGE)};
}

// Must cover what panelTabs() lays out: 8 + 54 + 4 + 48 = 114, which leaves 4 to spare.
static const int PANEL_TABS_W = 118; // at scale 1

RECT panelSearch(RECT client, const Overlay* o, const wchar_t* hint, bool tabs, COLORREF outline) {
    RECT box{px(10), px(10), client.right - px(10) - (tabs ? px(PANEL_TABS_W) : 0), px(46)};
    fillR(box, 10 * g_dpi, C.nav);
    strokeR(box, 10 * g_dpi, outline);
    icon(Ic::Search, box.left + 11 * g_dpi, box.top + 10 * g_dpi, 16 * g_dpi, C.textMuted);
    RECT text{box.left + px(34), box.top, box.right - px(6), box.bottom};
    if (o->search.empty())
        txt(hint, {text.left + px(4), text.top, text.right, text.bottom}, F[FONT_SMALL], C.textMuted);
    drawInBox(o->hwnd, o->search, text);
    return box;
}

void panelTabs(RECT search, bool gifs, Action other) {
    RECT emoji{search.right + px(8), px(12), search.right + px(62), px(44)};
    RECT gif{emoji.right + px(4), px(12), emoji.right + px(52), px(44)};
    auto tab = [&](RECT r, const wchar_t* label, bool current) {
        fillR(r, 8 * g_dpi, current ? C.accent : mix(C.nav, C.raised, hovT(r)));
        if (!current) strokeR(r, 8 * g_dpi, C.border);
        txt(label, r, F[FONT_LABEL], current ? C.onAccent : C.textDim, TEXT_CENTRE);
        // Only the tab that isn't selected takes clicks, so pressing the current one does nothing.
        if (!current) hit(r, other);
    };
    tab(emoji, L"Emoji", !gifs);
    tab(gif, L"GIF", gifs);
}
