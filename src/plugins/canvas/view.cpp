#include "plugins/canvas/view.h"

#include "base/text.h"
#include "plugins/canvas/state.h"
#include "ui/window.h"

std::vector<PlRowInfo> g_plRows;
std::vector<PlStackBox> g_plStacks;
RECT g_plView{};
POINT g_plOrg{};
RECT g_plAddBtn{};
bool g_plReveal = false;

POINT plCanvasPoint(POINT inWindow) {
    return {(int)lroundf((inWindow.x - g_plOrg.x) / g_dpi), (int)lroundf((inWindow.y - g_plOrg.y) / g_dpi)};
}

void plSetPlace(PlNode& entry, POINT onCanvas) {
    entry.args["x"] = std::to_string(onCanvas.x);
    entry.args["y"] = std::to_string(onCanvas.y);
}

void plFreezePositions() {
    for (const PlStackBox& stack : g_plStacks) {
        PlNode* event = stack.top < PL_DRAFT_TOP ? plTop(stack.top) : nullptr;
        if (event && gv(*event, "x").empty()) plSetPlace(*event, plCanvasPoint({stack.x, stack.y}));
    }
}

static POINT belowEverything() {
    constexpr int GAP = 48;
    auto lowest = std::ranges::max_element(g_plStacks, {}, [](const PlStackBox& stack) { return stack.box.bottom; });
    if (lowest == g_plStacks.end()) return {};
    POINT corner = plCanvasPoint({lowest->x, lowest->box.bottom});
    return {corner.x, corner.y + GAP};
}

void plPlaceNew(PlNode& entry, const PlNode* near) {
    constexpr int STEP = 40;
    if (near && !gv(*near, "x").empty())
        plSetPlace(entry, {(int)toI(gv(*near, "x")) + STEP, (int)toI(gv(*near, "y")) + STEP});
    else plSetPlace(entry, belowEverything());
    plFreezePositions(); // last: `near` may be one of those that float
}
