#include "plugins/maker/inspector/typing.h"

#include "base/text.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/box.h"
#include "plugins/maker/inspector/rows.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/editor/variables.h"
#include "plugins/program/model/names.h"

bool plListAnswers(const PlNode& block) {
    static const std::set<std::string> OPS{"get", "length", "index", "random", "join", "sum"};
    return block.kind == "list" && OPS.contains(gv(block, "op"));
}

static void exchangeWithBoxes(PlNode& block) {
    for (const PlFld& field : plFields(block))
        if (std::string value = gv(block, field.key); plTakeBox(field.fieldNo, value)) block.args[field.key] = value;
    for (int slot = FIELD_CONDITION; slot < FIELD_VARIABLE_NAME; slot++)
        if (std::string* operand = plOperandIn(block, slot)) plTakeBox(slot, *operand);
}

static std::string commandWord(std::string name) {
    std::ranges::replace(name, ' ', '-');
    return lowerAscii(std::move(name));
}

// The block's operands as its form needs them.
static std::map<std::string, std::string> settled(const PlNode& block) {
    constexpr int INTO = FIELD_OPERAND + 3;
    auto args = block.args;
    if (block.kind == "on" && gv(block, "on") == "command") args["name"] = commandWord(args["name"]);
    if (block.kind == "math" && g_ped.changeBy) args["a"] = plVarTemplate(gv(block, "name"));
    if (block.kind == "role" && !gv(block, "name").empty() && !plSetIsList(gv(block, "role"))) args.erase("name");
    if (plListAnswers(block) && gv(block, "into").empty() && GetFocus() != g_f[INTO].hwnd) args["into"] = "x";
    return args;
}

// This is no step of its own in the history: undoing it would bring back a block that is settled again at once.
static void settle(PlNode& block) {
    auto args = settled(block);
    if (args == block.args) return;
    const bool recorded = !g_ped.undo.empty() && g_ped.undo.back() == plState();
    block.args = std::move(args);
    if (recorded) g_ped.undo.back() = plState();
    plChanged();
    exchangeWithBoxes(block);
}

void plTakeTyping() {
    PlNode* block = plAt(g_ped.selPath);
    if (!block || g_ped.selElse) return;
    exchangeWithBoxes(*block);
    settle(*block);
}

// In the order of its form.
static std::vector<int> boxesOfSelection() {
    const PlNode* block = plAt(g_ped.selPath);
    std::vector<int> boxes;
    if (block && !g_ped.selElse)
        for (const PlRow& row : plFormOf(*block)) boxes.insert(boxes.end(), row.boxes.begin(), row.boxes.end());
    return boxes;
}

// "Repeat {arg1} times" would stand on the canvas, and be saved as three times.
static bool isPlainBox(const PlNode& block, int slot) {
    if (block.kind == "repeat" || block.kind == "wait") return true;
    for (const PlFld& field : plFields(block))
        if (field.fieldNo == slot)
            return block.kind == "on" ? slot != FIELD_OPERAND_LONG : plNamesVariable(block, field.key);
    int row = 0;
    for (const PlCond* part : plCondParts(block.cond))
        if (const std::string& op = plCondLeaf(*part).op; plCondSlotA(row++) == slot)
            return op == "chance" || op == "cooldown";
    return false;
}

PlTyped plTypeIntoLastBox(const std::string& fillIn) {
    const bool usedHere = g_ped.lastFieldOf == g_ped.selPath; // blocks share the boxes
    if (!usedHere || !std::ranges::count(boxesOfSelection(), g_ped.lastField)) return PlTyped::NoBox;
    if (isPlainBox(*plAt(g_ped.selPath), g_ped.lastField)) return PlTyped::PlainBox;
    plTakeTyping();
    plTypeInto(g_ped.lastField, fillIn);
    plTakeTyping();
    return PlTyped::Done;
}

bool plTabToHiddenBox(int from, bool backwards) {
    std::vector<int> boxes = boxesOfSelection();
    if (backwards) std::ranges::reverse(boxes);
    auto at = std::ranges::find(boxes, from);
    if (at == boxes.end() || ++at == boxes.end() || g_f[*at].shown) return false;
    g_focusField = *at;
    return true;
}
