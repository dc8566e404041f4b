// The selected block, and the one way by which new blocks and events enter the plugin.
// Called by clicks and keys on the canvas, the palette, quick add, the side panels, the guide. UI thread only. What is
// inserted is selected, recorded as a change, and gets the keyboard in its first box.
#pragma once
#include "platform/platform.h"
#include "plugins/canvas/paths.h"

// Loads the inspector's boxes, gives the keyboard to the canvas, and unfolds and scrolls until the row shows.
void plSelect(PlPath path, bool otherwise = false);
void plDeselect();
void plSelectMoved(PlPath path); // records a change by which paths may have come to name other blocks
void plNav(int delta);           // selects the row so many further down; without a selection the first or the last

// Where a new node goes. An unset one, {}, means after the selection, as that is when the node comes.
struct PlTarget {
    PlPath path; // of the node whose list takes a block; an event goes after the entry in which this lies
    int branch = PL_BODY;
    int index = 0;         // clamped when it is used
    bool topLevel = false; // `index` counts the events, and is for an event only
    bool valid = false;
};
PlTarget plAfterSel(); // at the end of a selected node that holds blocks, else right after it; unset without events

// False when it was refused; for a 41st event and for a block without any event a toast says why.
bool plInsertAt(PlTarget target, PlNode node);
inline bool plInsertNode(PlNode node) { return plInsertAt({}, std::move(node)); }
bool plInsert(const std::string& key, PlTarget target = {}); // a new node of that key of PL_KINDS

// Puts an event among the others without any of the above; the folded ones stay folded.
void plInsertEvent(int index, PlNode event);

RECT plAddAnchor(); // for quick add: under the selected row while that shows, else the toolbar's button
