// Where the last frame put things on the canvas: keys, menus and drops act on what the author last saw.
// The canvas's painter fills it in every frame with blocks; edits and keys read it. UI thread only.
// Rectangles and rows are in pixels of the window. An entry's "x" and "y" are in canvas units: unscaled, from g_plOrg.
#pragma once
#include "platform/platform.h"
#include "plugins/canvas/paths.h"

struct PlRowInfo {
    PlPath path;
    bool otherwise = false; // the If's "Otherwise" row
    int y = 0, h = 0, x = 0;
};
extern std::vector<PlRowInfo> g_plRows; // from top to bottom, off screen too; an "Otherwise" directly follows its If

struct PlStackBox {
    int top = 0; // number of the event or loose stack
    RECT box{};  // all of it, with its hat
    int x = 0, y = 0;
};
extern std::vector<PlStackBox> g_plStacks;

extern RECT g_plView;   // the canvas
extern POINT g_plOrg;   // where its (0, 0) lies
extern RECT g_plAddBtn; // the toolbar's "Add block"
extern bool g_plReveal; // asks the next frame to bring the selected row into view

POINT plCanvasPoint(POINT inWindow);
void plSetPlace(PlNode& entry, POINT onCanvas);

// Events without a place float in a column. This pins them where they were drawn, before another comes or moves.
void plFreezePositions();

// Gives a new event its place: beside `near` when that has one, else below everything.
void plPlaceNew(PlNode& entry, const PlNode* near);
