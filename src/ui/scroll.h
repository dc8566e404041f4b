// Scrolling: ten offsets shared by the whole program, the areas of this frame, and their scrollbars.
// Painters declare an area and draw their content shifted by its offset; wheel and thumb move it. UI thread only.
// The frame painter lets g_scroll glide toward g_scrollTo: write the target, and both only to jump.
#pragma once
#include <vector>

#include "platform/platform.h"

enum : int {
    ScrollRail = 0,
    ScrollSidebar = 1,
    ScrollMessages = 2, // counts up from the newest message
    ScrollMembers = 3,
    ScrollFriends = 4,
    ScrollSettings = 5, // main column of the settings and the plugin maker
    ScrollStart = 6,    // sign-in screens
    ScrollPanel = 7,    // side panels of the plugin maker
    ScrollPanel2 = 9,
    ScrollCount = 10,
};

struct ScrollArea {
    RECT rect{};
    int id = 0;
    int max = 0; // content height minus visible height
};

extern float g_scroll[ScrollCount];   // what painters draw with
extern float g_scrollTo[ScrollCount]; // where it glides to
extern std::vector<ScrollArea> g_scrollAreas;

void scrollArea(const RECT& r, int id, int max); // also keeps both offsets inside [0, max]
void drawScrollbars(bool interactive);
