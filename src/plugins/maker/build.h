// The Build tab: toolbar, palette, canvas or code, side panel and status bar, and how they share the room.
// The maker's frame calls plPaintBuild(), which calls the others, each frame. UI thread only.
// They are declared in the order in which they are painted.
#pragma once
#include "platform/platform.h"

// `r` is the maker without its title bar. `titleX` is where the title begins, and with it the toolbar.
void plPaintBuild(RECT r, int titleX);

// Both are as wide as the maker. plPaintBuild() draws the lines between all of these regions.
void plPaintToolbar(RECT bar, int titleX);
void plPaintStatusBar(RECT bar);

// Not in code mode.
void plPaintCanvas(RECT canvas); // chooses the drop slot among those of the last frame, then lays everything out again
void plPaintPalette(RECT palette);
void plPaintDrag(RECT body); // the dragged blocks, also over the side panel, and "Drop to delete" on the palette
