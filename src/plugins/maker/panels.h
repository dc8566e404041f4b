// The side panels of the Build tab.
// Called by plPaintBuild(), each frame, with the room below the panels' switch. UI thread only.
// They share SCROLL_PANEL.
#pragma once
#include <string>
#include <vector>

#include "platform/platform.h"

// Of the open plugin, kept until it changes: finding them takes a walk through every block.
const std::vector<std::string>& plNamesInUse(bool lists);

// With blocks
void plPaintInspector(RECT r); // the selected block's operands
void plPaintVars(RECT r);      // variables, lists, fill-ins and saved data
void plPaintCodeView(RECT r);  // the selection as text

// In code mode
void plPaintCodeHelp(RECT r); // snippets to insert
void plPaintCanDo(RECT r);    // what the service says the plugin can do

// In both
void plPaintTest(RECT r);
