// The Variables panel: variables and lists, the event's fill-ins and saved data, with their values in the last test.
#include "plugins/program/editor/variables.h"

#include "base/text.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/sentences.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/box.h"
#include "plugins/maker/inspector/typing.h"
#include "plugins/maker/kinds.h"
#include "plugins/maker/page.h"
#include "plugins/maker/panels.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/requests.h"
#include "plugins/program/json/value.h"
#include "plugins/program/model/names.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

using Names = std::vector<std::string>;

// ---- where a name is used ----

// Called for all blocks, each one before those inside it.
using Visit = std::function<void(const PlNode& block, const PlPath& path)>;

// Extends `path` in place by a branch and an index and takes both off at the end, so the caller
// gets it back unchanged. Below event 2, the first block of the body has the path {2, PL_BODY, 0},
// and the second block in its else branch {2, PL_BODY, 0, PL_ELSE, 1}. The holder itself isn't
// visited. A visitor that wants to keep a path must copy it, as the same object goes on changing.
void visitInside(const PlNode& holder, PlPath& path, const Visit& visit) {
    for (int branch : {PL_BODY, PL_ELSE}) {
        path.insert(path.end(), {branch, 0});
        for (const PlNode& block : branch == PL_BODY ? holder.body : holder.elseBody) {
            visit(block, path);
            visitInside(block, path, visit);
            // Correct only because the call above has restored the path, so that its last number
            // is this block's index again.
            path.back()++;
        }
        path.resize(path.size() - 2);
    }
}

void visitBlocks(const Visit& visit) {
    // Loose stacks are numbered from PL_DRAFT_TOP, which lets a visitor tell them from events by
    // path[0]. Each inner loop ends when plTop() returns null. The events and stacks themselves
    // are not passed to the visitor, only the blocks inside them.
    for (int first : {0, PL_DRAFT_TOP}) // events, then loose stacks
        for (PlPath path{first}; const PlNode* entry = plTop(path[0]); path[0]++) visitInside(*entry, path, visit);
}

// Finds uses of one variable or list in blocks. fillIn is derived from name, so name must stay
// declared before it: members are initialised in the order of their declaration.
struct Variable {
    std::string name, fillIn = plVarTemplate(name);

    bool in(const std::string& text) const { return text.find(fillIn) != std::string::npos; }
    // Conditions can be nested, so the search goes down into their kids and stops at the first
    // match.
    bool inCondition(const PlCond& cond) const {
        return in(cond.a) || in(cond.b) || in(cond.c) ||
               std::ranges::any_of(cond.kids, [&](const PlCond& kid) { return inCondition(kid); });
    }
    // An operand uses the name in one of two ways: its text contains the fill-in, or it is exactly
    // the name in a place where plNamesVariable() says that a variable is meant. Without that
    // second check, plain text that happens to equal the name would count as a use.
    bool inOperands(const PlNode& block) const {
        for (const auto& [key, value] : block.args) // keys that begin with "_" are marks, no operands
            if (!key.starts_with('_') && (in(value) || (value == name && plNamesVariable(block, key)))) return true;
        return false;
    }
};

int plUsesOf(const std::string& name) {
    const Variable variable{name};
    int count = 0;
    visitBlocks([&](const PlNode& block, const PlPath&) {
        // Adds 0 or 1 for each block, so this counts blocks and not mentions: a block with the
        // name in two operands and in its condition counts once.
        count += variable.inOperands(block) || variable.inCondition(block.cond);
    });
    return count;
}

// Unlike plUsesOf(), this doesn't look at conditions.
PlPath plFirstUse(const std::string& name) {
    const Variable variable{name};
    PlPath first;
    visitBlocks([&](const PlNode& block, const PlPath& path) {
        // The walk can't be stopped early, so later matches are ignored instead. Emptiness can
        // serve as "not found yet" because a visited block's path has at least three numbers. The
        // path is copied here, as the walk goes on changing it.
        if (first.empty() && variable.inOperands(block)) first = path;
    });
    return first;
}

