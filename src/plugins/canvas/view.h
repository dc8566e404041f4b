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

// A place where dragged blocks can land.
struct PlSlot {
    PlPath path; // of the node whose list it lies in
    int branch = PL_BODY;
    int index = 0;    // counts the blocks that are being dragged, too
    int x = 0, y = 0; // where the first of them would begin
};
extern std::vector<PlSlot> g_plSlots;

extern RECT g_plErrRow; // first row of the block that the check points at; empty while it does not show
extern RECT g_plPal;    // the palette: what is dropped there is deleted
extern RECT g_plView;   // the canvas
extern POINT g_plOrg;   // where its (0, 0) lies
extern RECT g_plAddBtn; // the toolbar's "Add block"
extern bool g_plReveal; // asks the next frame to bring the selected row into view

bool plCanvasShows(); // and nothing lies over it
void plPanHome();     // the canvas glides back to its start

POINT plCanvasPoint(POINT inWindow);
POINT plWindowPoint(POINT onCanvas);
POINT plPlaceOf(const PlNode& entry);
void plSetPlace(PlNode& entry, POINT onCanvas);

// Events without a place float in a column. This pins them where they were drawn, before another comes or moves; for a
// move also those that stand lower than their place, pushed down by one that has grown.
void plFreezePositions(bool pushed = false);

// Gives a new event its place: right below `near` when that has one, else below everything.
void plPlaceNew(PlNode& entry, const PlNode* near);
