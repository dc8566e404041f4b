/*
 * Turns what the user types in the name box into a new variable or list, or into a new name for an
 * existing one. plVarCommit() validates the name and then either inserts a block that sets it or
 * walks the blocks of all events and loose stacks to rename it. g_ped.namesGiven remembers which
 * name a typed non-ASCII text received; renaming updates it, so that the text still leads to the
 * same variable.
 */
#include "plugins/program/editor/variables.h"

#include "base/text.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/state.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/model/names.h"
#include "ui/ui.h"

// In the kinds `others`, "name" is not that of a variable but of a command, a function or a role.
bool plNamesVariable(const PlNode& node, const std::string& key) {
    static const std::set<std::string> keys{"var", "name", "into", "list"},
        others{"on", "call", "save", "erase", "role"};
    return keys.contains(key) && !others.contains(node.kind);
}

namespace {

struct Renaming {
    std::string from, to;
    // Computed from the two names above, which must therefore stay declared first.
    std::string fromFill = plVarTemplate(from), toFill = plVarTemplate(to);

    void inText(std::string& text) const {
        // Continues behind the inserted text, so the loop ends even if the new fill-in contains
        // the old one.
        for (size_t at = 0; (at = text.find(fromFill, at)) != std::string::npos; at += toFill.size())
            text.replace(at, fromFill.size(), toFill);
    }

    void inCondition(PlCond& cond) const {
        for (std::string* operand : {&cond.a, &cond.b, &cond.c}) inText(*operand);
        for (PlCond& kid : cond.kids) inCondition(kid);
    }

    void inBlocks(std::vector<PlNode>& blocks) const {
        for (PlNode& node : blocks) {
            for (auto& [key, value] : node.args) {
                // Only an operand that names a variable is replaced as a whole. Renaming "score"
                // to "points" changes the "name" of a "var" block, but a reply that just says
                // "score" stays; there, only the fill-in is replaced.
                if (value == from && plNamesVariable(node, key)) value = to;
                else if (!key.starts_with('_')) inText(value); // a key with "_" is a mark, no operand
            }
            inCondition(node.cond);
            inBlocks(node.body);
            inBlocks(node.elseBody);
        }
    }
};

void plRenameVar(const std::string& from, const std::string& to) {
    if (from == to) return;
    const Renaming renaming{from, to};
    for (auto& [typed, given] : g_ped.namesGiven)
        if (given == from) given = to;
    for (auto* entries : {&g_ped.handlers, &g_ped.drafts})
        for (PlNode& entry : *entries) renaming.inBlocks(entry.body);
    plLoadFields();
    plChanged();
    toast(L"Renamed", W(from) + L" → " + W(to) + L" everywhere it's used", GREEN, Ic::Check, 2000);
}

bool isTaken(const std::string& name) {
    // Variables and lists share one set of names, so a list can't take the name of a variable.
    std::vector<std::string> vars, lists;
    plAllVars(g_ped.handlers, g_ped.drafts, vars, lists);
    return std::ranges::count(vars, name) || std::ranges::count(lists, name);
}

void create(const std::string& name, bool list) {
    if (g_ped.handlers.empty())
        return toast(L"Add an event first", L"Variables are set by blocks inside events.", AMBER, Ic::Info, 2400);
    PlNode block = plNew(list ? "list:new" : "var", plOnOf(g_ped.selPath));
    // The inserted block is what makes the name exist: a list starts empty, a variable at 0.
    block.args["name"] = name;
    if (list) block.args["a"] = "";
    else block.args["value"] = "0";
    plInsertNode(std::move(block));
}

} // namespace

std::string plNameForVariable(const std::string& typed) {
    const std::string nearest = plNearestIdent(typed);
    if (std::ranges::all_of(typed, [](char c) { return (unsigned char)c < 0x80; })) return nearest;
    // The remembered name counts only while something still uses it; otherwise a name is chosen
    // afresh below.
    if (auto given = g_ped.namesGiven.find(typed); given != g_ped.namesGiven.end() && isTaken(given->second))
        return given->second;
    const bool readable = !nearest.empty();
    auto givenToAnother = [&](const std::string& name) {
        return std::ranges::any_of(g_ped.namesGiven, [&](auto& one) { return one.second == name; });
    };
    const std::string stem = readable ? nearest : "value";
    std::string name = stem;
    // A readable name that is in use is shared, unless it was given to another typed text. An
    // unreadable one must be unused: "value", then "value2", "value3".
    for (int n = 2; isTaken(name) && (!readable || givenToAnother(name)); n++)
        name = stem.substr(0, 21) + std::to_string(n); // 24 letters at most
    return g_ped.namesGiven[typed] = name;
}

void plVarCommit() {
    const std::string name = trim(fstr(FIELD_VARIABLE_NAME));
    if (!name.empty() && (!plIdentOk(name) || plIsBuiltin(name)))
        return toastErr(L"Names: letters, numbers and _ (24 at most), and not a fill-in's name like user.");
    if (plIsKeyword(name)) return toastErr(L"'" + W(name) + L"' is a keyword - pick another name.");
    // Keeping the old name is allowed; plRenameVar() then does nothing.
    if (name != g_ped.renameFrom && isTaken(name)) return toastErr(L"'" + W(name) + L"' exists - pick another name.");
    // Reached only by an accepted name: after an error, the box stays open with its text.
    const std::string old = std::exchange(g_ped.renameFrom, {});
    g_ped.nameBox = false;
    fset(FIELD_VARIABLE_NAME, L"");
    if (name.empty()) return;
    if (old.empty()) create(name, g_ped.nameBoxList);
    else plRenameVar(old, name);
}
