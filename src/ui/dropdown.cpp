/*
 * Shows a popup list of rows that can be filtered by typing and chosen by mouse or keyboard.
 * openLongList places the popup and ties its callbacks to one shared List; openDropdown does the
 * same for a ready vector. Painting and key handling both get their rows from visibleItems, which
 * filters again only when the search text has changed. The popup's `sel` and the entries of
 * `visible` are indices into the full list, not positions on the screen.
 */
#include "ui/longlist.h"

#include <numeric>
#include <optional>

#include "platform/reading.h"
#include "ui/control.h"
#include "ui/draw.h"
#include "ui/frame.h"
#include "ui/overlay.h"
#include "ui/text.h"
#include "ui/theme.h"

namespace {

constexpr int VISIBLE_ROWS = 8;

// The popup's callbacks and the hit regions share ownership of it. `popup` is a plain pointer
// back, so the two don't keep each other alive.
struct List {
    int count = 0;
    std::function<DdItem(int i)> item;
    std::vector<std::wstring> searched; // the texts of all items as they are searched; empty until the user types
    std::vector<int> visible;           // those that contain `typed`
    std::optional<std::wstring> typed;
    bool search = false;
    Overlay* popup = nullptr;
};
using ListPtr = std::shared_ptr<List>;

int pitch() { return px(36); }

const std::vector<int>& visibleItems(List& l) {
    std::wstring typed = l.popup->search;
    // `typed` has no value at first, so the first call gets past this even with an empty search
    // text and fills `visible`.
    if (l.typed == typed) return l.visible;
    // Going from "a" to "ab" filters the rows that are left; going from "ab" to "b" starts again
    // with all of them.
    if (!l.typed || !typed.starts_with(*l.typed)) { // otherwise only rows that match now can match
        l.visible.resize(size_t(l.count));
        std::iota(l.visible.begin(), l.visible.end(), 0);
    }
    l.typed = typed;
    if (typed.empty()) return l.visible;
    for (int i = int(l.searched.size()); i < l.count; i++) {
        const DdItem item = l.item(i);
        // The line break keeps a match from running from the end of the label into the right text.
        l.searched.push_back(qv::searched(item.label) + L'\n' + qv::searched(item.right));
    }
    typed = qv::searched(typed);
    std::erase_if(l.visible, [&](int i) { return l.searched[size_t(i)].find(typed) == std::wstring::npos; });
    return l.visible;
}

// ---- choosing ----

void choose(const List& l, int i) {
    // The action is copied first, because destroying the popup may free the list that `l` refers
    // to. After that `l` must not be used.
    std::function<void()> action = l.item(i).action;
    destroyOverlay(l.popup);
    if (action) action();
    repaint();
}

void typeInto(Overlay* o, UINT msg, unsigned key) {
    if (!writeInBox(o->hwnd, o->search, msg, key, 60)) return;
    // The selected row may no longer match, so the selection is dropped and the list starts at the
    // top.
    o->sel = -1;
    o->scroll = 0;
}

bool dropdownKey(List& l, unsigned vk) {
    Overlay* o = l.popup;
    const std::vector<int>& items = visibleItems(l);
    // If `sel` is not among the visible rows, `at` equals `count`.
    int count = (int)items.size(), at = int(std::find(items.begin(), items.end(), o->sel) - items.begin());
    bool found = at < count;
    if (vk == VK_RETURN && count) {
        choose(l, items[found ? at : 0]);
        return true;
    }
    // Home and End move by the whole count and rely on the clamp below: in 10 rows, End from
    // position 3 gives 13, which becomes 9.
    const int by = vk == VK_UP ? -1 : vk == VK_DOWN ? 1 : vk == VK_HOME ? -count : vk == VK_END ? count : 0;
    if (!by || !count) { // other keys edit the search text
        typeInto(o, WM_KEYDOWN, vk);
        return true;
    }
    // If no row is selected yet, End selects the last one, and the other keys the first.
    at = found || by > 1 ? std::clamp(at + by, 0, count - 1) : 0;
    o->sel = items[at];
    float top = (float)at * pitch(), view = px(238); // less than the visible height, so that the next row shows as well
    // Scrolls no further than needed. At scale 1, position 9 has its top at 324, so the offset
    // must lie between 324 + 36 - 238 = 122 and 324: from 0 it moves to 122, while 200 stays.
    o->scroll = std::clamp(o->scroll, top + pitch() - view, top);
    return true;
}

// ---- drawing ----

void paintSearch(const Overlay* o, int width) {
    RECT box{px(8), px(8), width - px(8), px(40)}, text{px(42), box.top, width - px(14), box.bottom};
    fillR(box, 8 * g_dpi, C.nav);
    strokeR(box, 8 * g_dpi, o->search.empty() ? C.alt : C.accent);
    icon(Ic::Search, px(18), px(16), 16 * g_dpi, C.textMuted);
    if (o->search.empty())
        txt(L"Type to search", {text.left + px(4), text.top, text.right, text.bottom}, F[FONT_SMALL], C.textMuted);
    drawInBox(o->hwnd, o->search, text);
}

void paintRow(const DdItem& item, const RECT& r, bool selected) {
    if (selected) fillR(r, 7 * g_dpi, soft(C.panel, C.accent, 0.16f));
    int x = r.left + px(10), cy = (r.top + r.bottom) / 2;
    // Zero stands for no disc, so a purely black one can't be shown.
    if (item.colour) {
        fillCircle(x + 7 * g_dpi, cy, 6 * g_dpi, item.colour);
        x += px(24);
    } else if (item.icon != Ic::None) {
        icon(item.icon, x, cy - 8.5f * g_dpi, 17 * g_dpi, C.textDim);
        x += px(28);
    }
    int tag = item.right.empty() ? 0 : textSize(F[FONT_SMALL], item.right) + px(12);
    txt(item.label, {x, r.top, r.right - tag, r.bottom}, F[FONT_LABEL], selected ? C.text : C.textDim);
    if (tag) txt(item.right, {r.right - tag, r.top, r.right - px(8), r.bottom}, F[FONT_SMALL], C.textMuted, TEXT_RIGHT);
}

void paintList(const ListPtr& l, const RECT& client) {
    Overlay* o = l->popup;
    if (l->search) paintSearch(o, client.right);

    RECT view{0, px(l->search ? 46 : 6), client.right, client.bottom - px(6)};
    const std::vector<int>& items = visibleItems(*l);
    int maxScroll = (int)items.size() * pitch() - (view.bottom - view.top);
    // Filtering shortens the list, and others set `scroll` without knowing its end, so it is
    // brought into range here before rows are placed.
    o->scroll = std::clamp(o->scroll, 0.0f, (float)std::max(0, maxScroll));
    auto rowAt = [&](int k) {
        int top = view.top + k * pitch() - (int)o->scroll;
        return RECT{px(6), top, client.right - px(6), top + px(34)};
    };
    RECT seen;
    // Only the part of a row inside the view counts, so a row scrolled beneath the search box
    // isn't selected through it.
    if (mouseSelects(o))
        for (int k = 0; k < (int)items.size(); k++)
            if (RECT r = rowAt(k); IntersectRect(&seen, &r, &view) && PtInRect(&seen, g_ctx->mouse)) o->sel = items[k];

    Clip inside(view);
    if (items.empty()) txt(L"No matches", view, F[FONT_SMALL], C.textMuted, TEXT_CENTRE);
    for (int k = 0; k < (int)items.size(); k++) {
        RECT r = rowAt(k);
        // Rows out of view are skipped before `item` is called, so painting a long list builds
        // only the few that show.
        if (!IntersectRect(&seen, &r, &view)) continue;
        paintRow(l->item(items[k]), r, items[k] == o->sel);
        hit(seen, about(items[k], [l, i = items[k]] { choose(*l, i); }));
    }
}

} // namespace

