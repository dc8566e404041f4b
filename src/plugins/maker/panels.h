// The side panels of the Build tab.
// plPaintBuild() comes in, each frame, with the room below the panels' switch. UI thread only.
// They keep nothing of their own, and share SCROLL_PANEL.
#pragma once
#include "platform/platform.h"

// With blocks
void plPaintInspector(RECT r); // the selected block's operands
void plPaintVars(RECT r);      // variables, lists, fill-ins and saved data
void plPaintCodeView(RECT r);  // the selection as text

// In code mode
void plPaintCodeHelp(RECT r); // snippets to insert
void plPaintCanDo(RECT r);    // what the service says the plugin can do

// In both
void plPaintTest(RECT r);
