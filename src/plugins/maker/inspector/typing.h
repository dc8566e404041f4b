// From the text boxes into the selected block: what the author types, and what a chip types for them.
// The inspector comes in, each frame, and the chips of the Variables panel. UI thread only.
// Operands that follow from others are kept in step here, so that the rows only have to read.
#pragma once
#include "plugins/program/model/document.h"

void plTakeTyping(); // and the other way: a box whose operand was changed by something else shows the new value

// Into the box that was used last, shown or not. False when the selected block has no such box.
bool plTypeIntoLastBox(const std::string& text);

bool plListAnswers(const PlNode& block); // a list block that puts an answer into a variable
