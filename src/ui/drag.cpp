/*
 * Keeps the one drag in progress in g_drag and helps lists to show it. Pointer positions enter
 * through followPointer, which decides when a press has become a drag. A list's painter registers
 * its rectangle with takeDrops, and overDropList looks it up by the kind being dragged. Rectangles
 * count until forgetDropLists clears them, so lists must register again afterwards.
 */
#include "ui/drag.h"

#include <map>

#include "ui/anim.h"
#include "ui/draw.h"
#include "ui/frame.h"
#include "ui/icons.h"
#include "ui/scroll.h"
#include "ui/text.h"
#include "ui/theme.h"

DragState g_drag;
int g_dragSession = 0;
std::vector<DragSlot> g_roleSlots, g_sideSlots, g_guildSlots;

bool followPointer(int kind, POINT pointer, long long id) {
    // Differs from the initial g_dragSession of 0, so the first call counts as a press. The
    // exchange comes before the || so that the new session is stored in either case.
    static int session = -1;
    const bool press = std::exchange(session, g_dragSession) != g_dragSession || g_drag.kind != kind;
    if (press) g_drag = {.kind = kind, .id = id, .startY = pointer.y, .startX = pointer.x};
    g_drag.curX = pointer.x;
    g_drag.curY = pointer.y;
    const int way = std::max(std::abs(pointer.x - g_drag.startX), std::abs(pointer.y - g_drag.startY));
    // Both flags stay set once reached: moving back to the start doesn't end the drag.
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

// ---- the rows of a list ----

std::function<void(int, int)> rowDrag(int kind, long long id) {
    return [kind, id](int x, int y) { followPointer(kind, {x, y}, id); };
}

// The line goes to the top of the first other row whose middle is below the pointer. With rows at
// 0 to 40 and 40 to 80 and the pointer at 50, the middles are 20 and 60, so it is at 40. Past the
// last row it is at that row's bottom.
int dropLineY(const std::vector<DragSlot>& slots) {
    int y = -1;
    for (const DragSlot& slot : slots) {
        if (slot.id == g_drag.id) continue;
        if ((slot.top + slot.bottom) / 2 > g_drag.curY) return slot.top;
        y = slot.bottom;
    }
    return y;
}

void paintDragGhost(const std::vector<DragSlot>& slots, int kind, int x, int w, const std::wstring& title) {
    if (g_drag.kind != kind || !g_drag.active) return;
    int line = overDropList() ? dropLineY(slots) : -1;
    if (line >= 0) {
        int top = line - px(2);
        fillR({x, top, x + w, top + px(3)}, 1.5f * g_dpi, C.accent);
        fillCircle(float(x), float(line), 4 * g_dpi, C.accent);
    }
    int top = g_drag.curY - px(17);
    RECT label{x + px(10), top, x + w - px(10), top + px(34)};
    shadow(label, 9 * g_dpi, px(12), 120);
    fillR(label, 9 * g_dpi, C.raised);
    strokeR(label, 9 * g_dpi, C.accent);
    icon(Ic::Ellipsis, label.left + 8 * g_dpi, label.top + 8 * g_dpi, 18 * g_dpi, C.textMuted);
    txt(title, {label.left + px(32), label.top, label.right - px(8), label.bottom}, F[FONT_LABEL], C.text);
    g_animating = true;
}
