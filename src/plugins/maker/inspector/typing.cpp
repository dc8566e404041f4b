#include "plugins/maker/inspector/typing.h"

#include "base/text.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/box.h"
#include "plugins/maker/inspector/rows.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/editor/settings.h"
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

bool plTypeIntoLastBox(const std::string& text) {
    const PlNode* block = plAt(g_ped.selPath);
    auto hasIt = [](const PlRow& row) { return std::ranges::count(row.boxes, g_ped.lastField) > 0; };
    if (!block || g_ped.selElse || std::ranges::none_of(plFormOf(*block), hasIt)) return false;
    plTakeTyping();
    plTypeInto(g_ped.lastField, text);
    plTakeTyping();
    return true;
}
