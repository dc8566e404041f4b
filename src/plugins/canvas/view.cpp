/*
 * Converts between pixels of the window and the canvas's unscaled units, and reads and writes the
 * places of entries. An empty "x" means that an entry has no place yet. New and frozen places are
 * worked out from the rectangles of the last frame, so they match what the user sees.
 */
#include "plugins/canvas/view.h"

#include "base/text.h"
#include "modals/stack.h"
#include "plugins/canvas/state.h"
#include "plugins/program/model/numbers.h"
#include "ui/anim.h"
#include "ui/window.h"

std::vector<PlRowInfo> g_plRows;
std::vector<PlStackBox> g_plStacks;
std::vector<PlSlot> g_plSlots;
RECT g_plErrRow{};
RECT g_plPal{};
RECT g_plView{};
POINT g_plOrg{};
RECT g_plAddBtn{};
bool g_plReveal = false;

bool plCanvasShows() {
    return g_mo.kind == Mo::PluginMaker && g_moStack.empty() && g_ped.open && g_ped.tab == PL_TAB_BUILD &&
           !g_ped.codeMode;
}

void plPanHome() {
    g_ped.panTo = {};
    startAnim();
}

POINT plCanvasPoint(POINT inWindow) {
    // At scale 1.5 with the origin at x = 100, window x 250 becomes (250 - 100) / 1.5 = 100.
    return {(int)lroundf((inWindow.x - g_plOrg.x) / g_dpi), (int)lroundf((inWindow.y - g_plOrg.y) / g_dpi)};
}

POINT plWindowPoint(POINT onCanvas) { return {g_plOrg.x + px(onCanvas.x), g_plOrg.y + px(onCanvas.y)}; }

POINT plPlaceOf(const PlNode& entry) {
    auto read = [&](const char* key) {
        // Limited on reading, because plSetPlace() stores what it is given.
        return (int)std::clamp<double>(toI(gv(entry, key)), PL_CANVAS_PLACE.min, PL_CANVAS_PLACE.max);
    };
    return {read("x"), read("y")};
}

void plSetPlace(PlNode& entry, POINT onCanvas) {
    entry.args["x"] = std::to_string(onCanvas.x);
    entry.args["y"] = std::to_string(onCanvas.y);
}

void plFreezePositions(bool pushed) {
    for (const PlStackBox& stack : g_plStacks) {
        PlNode* entry = plTop(stack.top);
        if (entry && (pushed || gv(*entry, "x").empty())) plSetPlace(*entry, plCanvasPoint({stack.x, stack.y}));
    }
}

static POINT belowEverything() {
    constexpr int GAP = 48;
    auto lowest = std::ranges::max_element(g_plStacks, {}, [](const PlStackBox& stack) { return stack.box.bottom; });
    // Nothing was drawn, so the new entry goes to (0, 0).
    if (lowest == g_plStacks.end()) return {};
    POINT corner = plCanvasPoint({lowest->x, lowest->box.bottom});
    return {corner.x, corner.y + GAP};
}

void plPlaceNew(PlNode& entry, const PlNode* near) {
    // It gets the same coordinates as `near`, not lower ones.
    if (near && !gv(*near, "x").empty()) plSetPlace(entry, plPlaceOf(*near));
    else plSetPlace(entry, belowEverything());
    plFreezePositions(); // last, because it may give `near` a place, too
}
