// Moves text from the text boxes into the selected block: what the user types, and what a click on a chip inserts.
// Called by settleDialog, the chips of the Variables panel, and Tab. UI thread only.
// Operands that depend on others are updated here, so that the rows only have to read.
#pragma once
#include "plugins/program/model/document.h"

// Reads all boxes, also those of the details, and updates each box whose text was changed by something else. Called
// before each frame. Call it before an action on the plugin, too: otherwise the last letters may be missing.
// plLeaveBoxes() of plugins.h also removes the focus.
void plTakeBoxes();

// Inserts a fill-in into the text box that was used last, if that was for the selected block. It may be out of view.
enum class PlTyped { Done, NoBox, PlainBox }; // PlainBox: for a name or a number, where fill-ins don't work
PlTyped plTypeIntoLastBox(const std::string& fillIn);

bool plTabToHiddenBox(int from, bool backwards); // true if the next box was out of view and now gets the focus

bool plListAnswers(const PlNode& block); // a list block that puts an answer into a variable
