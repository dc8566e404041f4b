// The canvas of the Build tab: its background, the places of the stacks, scrolling, and the picture of dragged blocks.
#include "base/text.h"
#include "plugins/canvas/drag.h"
#include "plugins/canvas/edits.h"
#include "plugins/canvas/layout.h"
#include "plugins/canvas/menus.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/build.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// ---- panning ----

void animateScrolling() {
    PlPan &pan = g_ped.pan, to = g_ped.panTo;
    if (g_reducedMotion || (fabsf(to.x - pan.x) <= 0.5f && fabsf(to.y - pan.y) <= 0.5f)) {
        pan = to;
        return;
    }
    float share = 1 - expf(g_frameDt / -70); // of the way that is left: 63 % in 70 ms
    pan = {pan.x + share * (to.x - pan.x), pan.y + share * (to.y - pan.y)};
    g_animating = true;
}

void dragBackground(int x, int y) {
    static PlPan atPress;
    if (followPointer(DRAG_CANVAS, {x, y})) atPress = g_ped.panTo;
    if (g_drag.active) g_ped.pan = g_ped.panTo = {atPress.x - (x - g_drag.startX), atPress.y - (y - g_drag.startY)};
}

// Limits scrolling: some of the blocks stay visible, and the start can always be reached. The boxes of the stacks are
// where the last frame has drawn them, scrolled by `pan`.
void limitPan(const RECT& view) {
    PlPan &to = g_ped.panTo, pan = g_ped.pan;
    if (g_plStacks.empty()) {
        float most = px(100);
        to = {std::clamp(to.x, -most, most), std::clamp(to.y, -most, most)};
        return;
    }
    RECT all = g_plStacks[0].box;
    for (const auto& [top, box, x, y] : g_plStacks)
        all = {std::min(all.left, box.left), std::min(all.top, box.top), std::max(all.right, box.right),
               std::max(all.bottom, box.bottom)};
    auto limit = [](float value, float least, float most) {
        return std::clamp(value, std::min(least, 0.0f), std::max(most, 0.0f));
    };
    to.x =
        limit(to.x, all.left + roundf(pan.x) - view.right + px(160), all.right + roundf(pan.x) - view.left - px(160));
    to.y =
        limit(to.y, all.top + roundf(pan.y) - view.bottom + px(120), all.bottom + roundf(pan.y) - view.top - px(120));
}

void revealSelection(RECT view) {
    auto row = std::ranges::find_if(
        g_plRows, [](const PlRowInfo& row) { return row.path == g_ped.selPath && row.otherwise == g_ped.selElse; });
    if (row == g_plRows.end()) return;
    InflateRect(&view, -px(36), -px(40)); // the margins at the start, so that selecting a block there scrolls nothing
    // Uses the row's position after the scrolling animation, because while a key is held that never ends.
    PlPan& to = g_ped.panTo;
    float x = row->x + roundf(g_ped.pan.x) - to.x, y = row->y + roundf(g_ped.pan.y) - to.y;
    to.y += y < view.top ? y - view.top : std::max(y + row->h - view.bottom, 0.0f);
    // The width of the row is not known here: its first 200 pixels become visible.
    to.x += x < view.left ? x - view.left : std::clamp(x + px(200) - view.right, 0.0f, x - view.left);
}

void scrollAtEdges(const RECT& view) {
    if (plOverPalette(g_drag)) return;
    // A new block comes from the palette across the left edge. If the canvas scrolled then, the target would move away.
    static int arrivedIn = -1;
    const float across = scrollAtEdge(g_drag.curX, view.left, view.right);
    if (g_drag.kind == DRAG_BLOCK || across >= 0) arrivedIn = g_dragSession;
    if (arrivedIn != g_dragSession) return;
    g_ped.panTo.x += across;
    g_ped.panTo.y += scrollAtEdge(g_drag.curY, view.top, view.bottom);
}

void scrollCanvas(const RECT& view) {
    if (std::exchange(g_plReveal, false)) revealSelection(view);
    if (plDragging()) scrollAtEdges(view);
    else if (g_drag.kind != DRAG_CANVAS) limitPan(view);
    if (plDragging() || g_ped.panTo.x != g_ped.pan.x || g_ped.panTo.y != g_ped.pan.y) g_animating = true;
}

// ---- the background ----

COLORREF groundColour() { return C.light ? RGB(0xF6, 0xF7, 0xF9) : mix(C.bg, C.nav, 0.5f); }

// One tile with its dot. Kept, because drawing a thousand dots in each frame would cost more than all the blocks.
HBRUSH dotBrush(int tile) {
    static HBRUSH brush = nullptr;
    static std::tuple<int, COLORREF, COLORREF> madeFor;
    COLORREF ground = groundColour(), dot = C.light ? RGB(0xD6, 0xD9, 0xDF) : mix(C.nav, C.border, 0.7f);
    if (brush && madeFor == std::tuple(tile, ground, dot)) return brush;
    madeFor = {tile, ground, dot};

    HDC frame = std::exchange(g_dc, CreateCompatibleDC(g_dc)); // because fillRect() paints into g_dc
    HBITMAP picture = CreateCompatibleBitmap(frame, tile, tile);
    HGDIOBJ before = SelectObject(g_dc, picture);
    fillRect({0, 0, tile, tile}, ground);
    fillRect({0, 0, std::max(px(2), 1), std::max(px(2), 1)}, dot);
    SelectObject(g_dc, before);
    DeleteDC(std::exchange(g_dc, frame));
    if (brush) DeleteObject(brush);
    brush = CreatePatternBrush(picture);
    DeleteObject(picture);
    return brush;
}