Names savedNames() {
    Names names;
    visitBlocks([&](const PlNode& block, const PlPath& path) {
        bool saves = block.kind == "save" || block.kind == "load" || block.kind == "erase" || block.kind == "add";
        if (!saves || path[0] >= PL_DRAFT_TOP) return; // loose stacks never run
        // Blocks without a key are skipped, and each key is listed once, in the order of its first
        // appearance.
        if (std::string key = gv(block, "key"); !key.empty() && !std::ranges::count(names, key)) names.push_back(key);
    });
    return names;
}

// What only a walk through every block can find. It is kept until the plugin changes.
struct UsedNames {
    Names vars, lists, saved;
    std::map<std::string, int> uses; // how many blocks use a name; only for names that have been shown
};

UsedNames& usedNames() {
    static std::pair takenAt{-1, -1};
    static UsedNames kept;
    // g_plResets is part of the comparison because the count of changes alone could be the same
    // for two different plugins. exchange() stores the new pair right away, so a second call in
    // the same state goes straight to the kept result.
    if (std::pair now{g_plResets, g_ped.changes}; std::exchange(takenAt, now) != now) {
        // Replaces the whole struct, so the counts in `uses` are dropped together with the names
        // and can't outlive the plugin state they were counted for.
        kept = {.saved = savedNames()};
        plAllVars(g_ped.handlers, g_ped.drafts, kept.vars, kept.lists);
    }
    return kept;
}

// Like plUsesOf(), but counts again only after a change of the plugin.
int usesOf(const std::string& name) {
    // Inserts a 0 if the name is new and otherwise returns the existing entry, so plUsesOf() walks
    // the plugin just once for each name between two changes.
    auto [at, isNew] = usedNames().uses.try_emplace(name);
    if (isNew) at->second = plUsesOf(name);
    return at->second;
}

// ---- what the buttons do ----

void openNameBox(bool list, const std::string& renameFrom) {
    // An empty renameFrom means that a name is being made, any other that this name is being
    // changed. nameBox is set only in the first case, so plPaintVars() has to check both to know
    // whether the box is open.
    g_ped.nameBox = renameFrom.empty();
    g_ped.nameBoxList = list;
    g_ped.renameFrom = renameFrom;
    plPutBox(FIELD_VARIABLE_NAME, renameFrom);
    g_ped.focusField = FIELD_VARIABLE_NAME;
}

// Also used for lists: the false doesn't matter for the label, as paintNameBox() looks at
// renameFrom before nameBoxList.
void rename(const std::string& name) { openNameBox(false, name); }

void showFirstUse(const std::string& name) {
    if (PlPath path = plFirstUse(name); !path.empty()) plSelect(path);
}

// Makes a block for the event kind of the current selection. The given operands replace those that
// plNew() has set, and the others stay as it made them.
void addBlock(const char* key, const std::map<std::string, std::string>& operands) {
    PlNode block = plNew(key, plOnOf(g_ped.selPath));
    for (const auto& [operand, value] : operands) block.args[operand] = value;
    plInsertNode(std::move(block));
}

void addChange(const std::string& name) { addBlock("math:change", {{"name", name}, {"a", plVarTemplate(name)}}); }
void addSet(const std::string& name) { addBlock("var", {{"name", name}, {"value", "0"}}); }
void addForEach(const std::string& name) { addBlock("foreach", {{"list", name}}); }
void addAppend(const std::string& name) { addBlock("list:add", {{"name", name}}); }

void typeOrCopy(const std::string& fillIn) {
    // The clipboard is the fallback for when the text couldn't be put in a box. Only then does a
    // toast appear, as otherwise the user sees the text arrive.
    if (plTypeIntoLastBox(fillIn) == PlTyped::Done) return;
    copyToClipboard(g_hwnd, W(fillIn));
    toast(L"Copied", W(fillIn), C.textMuted, Ic::Copy, 1400);
}

// ---- the top of the panel ----

void paintNameBox(PlPage& page) {
    // Drawn before its contents, so the height of 78 px is fixed and not measured. Changing the
    // label, the field or the spacing below means adjusting it too.
    const RECT card{page.x - px(8), page.y, page.x + page.w + px(8), page.y + px(78)};
    fillR(card, 10 * g_dpi, soft(C.panel, C.accent, 0.08f));
    strokeR(card, 10 * g_dpi, C.accent);
    page.y += px(10);
    page.label(!g_ped.renameFrom.empty() ? L"Rename “" + W(g_ped.renameFrom) + L"” to"
               : g_ped.nameBoxList       ? L"Name of the new list"
                                         : L"Name of the new variable");
    page.y += px(3);
    const RECT r = page.row(34, 22);
    plField(FIELD_VARIABLE_NAME, {r.left, r.top, r.right - px(64), r.bottom}, plVarCommit);
    button({r.right - px(56), r.top, r.right, r.bottom}, L"OK", BtnKind::Accent, plVarCommit);
}

