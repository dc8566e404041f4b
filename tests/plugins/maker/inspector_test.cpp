// The Edit panel: the forms of the blocks, conditions, the setting picker and the fill-ins.
#include "messages/call/ring.h"
#include "plugins/canvas/history.h"
#include "plugins/canvas/sentences.h"
#include "plugins/maker/kinds.h"
#include "plugins/maker/panel.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/limits.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/model/numbers.h"
#include "plugins/program/text/language.h"

namespace {

// Most tests write blocks as code, work the panel as a user would, and compare the block printed
// back as code. That covers both the form and the stored operands.
struct MakerInspector : MakerPanel {
    // Opens a plugin with these blocks in one event, and selects the first block.
    void edit(const std::string& blocks, const std::string& before = "") {
        // Settings go in `before`. They are not handlers, so the event stays at index 0 and the
        // first block at {0, 0, 0}: event, body, block.
        open(before + "\non message {\n" + blocks + "\n}");
        select({0, 0, 0});
    }
    // Prints only the selected block, together with what is nested in it, and trims the line end.
    std::string code() {
        std::string text;
        plNodeText(block(), text, 0);
        return trim(text);
    }
    std::string condition() { return plCondText(block().cond); }

    // Returns the slot of the field just below this label, or -1.
    int boxUnder(const std::string& label) {
        // The search is limited to the panel, because the canvas can show the same words.
        std::optional<RECT> r = find(label, panel());
        // A field matches if it covers the point 20 pixels right of the label's left edge and 20
        // below its bottom. Without a label the point is 0, 0, which is outside the panel.
        for (int slot : g_tab)
            if (POINT at{r ? r->left + 20 : 0, r ? r->bottom + 20 : 0}; PtInRect(&g_f[slot].curRect, at)) return slot;
        return -1;
    }
    // Counts only fields that begin right of the panel's left edge, which leaves out those
    // elsewhere in the window.
    static long boxesShown() {
        return std::ranges::count_if(g_tab, [](int slot) { return g_f[slot].curRect.left > panel().left; });
    }
};

} // namespace

