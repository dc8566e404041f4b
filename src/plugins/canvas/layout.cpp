// Heights depend only on the tree, so all blocks are placed in each frame, but only visible ones get a sentence.
#include "plugins/canvas/layout.h"

#include "plugins/canvas/block.h"
#include "plugins/canvas/drag.h"
#include "plugins/canvas/state.h"
#include "plugins/canvas/view.h"
#include "plugins/program/editor/blocks.h"
#include "ui/theme.h"
#include "ui/window.h"

#include <optional>

namespace {

constexpr float ROW_H = 42, HEADER_H = 48, HEADER_WITH_NOTE_H = 64, EMPTY_MOUTH_H = 26;

// What is needed while one event or loose stack is laid out.
struct Placing {
    const PlLay& lay;
    PlPath path;                          // of the current node
    std::vector<PlSlot>* slots = nullptr; // null if none are wanted
    bool opensGap = false;                // leaves a gap where the dragged blocks would be inserted

    std::vector<PlBlock> blocks = {}; // each one before the blocks inside it
    std::optional<POINT> gap = {};

    int plLayNode(const PlNode& node, int x, int y); // places a block with all that is inside it; returns the height
    int plLayList(const std::vector<PlNode>& list, int branch, int x, int y);
    int stack(const PlNode& entry, int x, int y) {
        return entry.kind == "stack" ? plLayList(entry.body, PL_BODY, x, y) : plLayNode(entry, x, y);
    }
};

// Places the blocks below each other, and returns their height. Blocks can be dropped before each one and at the end.
int Placing::plLayList(const std::vector<PlNode>& list, int branch, int x, int y) {
    bool lifts = lay.interactive && !lay.passive && plDragging(); // leaves out the dragged blocks
    int top = y;
    for (int i = 0;; i++) {
        if (slots) slots->push_back({path, branch, i, x, y});
        if (opensGap && g_plSnap.index == i && g_plSnap.branch == branch && g_plSnap.path == path) {
            gap = {x, y};
            y += g_plGhostH;
        }
        if (i == (int)list.size()) return y - top;
        path.insert(path.end(), {branch, i});
        if (!lifts || !plIsDragged(path)) y += plLayNode(list[i], x, y);
        path.resize(path.size() - 2);
    }
}

int Placing::plLayNode(const PlNode& node, int x, int y) {
    size_t at = blocks.size();
    PlBlock& block = blocks.emplace_back(PlBlock{.node = &node, .path = path, .x = x, .y = y, .segs = {}});
    if (block.hat()) {
        block.foldable = lay.interactive && path.size() == 1;
        block.folded = block.foldable && g_ped.folded.count(path[0]);
        int row = block.height = block.row = px(gv(node, "note").empty() ? HEADER_H : HEADER_WITH_NOTE_H);
        return block.folded ? row : row + plLayList(node.body, PL_BODY, x, y + row);
    }
    int height = block.height = block.row = px(ROW_H);
    if (!plHasKids(node)) return height;

    // `block` is invalid from here on, because the vector grows.
    auto mouth = [&](const std::vector<PlNode>& list, int branch) {
        int inside = std::max(plLayList(list, branch, x + px(PL_INDENT), y + height), px(EMPTY_MOUTH_H));
        height += inside;
        return inside;
    };
    blocks[at].mouth = mouth(node.body, PL_BODY);
    if (node.kind == "if" && (!node.elseBody.empty() || gv(node, "els") == "1")) {
        height += px(PL_OTHERWISE_H);
        blocks[at].elseMouth = mouth(node.elseBody, PL_ELSE);
    }
    return blocks[at].height = height + px(PL_ARM_H);
}

void recordRows(const std::vector<PlBlock>& blocks) {
    for (const PlBlock& block : blocks) {
        g_plRows.push_back({block.path, false, block.y, block.row, block.x});
        if (block.elseMouth) g_plRows.push_back({block.path, true, block.otherwiseY(), px(PL_OTHERWISE_H), block.x});
    }
}

// Returns the blocks that are visible in this area, and measures them.
std::vector<const PlBlock*> visibleOf(std::vector<PlBlock>& blocks, const RECT& view) {
    std::vector<const PlBlock*> visible;
    for (PlBlock& block : blocks) {
        int top = block.y - (block.hat() ? px(PL_HAT) : 0), bottom = block.y + block.height + px(PL_TAB + 2);
        if (bottom <= view.top || top >= view.bottom || block.x >= view.right) continue;
        plMeasureBlock(block);
        if (block.x + block.width + px(2) > view.left) visible.push_back(&block);
    }
    return visible;
}

void drawGap(POINT at) { // a grey block with a tab, without a hat
    PlShape shape{false, false, float(at.x), float(at.y), float(std::max(px(80), g_plGhostW)), {float(g_plGhostH)}, {}};
    plDrawShape(shape, C.light ? RGB(184, 188, 196) : RGB(85, 90, 99), C.border, 150);
}

// Draws wide outlines, a little lower than the block: a rectangle's shadow would not fit the uneven edge of a stack.
void drawShadow(const PlBlock& block) {
    PlShape shape = block.shape();
    shape.y += px(4);
    for (float width : {16, 8}) plStrokeShape(shape, BLACK, width * g_dpi, C.light ? 10 : 24);
}

void paint(const PlLay& lay, Placing& placed) {
    std::vector<const PlBlock*> visible = visibleOf(placed.blocks, lay.visible);
    if (placed.gap) drawGap(*placed.gap);
    if (lay.lifted)
        for (const PlBlock* block : visible) drawShadow(*block);
    for (const PlBlock* block : visible) {
        plDrawBlock(lay, *block);
        if (lay.interactive && !lay.passive) plBlockRegions(lay, *block);
    }
    if (lay.interactive)
        for (const PlBlock* block : visible) plDrawBlockMarks(*block);
}

int widthOf(const PlNode& node) {
    PlBlock block;
    block.node = &node;
    plMeasureBlock(block);
    return block.width;
}

} // namespace

float plLayStack(const PlLay& lay, const PlNode& entry, const PlPath& path, float x, float y) {
    int left = (int)lroundf(x), top = (int)lroundf(y);
    bool takesDrops = lay.interactive && lay.draw && !lay.passive;
    bool hasGap = takesDrops && g_plSnapOk && !path.empty() && g_plSnap.path[0] == path[0];

    // Slots are placed as if there was no gap: otherwise it would move its slot away from the pointer, and flicker.
    if (hasGap) Placing{lay, path, &g_plSlots}.stack(entry, left, top);
    Placing placed{lay, path, takesDrops && !hasGap ? &g_plSlots : nullptr, hasGap};
    int height = placed.stack(entry, left, top);
    if (lay.interactive) recordRows(placed.blocks);
    if (lay.draw) paint(lay, placed);
    return float(height);
}

int plStackWidth(const PlNode& entry) {
    int width = entry.kind == "stack" ? 0 : widthOf(entry);
    for (const PlNode& block : entry.body) width = std::max(width, widthOf(block));
    return width;
}
