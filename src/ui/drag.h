// Dragging a row, an icon or a block from one place to another.
// Rows start a drag from their hit region and painters draw its feedback; app/drop completes it. UI thread only.
// A press that never becomes active is a click.
#pragma once
#include <vector>

#include "platform/platform.h"

// DragState::kind
enum : int {
    DRAG_NONE = 0,
    DRAG_ROLE = 1,
    DRAG_SIDEBAR = 2, // a channel or category
    DRAG_RAIL = 3,    // a server
    DRAG_TEXT = 4,    // marks what it passes
    DRAG_BLOCK = 20,  // on the plugin canvas
    DRAG_NEW_BLOCK = 21,
    DRAG_CANVAS = 22, // moves the canvas itself
};

struct DragState {
    int kind = DRAG_NONE;
    long long id = 0;
    int startY = 0;
    int curX = 0, curY = 0;
    int startX = 0;
    bool active = false;  // moved far enough
    bool carried = false; // so far that putting it back is no click
};
extern DragState g_drag;
extern int g_dragSession; // counts presses: tells a new drag from the old one

// For the `drag` of regions: begins a drag or goes on with it. True at the press.
bool followPointer(int kind, POINT pointer, long long id = 0);

// Said in each frame by the painter of a list that takes drops of this kind. A drop counts over its list only: beside
// it, or once the list is gone, letting go means "leave it". The list with this scroll offset moves on under what is
// held at its upper or lower edge.
void takeDrops(int kind, const RECT& list, int scroll = -1);
// The same for one direction of any other area: how far it moves in this frame.
float scrollAtEdge(int pointer, int low, int high);
void forgetDropLists(); // a new frame of the main window begins
bool overDropList(const DragState& drag = g_drag);

// The rows of a list that can be reordered, as drawn in this frame, from top to bottom.
struct DragSlot {
    long long id = 0;
    int top = 0, bottom = 0;
};
extern std::vector<DragSlot> g_roleSlots, g_sideSlots, g_guildSlots;