// For each kind the table lists the labels in its form and the operand behind each. A new operand
// or a renamed label needs its row changed here.
TEST_F(MakerInspector, EveryFieldEditsExactlyTheOperandOfItsLabel) {
    using Boxes = std::vector<std::pair<const char*, const char*>>;
    const std::pair NOTE{"Note (only you see it)", "note"}, RESULT{"Put the result in", "name"}, LIST{"List", "name"},
        ANSWER{"Put the answer in", "into"}, POSITION{"Position (1 = first, or \"last\")", "a"}, TEXT{"Text", "a"},
        ITEM{"Item", "a"}, SAVED{"Saved name", "key"};
    const struct {
        const char* kind;
        Boxes boxes;
        // Set where a kind has several operations and the form depends on which is chosen: sqrt
        // has no second number, while replace has two more texts.
        const char* op = nullptr;
    } CASES[] = {
        {"on:command", {{"Command name", "name"}, {"Description (shown in the / list)", "desc"}, NOTE}},
        {"on:function", {{"Function name", "name"}, NOTE}},
        {"on:reaction", {{"Only this emoji (empty: any)", "emoji"}, NOTE}},
        {"on:every", {{"Every ... minutes (5 to 10080)", "minutes"}, NOTE}},
        {"on:message", {NOTE}},
        {"on:join", {NOTE}},
        {"send", {{"Message", "text"}}},
        {"reply", {{"Message", "text"}}},
        {"note", {{"Note", "text"}}},
        {"react", {{"Emoji", "emoji"}}},
        {"role:toggle", {{"Pick the role named (empty: all of them)", "name"}}},
        {"role:clear", {}},
        {"repeat", {{"Times (1-100)", "times"}}},
        {"for", {{"Counting variable", "var"}, {"From", "from"}, {"To", "to"}}},
        {"foreach", {{"List", "list"}, {"Each item goes into the variable", "var"}}},
        {"wait", {{"Seconds (1-3600)", "seconds"}}},
        {"var", {{"Variable name", "name"}, {"Value", "value"}}},
        {"math", {RESULT, {"a", "a"}, {"b", "b"}}},
        {"math", {RESULT, {"a", "a"}}, "sqrt"},
        {"text", {RESULT, TEXT}},
        {"text", {RESULT, TEXT, {"Replace", "b"}, {"With", "c"}}, "replace"},
        {"text:pick", {RESULT, {"List (with commas, or | between them)", "a"}}},
        {"list:split", {LIST, TEXT, {"Split at (empty: at spaces)", "b"}}},
        {"list:insert", {LIST, ITEM, {"At position (1 = first)", "b"}}},
        {"list:set", {LIST, POSITION, {"New item", "b"}}},
        {"list:get", {LIST, POSITION, ANSWER}},
        {"list:sum", {LIST, ANSWER}},
        {"list:sort", {LIST}},
        {"save", {{"Name to save it under", "key"}, {"Value", "value"}}},
        {"load", {SAVED, {"Into variable", "name"}}},
        {"add", {SAVED, {"Add (-1 counts down)", "by"}, {"Put the new total in (optional)", "name"}}},
        {"erase", {SAVED}},
        {"stop", {}},
    };
    for (const auto& c : CASES) {
        SCOPED_TRACE(c.kind);
        open("setting roles colours \"Colours\"\non message {\n}");
        ASSERT_TRUE(plInsert(c.kind));
        // Has to happen before the frame below, which draws the form for this operation.
        if (c.op) block().args["op"] = c.op;
        // This copy receives the same edits as the block, one box at a time.
        PlNode expected = block();
        frame();
        // An equal count shows that the form has no box that the table leaves out.
        EXPECT_EQ(boxesShown(), long(c.boxes.size()));
        for (auto [label, key] : c.boxes) {
            int slot = boxUnder(label);
            ASSERT_GE(slot, 0) << label;
            EXPECT_EQ(fstr(slot), gv(expected, key));
            // The slot number makes each typed value different, so two boxes that were swapped
            // would be noticed. A box that held a number gets the bare slot number.
            const char* letter = plIsNum(fstr(slot)) ? "" : "t"; // a name must not begin with a digit
            fill(slot, expected.args[key] = letter + std::to_string(slot));
            // All operands are compared, not just this one, so a box that also changes another
            // operand fails here.
            EXPECT_EQ(block().args, expected.args) << label;
        }
    }
}

// Showing a form fills its fields from the block. That must not write anything back, or a mere
// click would count as a change to the plugin.
TEST_F(MakerInspector, SelectingABlockChangesNothing) {
    open("on message {\n x = \"two\\nlines\"\n if x == \"a\\nb\" {\n }\n}");
    // One block of each kind is added: events become handlers, all others go into the body of the
    // first event.
    for (const PlKind& kind : PL_KINDS)
        (kind.isEvent() ? g_ped.handlers : g_ped.handlers[0].body).push_back(plNew(kind.key, "message"));
    g_ped.handlers[0].body.push_back({.kind = "on:command"}); // a kind that does not exist
    const std::vector<PlNode> before = g_ped.handlers;
    const int changes = g_ped.changes;
    for (int i = 0; i < int(before.size()); i++) select({i});
    for (int i = 0; i < int(before[0].body.size()); i++) select({0, 0, i});
    EXPECT_TRUE(g_ped.handlers == before);
    // The blocks could be equal although a change was counted, so the counter is compared as well.
    EXPECT_EQ(g_ped.changes, changes);
}

TEST_F(MakerInspector, ACommandNameIsCorrectedWhileTyping) {
    open("on command go {\n}");
    select({0});
    // Return moves the focus into the first field and selects its text, so typing replaces the old
    // name.
    key(VK_RETURN);
    type("My Cmd");
    // The stored name and the text in the field are corrected together: capitals become small and
    // the space becomes a hyphen.
    EXPECT_EQ(gv(block(), "name"), "my-cmd");
    EXPECT_EQ(fstr(FIELD_OPERAND), "my-cmd");
    EXPECT_TRUE(shows("People type /my-cmd."));
}