void paintMakeButtons(PlPage& page) {
    const RECT r = page.row(34, 12);
    // At scale 1, with r.left at 0 and a width of 300, the parting is at 168: the first button
    // ends at 164 and the second begins at 172, which leaves a gap of 8.
    const int parting = r.left + page.w * 56 / 100; // the first label is the longer one
    button(
        {r.left, r.top, parting - px(4), r.bottom}, L"Make a variable", BtnKind::Neutral,
        [] { openNameBox(false, ""); }, Ic::Plus);
    button(
        {parting + px(4), r.top, r.right, r.bottom}, L"Make a list", BtnKind::Neutral, [] { openNameBox(true, ""); },
        Ic::List);
}

// ---- variables and lists ----

constexpr char LIST_MARK = '\x1E'; // first character of a list, in the values of a test

bool tested() { return !g_ped.testVars.empty() || !g_ped.testFills.empty(); }

std::wstring plShowVal(const std::string& value) {
    if (value.empty()) return L"(empty)";
    // The mark is taken off and replaced with brackets, so a list holding "a, b" appears as [a,
    // b]. The return above ensures that there is a first character to look at.
    return value[0] == LIST_MARK ? L"[" + plOneLine(value.substr(1)) + L"]" : plOneLine(value);
}

int itemsOf(const std::string& list) {
    // Starts at 1 if anything follows the mark, and then adds 1 for each separator: the mark and
    // "a, b, c" give 1 + 2 = 3.
    int count = list.size() > 1; // LIST_MARK alone is an empty list
    // at++ steps past the separator just found; without it, find() would return the same place for
    // ever.
    for (size_t at = 0; (at = list.find(", ", at)) != std::string::npos; at++) count++;
    return count;
}

std::wstring counted(int n, const wchar_t* thing) { return std::to_wstring(n) + L" " + thing + (n == 1 ? L"" : L"s"); }

// At the left of `room`, and at most half as wide. Returns its place.
RECT paintPill(RECT room, const std::wstring& label, COLORREF colour) {
    // In a room from 100 to 300, the pill ends at 200 at the latest, however long its label is, so
    // that something fits beside it.
    room.right = std::min<int>((room.left + room.right) / 2, room.left + textSize(F[FONT_LABEL], label) + px(18));
    fillR(room, 12 * g_dpi, colour);
    txt(label, {room.left + px(9), room.top, room.right - px(5), room.bottom}, F[FONT_LABEL], WHITE);
    return room;
}

// Returns the x at which they begin.
int paintTools(RECT line, const std::string& name, bool list) {
    // Places a button at the right end of the line and shortens the line by its 28 px, so the
    // first call gives the rightmost button. The four tools of a card take 112 px. The key joins
    // the name with the icon, since the name alone would be the same for all of them.
    auto tool = [&](Ic ic, const std::wstring& tooltip, void (*action)(const std::string&)) {
        iconButton({line.right - px(28), line.top, line.right, line.bottom}, ic,
                   about(name + char(ic), [action, name] { action(name); }), false, 0, tooltip, 15);
        line.right -= px(28);
    };
    tool(Ic::Pencil, L"Rename it everywhere", rename);
    tool(Ic::Search, L"Show the first block that uses it", showFirstUse);
    if (list) {
        tool(Ic::RotateCw, L"Add \"For each item in " + W(name) + L"\"", addForEach);
        tool(Ic::Plus, L"Add \"Add ... to " + W(name) + L"\"", addAppend);
    } else {
        tool(Ic::Plus, L"Add \"Change " + W(name) + L" by 1\"", addChange);
        tool(Ic::Check, L"Add \"Set " + W(name) + L" to ...\"", addSet);
    }
    return line.right;
}

