/*
 * Gives list rows their drag callback and paints the drag while it lasts. The callback passes the
 * pointer to followPointer; the painting reads the shared g_drag, so the line and the label follow
 * its latest position.
 */
#include "ui/rowdrag.h"

#include "ui/ui.h"

std::function<void(int, int)> rowDrag(int kind, long long id) {
    return [kind, id](int x, int y) { followPointer(kind, {x, y}, id); };
}

// Needs the slots from top to bottom. With rows at 0-40, 40-80 and 80-120 and the pointer at 70,
// the third is the first whose middle lies below, so the line is at 80.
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
    // Half of the label's height of 34, so the pointer stays at its middle; sideways the label
    // stays within the list.
    int top = g_drag.curY - px(17);
    RECT label{x + px(10), top, x + w - px(10), top + px(34)};
    shadow(label, 9 * g_dpi, px(12), 120);
    fillR(label, 9 * g_dpi, C.raised);
    strokeR(label, 9 * g_dpi, C.accent);
    icon(Ic::Ellipsis, label.left + 8 * g_dpi, label.top + 8 * g_dpi, 18 * g_dpi, C.textMuted);
    txt(title, {label.left + px(32), label.top, label.right - px(8), label.bottom}, F[FONT_LABEL], C.text);
    g_animating = true;
}
