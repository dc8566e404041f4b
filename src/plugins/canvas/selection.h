// Selects blocks, and inserts new blocks and events.
// Called by clicks and keys on the canvas, the palette, quick add, the side panels, the guide. UI thread only.
// Inserting also selects the new node, calls plChanged() and focuses its first text box.
#pragma once
#include "platform/platform.h"
#include "plugins/canvas/paths.h"

// Fills the inspector's text boxes, focuses the canvas, unfolds the event and scrolls until the row is visible.
void plSelect(PlPath path, bool otherwise = false);
void plDeselect();
void plSelectMoved(PlPath path); // plSelect() after an edit that may have changed paths; also calls plChanged()
void plNav(int delta); // selects the row that many rows further down; without a selection the first or the last

// Where a new node is inserted. {} means after the block that is selected at that time.
struct PlTarget {
    PlPath path; // of the node that gets the block; a new event is inserted after the event that contains this node
    int branch = PL_BODY;
    int index = 0;         // limited to the list's length when it is used
    bool topLevel = false; // `index` is that of an event; only for a new event
    bool valid = false;
};
// At the end of the selected node if it can hold blocks, otherwise after it. Without a selection in the last event.
PlTarget plAfterSel(); // {} if there is no event

// Return false if nothing was inserted. Notices say that there are too many events, or none yet to hold a block.
bool plInsertAt(PlTarget target, PlNode node);
inline bool plInsertNode(PlNode node) { return plInsertAt({}, std::move(node)); }
bool plInsert(const std::string& key, PlTarget target = {}); // creates the node from a key of PL_KINDS

// Only adds an event to the others, without all of the above. Folded events stay folded.
void plInsertEvent(int index, PlNode event);

RECT plAddAnchor(); // where quick add opens: below the selected row, or at the toolbar's button if that is not visible