// A sum can be shown as a plain change to a variable or as full maths. Editing an operand must not
// switch the form under the user's hands.
TEST_F(MakerInspector, AMathsBlockKeepsItsFormWhileItIsSelected) {
    edit("score += 1\ntotal = 2 + 3");
    key(VK_RETURN);
    type("points");
    EXPECT_EQ(code(), "points += 1");
    tap("total");
    EXPECT_EQ(code(), "total += 1");

    select({0, 0, 1});
    // The block is now total = total + 3, which could also be written with +=, yet the form must
    // stay on the full maths.
    fill(boxUnder("a"), "{var.total}");
    EXPECT_TRUE(has("Do maths"));
    search("a + b", "a × b");
    fill(boxUnder("Put the result in"), "other");
    EXPECT_EQ(code(), "other = total * 3");
}

// Emptying the field and the x put in its place must be a single step for undo.
TEST_F(MakerInspector, AnEmptyAnswerBecomesXOnLeavingItsFieldAndCanBeUndone) {
    edit("names.sort()");
    search("Sort A → Z (1 → 9)", "Count its items");
    // Counting needs a variable for its answer, which sorting did not have, so x is filled in.
    EXPECT_EQ(code(), "x = names.length()");
    const int into = boxUnder("Put the answer in");
    fill(into, "n");
    // The snapshots close an undo step, so typing n and emptying the field are recorded apart.
    plSnapshot();
    fill(into, "");
    plSnapshot();
    EXPECT_EQ(gv(block(), "into"), "");
    // Escape leaves the field, and only then is the empty name replaced.
    key(VK_ESCAPE);
    EXPECT_EQ(fstr(into), "x");
    // One undo goes straight back to n, without stopping at the empty name.
    key('Z', CTRL);
    EXPECT_EQ(code(), "n = names.length()");
    key('Y', CTRL);
    EXPECT_EQ(code(), "x = names.length()");
}

// The canvas, the saved JSON and the field must agree on a typed number. Values out of range go to
// the nearest limit: 7200 seconds are saved as 3600 and shown as 60 minutes, and 1 minute becomes
// 5. Text without a number, such as {arg1}, gives the default of the block.
TEST_F(MakerInspector, ANumberIsReadTheSameEverywhere) {
    const struct {
        // In order: the block, the text typed, the words on the canvas, the part expected in the
        // JSON with single quotes, and the text in the field after leaving it.
        const char *block, *typed, *onCanvas, *saved, *box;
    } CASES[] = {
        {"every", "1440 ", "24 hours", "'minutes':1440", "1440"},
        {"every", "90 min", "90 minutes", "'minutes':90", "90"},
        {"every", "", "1 hour", "'minutes':60", "60"},
        {"every", "1", "5 minutes", "'minutes':5", "5"},
        {"wait", "7200", "60 minutes", "'seconds':3600", "3600"},
        {"wait", "30s", "30 seconds", "'seconds':30", "30"},
        {"wait", "2.5", "2.5 seconds", "'seconds':2.5", "2.5"},
        {"wait", "{arg1}", "5 seconds", "'seconds':5", "5"},
        {"repeat", "10x", "10", "'times':10", "10"},
        {"repeat", "infinite", "3", "'times':3", "3"},
        {"repeat", "{arg1}", "3", "'times':3", "3"},
        {"repeat", "1000", "100", "'times':100", "100"},
        {"chance", ".5", "0.5%", "'pct':0.5", "0.5"},
        {"cooldown", " 60 s", "1 minute", "'seconds':60", "60"},
    };
    for (const auto& c : CASES) {
        SCOPED_TRACE(c.block + std::string(" ") + c.typed);
        // The four blocks stand in the same order as the names in the array below, because the
        // index found there is used as the path.
        open("on every 5 minutes {\n wait 7\n repeat 7 {\n }\n if chance 7 {\n }\n if cooldown 7 {\n }\n}");
        const std::string blocks[] = {"wait", "repeat", "chance", "cooldown"};
        // The event "every" is not in the array, so the search gives 4, and the event itself is
        // selected.
        const int place = int(std::ranges::find(blocks, c.block) - blocks);
        select(place < 4 ? PlPath{0, 0, place} : PlPath{0});
        // Chance and cooldown are conditions of an if, so their number is in a condition slot and
        // not in the first operand.
        const int slot = place == 2 || place == 3 ? plCondSlotA(0) : FIELD_OPERAND;
        fill(slot, c.typed);
        // The first pass looks while the field still has the focus, the second after Escape. JSON
        // and canvas must be right in both; the field keeps the typed text until it is left.
        for (bool left : {false, true}) {
            std::string json = plJson();
            // With single quotes the table needs no escapes.
            std::ranges::replace(json, '"', '\'');
            EXPECT_NE(json.find(c.saved), std::string::npos) << json;
            const std::vector<PlSeg> sentence = plSegs(block());
            EXPECT_EQ(U(std::ranges::find(sentence, slot, &PlSeg::field)->text), c.onCanvas);
            EXPECT_EQ(fstr(slot), left ? c.box : c.typed);
            key(VK_ESCAPE);
        }
    }
}

