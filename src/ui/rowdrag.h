// Dragging the rows of a list to another place. finishDrag (app/drop) carries out a drop.
// Called by the painters of such lists. UI thread.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "ui/drag.h"

// Returns the callback for Hit::drag of a row. `kind`: DRAG_RAIL, DRAG_SIDEBAR or DRAG_ROLE.
std::function<void(int x, int y)> rowDrag(int kind, long long id);

int dropLineY(const std::vector<DragSlot>& slots); // y at which the dragged row would be inserted, or -1
// Paints a line there, and a label with `title` at the pointer. Nothing unless a row of this kind is being dragged.
void paintDragGhost(const std::vector<DragSlot>& slots, int kind, int x, int w, const std::wstring& title);