void paintGround(const RECT& view) {
    int tile = px(28);
    auto phase = [tile](int origin) { return ((origin - tile / 2) % tile + tile) % tile; }; // the dots scroll along
    HBRUSH brush = dotBrush(tile);
    SetBrushOrgEx(g_dc, phase(g_plOrg.x), phase(g_plOrg.y), nullptr);
    FillRect(g_dc, &view, brush);
    SetBrushOrgEx(g_dc, 0, 0, nullptr);
    hit(view, plDeselect, plCanvasMenu)->drag = dragBackground;
}

// ---- the stacks ----

// Kept until the plugin changes, because it needs the sentences of all blocks, and is used only to limit scrolling.
int stackWidth(int top) {
    static std::map<int, int> widths;
    static std::tuple<int, int, float> measuredAt;
    if (std::tuple now(g_plResets, g_ped.changes, g_dpi); std::exchange(measuredAt, now) != now) widths.clear();
    auto [width, isNew] = widths.try_emplace(top);
    if (isNew) width->second = std::max(px(120), plStackWidth(*plTop(top)));
    return width->second;
}

// Returns where a stack is drawn: at its place, or lower if those above it have grown. Without a place: below all.
// `hat`: the height of its event's hat, 0 for loose blocks.
POINT cornerOf(int top, int hat) {
    constexpr int GAP = 40, COLUMN_W = 70; // stacks that are closer than COLUMN_W share a column, as blocks snap there
    const PlNode& entry = *plTop(top);
    const bool hasNoPlace = gv(entry, "x").empty();
    POINT at = plWindowPoint(hasNoPlace ? POINT{0, hat ? int(PL_HAT) + 1 : 0} : plPlaceOf(entry)); // room for its hat
    for (const PlStackBox& above : g_plStacks)
        if (hasNoPlace || abs(above.x - at.x) < px(COLUMN_W))
            at.y = std::max<int>(at.y, above.box.bottom + hat + px(GAP));
    return at;
}

void paintStack(const RECT& view, int top) {
    bool isDragged = plDragging() && plIsDragged({top}); // it keeps its room, so that those below stay in place
    const int hat = top < PL_DRAFT_TOP ? px(PL_HAT) : 0;
    const POINT at = cornerOf(top, hat);

    PlLay lay{.interactive = true, .draw = !isDragged, .passive = isDragged, .visible = view};
    const int height = (int)plLayStack(lay, *plTop(top), {top}, at.x, at.y);
    g_plStacks.push_back({top, {at.x, at.y - hat, at.x + stackWidth(top), at.y + height + px(PL_TAB)}, at.x, at.y});
}

void paintStacks(const RECT& view) {
    g_plSlots.clear();
    g_plRows.clear();
    g_plStacks.clear();
    g_plErrRow = {};
    std::vector<std::pair<int, int>> fromAbove;
    for (int first : {0, PL_DRAFT_TOP}) // events, then loose stacks
        for (int top = first; const PlNode* entry = plTop(top); top++)
            fromAbove.emplace_back(gv(*entry, "x").empty() ? INT_MAX : plPlaceOf(*entry).y, top);
    std::ranges::sort(fromAbove); // cornerOf() looks at the stacks above
    for (auto [y, top] : fromAbove) paintStack(view, top);
    std::ranges::sort(g_plStacks, {}, &PlStackBox::top); // in the plugin's order again
}

// ---- hints and buttons above the stacks ----

// Paints the error beside its block, or below it if there is too little room.
void paintErrorBubble(const RECT& view, const RECT& row) {
    std::wstring text = W(g_ped.checkErr);
    int width = px(260), textW = px(222), textH = measureTextH(text, F[FONT_CAPTION], textW);
    POINT at{row.right + px(12), row.top};
    if (int last = view.right - px(8) - width; at.x > last) at = {std::max<int>(last, row.left), row.bottom + px(10)};
    RECT r{at.x, at.y, at.x + width, at.y + textH + px(16)};
    shadow(r, 8 * g_dpi, px(8), 80);
    fillR(r, 8 * g_dpi, soft(C.panel, RED, 0.16f));
    strokeR(r, 8 * g_dpi, RED);
    icon(Ic::Info, r.left + px(10), r.top + px(8), px(14), ink(RED));
    txt(text, {r.left + px(30), r.top + px(8), r.left + px(30) + textW, r.top + px(10) + textH}, F[FONT_CAPTION],
        ink(RED), DT_WORDBREAK);
}