void paintCard(RECT r, const std::string& name, bool list) {
    const RECT card{r.left - px(6), r.top, r.right + px(6), r.bottom};
    fillR(card, 9 * g_dpi, mix(C.nav, navHovered(), 0.6f * hovT(card)));
    strokeR(card, 9 * g_dpi, C.alt);
    auto result = g_ped.testVars.find(name);
    // Null means that the last test has no value for this name. That is different from an empty
    // value, which plShowVal() shows as "(empty)".
    const std::string* value = result == g_ped.testVars.end() ? nullptr : &result->second;

    const RECT pill = paintPill({r.left + px(2), r.top + px(8), r.right, r.top + px(32)}, W(name),
                                plCatColor(list ? "Lists" : "Variables"));
    std::wstring uses = counted(usesOf(name), L"block");
    // The number of items is known only from a test, so without a list value there the card shows
    // just the number of blocks.
    if (list && value && value->starts_with(LIST_MARK)) uses += L" • " + counted(itemsOf(*value), L"item");
    txt(uses, {pill.right + px(8), pill.top, r.right, pill.bottom}, F[FONT_CAPTION], C.textMuted);

    RECT line{r.left + px(4), r.top + px(33), r.right, r.top + px(61)};
    // The tools come first because they decide how much of the line is left for the value.
    line.right = paintTools(line, name, list) - px(2);
    if (value) plMonoText(line, (list ? L"" : L"= ") + plShowVal(*value), C.text);
    else if (tested())
        txt(list ? L"(not made in this test)" : L"(not set in this test)", line, F[FONT_CAPTION], C.textMuted);

    if (list) return; // only the card of a variable can be clicked
    // Covers the pill and the card's edge around it, not the whole card, which leaves the tools on
    // the right their own clicks.
    const RECT handle{card.left, card.top, pill.right, pill.bottom + px(4)};
    hit(handle, about(name, [name] { typeOrCopy(plVarTemplate(name)); }));
    tip(handle, L"Click to put " + W(plVarTemplate(name)) + L" in the text box you used last");
}

void paintCards(PlPage& page, const Names& names, bool lists) {
    page.heading(lists ? L"Lists" : L"Variables");
    if (names.empty())
        return page.explain(lists ? L"None yet. A list holds several items in order - names, scores, words..."
                                  : L"None yet. A variable remembers a value while the event runs - make one above, "
                                    L"or use \"Set a variable\".");
    // The row is taken for hidden cards too, which keeps the positions of the others right. Only
    // visible cards are painted, and so only their uses are counted.
    for (const std::string& name : names)
        if (RECT r = page.row(64, 6); page.shows(r)) paintCard(r, name, lists);
    page.y += px(4);
}

// ---- fill-ins ----

const wchar_t* plFillDesc(const std::string& word) {
    static const std::map<std::string, const wchar_t*> MEANINGS = {
        {"user", L"the person's name"},
        {"mention", L"@ the person"},
        {"username", L"their username"},
        {"userid", L"their user ID"},
        {"channel", L"#the channel"},
        {"channelid", L"the channel's ID"},
        {"server", L"the server's name"},
        {"serverid", L"the server's ID"},
        {"members", L"how many members"},
        {"message", L"the message's text"},
        {"command", L"the command's name"},
        {"args", L"everything after the command"},
        {"arg1", L"the 1st word after it"},
        {"arg2", L"the 2nd word"},
        {"arg3", L"the 3rd word"},
        {"emoji", L"the reaction's emoji"},
        {"random", L"a random number 1-100"},
        {"time", L"the time (HH:MM)"},
        {"date", L"the date"},
        {"weekday", L"the day of the week"},
        {"hour", L"the hour"},
        {"minute", L"the minute"},
        {"timestamp", L"seconds since 1970"},
        {"loop", L"the round of the loop (1, 2, 3...)"},
    };
    // An unknown word gives an empty text and not null, so callers can draw or join the result
    // without a check.
    auto found = MEANINGS.find(word);
    return found == MEANINGS.end() ? L"" : found->second;
}