TEST_F(MakerInspector, PresetsAndTheOtherwiseButtonChangeTheBlock) {
    edit("wait 5 seconds\nif message == \"a\" {\n}");
    tap("10 min");
    EXPECT_EQ(code(), "wait 10 minutes");
    // The field holds seconds although the code says minutes: 10 × 60 = 600.
    EXPECT_EQ(fstr(FIELD_OPERAND), "600");

    select({0, 0, 1});
    tap("Add an \"Otherwise\" part");
    EXPECT_TRUE(g_ped.selElse && has("Otherwise"));
    // With the "Otherwise" part selected there is nothing to fill in.
    EXPECT_EQ(boxesShown(), 0);
    // The button that removes the part belongs to the if, so the if is selected again.
    select({0, 0, 1});
    tap("Remove the empty \"Otherwise\" part");
    EXPECT_EQ(code(), "if message == \"a\" {\n}");
}

TEST_F(MakerInspector, ANewFunctionIsSetInTheBlockThatCreatedItUnlessThePluginIsFull) {
    edit("stop");
    plInsert("call");
    // The path is kept because creating a function moves the selection to it.
    const PlPath call = g_ped.selPath;
    frame();
    tap("Pick a function");
    // Another block is selected while the list is open. The new function must still go to the call
    // that opened the list.
    select({0, 0, 0});
    click("New function…");
    EXPECT_EQ(gv(*plAt(call), "name"), "helper");
    EXPECT_EQ(g_ped.selPath, PlPath{1});
    select(call);
    tap("Go to the function");
    EXPECT_EQ(g_ped.selPath, PlPath{1});

    // Fills the plugin up to its limit, so the next new function must be refused and the call must
    // keep the old one.
    g_ped.handlers.resize(PL_MAX_EVENTS, plNew("on:join", ""));
    select(call);
    tap("helper");
    click("New function…");
    EXPECT_TRUE(toasted("40 events and functions at most."));
    EXPECT_EQ(gv(block(), "name"), "helper");
}

// ---- settings ----

TEST_F(MakerInspector, ThePickerChoosesAndAddsSettings) {
    // The picker offers only settings that fit the block, so a role must not appear for the
    // channel of a message.
    edit("send \"Hi\"", "setting channel channel1 \"News\"\nsetting role vip \"VIP\"");
    tap("This channel");
    EXPECT_FALSE(has("VIP"));
    click("News");
    EXPECT_EQ(code(), "send to channel1 \"Hi\"");
    tap("News");
    click("New channel setting…");
    // The name channel1 is taken, so the new setting gets the next number and is chosen at once.
    EXPECT_EQ(code(), "send to channel2 \"Hi\"");
    EXPECT_TRUE(toasted("Setting added"));
    // The new setting is third, after channel1 and vip, so its label is in the slot at offset 2.
    EXPECT_EQ(fstr(FIELD_SETTING_LABEL + 2), "Channel");

    // Adds settings until no more are accepted.
    while (plAddSetting(plNewSetting("text"))) {}
    tap("Channel");
    click("New channel setting…");
    EXPECT_TRUE(toasted("16 settings at most."));
    EXPECT_EQ(code(), "send to channel2 \"Hi\"");
}

