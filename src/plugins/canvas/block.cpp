/*
 * Turns one node of a plugin's program into a coloured block: sizes it, paints it and adds the
 * places where the mouse can act on it. plMeasureBlock() has to come first, because painting and
 * hit regions read the sentence parts and the width that it stores in the block. Both then take
 * their rectangles from the same helpers, forEachSeg() and emptyMouths(), so a box is clicked
 * where it is drawn. Clicks change the selection and the panel in g_ped, or go on to the functions
 * for editing, menus and dragging.
 */
#include "plugins/canvas/block.h"

#include "base/text.h"
#include "plugins/canvas/drag.h"
#include "plugins/canvas/edits.h"
#include "plugins/canvas/menus.h"
#include "plugins/canvas/state.h"
#include "plugins/canvas/view.h"
#include "plugins/maker/kinds.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/model/names.h"
#include "ui/ui.h"

constexpr float SEG_GAP = 6, CHEVRON_ROOM = 26;
constexpr COLORREF SELECTED = RGB(255, 211, 61), TESTED = RGB(125, 240, 155);
constexpr COLORREF INK = RGB(43, 47, 54);

// ---- geometry ----

PlShape PlBlock::shape() const {
    PlShape shape{hat(), node->kind == "stop" || node->kind == "break", float(x), float(y), float(width), {float(row)},
                  {}};
    // Each mouth brings the solid row under it, so there is one row more than there are mouths. At
    // scale 1 an If with both mouths gets the rows {row, 34, 26}; without "Otherwise" they are
    // {row, 26}.
    auto addMouth = [&](float gap, float rowBelow) {
        shape.mouths.push_back(gap);
        shape.rows.push_back(px(rowBelow));
    };
    if (mouth) addMouth(mouth, elseMouth ? PL_OTHERWISE_H : PL_ARM_H);
    if (elseMouth) addMouth(elseMouth, PL_ARM_H);
    return shape;
}

void plMeasureBlock(PlBlock& block) {
    // The sentence is built anew at each call, so the count that is appended to a folded block
    // can't pile up.
    block.segs = plSegs(*block.node);
    if (block.folded) {
        int count = plCountBlocks(block.node->body);
        block.segs.push_back({L"• " + std::to_wstring(count) + (count == 1 ? L" block" : L" blocks")});
    }
    int width = px(block.hat() ? 44 : 40) + px(14) - px(SEG_GAP); // icon and margins; no gap after the last box
    // At scale 1 a plain block starts with 40 + 14 - 6 = 48. Two boxes of 50 and 30 add 56 and 36,
    // which makes 140. Widths and gaps must be the same as in forEachSeg(), or the sentence would
    // miss the right margin.
    for (const PlSeg& seg : block.segs) width += plSegW(seg) + px(SEG_GAP);
    // The chevron's room comes on top of the minimum: an event with a short sentence is 150 wide,
    // or 176 if it can be folded.
    block.width = std::max(width, px(block.hat() ? 150 : 80)) + (block.foldable ? px(CHEVRON_ROOM) : 0);
}

// Returns the y of the middle of the sentence. In an event's header a note may follow below it.
static int centreLine(const PlBlock& block) { return block.y + (block.hat() ? px(24) : block.row / 2); }

static int sentenceLeft(const PlBlock& block) { return block.x + px(block.hat() ? 40 : 38); }

static void forEachSeg(const PlBlock& block, const std::function<void(const PlSeg&, RECT)>& visit) {
    int x = sentenceLeft(block), y = centreLine(block);
    for (const PlSeg& seg : block.segs) {
        // Words and notes get a rectangle 24 high, boxes one of 26, both centred on the line.
        int width = plSegW(seg), half = px(seg.kind == PL_SEG_WORD || seg.kind == PL_SEG_NOTE ? 12 : 13);
        visit(seg, {x, y - half, x + width, y + half});
        x += width + px(SEG_GAP);
    }
}

// Returns the place and the branch of "+ Add a block" in each empty mouth.
static std::vector<std::pair<RECT, int>> emptyMouths(const PlBlock& block) {
    std::vector<std::pair<RECT, int>> mouths;
    auto add = [&](int branch, int top, int height) {
        int left = block.x + px(PL_INDENT + 8);
        mouths.push_back({{left, top + px(4), left + px(130), top + height - px(4)}, branch});
    };
    // An empty body alone is not enough: a height of 0 means that the block has no such mouth.
    if (block.mouth && block.node->body.empty()) add(PL_BODY, block.y + block.row, block.mouth);
    if (block.elseMouth && block.node->elseBody.empty())
        add(PL_ELSE, block.otherwiseY() + px(PL_OTHERWISE_H), block.elseMouth);
    return mouths;
}

// ---- painting ----

static COLORREF blockColour(const PlNode& node) {
    if (node.kind != "note") return plNodeColor(node);
    return C.light ? RGB(154, 159, 168) : RGB(107, 113, 121);
}

