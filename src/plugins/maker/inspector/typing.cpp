#include "plugins/maker/inspector/typing.h"

#include <algorithm>
#include <optional>

#include "base/text.h"
#include "modals/stack.h"
#include "platform/reading.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/box.h"
#include "plugins/maker/inspector/rows.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/limits.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/editor/variables.h"
#include "plugins/program/model/names.h"
#include "plugins/program/model/numbers.h"
#include "ui/focus.h"
#include "ui/ui.h"

bool plListAnswers(const PlNode& block) {
    static const std::set<std::string> OPS{"get", "length", "index", "random", "join", "sum"};
    return block.kind == "list" && OPS.contains(gv(block, "op"));
}

// Leaves out the signs that can't be in a command's name in code mode, such as "/" and "!".
static std::string withoutSigns(std::string command) {
    std::erase_if(command, [](char c) { return c > 0 && c != ' ' && c != '-' && c != '_' && !isalnum(c); });
    return command;
}

// True if the user types a name there that may have to be replaced when it is complete.
static bool holdsName(const PlNode& block, const char* key) {
    if (block.kind != "on") return plNamesVariable(block, key);
    const std::string name = gv(block, "name");
    return key == std::string_view("name") && (gv(block, "on") == "function" || withoutSigns(name) != name);
}

// Takes over what the user has typed into the block's boxes, and updates boxes whose value something else has changed.
static void exchangeWithBoxes(PlNode& block) {
    for (const PlFld& field : plFields(block)) {
        std::string value = gv(block, field.key);
        if (!plTakeBox(field.fieldNo, value)) continue;
        block.args[field.key] = value;
        if (holdsName(block, field.key)) g_ped.nameTyped = field.fieldNo;
    }
    for (int slot = FIELD_CONDITION; slot < FIELD_VARIABLE_NAME; slot++) // all boxes of comparisons
        if (std::string* operand = plOperandIn(block, slot)) plTakeBox(slot, *operand);
}

// Returns the range of the number in this box; nothing if the box takes any text.
static std::optional<PlRange> numberRangeIn(const PlNode& block, int slot) {
    if (slot == FIELD_OPERAND && block.kind == "repeat") return PL_REPEAT_TIMES;
    if (slot == FIELD_OPERAND && block.kind == "wait") return PL_WAIT_SECONDS;
    if (slot == FIELD_OPERAND && gv(block, "on") == "every") return PL_EVERY_MINUTES;
    int row = 0;
    for (const PlCond* part : plCondParts(block.cond)) {
        const std::string& op = plCondLeaf(*part).op;
        if (plCondSlotA(row++) != slot) continue;
        if (op == "chance") return PL_CHANCE_PERCENT;
        if (op == "cooldown") return PL_COOLDOWN_SECONDS;
    }
    return {};
}

static void replaceAll(std::string& text, std::initializer_list<std::string_view> signs, const char* by) {
    for (std::string_view sign : signs)
        for (size_t at; (at = text.find(sign)) != text.npos;) text.replace(at, sign.size(), by);
}

static std::string commandWord(std::string name) {
    replaceAll(name, {" ", "\u00A0", "\u3000"}, "-"); // the last one is typed by Japanese input methods
    return lowerAscii(std::move(name));
}

static bool isUnfocused(int slot) { return GetFocus() != g_f[slot].hwnd; }

// Japanese, Persian and Hindi people type digits of their own, which would count as 0.
static std::string withPlainDigits(const std::string& number) {
    std::wstring text = W(number);
    std::ranges::transform(text, text.begin(), qv::asciiOf);
    return U(text);
}

static void correctDigits(PlNode& block) {
    static const std::set<std::string> CALCULATE{"var", "math", "add", "for"};
    if (!CALCULATE.contains(block.kind)) return;
    for (const PlFld& field : plFields(block)) {
        const auto operand = block.args.find(field.key);
        if (operand == block.args.end() || !isUnfocused(field.fieldNo)) continue;
        if (std::string number = withPlainDigits(operand->second); plIsNum(number)) operand->second = std::move(number);
    }
}

// The service divides a list only at its own commas: "大吉、凶" would be one item.
static void correctCommas(PlNode& block) {
    constexpr int ITEMS = FIELD_OPERAND + 1;
    const std::string op = gv(block, "op"), items = gv(block, "a");
    const bool makesList = (block.kind == "list" && op == "new") || (block.kind == "text" && op == "pick");
    if (makesList && isUnfocused(ITEMS) && !items.empty() && items.find_first_of(",|") == items.npos)
        replaceAll(block.args["a"], {"、", "，", "،"}, ",");
}

static void correctNumber(PlNode& block, int slot) {
    const std::optional<PlRange> range = numberRangeIn(block, slot);
    std::string* count = range && isUnfocused(slot) ? plOperandIn(block, slot) : nullptr;
    if (count) *count = plCountText(withPlainDigits(*count), *range);
}

static std::string allowedName(const PlNode& block, const std::string& typed) {
    if (block.kind != "on") return plNameForVariable(typed);
    const std::string on = gv(block, "on");
    const std::string name = on == "command" ? withoutSigns(typed) : plNearestIdent(typed);
    return name.empty() && !typed.empty() ? plFreeName(on, on == "command" ? "hello" : "helper") : name;
}