TEST_F(MakerInspector, ChoosingASingleRoleRemovesTheRoleName) {
    edit("role add colours named arg1", "setting roles colours \"Colours\"\nsetting role vip \"VIP\"");
    tap("Colours");
    click("VIP");
    // A name picks one role out of a list, so it has no meaning for a single role and is dropped.
    EXPECT_EQ(code(), "role add vip");
    tap("VIP");
    click("New role list setting…");
    EXPECT_EQ(code(), "role add list1");
    // Going back to a list must not bring the old name back.
    EXPECT_EQ(fstr(FIELD_OPERAND), "");
}

TEST_F(MakerInspector, ADropdownOfADeletedBlockChangesNothing) {
    edit("send \"Hi\"\nfor i = 1 to 3 {\n}");
    tap("This channel");
    // The block is removed behind the open list, and the loop moves up to the same path. A check
    // of the path alone would not notice that it is another block.
    g_ped.handlers[0].body.erase(g_ped.handlers[0].body.begin());
    select({0, 0, 0});
    const std::string before = program();
    click("New channel setting…");
    EXPECT_EQ(program(), before);
}

// ---- conditions ----

TEST_F(MakerInspector, ConditionsAreAddedNegatedAndRemoved) {
    edit("if arg1 == \"a\" {\n}");
    // Kept to show that a second "not" restores the condition itself and does not wrap it twice.
    const PlCond leaf = block().cond;
    tap("not");
    EXPECT_EQ(block().cond.op, "not");
    tap("not");
    EXPECT_TRUE(block().cond == leaf);

    tap("Add a second condition (and / or)");
    // The new condition has the focus in its first field, so this is typed without a click.
    type("{user}");
    fill(plCondSlotB(1), "b");
    tap("not");
    EXPECT_EQ(condition(), "arg1 == \"a\" and not user contains \"b\"");
    tap("Any is true (or)");
    EXPECT_EQ(condition(), "arg1 == \"a\" or not user contains \"b\"");

    // Both conditions have a button with this hint, so the height of the heading "Condition 1"
    // tells which one is meant.
    tapTool("Remove this condition", middle(*find("Condition 1")).y);
    EXPECT_EQ(condition(), "not user contains \"b\"");
    // The condition that is left moves to index 0, and its field now shows the other operand. With
    // one condition there is no choice between and and or.
    EXPECT_EQ(fstr(plCondSlotA(0)), "{user}");
    EXPECT_FALSE(has("Any is true (or)"));
}

// Each step starts from the operands the last one left. Values that fit are kept, such as arg1 in
// the first two steps, and others get a default: the role condition takes the only role setting,
// and "starts with" falls back to message.
TEST_F(MakerInspector, ChoosingAnOperatorSetsSuitableOperands) {
    edit("if arg1 == \"\" {\n}", "setting roles colours \"Colours\"");
    const struct {
        const char *label, *condition;
        long boxes;
    } STEPS[] = {{"is between", "arg1 between 1 and 10", 3},
                 {"is a number", "arg1 is number", 1},
                 {"random chance", "chance 50%", 1},
                 {"the person has a role", "has role colours", 0},
                 {"starts with", "message startswith \"\"", 2},
                 {"cooldown is over", "cooldown 30 seconds", 1}};
    std::string current = "is  (=)";
    for (const auto& step : STEPS) {
        // The list is found by the label it shows now, which is the choice of the step before, so
        // exchange passes the old label on and stores the new one.
        search(std::exchange(current, step.label), step.label);
        EXPECT_EQ(condition(), step.condition);
        EXPECT_EQ(boxesShown(), step.boxes) << step.label;
    }
    tap("For everyone");
    fill(plCondSlotA(0), "45");
    EXPECT_EQ(condition(), "cooldown 45 seconds shared");
}

