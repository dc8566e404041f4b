// Where the last frame has drawn things on the canvas: keys, menus and drops refer to what the user last saw.
// Set by the canvas's painter in each frame that shows blocks; read by edits and keys. UI thread only.
// Rectangles and rows are in pixels of the window. An entry's "x" and "y" are in canvas units: unscaled, from g_plOrg.
#pragma once
#include "platform/platform.h"
#include "plugins/canvas/paths.h"

struct PlRowInfo {
    PlPath path;
    bool otherwise = false; // the If's "Otherwise" row
    int y = 0, h = 0, x = 0;
};
extern std::vector<PlRowInfo> g_plRows; // from top to bottom, also invisible ones; "Otherwise" directly follows its If

struct PlStackBox {
    int top = 0;      // as in a path
    RECT box{};       // the whole event or loose stack, with its hat
    int x = 0, y = 0; // corner of its first row, below the hat
};
extern std::vector<PlStackBox> g_plStacks;

// A place where dragged blocks can land.
struct PlSlot {
    PlPath path; // of the node whose list it lies in
    int branch = PL_BODY;
    int index = 0;    // also counts the blocks that are being dragged
    int x = 0, y = 0; // where the first dragged block would be
};
extern std::vector<PlSlot> g_plSlots;

extern RECT g_plErrRow; // first row of the block with the error that the check has found; empty if out of view
extern RECT g_plPal;    // the palette: what is dropped there is deleted
extern RECT g_plView;   // the canvas
extern POINT g_plOrg;   // position of the canvas's point (0, 0)
extern RECT g_plAddBtn; // the toolbar's "Add block"
extern bool g_plReveal; // asks the next frame to bring the selected row into view

bool plCanvasShows(); // true if the canvas is visible and no dialog lies above it
void plPanHome();     // scrolls back to the start of the canvas

POINT plCanvasPoint(POINT inWindow);
POINT plWindowPoint(POINT onCanvas);
POINT plPlaceOf(const PlNode& entry);
void plSetPlace(PlNode& entry, POINT onCanvas);

// Events without a place are drawn in a column. Before an event is added or moved, this gives them the place where they
// were drawn; with `pushed` also those that are drawn below their own place, because an event above has grown.
void plFreezePositions(bool pushed = false);

// Gives a new event its place: directly below `near` if that has one, otherwise below everything.
void plPlaceNew(PlNode& entry, const PlNode* near);
