// Dragging blocks: what is dragged, and where it would be inserted. The drop itself is plFinishDrag() in plugins.h.
// Called by the hit regions of blocks and of the palette, the layout, and the canvas's painter. UI thread only.
// The document does not change until the drop: the layout only leaves out what is dragged.
#pragma once
#include "plugins/canvas/view.h"
#include "ui/drag.h"

extern PlPath g_plDragPath; // the block or event under the pointer at the press; empty for a new one from the palette
extern bool g_plDragOne;    // only that block, without those below it: Alt or Ctrl was held
extern POINT g_plGrab;      // position of the pointer, relative to the corner of the first row

// Set by plAimDrag()
extern bool g_plSnapOk;            // the dragged blocks would be inserted at g_plSnap
extern PlSlot g_plSnap;            // valid while g_plSnapOk
extern int g_plGhostW, g_plGhostH; // size of the dragged blocks; width 0 without g_plSnapOk

// Called by the `drag` of hit regions. `corner` is that of the block's first row at the press.
void plDragBlock(const PlPath& path, POINT corner, POINT pointer);
void plDragNewBlock(const std::string& key, POINT corner, POINT pointer);

bool plDragging(const DragState& drag = g_drag); // true while blocks are dragged, once it can't be a click
bool plIsDragged(const PlPath& path);            // true for a dragged block and for all that is inside it
bool plOverPalette(const DragState& drag);
POINT plDragCorner(const DragState& drag);

// Returns a copy of what is dragged: an event, or blocks as a loose stack. The stack is empty if they no longer exist.
PlNode plDragged(const DragState& drag);

void plAimDrag(const DragState& drag); // sets the four variables above, from the slots of the last frame
