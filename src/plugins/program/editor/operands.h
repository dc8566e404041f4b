// Which text box edits which operand of the selected block, and which conditions can be edited as rows.
// Called by the inspector, the sentences on the canvas, and whatever changes the selection. UI thread only. Pointers
// that are handed out lead into the node that was given, and last only until it changes.
#pragma once
#include "plugins/program/model/document.h"
#include "ui/fields.h"

struct PlFld {
    const char* key; // of the operand
    int fieldNo;     // slot of its box
};
std::vector<PlFld> plFields(const PlNode& node); // the first takes the keyboard; a condition's boxes are not among them

// A simple condition is one comparison, or up to six under one "and" or "or"; each may stand under one "not".
constexpr int PL_COND_ROWS = 6;
bool plCondSimple(const PlCond& cond);
std::vector<PlCond*> plCondParts(PlCond& cond); // its rows: the kids of an "and" or "or", else the condition itself
std::vector<const PlCond*> plCondParts(const PlCond& cond);

// The comparison of a row, without its "not".
template <class Cond>
Cond& plCondLeaf(Cond& part) {
    return part.op == "not" && !part.kids.empty() ? part.kids[0] : part;
}

// The boxes of a row's operands.
constexpr int plCondSlotA(int row) { return FIELD_CONDITION + 2 * row; }
constexpr int plCondSlotB(int row) { return FIELD_CONDITION + 2 * row + 1; }
constexpr int plCondSlotC(int row) { return FIELD_CONDITION_TO + row; }

std::string* plOperandIn(PlNode& node,
                         int slot); // what that box edits, in conditions too; null when it is not the node's

void plLoadFields(); // fills the boxes from the selected block, and empties the others and the variables' name box
void plFocusFirst(); // shows the inspector and asks for the keyboard in the selected block's first box
