/*
 * Finds the row of PL_KINDS that describes a node, and the colour that goes with it. A node holds
 * just its kind and operands, so keyOf() rebuilds the table key from them and plKindOf() compares
 * it with the rows. plNodeColor() goes on from the category of that row to a colour.
 */
#include "plugins/maker/kinds.h"

#include "plugins/program/model/names.h"

// Several operations share a row of PL_KINDS.
static std::string listVariant(const std::string& op) {
    if (op.empty()) return "add";
    if (op == "removeval") return "remove";
    // For example, "shuffle" becomes "list:sort", while "get" keeps a key of its own, "list:get".
    bool reorders = op == "sortdesc" || op == "shuffle" || op == "reverse" || op == "unique" || op == "clear";
    return reorders ? "sort" : op;
}

// The first operand must be exactly the template of the variable in "name". corrected() in
// typing.cpp writes the same form, so the two have to stay in step.
bool plIsChangeBy(const PlNode& node) {
    std::string op = gv(node, "op");
    return node.kind == "math" && (op == "+" || op.empty()) && gv(node, "a") == plVarTemplate(gv(node, "name"));
}

static std::string keyOf(const PlNode& node) {
    const std::string& kind = node.kind;
    std::string op = gv(node, "op");
    if (kind == "on") return "on:" + gv(node, "on");
    if (kind == "role") return "role:" + (op.empty() ? "add" : op);
    if (kind == "list") return "list:" + listVariant(op);
    // Blocks in the else branch are enough, even if "els" is not "1".
    if (kind == "if" && (!node.elseBody.empty() || gv(node, "els") == "1")) return "if:else";
    if (kind == "text" && op == "pick") return "text:pick";
    if (kind == "math" && op == "rand") return "math:rand";
    return plIsChangeBy(node) ? "math:change" : kind;
}

const PlKind* plKindOf(const PlNode& node) {
    std::string key = keyOf(node);
    for (const PlKind& kind : PL_KINDS)
        if (key == kind.key) return &kind;
    return nullptr;
}

COLORREF plCatColor(std::string_view category) {
    if (category == "Events") return RGB(139, 108, 246);
    if (category == "Messages") return RGB(59, 142, 240);
    if (category == "Roles") return RGB(47, 179, 107);
    if (category == "Logic") return RGB(232, 147, 44);
    if (category == "Loops") return RGB(216, 163, 22);
    if (category == "Variables") return RGB(224, 90, 43);
    if (category == "Lists") return RGB(216, 70, 110);
    if (category == "Functions") return RGB(194, 79, 201);
    return RGB(31, 168, 156); // Saved data
}

COLORREF plNodeColor(const PlNode& node) {
    if (node.kind == "note") return PL_NOTE_GREY;
    const PlKind* kind = plKindOf(node);
    return plCatColor(kind ? kind->category : "Logic");
}
