#include "ui/drag.h"

#include <map>

#include "ui/frame.h"
#include "ui/scroll.h"

DragState g_drag;
int g_dragSession = 0;
std::vector<DragSlot> g_roleSlots, g_sideSlots, g_guildSlots;

bool followPointer(int kind, POINT pointer, long long id) {
    static int session = -1;
    const bool press = std::exchange(session, g_dragSession) != g_dragSession || g_drag.kind != kind;
    if (press) g_drag = {.kind = kind, .id = id, .startY = pointer.y, .startX = pointer.x};
    g_drag.curX = pointer.x;
    g_drag.curY = pointer.y;
    const int way = std::max(std::abs(pointer.x - g_drag.startX), std::abs(pointer.y - g_drag.startY));
    g_drag.active |= way > px(6);
    g_drag.carried |= way > px(60);
    return press;
}

static std::map<int, RECT> g_lists; // by DragState::kind

void takeDrops(int kind, const RECT& list, int scroll) {
    g_lists[kind] = list;
    // Only if it was carried: after a press near an edge the pointer may just have slipped.
    const bool carries = scroll >= 0 && g_drag.kind == kind && g_drag.carried && overDropList();
    if (carries) g_scrollTo[scroll] += scrollAtEdge(g_drag.curY, list.top, list.bottom);
}

float scrollAtEdge(int pointer, int low, int high) {
    const int edge = px(36);
    const float step = px(9) * g_frameDt * 60 / 1000; // the same speed at every frame rate
    return pointer < low + edge ? -step : pointer > high - edge ? step : 0;
}

void forgetDropLists() { g_lists.clear(); }

bool overDropList(const DragState& drag) {
    auto list = g_lists.find(drag.kind);
    if (list == g_lists.end()) return false;
    RECT r = list->second;
    InflateRect(&r, px(40), px(40)); // the pointer may be a little beside the list
    return PtInRect(&r, {drag.curX, drag.curY});
}
