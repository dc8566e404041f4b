// What the emoji and GIF pickers have in common: their position, the search box and the tabs.
// Called by the two pickers. UI thread.
#pragma once
#include "ui/action.h"
#include "ui/overlay.h"

POINT panelPlace(RECT anchor, int w, int h); // below the anchor or, without room there, above it; inside the screen

RECT panelSearch(RECT client, const Overlay* o, const wchar_t* hint, bool tabs, COLORREF outline);
void panelTabs(RECT search, bool gifs, Action other); // `gifs`: the GIF tab is selected
