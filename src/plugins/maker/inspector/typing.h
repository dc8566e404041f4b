// From the text boxes into the selected block: what the author types, and what a chip types for them.
// Called by the inspector, each frame, the chips of the Variables panel, and Tab. UI thread only.
// Operands that follow from others are kept in step here, so that the rows only have to read.
#pragma once
#include "plugins/program/model/document.h"

void plTakeTyping(); // and the other way: a box whose operand was changed by something else shows the new value

// Those of the details, too. What acts on the plugin does this first: boxes are else taken while they are painted, and
// the last letters may be younger than the last frame. plLeaveBoxes() of plugins.h also takes the keyboard away.
void plTakeBoxes();

// Into the box that was used last, shown or not, if that was in the selected block.
enum class PlTyped { Done, NoBox, PlainBox }; // plain: of a name or a count, where nothing is ever filled in
PlTyped plTypeIntoLastBox(const std::string& fillIn);

bool plTabToHiddenBox(int from, bool backwards); // true: the block's next box is scrolled away, and is being fetched

bool plListAnswers(const PlNode& block); // a list block that puts an answer into a variable