// The order here is the order in the panel. A timer event ("every") involves no person and no
// channel, so it gets just the nine general words, while a command gets 18: four for its
// arguments, four for the person, the channel and the nine. "loop" has a description above but
// isn't listed for an event.
Names wordsOf(const std::string& on) {
    Names words;
    auto add = [&](const Names& more) { words.insert(words.end(), more.begin(), more.end()); };
    if (on == "message") add({"message"});
    if (on == "command" || on == "function") add({"args", "arg1", "arg2", "arg3"});
    if (on != "every") add({"user", "mention", "username", "userid"});
    if (on == "reaction") add({"emoji"});
    if (on != "every") add({"channel"});
    add({"server", "members", "random", "time", "date", "weekday", "hour", "minute", "timestamp"});
    return words;
}

void paintFillIn(RECT r, const std::string& word) {
    const std::string fillIn = plBuiltinTemplate(word);
    const RECT band{r.left - px(6), r.top, r.right + px(6), r.bottom};
    if (float h = hovT(band); h > 0.01f) fillR(band, 7 * g_dpi, C.hover, (unsigned char)(255 * h));
    const RECT pill = paintPill({r.left, r.top + px(3), r.right, r.bottom - px(3)}, W(fillIn), PL_FILL_IN_BLUE);
    // Lines up the descriptions: they begin 112 px from the left, or 8 px after the pill if that
    // is longer than 104.
    r.left = px(8) + std::max<int>(pill.right, r.left + px(104));
    // The values of a test are stored under the bare word: "{user}" has 6 characters, and
    // substr(1, 4) gives "user".
    auto value = g_ped.testFills.find(fillIn.substr(1, fillIn.size() - 2)); // without its braces
    if (value == g_ped.testFills.end()) txt(plFillDesc(word), r, F[FONT_CAPTION], C.textMuted);
    else txt(plShowVal(value->second), r, F[FONT_MONO], C.text);
    hit(band, about(fillIn, [fillIn] { typeOrCopy(fillIn); }));
    // The inner parentheses are needed: they make a std::wstring first, as two plain character
    // pointers can't be added.
    tip(band, plFillDesc(word) + (L" - " + W(fillIn)));
}

void paintFillIns(PlPage& page) {
    std::string on = plOnOf(g_ped.selPath);
    // Without an event for the selection, the one chosen in the Test panel is used. If that gives
    // nothing either, wordsOf() receives an empty string and still returns the words for the
    // person, the channel and the general ones.
    if (on.empty()) on = plOnOf({plEventToTest()});
    page.heading(L"Fill-ins");
    page.explain(L"Ready-made values from the event" + W(on.empty() ? "" : " (" + on + ")") +
                 L". Click one to put it in a text box.");
    page.y -= px(4);
    for (const std::string& word : wordsOf(on))
        if (RECT r = page.row(30, 2); page.shows(r)) paintFillIn(r, word);
}

// ---- saved data ----

void paintSavedData(PlPage& page) {
    const Names& names = usedNames().saved;
    if (names.empty()) return;
    PJ data;
    // If the data can't be read, whatever was read of it is thrown away. The names are still
    // listed, as they come from the blocks and not from the test.
    if (!pjRead(g_ped.testData, data)) data = {};
    page.y += px(10);
    page.heading(L"Saved data");
    page.explain(L"Names your blocks save under (they stay on the server). Values are from your tests.");
    page.y -= px(4);
    for (const std::string& name : names) {
        const std::string value = data[name].str();
        page.pair(plOneLine(name), plCatColor("Saved data"), value.empty() ? L"-" : plOneLine(value),
                  value.empty() ? C.textMuted : C.text);
    }
}

} // namespace

// The reference leads into the cache of usedNames(). Its contents are replaced by the first call
// after the plugin has changed, so a caller that edits the plugin while going through the names
// needs a copy.
const Names& plNamesInUse(bool lists) { return lists ? usedNames().lists : usedNames().vars; }

void plPaintVars(RECT r) {
    PlPage page(r, SCROLL_PANEL);
    // Either the box or the two buttons are shown, in the same place, so a second name can't be
    // started from the buttons while one is being typed.
    if (g_ped.nameBox || !g_ped.renameFrom.empty()) paintNameBox(page);
    else paintMakeButtons(page);
    if (!tested()) page.explain(L"Run a test (F5) to see what each one holds.");
    paintCards(page, usedNames().vars, false);
    paintCards(page, usedNames().lists, true);
    paintFillIns(page);
    paintSavedData(page);
    page.y += px(10);
}
