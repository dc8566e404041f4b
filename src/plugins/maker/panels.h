// The side panels of the Build tab.
// Called by plPaintBuild(), each frame, with the area below the switch for the panels. UI thread only.
// They share SCROLL_PANEL.
#pragma once
#include <string>
#include <vector>

#include "platform/platform.h"

// Names of variables or lists. Kept until the plugin changes, because finding them takes a walk through every block.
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
