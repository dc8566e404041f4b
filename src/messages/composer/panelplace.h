// Where the emoji and GIF pickers open, and what both have on top: the search box and the tabs between them.
// Called by the two pickers.
// UI thread.
#pragma once
#include <functional>
#include <string>

#include "ui/action.h"
#include "ui/overlay.h"

POINT panelPlace(RECT anchor, int w, int h); // below the anchor or above it, inside the screen

RECT panelSearch(RECT client, const Overlay* o, const wchar_t* hint, bool tabs, COLORREF outline);
void panelTabs(RECT search, bool gifs, Action other); // `gifs`: the GIF tab is the current one
