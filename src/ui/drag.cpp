#include "ui/drag.h"

#include <map>

#include "ui/window.h"

DragState g_drag;
int g_dragSession = 0;
std::vector<DragSlot> g_roleSlots, g_sideSlots, g_guildSlots;

static std::map<int, RECT> g_lists; // by DragState::kind

void takeDrops(int kind, const RECT& list) { g_lists[kind] = list; }
void forgetDropLists() { g_lists.clear(); }

bool overDropList(const DragState& drag) {
    auto list = g_lists.find(drag.kind);
    if (list == g_lists.end()) return false;
    RECT r = list->second;
    InflateRect(&r, px(40), px(40)); // a hand does not keep to a column
    return PtInRect(&r, {drag.curX, drag.curY});
}