static COLORREF boxColour(const PlSeg& seg, COLORREF block) {
    switch (seg.kind) {
    case PL_SEG_SETTING: return plEdgeColor(block);
    case PL_SEG_NAME: return plIsBuiltin(U(seg.text)) ? PL_FILL_IN_BLUE : plCatColor("Variables");
    case PL_SEG_LIST: return plCatColor("Lists");
    default: return WHITE;
    }
}

// True if the blocks react to the pointer. They don't where the palette or a panel covers them.
static bool followsMouse(const PlLay& lay) {
    return lay.interactive && !lay.passive && !plDragging() && hovered(lay.visible);
}

// `hot`: the pointer is over the box, and a click would edit it.
static void drawBox(const PlSeg& seg, RECT r, COLORREF block, bool hot, unsigned char alpha) {
    COLORREF fill = boxColour(seg, block);
    // A white box has dark text and takes its edge and its tint under the pointer from the block.
    // A coloured box has white text, an edge made from its own fill, and gets lighter under the
    // pointer.
    bool white = fill == WHITE;
    float radius = (r.bottom - r.top) / 2.0f;
    fillR(r, radius, hot ? mix(fill, white ? block : WHITE, 0.16f) : fill, alpha);
    if (hot) strokeR(r, radius, WHITE, 2 * g_dpi);
    else strokeR(r, radius, plEdgeColor(white ? block : fill), g_dpi, alpha);
    txt(plSegText(seg), r, F[FONT_SMALL], white ? INK : WHITE, TEXT_CENTRE);
}

static void plDrawBlockSegs(const PlLay& lay, const PlBlock& block, COLORREF colour) {
    bool pointed = followsMouse(lay);
    forEachSeg(block, [&](const PlSeg& seg, RECT r) {
        if (seg.kind == PL_SEG_WORD) txt(seg.text, r, F[FONT_LABEL], WHITE, DT_VCENTER | DT_SINGLELINE | DT_NOCLIP);
        else if (seg.kind == PL_SEG_NOTE) txt(seg.text, r, F[FONT_SMALL], WHITE);
        else drawBox(seg, r, colour, pointed && seg.field >= 0 && hovered(r), lay.alpha);
    });
}

static void drawHeaderExtras(const PlBlock& block, COLORREF colour) {
    int right = block.x + block.width;
    if (std::string note = gv(*block.node, "note"); !note.empty())
        txt(plOneLine(note), {sentenceLeft(block), block.y + px(38), right - px(12), block.y + px(56)}, F[FONT_CAPTION],
            mix(colour, WHITE, 0.75f));
    if (block.foldable)
        icon(block.folded ? Ic::ChevronRight : Ic::ChevronDown, right - px(26), centreLine(block) - px(8), px(16),
             mix(colour, WHITE, 0.8f));
}

static void drawEmptyMouths(const PlLay& lay, const PlBlock& block, COLORREF colour) {
    for (auto [r, branch] : emptyMouths(block)) {
        // Asked for before the test below, even while the hint is invisible, because this call
        // also sets the value it moves towards. That is 0 once the pointer leaves or a drag
        // begins.
        float shown = animTo(rectKey(r), followsMouse(lay) && hovered(r), 140);
        if (shown <= 0.01f) continue;
        fillR(r, 6 * g_dpi, mix(C.nav, colour, 0.25f), (unsigned char)(200 * shown));
        txt(L"+ Add a block", r, F[FONT_CAPTION], mix(C.nav, C.textDim, shown), TEXT_CENTRE);
    }
}

void plDrawBlock(const PlLay& lay, const PlBlock& block) {
    const PlNode& node = *block.node;
    const PlKind* kind = plKindOf(node);
    COLORREF colour = blockColour(node);
    int right = block.x + block.width, centre = centreLine(block);

    if (lay.interactive) drawEmptyMouths(lay, block, colour); // first, because the tab in the mouth covers them
    plDrawShape(block.shape(), colour, plEdgeColor(colour), lay.alpha);
    icon(kind ? kind->icon : Ic::CodeXml, block.x + px(block.hat() ? 14 : 12), centre - px(9), px(18), WHITE);
    plDrawBlockSegs(lay, block, colour);
    if (block.hat()) drawHeaderExtras(block, colour);
    if (int y = block.otherwiseY(); block.elseMouth)
        txt(L"Otherwise", {block.x + px(14), y, right - px(20), y + px(PL_OTHERWISE_H)}, F[FONT_LABEL], WHITE);
    // The closing row is 26 high, so its middle is 13 above the bottom. An icon of 16 that starts
    // 21 above the bottom is centred there.
    if (plIsLoop(node.kind))
        icon(Ic::RotateCw, right - px(26), block.y + block.height - px(PL_ARM_H / 2 + 8), px(16),
             mix(colour, WHITE, 0.7f));
    if (lay.interactive && g_ped.panel == PL_PANEL_TEST && g_ped.testLit.count(block.path))
        fillCircle(right - px(block.hat() ? 35 : 8), centre, 4 * g_dpi, TESTED); // in an event, left of the chevron
}

