// Which text box edits which operand of the selected block, and which conditions can be edited as rows.
// Called by the inspector, the sentences on the canvas, and all that changes the selection. UI thread only. Returned
// pointers lead into the given node, and are valid until it changes.
#pragma once
#include "plugins/program/model/document.h"
#include "ui/fields.h"

struct PlFld {
    const char* key; // of the operand
    int fieldNo;     // slot of its text box
};
std::vector<PlFld> plFields(const PlNode& node); // the first one gets the focus; without the boxes of a condition

// A simple condition is one comparison, or up to six under one "and" or "or"; each may be negated by a "not".
constexpr int PL_COND_ROWS = 6;
bool plCondSimple(const PlCond& cond);
std::vector<PlCond*> plCondParts(PlCond& cond); // its rows: the kids of an "and" or "or", else the condition itself
std::vector<const PlCond*> plCondParts(const PlCond& cond);

// Returns the comparison in a row, without its "not".
template <class Cond>
Cond& plCondLeaf(Cond& part) {
    return part.op == "not" && !part.kids.empty() ? part.kids[0] : part;
}

// The text boxes for the operands of a row.
constexpr int plCondSlotA(int row) { return FIELD_CONDITION + 2 * row; }
constexpr int plCondSlotB(int row) { return FIELD_CONDITION + 2 * row + 1; }
constexpr int plCondSlotC(int row) { return FIELD_CONDITION_TO + row; }

// Returns the operand that a text box edits, also in a condition; null if the box belongs to no operand of this node.
std::string* plOperandIn(PlNode& node, int slot);

void plLoadFields(); // fills the text boxes from the selected block, and empties the others and the variables' name box
void plFocusFirst(); // shows the inspector and puts the focus into the first text box of the selected block
