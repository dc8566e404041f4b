// Dragging blocks: what is in the hand, and where it would land. The drop itself is plFinishDrag() of plugins.h.
// Called by the regions of blocks and of the palette, the layout, and the canvas's painter. UI thread only.
// The document stays as it is until the drop: the layout merely leaves out what is dragged.
#pragma once
#include "plugins/canvas/view.h"
#include "ui/drag.h"

extern PlPath g_plDragPath; // DRAG_BLOCK: the block or event that was picked up
extern bool g_plDragOne;    // without the blocks below it: Alt or Ctrl was held
extern POINT g_plGrab;      // the pointer, from the corner of the first row

// Set by plAimDrag()
extern bool g_plSnapOk;
extern PlSlot g_plSnap; // while g_plSnapOk
extern int g_plGhostW, g_plGhostH;

// For the `drag` of regions. `corner`: of the block's first row at the press.
void plDragBlock(const PlPath& path, POINT corner, POINT pointer);
void plDragNewBlock(const std::string& key, POINT corner, POINT pointer);

bool plDragging(const DragState& drag = g_drag); // blocks, and far enough to be no click
bool plIsDragged(const PlPath& path);            // in the hand, or inside a block that is
bool plOverPalette(const DragState& drag);
POINT plDragCorner(const DragState& drag);

// A copy of what is in the hand: an event, or blocks as a loose stack. That has none when they have gone meanwhile.
PlNode plDragged(const DragState& drag);

void plAimDrag(const DragState& drag); // chooses among the slots of the last frame, and measures the ghost