// Paints the hint only if no stack covers a part of it.
void paintHint(const RECT& view) {
    std::wstring text = L"Drag the background to move around • wheel: up / down • Shift + wheel: sideways";
    RECT r{view.left + px(14), view.bottom - px(28), view.right - px(126), view.bottom - px(8)}; // left of the buttons
    auto end = [&] { return r.left + textSize(F[FONT_CAPTION], text); };
    for (size_t last; end() > r.right; text.resize(last)) // a narrow canvas shows only the parts of the text that fit
        if ((last = text.rfind(L" • ")) == text.npos) return;
    r.right = end();
    bool covered = std::ranges::any_of(g_plStacks, [&](const PlStackBox& stack) {
        RECT both;
        return IntersectRect(&both, &stack.box, &r);
    });
    if (!covered) txt(text, r, F[FONT_CAPTION], mix(C.textMuted, C.nav, 0.3f));
}

void paintInvitation(const RECT& view) {
    const std::wstring how = L"Drag a “When…” block here from the left, press Ctrl+K, or just type its name.";
    int width = std::min<int>(view.right - view.left - px(48), px(460)), centre = (view.left + view.right) / 2;
    int textW = std::min(width - px(40), px(340)), textH = measureTextH(how, F[FONT_SMALL], textW);
    int top = (view.top + view.bottom) / 2 - px(90), below = top + px(58) + std::max(textH, px(34));
    RECT card{centre - width / 2, top, centre + width / 2, below + px(78)};
    fillR(card, 14 * g_dpi, C.panel);
    strokeR(card, 14 * g_dpi, C.border);
    txt(L"Start with an event", {card.left, top + px(26), card.right, top + px(52)}, F[FONT_HEADING], C.text,
        TEXT_CENTRE);
    txt(how, {centre - textW / 2, top + px(58), centre - textW / 2 + textW, below}, F[FONT_SMALL], C.textMuted,
        DT_CENTER | DT_WORDBREAK);
    RECT add{centre - px(110), below + px(18), centre + px(110), below + px(54)};
    button(
        add, L"Add an event", BtnKind::Accent, [](const RECT& r) { plQuickAdd(r, {}, L""); }, Ic::Plus);
}

void floatingButton(int right, int bottom, Ic icon, void (*onClick)(), const wchar_t* tooltip) {
    RECT r{right - px(36), bottom - px(36), right, bottom};
    float radius = px(36) / 2.0f, hover = hovT(r);
    shadow(r, radius, px(8), 70);
    fillR(r, radius, mix(C.panel, C.hover, hover));
    strokeR(r, radius, C.alt);
    ::icon(icon, r.left + px(9), r.top + px(9), px(18), mix(C.textDim, C.text, hover));
    hit(r, onClick);
    tip(r, tooltip);
}

void paintDeleteSign() {
    int x = (g_plPal.left + g_plPal.right) / 2, y = (g_plPal.top + g_plPal.bottom) / 2;
    icon(Ic::Trash2, x - px(16), y - px(40), px(32), ink(RED));
    txt(L"Drop to delete", {g_plPal.left, y, g_plPal.right, y + px(24)}, F[FONT_BODY_STRONG], ink(RED), TEXT_CENTRE);
}

} // namespace

void plPaintCanvas(RECT view) {
    animateScrolling();
    g_plView = view;
    for (int kind : {DRAG_BLOCK, DRAG_NEW_BLOCK}) takeDrops(kind, {0, 0, g_W, g_H}); // plFinishDrag decides
    g_plOrg = {view.left + px(36) - (int)lroundf(g_ped.pan.x), view.top + px(40) - (int)lroundf(g_ped.pan.y)};
    plAimDrag(g_drag);

    Clip clip(view);
    size_t firstHit = g_ctx->hits.size();
    paintGround(view);
    paintStacks(view);
    scrollCanvas(view);
    if (!IsRectEmpty(&g_plErrRow) && !plDragging()) paintErrorBubble(view, g_plErrRow);
    if (g_plStacks.empty()) {
        paintInvitation(view);
    } else {
        paintHint(view);
        int right = view.right - px(18), bottom = view.bottom - px(18);
        floatingButton(right, bottom, Ic::House, plPanHome, L"Back to the start");
        floatingButton(right - px(42), bottom, Ic::List, plCleanUp, L"Clean up: line all the blocks up in a column");
    }
    clipHits(firstHit, view);
}

void plPaintDrag(RECT body) {
    if (!plDragging()) return;
    bool faint = plOverPalette(g_drag), deletes = faint && g_drag.kind == DRAG_BLOCK;
    drawScrollbars(false); // now, because later they would be painted over the dragged blocks
    g_scrollAreas.clear();
    if (deletes) blendRect(g_plPal, C.panel, 225);
    Clip clip(body);
    POINT corner = plDragCorner(g_drag);
    PlLay lay{.passive = true, .visible = body, .alpha = (unsigned char)(faint ? 120 : 245), .lifted = !faint};
    plLayStack(lay, plDragged(g_drag), {}, corner.x, corner.y);
    if (deletes) paintDeleteSign();
}
