// Dragging a row, an icon or a block from one place to another.
// Called by the `drag` of hit regions and by painters, which show what is dragged; app/drop does the rest. UI thread
// only. A press that never becomes active is a click.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "platform/platform.h"

// DragState::kind
enum : int {
    DRAG_NONE = 0,
    DRAG_ROLE = 1,
    DRAG_SIDEBAR = 2, // a channel or category
    DRAG_RAIL = 3,    // a server
    DRAG_TEXT = 4,    // selects text
    DRAG_BLOCK = 20,  // on the plugin canvas
    DRAG_NEW_BLOCK = 21,
    DRAG_CANVAS = 22, // scrolls the canvas
};

struct DragState {
    int kind = DRAG_NONE;
    long long id = 0; // of the role, channel, category or server that is dragged
    int startY = 0;
    int curX = 0, curY = 0; // where the pointer is now
    int startX = 0;
    bool active = false;  // the pointer has moved far enough for a drag
    bool carried = false; // it has moved far, so its release is no click
};
extern DragState g_drag;
extern int g_dragSession; // counts presses, which tells a new drag from the last one

// For the `drag` of regions: begins or continues a drag. Returns true at the press.
bool followPointer(int kind, POINT pointer, long long id = 0);

// Called in each frame by the painter of a list that accepts drops of this kind. Anywhere else a drop changes nothing.
// `scroll` is the number of the list's scroll area: it scrolls while something is held at its upper or lower edge.
void takeDrops(int kind, const RECT& list, int scroll = -1);
// Returns how far any other area has to scroll in this frame: 0 unless the pointer is near `low` or `high`.
float scrollAtEdge(int pointer, int low, int high);
void forgetDropLists(); // called when a frame of the main window begins, and before its dialogs
bool overDropList(const DragState& drag = g_drag);

// The rows of a list that can be reordered, as drawn in this frame, from top to bottom.
struct DragSlot {
    long long id = 0;
    int top = 0, bottom = 0;
};
extern std::vector<DragSlot> g_roleSlots, g_sideSlots, g_guildSlots;

// Returns the callback for Hit::drag of a row. `kind`: DRAG_RAIL, DRAG_SIDEBAR or DRAG_ROLE.
std::function<void(int x, int y)> rowDrag(int kind, long long id);

int dropLineY(const std::vector<DragSlot>& slots); // y at which the dragged row would be inserted, or -1
// Paints a line there, and a label with `title` at the pointer. Nothing unless a row of this kind is being dragged.
void paintDragGhost(const std::vector<DragSlot>& slots, int kind, int x, int w, const std::wstring& title);