void plDrawBlockMarks(const PlBlock& block) {
    bool selected = block.path == g_ped.selPath;
    // The error's path counts only if a check has run and left a message. If the block is selected
    // too, the error's colour wins, as there is only one outline.
    bool wrong = g_ped.checked && !g_ped.checkErr.empty() && block.path == g_ped.errPath;
    if (wrong || selected) plStrokeShape(block.shape(), wrong ? RED : SELECTED, 3 * g_dpi, 235);
    // Painting also records where the faulty block's first row is. Other blocks leave this value
    // alone.
    if (wrong) g_plErrRow = {block.x, block.y, block.x + block.width, block.y + block.row};
    if (int y = block.otherwiseY(); selected && g_ped.selElse && block.elseMouth)
        fillR({block.x + px(8), y + px(5), block.x + px(11), y + px(PL_OTHERWISE_H - 5)}, 1.5f * g_dpi, SELECTED);
}

// ---- the mouse ----

static void clickRow(const PlPath& path) {
    // Compared before plSelect() changes the selection. If the block's "Otherwise" row was
    // selected, this counts as a first click.
    bool again = path == g_ped.selPath && !g_ped.selElse;
    plSelect(path);
    if (again) plFocusFirst(); // a second click edits the block
}

static void editOperand(const PlPath& path, int field) {
    plSelect(path);
    g_ped.panel = PL_PANEL_EDIT;
    g_ped.focusField = field;
}

// Adds a hit region: of the "Otherwise" row, or of the block. From both, the user can drag the block or open a menu.
static void region(const PlBlock& block, RECT r, std::function<void(const PlPath&)> click, bool otherwise = false) {
    // Runs after this function has returned, so it owns a copy of the path and looks the node up
    // again. If that is gone, the click does nothing.
    auto clicked = [path = block.path, click = std::move(click)] {
        if (plAt(path)) click(path);
    };
    PlPath thing = block.path;
    // One more number tells the two kinds of row apart: 0 for the block, 1 for its "Otherwise"
    // row. All regions of the block itself share the same value.
    thing.push_back(otherwise);
    Hit* area =
        hit(r, about(thing, clicked), about(thing, [path = block.path, otherwise] { plRowMenu(path, otherwise); }));
    area->drag = [path = block.path, corner = POINT{block.x, block.y}](int x, int y) {
        plDragBlock(path, corner, {x, y});
    };
}

static void mouthRegions(const PlBlock& block) {
    int right = block.x + block.width, top = block.y + block.row, bottom = block.y + block.height;
    int elseTop = block.otherwiseY() + px(PL_OTHERWISE_H);
    auto select = [](const PlPath& path) { plSelect(path); };
    // Here and on the closing row a click only selects. Unlike in clickRow(), a second one doesn't
    // start editing.
    region(block, {block.x, top, block.x + px(PL_INDENT), bottom}, select); // the wall beside the mouths
    region(block, {block.x, bottom - px(PL_ARM_H), right, bottom}, select); // the row that closes the block
    if (block.elseMouth)
        region(
            block, {block.x, block.otherwiseY(), right, elseTop}, [](const PlPath& path) { plSelect(path, true); },
            true);
    for (auto [r, branch] : emptyMouths(block)) {
        PlPath thing = block.path;
        thing.push_back(branch);
        // This place takes a click but no drag and no menu. The target names a branch of this
        // block, so the new block goes into the mouth, not below the block.
        hit(r, about(thing, [target = PlTarget{.path = block.path, .branch = branch, .valid = true}](const RECT& r) {
                plQuickAdd(r, target, L"");
            }));
    }
}

void plBlockRegions(const PlLay& lay, const PlBlock& block) {
    if (plDragging()) return;
    int right = block.x + block.width, bottom = block.y + block.row;
    // An event's hat rises above y, so its region starts higher. The chevron and the boxes lie
    // inside this region and are added after it.
    region(block, {block.x, block.y - (block.hat() ? px(PL_HAT) : 0), right, bottom}, clickRow);
    // Only events can be folded, and they are at the top level, so the first number of the path is
    // enough.
    if (block.foldable)
        region(block, {right - px(36), block.y, right - px(2), bottom},
               [](const PlPath& path) { plToggleFold(path[0]); });
    if (block.mouth) mouthRegions(block);
    forEachSeg(block, [&](const PlSeg& seg, RECT r) {
        if (seg.kind == PL_SEG_WORD || seg.field < 0) return;
        region(block, r, [field = seg.field](const PlPath& path) { editOperand(path, field); });
        // This cuts r down to its visible part, so it must follow region(), which gets the whole
        // box. A box that is out of view gets no tip; a note can be clicked but has none either.
        if (seg.kind != PL_SEG_NOTE && IntersectRect(&r, &r, &lay.visible)) tip(r, L"Click to change it");
    });
}
