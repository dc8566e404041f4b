// What the inspector shows for each kind of block: a list of rows.
#include "base/text.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/inspector/rows.h"
#include "plugins/maker/inspector/typing.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/model/names.h"

namespace {

using Block = const PlNode&;

constexpr float TALL = 104; // a box for a message

// The hints built with this name the variable that the user has typed so far. They keep up with
// the typing because plPaintInspector builds the form anew at each paint.
std::wstring fillInOf(Block b, const char* key) { return W(plVarTemplate(gv(b, key))); }

// For each operation, the labels of its boxes "a", "b" and "c".
using Arguments = std::map<std::string, std::vector<const wchar_t*>>;

// A label's place in its list decides which value its box edits: the first goes with "a", the
// second with "b", the third with "c". Swapping two labels in a table would put the wrong caption
// over a stored value. The block's fields must include each key reached here, because plBoxRow
// looks up its slot.
void addArguments(PlForm& form, Block b, const Arguments& table, std::vector<const wchar_t*> otherwise) {
    // For a text block, "replace" finds three labels and so gets boxes for a, b and c, while
    // "upper" isn't in that table and gets the single box of `otherwise`. A missing or unknown
    // operation takes the `otherwise` path too.
    auto found = table.find(gv(b, "op"));
    std::string key = "a";
    for (const wchar_t* label : found == table.end() ? otherwise : found->second) {
        form.push_back(plBoxRow(b, label, key));
        // Steps the one-letter key from "a" to "b" to "c".
        key[0]++;
    }
}

// ---- events ----

PlForm onCommand(Block b) {
    // The hint repeats the name in the box above it, so the user sees the finished command while
    // typing it.
    return {plBoxRow(b, L"Command name", "name"),
            plHintRow(L"People type /" + isolated(W(gv(b, "name"))) +
                      L". Lowercase letters, numbers, - and _. Words after it are {args}, {arg1}, {arg2}..."),
            plBoxRow(b, L"Description (shown in the / list)", "desc")};
}

PlForm onFunction(Block b) {
    // The hint spells out the line of code that runs this function under its present name.
    return {plBoxRow(b, L"Function name", "name"),
            plHintRow(L"Letters, numbers and _. Run it from any event with the \"Run a function\" block (code: call " +
                      W(gv(b, "name")) + L"). It uses the variables and fill-ins of the event that runs it.")};
}

PlForm onMessage(Block) {
    return {plSettingRow(L"In", "ch", {.type = "channel", .builtIn = L"Any channel everyone can see"}),
            plHintRow(L"Plugins only see messages in channels everyone can see - unless the admin picks a private "
                      L"channel for this setting.")};
}

PlForm onReaction(Block b) {
    return {plBoxRow(b, L"Only this emoji (empty: any)", "emoji"), plHintRow(L"Type or paste an emoji.")};
}

PlForm onEvery(Block b) {
    // Values are minutes written as text, because plPresetRow compares them with the text in the
    // box: 1440 is 24 × 60, and 10080 is 7 × 1440, the top of the range in the label. Being
    // static, the table is still there when the returned rows are painted and clicked.
    static const PlOption MINUTES[] = {
        {"15", L"15 min"}, {"60", L"1 hour"}, {"360", L"6 hours"}, {"1440", L"1 day"}, {"10080", L"1 week"}};
    return {plBoxRow(b, L"Every ... minutes (5 to 10080)", "minutes"), plPresetRow("minutes", MINUTES),
            plHintRow(L"A timer needs a channel setting to send messages to (there's no \"this channel\").")};
}

// ---- messages and roles ----

PlForm send(Block b) {
    // Picking "This channel" stores "here". A block whose value is still empty shows the same
    // label, because plPickSetting treats empty and "here" alike.
    return {plSettingRow(L"To", "to", {.type = "channel", .builtIn = L"This channel", .builtInValue = "here"}),
            plBoxRow(b, L"Message", "text", TALL)};
}

PlForm reply(Block b) { return {plBoxRow(b, L"Message", "text", TALL)}; }
PlForm react(Block b) { return {plBoxRow(b, L"Emoji", "emoji"), plEmojiRow()}; }

PlForm role(Block b) {
    static const PlOption OPS[] = {{"add", L"Give the role"},
                                   {"remove", L"Take the role away"},
                                   {"toggle", L"Switch it on / off"},
                                   {"clear", L"Remove every role of a list"}};
    // Clearing works on a whole list, so this decides both which settings can be picked and
    // whether the box for a role's name can appear.
    const bool clears = gv(b, "op") == "clear";
    // With type "roles" the picker offers role lists and nothing else from the settings. With type
    // "role" and withLists it offers single roles and lists together.
    PlForm form{plChoiceRow(L"What to do", "op", OPS),
                clears ? plSettingRow(L"Role list", "role", {.type = "roles"})
                       : plSettingRow(L"Role, or a role list", "role", {.type = "role", .withLists = true})};
    // A name is needed only to choose one role out of a list. The box therefore comes and goes
    // with the setting picked above: a single role hides it, a role list shows it, and "clear"
    // hides it even for a list.
    if (!clears && plSetIsList(gv(b, "role"))) {
        form.push_back(plBoxRow(b, L"Pick the role named (empty: all of them)", "name"));
        form.push_back(plHintRow(L"A role list lets the admin choose which roles your plugin may hand out. Name the "
                                 L"one to use - for example {arg1}, so /color red gives the role called red."));
    }
    form.push_back(plHintRow(
        L"The admin picks the actual roles when adding the plugin. Roles with staff permissions can never be used."));
    return form;
}

// ---- logic and loops ----

PlForm ifThen(Block b) {
    // The last row paints a button only while the "Otherwise" part holds no blocks, so it can be
    // in the form of any If.
    return {plConditionRow(b),
            plHintRow(L"Compare fill-ins like {message}, {arg1} or {var.points} with text or numbers. \"is\" ignores "
                      L"upper / lower case and compares numbers as numbers."),
            plOtherwiseRow()};
}

PlForm wait(Block b) {
    // Seconds as text, matched against the box like the presets of a timer: 600 is 10 × 60, and
    // 3600 is the upper end of the range in the label.
    static const PlOption SECONDS[] = {{"1", L"1 s"},    {"5", L"5 s"},      {"30", L"30 s"},
                                       {"60", L"1 min"}, {"600", L"10 min"}, {"3600", L"1 hour"}};
    return {plBoxRow(b, L"Seconds (1-3600)", "seconds"), plPresetRow("seconds", SECONDS),
            plHintRow(L"If Quorvel's server restarts while it waits, the rest doesn't run.")};
}

PlForm note(Block b) { return {plBoxRow(b, L"Note", "text", TALL)}; }
PlForm call(Block) { return {plFunctionRow()}; }

PlForm repeat(Block b) {
    return {plBoxRow(b, L"Times (1-100)", "times"), plHintRow(L"Inside, {loop} is 1 the first time, then 2, 3...")};
}

PlForm repeatWhile(Block b) {
    // Uses the same condition row as an If, but has no "Otherwise" row, as a loop has no second
    // body to offer here.
    return {plConditionRow(b),
            plHintRow(L"The condition is checked before every round. It stops after 100 rounds at the latest.")};
}

PlForm count(Block b) {
    // plRangeRow edits two values, "from" and "to", in one row. The hint takes its fill-in from
    // "var", so it changes when the counting variable is renamed.
    return {plBoxRow(b, L"Counting variable", "var"), plRangeRow(b),
            plHintRow(L"The blocks inside run once for each whole number, with it in " + fillInOf(b, "var") +
                      L". It counts down when \"to\" is smaller. 100 rounds at most.")};
}

PlForm forEach(Block b) {
    // The chips of plNamesRow belong right under the "List" box: they write to the same value,
    // "list", and move up a little to sit close to it. The value "var" is the variable for the
    // item, not the list.
    return {plBoxRow(b, L"List", "list"), plNamesRow("list", true),
            plBoxRow(b, L"Each item goes into the variable", "var"),
            plHintRow(L"The blocks inside run once for every item, with the item in " + fillInOf(b, "var") +
                      L" and its number in {loop}. Text with commas (like a setting) works as a list too.")};
}

PlForm leaveLoop(Block) {
    return {plHintRow(L"Put it inside an If in a Repeat: when the If is true, the loop ends early. In a function "
                      L"(outside a loop) it leaves the function.")};
}

// ---- variables and lists ----

PlForm variable(Block b) {
    return {plBoxRow(b, L"Variable name", "name"), plBoxRow(b, L"Value", "value"),
            plHintRow(L"Use it later as " + fillInOf(b, "name") + L".")};
}

// A shorter form for a maths block that adds to its own variable, as in x = x + 1. It is still a
// maths block, which is why the amount is edited under "b", the second operand. The value "a" and
// the operation have no row here, so they stay as they are.
PlForm changeBy(Block b) {
    return {plBoxRow(b, L"Variable", "name"), plNamesRow("name", false),
            plBoxRow(b, L"Change it by (a minus number counts down)", "b"),
            plHintRow(L"A variable that has no number yet counts as 0.")};
}

PlForm maths(Block b) {
    // The first entry matters: plChoiceRow shows it when the stored operation isn't in the table,
    // so such a block appears as "a + b".
    static const PlOption OPS[] = {
        {"+", L"a + b"},
        {"-", L"a - b"},
        {"*", L"a × b"},
        {"/", L"a ÷ b"},
        {"%", L"remainder of a ÷ b"},
        {"min", L"the smaller one"},
        {"max", L"the bigger one"},
        {"round", L"round a to b decimals"},
        {"floor", L"round a down"},
        {"ceil", L"round a up"},
        {"abs", L"a without its minus"},
        {"pow", L"a to the power of b"},
        {"sqrt", L"square root of a"},
        {"rand", L"random number from a to b"},
    };
    // Operations with a single operand. Those not named here get both boxes, including "round",
    // "pow" and "rand", so a new operation that needs only "a" has to be entered here as well as
    // in OPS.
    static const Arguments TAKE_ONE = {{"floor", {L"a"}}, {"ceil", {L"a"}}, {"abs", {L"a"}}, {"sqrt", {L"a"}}};
    // Goes by the editor's flag and doesn't test the block itself. A sum can turn into x = x + 1
    // halfway through typing, and switching forms at that moment would take away the box being
    // typed in. shownKind reads the same flag for the title.
    if (g_ped.changeBy) return changeBy(b);
    PlForm form{plBoxRow(b, L"Put the result in", "name"), plChoiceRow(L"Maths", "op", OPS)};
    addArguments(form, b, TAKE_ONE, {L"a", L"b"});
    form.push_back(
        plHintRow(L"Use numbers or fill-ins like {var.count} or {arg1}. Text that isn't a number counts as 0."));
    return form;
}

PlForm text(Block b) {
    static const PlOption OPS[] = {
        {"upper", L"CAPITALS"},
        {"lower", L"lowercase"},
        {"title", L"Capital First Letters"},
        {"length", L"length (number of letters)"},
        {"count", L"number of words"},
        {"trim", L"without spaces around it"},
        {"word", L"one word of it"},
        {"sub", L"a part of it (letters)"},
        {"replace", L"replace part of it"},
        {"join", L"join two texts"},
        {"pick", L"a random one from a list"},
        {"reverse", L"backwards"},
        {"repeat", L"repeated a few times"},
        {"find", L"where some text is in it"},
    };
    // "pick" has one box like the default, but needs its own label because it expects a list.
    // Operations left out, such as "upper", "trim" and "length", get one box called "Text".
    static const Arguments ARGUMENTS = {
        {"pick", {L"List (with commas, or | between them)"}},
        {"word", {L"Text", L"Which word (1 = first)"}},
        {"repeat", {L"Text", L"How many times (up to 100)"}},
        {"find", {L"Text", L"Find this (the answer: its letter number, 0 if it isn't there)"}},
        {"join", {L"Text", L"Then this text"}},
        {"replace", {L"Text", L"Replace", L"With"}},
        {"sub", {L"Text", L"From letter (1 = first)", L"How many letters (empty: to the end)"}},
    };
    PlForm form{plBoxRow(b, L"Put the result in", "name"), plChoiceRow(L"Change", "op", OPS)};
    addArguments(form, b, ARGUMENTS, {L"Text"});
    return form;
}

PlForm list(Block b) {
    static const PlOption OPS[] = {
        {"new", L"Make it a list of items"},
        {"split", L"Split text into it"},
        {"add", L"Add an item at the end"},
        {"insert", L"Insert an item at a position"},
        {"remove", L"Remove the item at a position"},
        {"removeval", L"Remove an item by its value"},
        {"set", L"Replace the item at a position"},
        {"clear", L"Empty it"},
        {"sort", L"Sort A → Z (1 → 9)"},
        {"sortdesc", L"Sort Z → A (9 → 1)"},
        {"shuffle", L"Shuffle it"},
        {"reverse", L"Turn it around"},
        {"unique", L"Remove repeated items"},
        {"get", L"Get the item at a position"},
        {"length", L"Count its items"},
        {"index", L"Find an item's position"},
        {"random", L"Pick a random item"},
        {"join", L"Join it into text"},
        {"sum", L"Add up its numbers"},
    };
    // Shared by the operations that act on an existing item. "insert" has a label of its own,
    // without "last".
    static const wchar_t* const POSITION = L"Position (1 = first, or \"last\")";
    // The order of labels follows how each operation stores its values: "insert" keeps the item in
    // "a" and the position in "b", while "set" keeps the position in "a" and the new item in "b".
    static const Arguments ARGUMENTS = {
        {"new", {L"Items (with commas; empty: an empty list)"}},
        {"split", {L"Text", L"Split at (empty: at spaces)"}},
        {"add", {L"Item"}},
        {"removeval", {L"Item"}},
        {"index", {L"Item"}},
        {"insert", {L"Item", L"At position (1 = first)"}},
        {"set", {POSITION, L"New item"}},
        {"remove", {POSITION}},
        {"get", {POSITION}},
        {"join", {L"Between the items"}},
    };
    PlForm form{plChoiceRow(L"What to do", "op", OPS), plBoxRow(b, L"List", "name"), plNamesRow("name", true)};
    // The empty fallback means that operations without an entry, such as "clear", "sort" and
    // "sum", get no boxes at all.
    addArguments(form, b, ARGUMENTS, {});
    // Operations that produce a value need a variable to put it in. It is stored under "into",
    // because "name" already holds the list.
    if (plListAnswers(b)) form.push_back(plBoxRow(b, L"Put the answer in", "into"));
    form.push_back(plHintRow(L"In text, " + fillInOf(b, "name") +
                             L" shows the whole list as \"a, b, c\". Lists hold 200 items at most, and live while the "
                             L"event runs - save one with \"Save a value\" to keep it."));
    return form;
}

// ---- saved data ----

PlForm save(Block b) {
    return {plBoxRow(b, L"Name to save it under", "key"), plBoxRow(b, L"Value", "value"),
            plHintRow(L"Saved values stay until changed - even after the server restarts. Names can use fill-ins: "
                      L"\"points-{user.id}\" keeps one per person.")};
}

// In the blocks for saved data, "key" is the name of the saved value and "name" is a variable of
// the running event. Here the first is read into the second.
PlForm load(Block b) { return {plBoxRow(b, L"Saved name", "key"), plBoxRow(b, L"Into variable", "name")}; }

// "name" is the optional variable for the new total. The saved value itself is found by "key".
PlForm add(Block b) {
    return {plBoxRow(b, L"Saved name", "key"), plBoxRow(b, L"Add (-1 counts down)", "by"),
            plBoxRow(b, L"Put the new total in (optional)", "name")};
}

PlForm erase(Block b) { return {plBoxRow(b, L"Saved name", "key")}; }

} // namespace

