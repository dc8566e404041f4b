// The Build tab: toolbar, palette, canvas or code, side panel and status bar, and how they share the room.
// The maker's frame calls plPaintBuild(), which calls the others, each frame. UI thread only.
// They stand here in the order in which they are painted.
#pragma once
#include "platform/platform.h"

// `r`: all of the maker below its title bar. `x0`: where the title begins, and with it the toolbar.
void plPaintBuild(RECT r, int x0);

// Both are as wide as the maker. The lines between all of these regions are plPaintBuild()'s.
void plPaintToolbar(RECT bar, int x0);
void plPaintStatusBar(RECT bar);

// With blocks only.
void plPaintCanvas(RECT canvas); // chooses the drop slot from the last frame's, then lays everything out anew
void plPaintPalette(RECT palette);
void plPaintDrag(RECT body); // over the side panel too: the palette's "Drop to delete", and the ghost
