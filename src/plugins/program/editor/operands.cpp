/*
 * Ties operands to text box slots, so that loading a selection, finding the string behind a box
 * and choosing the focus all follow the same assignment. Plain operands come from plFields.
 * Conditions of "if" and "while" go through rowsOf, which yields nothing when the condition is too
 * complex for rows. The pointers passed between these functions lead into the node itself, so an
 * edit through them changes the block directly.
 */
#include "plugins/program/editor/operands.h"

#include <algorithm>

#include "plugins/canvas/state.h"
#include "plugins/maker/box.h"
#include "plugins/maker/kinds.h"
#include "ui/window.h"

constexpr int FIRST = FIELD_OPERAND, SECOND = FIRST + 1, THIRD = FIRST + 2, FOURTH = FIRST + 3,
              LINES = FIELD_OPERAND_LONG;

static std::vector<PlFld> eventFields(const std::string& on) {
    // Listed last, because the first field gets the focus.
    const PlFld note{"note", LINES};
    if (on == "command") return {{"name", FIRST}, {"desc", SECOND}, note};
    if (on == "function") return {{"name", FIRST}, note};
    if (on == "reaction") return {{"emoji", FIRST}, note};
    if (on == "every") return {{"minutes", FIRST}, note};
    return {note};
}

std::vector<PlFld> plFields(const PlNode& node) {
    // The order within an entry decides the focus, not the slot number: "foreach" starts at its
    // variable although that has the second box.
    static const std::map<std::string, std::vector<PlFld>> FIELDS = {
        {"send", {{"text", LINES}}},
        {"reply", {{"text", LINES}}},
        {"note", {{"text", LINES}}},
        {"react", {{"emoji", FIRST}}},
        {"role", {{"name", FIRST}}},
        {"repeat", {{"times", FIRST}}},
        {"wait", {{"seconds", FIRST}}},
        {"var", {{"name", FIRST}, {"value", SECOND}}},
        {"list", {{"name", FIRST}, {"a", SECOND}, {"b", THIRD}, {"into", FOURTH}}},
        {"foreach", {{"var", SECOND}, {"list", FIRST}}},
        {"for", {{"var", FIRST}, {"from", SECOND}, {"to", THIRD}}},
        {"math", {{"name", FIRST}, {"a", SECOND}, {"b", THIRD}, {"c", FOURTH}}},
        {"text", {{"name", FIRST}, {"a", SECOND}, {"b", THIRD}, {"c", FOURTH}}},
        {"save", {{"key", FIRST}, {"value", SECOND}}},
        {"load", {{"key", FIRST}, {"name", SECOND}}},
        {"add", {{"key", FIRST}, {"by", SECOND}, {"name", THIRD}}},
        {"erase", {{"key", FIRST}}},
    };
    if (node.kind == "on") return eventFields(gv(node, "on"));
    auto found = FIELDS.find(node.kind);
    return found == FIELDS.end() ? std::vector<PlFld>{} : found->second;
}

// ---- conditions ----

static bool joins(const PlCond& cond) { return cond.op == "and" || cond.op == "or"; }

// Only one "not" is removed. A double "not", or a "not" around an "and" or "or", does not fit a
// row.
static bool fitsARow(const PlCond& part) {
    const PlCond& leaf = plCondLeaf(part);
    return !joins(leaf) && leaf.op != "not";
}

bool plCondSimple(const PlCond& cond) {
    // An "and" or "or" without kids passes as simple and has no rows.
    return joins(cond) ? cond.kids.size() <= PL_COND_ROWS && std::ranges::all_of(cond.kids, fitsARow) : fitsARow(cond);
}

// A template, so that the const and the mutable version share one body. The pointers lead into
// `kids` and become invalid when that vector is resized.
template <class Cond>
static std::vector<Cond*> partsOf(Cond& cond) {
    if (!joins(cond)) return {&cond};
    std::vector<Cond*> parts;
    for (Cond& kid : cond.kids) parts.push_back(&kid);
    return parts;
}

std::vector<PlCond*> plCondParts(PlCond& cond) { return partsOf(cond); }
std::vector<const PlCond*> plCondParts(const PlCond& cond) { return partsOf(cond); }

// Returns the comparisons that the inspector shows as rows.
static std::vector<PlCond*> rowsOf(PlNode& node) {
    if ((node.kind != "if" && node.kind != "while") || !plCondSimple(node.cond)) return {};
    std::vector<PlCond*> rows = plCondParts(node.cond);
    // Steps past a "not", so that the boxes edit the comparison inside it.
    for (PlCond*& row : rows) row = &plCondLeaf(*row);
    return rows;
}

// Row 1, for example, uses FIELD_CONDITION + 2 and + 3 for a and b, and FIELD_CONDITION_TO + 1 for
// c.
static std::map<int, std::string*> conditionBoxes(PlNode& node) {
    std::map<int, std::string*> boxes;
    int row = 0;
    for (PlCond* leaf : rowsOf(node)) {
        boxes[plCondSlotA(row)] = &leaf->a;
        boxes[plCondSlotB(row)] = &leaf->b;
        boxes[plCondSlotC(row++)] = &leaf->c;
    }
    return boxes;
}

// ---- the boxes ----

std::string* plOperandIn(PlNode& node, int slot) {
    // Indexing `args` creates a missing operand as empty text, so the returned pointer can be
    // written through even if the block never had that operand.
    for (const PlFld& field : plFields(node))
        if (field.fieldNo == slot) return &node.args[field.key];
    // The map is a temporary: a slot that is not in it yields a new null entry, and a found
    // pointer still leads into the node.
    return conditionBoxes(node)[slot];
}

void plLoadFields() {
    std::map<int, std::string> texts;
    PlNode* node = plAt(g_ped.selPath);
    g_ped.changeBy = node && plIsChangeBy(*node);
    g_ped.nameTyped = -1;
    if (node) {
        for (const PlFld& field : plFields(*node)) texts[field.fieldNo] = gv(*node, field.key);
        for (auto [slot, operand] : conditionBoxes(*node)) texts[slot] = *operand;
    }
    // Indexing gives empty text for slots without an operand, which clears what the previous
    // selection left in them.
    for (int slot = FIRST; slot <= LINES; slot++) plPutBox(slot, texts[slot]);
    for (int slot = FIELD_CONDITION; slot <= FIELD_VARIABLE_NAME; slot++) plPutBox(slot, texts[slot]);
}

// Returns the text box that the user most likely wants to edit, or -1.
static int firstBox(PlNode& node) {
    // A note is passed over, so an event that has nothing but a note falls through to the rows,
    // has none, and gives -1.
    for (const PlFld& field : plFields(node))
        if (field.key != std::string_view("note")) return field.fieldNo;
    std::vector<PlCond*> rows = rowsOf(node);
    if (rows.empty() || rows[0]->op == "hasrole") return -1; // a role is chosen from a list
    const std::string& op = rows[0]->op;
    // "chance" always starts in the first box. "equals" with {arg1} already in place starts in the
    // second, and in the first only if that is empty.
    bool oneOperand = op == "chance" || op == "cooldown" || op == "empty" || op == "isnum";
    // A new comparison already has its first operand: the user will type the second one.
    return oneOperand || rows[0]->a.empty() ? plCondSlotA(0) : plCondSlotB(0);
}

void plFocusFirst() {
    PlNode* node = plAt(g_ped.selPath);
    // With the else branch selected, no box gets the focus.
    int slot = node && !g_ped.selElse ? firstBox(*node) : -1;
    if (slot < 0) return;
    g_ped.panel = PL_PANEL_EDIT;
    g_ped.focusField = slot;
    repaint();
}