// Replaces a typed name that would be an error in code mode. Older names stay, because other blocks use them.
static void correctName(PlNode& block) {
    if (g_ped.nameTyped < 0 || !isUnfocused(g_ped.nameTyped)) return;
    std::string* name = plOperandIn(block, std::exchange(g_ped.nameTyped, -1));
    if (!name) return;
    std::string allowed = allowedName(block, *name);
    if (allowed == *name) return;
    toast(L"Renamed", L"'" + isolated(W(*name)) + L"' can't be a name in plugins. It's called " + W(allowed) + L" now.",
          AMBER, Ic::Info, 5000);
    *name = std::move(allowed);
}

// Returns a copy of the block without the blocks inside it, and with corrected operands.
static PlNode corrected(const PlNode& block) {
    constexpr int INTO = FIELD_OPERAND + 3; // the box for the variable that gets the answer
    PlNode now{.kind = block.kind, .args = block.args, .cond = block.cond};
    auto& args = now.args;
    correctName(now);
    if (block.kind == "on" && gv(block, "on") == "command") args["name"] = commandWord(args["name"]);
    if (block.kind == "math" && g_ped.changeBy) args["a"] = plVarTemplate(args["name"]); // x = x + b, for any x
    // "name" chooses a role from a role list.
    if (block.kind == "role" && !gv(block, "name").empty() && !plSetIsList(gv(block, "role"))) args.erase("name");
    if (plListAnswers(block) && gv(block, "into").empty() && isUnfocused(INTO)) args["into"] = "x";
    correctDigits(now);
    correctCommas(now);
    correctNumber(now, FIELD_OPERAND);
    for (int row = 0; row < PL_COND_ROWS; row++) correctNumber(now, plCondSlotA(row));
    return now;
}

// This is not an undo step of its own: after the undo, the block would immediately be corrected again.
static void correct(PlNode& block) {
    PlNode now = corrected(block);
    if (now.args == block.args && now.cond == block.cond) return;
    const bool recorded = !g_ped.undo.empty() && g_ped.undo.back() == plState();
    block.args = std::move(now.args);
    block.cond = std::move(now.cond);
    if (recorded) g_ped.undo.back() = plState();
    plChanged();
    exchangeWithBoxes(block);
}

static void takeTyping() {
    PlNode* block = plAt(g_ped.selPath);
    if (!block || g_ped.selElse) return;
    exchangeWithBoxes(*block);
    correct(*block);
}

// Remembers the text box that was used last, because a click on a chip inserts its text there.
static void rememberBox() {
    HWND focus = GetFocus();
    for (int slot = FIELD_PLUGIN_NAME; slot < FIELD_VARIABLE_NAME; slot++) {
        bool takesChips = slot <= FIELD_OPERAND_LONG || slot == FIELD_TEST_TEXT || slot >= FIELD_CONDITION;
        if (!takesChips || g_f[slot].hwnd != focus) continue;
        g_ped.lastField = slot;
        g_ped.lastFieldOf = g_ped.selPath;
    }
}

void plTakeBoxes() {
    if (!g_ped.open) return;
    rememberBox();
    plTakeBox(FIELD_PLUGIN_NAME, g_ped.name);
    plTakeBox(FIELD_PLUGIN_TEXT, g_ped.descr);
    if (g_ped.codeMode) return; // the other boxes belong to the blocks
    for (int i = 0; i < std::min(int(g_ped.settings.size()), PL_MAX_SETTINGS); i++) {
        plTakeBox(FIELD_SETTING_LABEL + i, g_ped.settings[size_t(i)].label);
        plTakeBox(FIELD_SETTING_HINT + i, g_ped.settings[size_t(i)].hint);
    }
    takeTyping();
}

void plLeaveBoxes() {
    const HWND focus = GetFocus();
    if (g_mo.kind != Mo::PluginMaker || focus == g_hwnd || focus == g_plCodeWnd) return;
    SetFocus(g_hwnd);
    plTakeBoxes();
}

// Returns the slots in the order of the block's form.
static std::vector<int> boxesOfSelection() {
    const PlNode* block = plAt(g_ped.selPath);
    std::vector<int> boxes;
    if (block && !g_ped.selElse)
        for (const PlRow& row : plFormOf(*block)) boxes.insert(boxes.end(), row.boxes.begin(), row.boxes.end());
    return boxes;
}

// True if fill-ins don't work in this box. As the number of a Repeat, "{arg1}" would be saved as 3.
static bool isPlainBox(const PlNode& block, int slot) {
    if (numberRangeIn(block, slot)) return true;
    for (const PlFld& field : plFields(block))
        if (field.fieldNo == slot)
            return block.kind == "on" ? slot != FIELD_OPERAND_LONG : plNamesVariable(block, field.key);
    return false;
}

PlTyped plTypeIntoLastBox(const std::string& fillIn) {
    const bool usedHere = g_ped.lastFieldOf == g_ped.selPath; // all blocks use the same boxes
    if (!usedHere || !std::ranges::count(boxesOfSelection(), g_ped.lastField)) return PlTyped::NoBox;
    if (isPlainBox(*plAt(g_ped.selPath), g_ped.lastField)) return PlTyped::PlainBox;
    takeTyping(); // the box may still show an older text
    plTypeInto(g_ped.lastField, fillIn);
    takeTyping(); // stores the new one
    return PlTyped::Done;
}

bool plTabToHiddenBox(int from, bool backwards) {
    std::vector<int> boxes = boxesOfSelection();
    if (backwards) std::ranges::reverse(boxes);
    auto at = std::ranges::find(boxes, from);
    if (at == boxes.end() || ++at == boxes.end() || g_f[*at].shown) return false;
    tabInto(*at);
    return true;
}