// The form has no boxes for an "and" inside an "or", so the condition is shown as text. Replacing
// it is the way back to a form.
TEST_F(MakerInspector, ANestedConditionIsShownAsCodeAndCanBeReplaced) {
    edit("while (arg1 == 1 and arg2 == 2) or arg3 == 3 {\n}");
    EXPECT_TRUE(has(condition()));
    tap("Replace with a simple condition");
    EXPECT_EQ(condition(), "message contains \"\"");
    EXPECT_EQ(fstr(plCondSlotA(0)), "{message}");
}

// ---- fill-ins ----

TEST_F(MakerInspector, CtrlKAddsABlockFromWithinAField) {
    open("on join {\n send \"Hi\"\n}");
    plSelect({0, 0, 0});
    frame();
    fill(FIELD_OPERAND_LONG, "Ahoy");
    key('K', CTRL);
    // The letters narrow the search and the line break takes the result, which is the block that
    // leaves a loop.
    type("leave the l\n");
    // The text typed just before Ctrl+K must be kept, and the new block goes after the selected
    // one.
    EXPECT_EQ(program(), "on join {\n    send \"Ahoy\"\n    break\n}\n");
}

TEST_F(MakerInspector, OfferedFillInsSuitTheBlockAndGoToTheCaret) {
    open("setting text greet \"Greeting\"\non every 5 minutes {\n repeat 2 {\n n = 1\n }\n}\non message {\n reply \"Hi "
         "!\"\n}");
    // The path goes through event 0 and its repeat to the block inside.
    select({0, 0, 0, 0, 0});
    for (const char* offered : {"{loop}", "{set.greet}", "{var.n}", "{time}"}) EXPECT_TRUE(has(offered)) << offered;
    // An event on a timer has no person, channel or message to fill in.
    for (const char* absent : {"{user}", "{mention}", "{channel}", "{message}"}) EXPECT_FALSE(has(absent)) << absent;

    select({1, 0, 0});
    // This event has no loop, and n is set only in the other event.
    EXPECT_FALSE(has("{loop}") || has("{var.n}"));
    tap("{user}");
    EXPECT_TRUE(toasted("Click a text box first"));
    key(VK_RETURN);
    key(VK_END);
    // Puts the caret before the "!". The fill-in must go there, and the caret must end up after
    // it, so that the next letter follows it.
    key(VK_LEFT);
    tap("{user}");
    type("?");
    EXPECT_EQ(code(), "reply \"Hi {user}?!\"");

    select({1, 0, 0});
    // No field has the focus now, but the box of this block was used last, so the fill-in is added
    // at the end of its text.
    tap("{time}");
    EXPECT_EQ(code(), "reply \"Hi {user}?!{time}\"");

    select({1, 0, 0});
    key(VK_RETURN); // selects all of it
    // The selected text must not be replaced. The fill-in is added at its end.
    tap("{date}");
    EXPECT_EQ(code(), "reply \"Hi {user}?!{time}{date}\"");
}

// Names of variables and plain numbers take no fill-ins; values, saved names and compared operands
// do.
TEST_F(MakerInspector, FillInsAreRefusedByFieldsThatDoNotUseThem) {
    const struct {
        const char* code;
        int slot;
        bool takes;
    } CASES[] = {
        {"n = 1", FIELD_OPERAND, false},
        {"n = 1", FIELD_OPERAND + 1, true},
        {"repeat 3 {\n}", FIELD_OPERAND, false},
        {"wait 5", FIELD_OPERAND, false},
        {"erase \"best\"", FIELD_OPERAND, true},
        {"if n > 1 and not chance 5 {\n}", plCondSlotA(0), true},
        {"if n > 1 and not chance 5 {\n}", plCondSlotA(1), false},
    };
    for (auto [written, slot, takes] : CASES) {
        edit(written);
        const PlNode before = block();
        // Sets the remembered field and its block directly, as if the user had last been in it.
        g_ped.lastField = slot;
        g_ped.lastFieldOf = g_ped.selPath;
        closeOverlays(OV_NOTICE); // the last one lies over the fill-ins
        // A notice left from an earlier row would otherwise be found by the check below.
        g_toasts.clear();
        tap("{message}");
        EXPECT_EQ(block() != before, takes) << written << ", box " << slot;
        EXPECT_EQ(toasted("No fill-ins in this box"), !takes) << written << ", box " << slot;
    }
}