// Picks the function that builds the block's rows and runs it on the block as it is now.
// plPaintInspector calls this at each paint, so rows that depend on a value, such as the operand
// boxes, follow a change without further bookkeeping. A kind without an entry gives an empty form.
PlForm plFormOf(const PlNode& block) {
    // A new kind of block needs an entry here to have rows, and its plFields must include the keys
    // of the boxes its function asks for.
    static const std::map<std::string, PlForm (*)(Block)> FORMS = {
        {"on:command", onCommand},
        {"on:function", onFunction},
        {"on:message", onMessage},
        {"on:reaction", onReaction},
        {"on:every", onEvery},
        {"send", send},
        {"reply", reply},
        {"react", react},
        {"role", role},
        {"if", ifThen},
        {"wait", wait},
        {"note", note},
        {"call", call},
        {"repeat", repeat},
        {"while", repeatWhile},
        {"for", count},
        {"foreach", forEach},
        {"break", leaveLoop},
        {"var", variable},
        {"math", maths},
        {"text", text},
        {"list", list},
        {"save", save},
        {"load", load},
        {"add", add},
        {"erase", erase},
    };
    // An event block has the kind "on" and keeps its type in the value "on". A timer is kind "on"
    // with the value "every", and is looked up as "on:every".
    const bool event = block.kind == "on";
    // Such a kind would match a key of FORMS directly, and the boxes would then ask slotOf for
    // fields that the block doesn't have. Returning early has to come before the lookup.
    if (block.kind.starts_with("on:")) return {}; // in a damaged plugin: it lacks the boxes of an event's form
    auto found = FORMS.find(event ? "on:" + gv(block, "on") : block.kind);
    PlForm form = found == FORMS.end() ? PlForm{} : found->second(block);
    // Added after the lookup, so an event gets its note even when its type has no entry in FORMS.
    if (event) form.push_back(plBoxRow(block, L"Note (only you see it)", "note", 60));
    return form;
}
