#include "plugins/canvas/drag.h"

#include "plugins/canvas/layout.h"
#include "plugins/program/editor/blocks.h"
#include "ui/window.h"

PlPath g_plDragPath;
bool g_plDragOne = false;
static std::string g_plDragNew; // for DRAG_NEW_BLOCK: a key of PL_KINDS
POINT g_plGrab{};
bool g_plSnapOk = false;
PlSlot g_plSnap;
int g_plGhostW = 0, g_plGhostH = 0;

// ---- picking up ----

void plDragBlock(const PlPath& path, POINT corner, POINT pointer) {
    if (!followPointer(DRAG_BLOCK, pointer)) return;
    g_plDragPath = path;
    g_plDragOne = held(VK_MENU) || held(VK_CONTROL); // Ctrl, too: on some desktops, dragging with Alt moves the window
    g_plGrab = {pointer.x - corner.x, pointer.y - corner.y};
}

void plDragNewBlock(const std::string& key, POINT corner, POINT pointer) {
    if (!followPointer(DRAG_NEW_BLOCK, pointer)) return;
    g_plDragNew = key;
    g_plDragPath.clear();
    // Wherever its row was pressed, the pointer holds the new block near its left end.
    g_plGrab = {std::min<int>(pointer.x - corner.x, px(60)), pointer.y - corner.y};
}

// ---- what is dragged ----

bool plDragging(const DragState& drag) {
    return drag.active && (drag.kind == DRAG_BLOCK || drag.kind == DRAG_NEW_BLOCK);
}

bool plIsDragged(const PlPath& path) {
    const PlPath& first = g_plDragPath;
    if (first.empty() || path.size() < first.size()) return false;
    if (!std::equal(first.begin(), first.end() - 1, path.begin())) return false;
    int index = path[first.size() - 1];
    // An event or a single block is dragged alone, other blocks with those below them in their list.
    return g_plDragOne || first.size() == 1 ? index == first.back() : index >= first.back();
}

bool plOverPalette(const DragState& drag) { return PtInRect(&g_plPal, {drag.curX, drag.curY}); }

POINT plDragCorner(const DragState& drag) { return {drag.curX - g_plGrab.x, drag.curY - g_plGrab.y}; }

PlNode plDragged(const DragState& drag) {
    PlNode stack;
    stack.kind = "stack";
    if (drag.kind == DRAG_NEW_BLOCK) {
        PlNode node = plNew(g_plDragNew, g_plSnapOk ? plOnOf(g_plSnap.path) : "");
        if (node.kind == "on") return node;
        stack.body.push_back(std::move(node));
    } else if (const PlNode* first = plAt(g_plDragPath)) {
        if (g_plDragPath.size() == 1) return *first; // an event
        const std::vector<PlNode>& list = *plListOf(g_plDragPath);
        stack.body.assign(first, g_plDragOne ? first + 1 : list.data() + list.size());
    }
    return stack;
}

// ---- aiming ----

// True if the dragged blocks may snap into a slot. Events may not, and nothing does over the palette.
static bool canSnap(const DragState& drag) {
    if (plOverPalette(drag)) return false;
    if (drag.kind == DRAG_NEW_BLOCK) return !g_plDragNew.starts_with("on:");
    return g_plDragPath.size() > 1 && plAt(g_plDragPath);
}

// True if a slot moves with the dragged blocks. So does the first slot of a loose stack that is dragged as a whole:
// otherwise the stack would snap back to the place that it has just left.
static bool movesWithDrag(const PlSlot& slot) {
    if (plIsDragged(slot.path)) return true;
    const PlNode* holder = slot.path.size() == 1 && slot.path[0] >= PL_DRAFT_TOP ? plAt(slot.path) : nullptr;
    return holder && g_plDragPath == plChild(slot.path, PL_BODY, 0) && (!g_plDragOne || holder->body.size() == 1);
}

static const PlSlot* nearestSlot(POINT corner) { // null if none is near enough
    const PlSlot* nearest = nullptr;
    int best = INT_MAX;
    for (const PlSlot& slot : g_plSlots) {
        int dx = abs(slot.x - corner.x), dy = abs(slot.y - corner.y), distance = 2 * dy + dx;
        if (dx > px(70) || dy > px(34) || distance >= best || movesWithDrag(slot)) continue;
        nearest = &slot;
        best = distance;
    }
    return nearest;
}

void plAimDrag(const DragState& drag) {
    g_plSnapOk = false;
    if (!plDragging(drag)) return;
    if (const PlSlot* slot = canSnap(drag) ? nearestSlot(plDragCorner(drag)) : nullptr) {
        g_plSnap = *slot;
        g_plSnapOk = true;
    }
    PlNode ghost = plDragged(drag);
    g_plGhostW = g_plSnapOk ? plStackWidth(ghost) : 0;
    g_plGhostH = (int)plLayStack({.draw = false}, ghost, {}, 0, 0);
}