TEST_F(MakerInspector, TabReachesFieldsHiddenInASmallWindow) {
    resize(940, 640);
    edit("t = replace(\"\", \"\", \"\")");
    // If the last field were visible, the test would prove nothing.
    ASSERT_FALSE(g_f[FIELD_OPERAND + 3].shown);
    key(VK_RETURN);
    for (const char* text : {"a", "b", "c"}) {
        // The focus starts in the name of the variable, so three Tabs go through the three texts.
        // The frame lets the panel follow before the letters arrive.
        key(VK_TAB);
        frame();
        type(text);
    }
    EXPECT_EQ(code(), "t = replace(\"a\", \"b\", \"c\")");
}

TEST_F(MakerInspector, TypingScrollsTheFieldBackIntoViewUntilTheNextClick) {
    resize(940, 640);
    edit("t = replace(\"\", \"\", \"\")");
    key(VK_RETURN);
    for (int i = 0; i < 3; i++) {
        key(VK_TAB);
        frame();
    }
    // Both offsets are set, so the panel does not glide back. The field keeps the focus while its
    // window is hidden.
    auto scrollAway = [this] {
        HWND box = GetFocus();
        g_scroll[SCROLL_PANEL] = g_scrollTo[SCROLL_PANEL] = 0;
        frame();
        ASSERT_FALSE(IsWindowVisible(box));
    };
    type("ab");
    scrollAway();
    // Must delete the b in the hidden field and not the selected block. With the c typed later the
    // text is "ac".
    key(VK_BACK);
    scrollAway();
    type("c");
    EXPECT_EQ(code(), "t = replace(\"\", \"\", \"ac\")");

    scrollAway();
    // Counts as a press of the mouse since the last typing. From then on Backspace is meant for
    // the selected block, which is deleted.
    g_pressedAt++;
    key(VK_BACK);
    EXPECT_EQ(program().find("replace"), std::string::npos);
}

TEST_F(MakerInspector, TypingWhileACallCoversTheFieldChangesNoBlock) {
    resize(940, 640);
    edit("reply \"Hi\"");
    key(VK_RETURN);
    type("Good");
    // The call lies over the field. Keys pressed meanwhile must neither edit the text, nor delete
    // the block, nor open a list.
    showRing(5, 2);
    frame();
    key(VK_BACK);
    type("d");
    EXPECT_TRUE(std::ranges::none_of(g_overlays, [](const Overlay* o) { return o->kind & OV_ANCHORED; }));
    closeRing();
    frame();
    // After the call the field takes letters again where it stopped, after "Good".
    type(" day");
    EXPECT_NE(program().find("reply \"Good day\""), std::string::npos) << program();
}

// The client may have been blocked between the last letters and the press.
TEST_F(MakerInspector, APressOutsideAFieldIncludesItsLastLetters) {
    open("on join {\n send \"Hi\"\n repeat 7 {\n }\n}");
    // Sends the letters straight to the field and draws no frame, so the client has not yet read
    // them when the click comes. Selecting everything first makes them replace the old text.
    auto typeUnseen = [](int slot, const wchar_t* letters) {
        SetFocus(g_f[slot].hwnd);
        SendMessageW(g_f[slot].hwnd, EM_SETSEL, 0, -1);
        while (*letters) SendMessageW(g_f[slot].hwnd, WM_CHAR, WPARAM(*letters++), 1);
    };
    select({0, 0, 0});
    typeUnseen(FIELD_OPERAND_LONG, L"Hello");
    // This press selects another block. "Hello" must still go to the block it was typed for.
    click("Repeat");
    EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 1}));
    typeUnseen(FIELD_OPERAND, L"500");
    click("Details");
    // The 500 is read before the tab changes, and is also brought down to the limit of 100.
    EXPECT_EQ(program(), "on join {\n    send \"Hello\"\n    repeat 100 {\n    }\n}\n");
    typeUnseen(FIELD_PLUGIN_NAME, L"Doorman");
    click("Save");
    EXPECT_EQ(g_ped.name, "Doorman");
    // Saving must read the name field first, or the old name would be sent.
    EXPECT_TRUE(g_ped.sentMeta.starts_with("Doorman"));
}

