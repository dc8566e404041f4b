// The popups of the canvas: the menus of a row and of the background, and quick add, the list of all kinds of block.
// Called by right clicks, the toolbar, Ctrl+K and letters typed on the canvas. UI thread only.
// When a row is chosen, it acts on the block that is selected then.
#pragma once
#include "plugins/canvas/selection.h"

void plRowMenu(const PlPath& path, bool otherwise); // selects the row first
void plCanvasMenu();
void plQuickAdd(RECT anchor, PlTarget target, const std::wstring& query);