void openDropdown(std::vector<DdItem> items, RECT anchor, int width, bool search, int selected) {
    // Read before the move below, which takes the contents out of `items`.
    const int count = (int)items.size();
    auto all = std::make_shared<std::vector<DdItem>>(std::move(items));
    openLongList(
        count, [all](int i) { return (*all)[size_t(i)]; }, anchor, width, search, selected);
}

void openLongList(int count, std::function<DdItem(int i)> item, RECT anchor, int width, bool search, int selected) {
    constexpr int MARGIN = 4, GAP = 6; // physical pixels to the edges of the screen and to the control
    POINT corner{anchor.left, anchor.top};
    ClientToScreen(g_hwnd, &corner);
    // Moves the anchor from client to screen coordinates, in which the work area and the popup's
    // position are given.
    OffsetRect(&anchor, corner.x - anchor.left, corner.y - anchor.top);
    if (toggleGuard(anchor)) return;
    closeOverlays(OV_ANCHORED);

    int height = px(12) + (search ? px(44) : 0) + std::min(count, VISIBLE_ROWS) * pitch();
    RECT work = workArea(corner);
    int x = std::max<int>(work.left + MARGIN, std::min<int>(anchor.left, work.right - width - MARGIN));
    int y = anchor.bottom + GAP;
    // Below the control if there is room, else above it. With the work area ending at 1000, a
    // control from 900 to 930 and a height of 300, 936 + 300 is too far down, so the popup starts
    // at 594.
    if (y + height > work.bottom) y = anchor.top - height - GAP;
    y = std::max<int>(work.top + MARGIN, std::min<int>(y, work.bottom - height - MARGIN));

    auto list = std::make_shared<List>();
    list->count = count;
    list->item = std::move(item);
    list->search = search;
    Overlay* o = createOverlay(OV_PICKER, x, y, width, height, [list](RECT client) { paintList(list, client); });
    list->popup = o;
    o->sel = selected;
    // With 21 rows at scale 1 and no search box, row 20 asks for 17 * 36 = 612, which paintList
    // reduces to 756 - 288 = 468. Without a selection, -1 gives 0.
    o->scroll = (float)std::max(0, selected - 3) * pitch(); // the current choice is the fourth row
    o->onChar = [o](wchar_t ch) { typeInto(o, WM_CHAR, ch); };
    o->onKey = [list](unsigned vk) { return dropdownKey(*list, vk); };
}