TEST_F(MakerInspector, VariableNamesAreCorrectedToValidOnes) {
    edit("x = 1\nchance2 = 2");
    const int name = boxUnder("Variable name");
    fill(name, "chance");
    EXPECT_EQ(code(), "chance = 1") << "the user may be typing 'chances'";
    key(VK_ESCAPE);
    // The word chance is part of the language, so it gets an underscore, but only when the field
    // is left.
    EXPECT_EQ(code(), "chance_ = 1");
    fill(name, "Größe 2");
    key(VK_ESCAPE);
    // The ö becomes a plain o, while ß and the space have no such letter and become underscores.
    EXPECT_EQ(code(), "Gro_e_2 = 1");
    fill(name, "my score");
    // Saving corrects the name as well, although the field is not left.
    key('S', CTRL);
    EXPECT_EQ(code(), "my_score = 1");
}

// Names without a usable letter become value, with a number if needed. What was typed is still
// told apart: the same word gives the same variable, another word a new one.
TEST_F(MakerInspector, NamesInOtherAlphabetsStayApart) {
    edit("x = 1\nx = 2\nx = 3\nvalue2 = 4");
    auto called = [&](int index, const std::string& typed) {
        select({0, 0, index});
        fill(boxUnder("Variable name"), typed);
        key(VK_ESCAPE);
        return gv(block(), "name");
    };
    EXPECT_EQ(called(0, "합계"), "value");
    EXPECT_EQ(called(1, "점수"), "value3") << "another variable has the name value2";
    EXPECT_EQ(called(2, "합계"), "value") << "the same variable as before";
    EXPECT_EQ(called(0, "HP残り"), "HP__");
    // Both names would come out as HP__, so the second gets a number.
    EXPECT_EQ(called(1, "HP最大"), "HP__2");
    EXPECT_EQ(called(2, "ｓｃｏｒｅ　１"), "score_1") << "wide letters";
}

// Number boxes read digits of other alphabets as a number, and lists take foreign commas as
// separators. A message is plain text, so its digits stay as typed.
TEST_F(MakerInspector, DigitsAndCommasOfOtherAlphabetsCount) {
    edit("repeat 2 {\n}\nx = 1\nreply 1\nl = list(1)\nx = pick(1)");
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"Times (1-100)", "１２", "repeat 12 {\n}"},
        {"Value", "۱۲", "x = 12"},
        {"Message", "१२", "reply \"१२\""},
        {"Items (with commas; empty: an empty list)", "أحمر، أزرق", "l = list(\"أحمر, أزرق\")"},
        {"List (with commas, or | between them)", "大吉、凶", "x = pick(\"大吉,凶\")"}};
    for (int index = 0; auto& [label, typed, expected] : cases) {
        // The rows follow the order of the blocks above, as the index simply counts up.
        select({0, 0, index++});
        fill(boxUnder(label), typed);
        key(VK_ESCAPE);
        EXPECT_EQ(code(), expected);
    }
}

// Command names keep letters of other alphabets and join words with a hyphen. Function names allow
// fewer: a word without usable letters becomes helper, here helper2 because the third event has
// that name, and a space becomes an underscore.
TEST_F(MakerInspector, WhatACommandIsCalledIsAlsoValidCode) {
    open("on command x {\n}\nfunction f {\n}\nfunction helper {\n}");
    const std::tuple<int, const char*, const char*, const char*> cases[] = {
        {0, "Command name", "점수", "점수"},     {0, "Command name", "8　ゲーム", "8-ゲーム"},
        {0, "Command name", "/Hello!", "hello"}, {0, "Command name", "?", "hello"},
        {1, "Function name", "도움", "helper2"}, {1, "Function name", "my fn", "my_fn"}};
    for (auto& [event, label, typed, name] : cases) {
        select({event});
        fill(boxUnder(label), typed);
        key(VK_ESCAPE);
        EXPECT_EQ(gv(block(), "name"), name) << typed;
    }
}
