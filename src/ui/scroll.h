// Scrolling: ten offsets shared by the whole program, the areas of this frame, and their scrollbars.
// Painters declare an area and draw their content shifted by its offset; wheel and thumb move it. UI thread only.
// The frame painter lets g_scroll glide toward g_scrollTo: write the target, and both only to jump.
#pragma once
#include <vector>

#include "platform/platform.h"

enum : int {
    SCROLL_RAIL = 0,
    SCROLL_SIDEBAR = 1,
    SCROLL_MESSAGES = 2, // counts up from the newest message
    SCROLL_MEMBERS = 3,
    SCROLL_FRIENDS = 4,
    SCROLL_SETTINGS = 5, // main column of the settings and the plugin maker
    SCROLL_START = 6,    // sign-in screens
    SCROLL_PANEL = 7,    // side panels of the plugin maker
    SCROLL_DIALOG = 8,   // a dialog's card that is taller than the window
    SCROLL_PANEL2 = 9,
    SCROLL_COUNT = 10,
};

struct ScrollArea {
    RECT rect{};
    int id = 0;
    int max = 0; // content height minus visible height
};

extern float g_scroll[SCROLL_COUNT];   // what painters draw with
extern float g_scrollTo[SCROLL_COUNT]; // where it glides to
extern std::vector<ScrollArea> g_scrollAreas;

void scrollArea(const RECT& r, int id, int max); // also keeps both offsets inside [0, max]
void drawScrollbars(bool interactive);
