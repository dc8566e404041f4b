// Commands on blocks, the clipboard, and the menus that offer them.
#include "base/text.h"
#include "plugins/canvas/edits.h"
#include "plugins/canvas/menus.h"
#include "plugins/maker/kinds.h"
#include "plugins/maker/on_canvas.h"

// Sends text through the real clipboard and picks commands from the right-click menu of a block,
// so the commands run as they do for a user.
struct MakerEdits : OnCanvas {
    void paste(const std::string& text) {
        copyToClipboard(g_hwnd, W(text));
        plPaste();
        frame();
    }
    void choose(const PlPath& path, const std::string& label) {
        rightClick(gripOf(path));
        click(label);
    }
};

TEST_F(MakerEdits, TheMenuOfABlockEditsIt) {
    // Every case starts from the same plugin. Moving the first block up changes nothing, and
    // removing the If keeps the blocks of both branches in order. After a deletion the selection
    // goes to the block before, or to the If when its branch is left empty.
    const struct {
        PlPath at;
        const char *label, *result;
        PlPath selected;
    } cases[] = {
        {{0, 0, 0}, "Duplicate   Ctrl+D", "on{1 1 if{2}else{3} repeat}", {0, 0, 1}},
        {{0, 0, 0}, "Put it inside a Repeat", "on{repeat{1} if{2}else{3} repeat}", {0, 0, 0}},
        {{0, 0, 0}, "Move up   Alt+Up", "on{1 if{2}else{3} repeat}", {0, 0, 0}},
        {{0, 0, 0}, "Move down   Alt+Down", "on{if{2}else{3} 1 repeat}", {0, 0, 1}},
        {{0, 0, 1}, "Remove the If, keep its blocks", "on{1 2 3 repeat}", {0, 0, 1}},
        {{0, 0, 2}, "Remove the loop, keep its blocks", "on{1 if{2}else{3}}", {0, 0, 1}},
        {{0, 0, 1, 0, 0}, "Delete   Del", "on{1 ifelse{3} repeat}", {0, 0, 1}},
        {{0}, "Cut   Ctrl+X", "", {}},
    };
    for (const auto& c : cases) {
        open("on join {\n send 1\n if x > 1 {\n send 2\n } else {\n send 3\n }\n repeat 2 {\n }\n}");
        choose(c.at, c.label);
        EXPECT_EQ(outline(), c.result) << c.label;
        EXPECT_EQ(g_ped.selPath, c.selected) << c.label;
    }
    open("on join {\n}\non leave {\n}");
    choose({1}, "Test this event   F5");
    EXPECT_TRUE(g_ped.testing && g_ped.testEvent == 1);
}

TEST_F(MakerEdits, AnOtherwiseRowOnlyAcceptsBlocks) {
    open("on join {\n if x > 1 {\n }\n}");
    choose({0, 0, 0}, "Add an \"Otherwise\" part");
    ASSERT_TRUE(g_ped.selElse);
    // The Otherwise row belongs to its If and is no block of its own, so Remove and Duplicate must
    // leave everything as it is.
    plRemove();
    plDuplicate();
    // Pasted lines go into the selected branch, and the last of them is selected. The text has the
    // line breaks usual on the Windows clipboard.
    paste("send 1\r\nsend 2");
    EXPECT_EQ(outline(), "on{ifelse{1 2}}");
    EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 0, 1, 1}));

    rightClick(middle(*find("Otherwise", g_plView)));
    EXPECT_FALSE(find("Delete   Del"));
    click("Add a block inside…   Ctrl+K");
    type("stop\n");
    EXPECT_EQ(outline(), "on{ifelse{1 2 stop}}");
}

TEST_F(MakerEdits, QuickAddOffersBlocksOnceThereIsAnEvent) {
    open("");
    plQuickAdd(g_plAddBtn, {}, L"repe");
    key(VK_RETURN);
    // Without an event the list has nothing to offer for this search, so Return inserts nothing
    // and causes no message. The list stays open and is closed by hand.
    EXPECT_FALSE(toasted("Add an event first"));
    closeOverlays(OV_ANCHORED);
    click("Add an event");
    EXPECT_TRUE(find("on command name"));
    type("joins\n");
    plQuickAdd(g_plAddBtn, {}, L"repe");
    key(VK_RETURN);
    EXPECT_EQ(outline(), "on{repeat}");
}

TEST_F(MakerEdits, FoldsStayWithTheirEvents) {
    open("on command a {\n}\non command b {\n}\non command c {\n}");
    // The set holds indices and not events. Each insertion, move or removal before b therefore has
    // to renumber it.
    g_ped.folded = {1};
    auto names = [] { // the folded ones in brackets
        std::string text;
        for (int i = 0; plTop(i); i++)
            text += g_ped.folded.count(i) ? "(" + gv(*plTop(i), "name") + ")" : gv(*plTop(i), "name");
        return text;
    };
    // The copy of a comes directly after it under a free name, which pushes b from 1 to 2.
    plDuplicate();
    EXPECT_EQ(names(), "aa2(b)c");
    paste("on command d {\n}");
    EXPECT_EQ(names(), "aa2d(b)c");
    plMove(1);
    EXPECT_EQ(names(), "aa2(b)dc");
    plSelect({0});
    plRemove();
    EXPECT_EQ(names(), "a2(b)dc");
}

TEST_F(MakerEdits, CopiedBlocksCanBePasted) {
    open("setting channel log \"Log\"\n# Greets\non join {\n send to log 1\n call helper\n # a note\n}\n"
         "function helper {\n send to log 2\n}");
    auto copyAndPaste = [&](const PlPath& path) {
        plSelect(path);
        plCopy(false);
        plPaste();
        frame();
    };
    // Both copies are pasted right below the original, so the newer one, helper3, ends up before
    // helper2.
    copyAndPaste({1});
    copyAndPaste({1});
    EXPECT_EQ(gv(g_ped.handlers.at(2), "name") + gv(g_ped.handlers.at(3), "name"), "helper3helper2");
    copyAndPaste({0});
    EXPECT_EQ(gv(g_ped.handlers.at(1), "note"), "Greets");
    // Going from the last block to the first keeps the remaining paths valid, since each copy is
    // inserted below its original.
    for (int i : {2, 1, 0}) copyAndPaste({0, 0, i});
    EXPECT_EQ(outline(), "on{1 1 call call note note} on{1 call note} on{2} on{2} on{2}");
    EXPECT_EQ(g_ped.settings.size(), 1u);
}

TEST_F(MakerEdits, AMessagePastedIntoAnEventWithoutAChannelGetsASetting) {
    // A send without a target means the channel of the command. A join event has no such channel,
    // so pasting has to make a setting for it.
    open("on command hi {\n send \"Hello!\"\n}\non join {\n}");
    plSelect({0, 0, 0});
    plCopy(false);
    plSelect({1});
    plPaste();
    ASSERT_EQ(g_ped.settings.size(), 1u);
    EXPECT_EQ(gv(g_ped.handlers.at(1).body.at(0), "to"), g_ped.settings[0].key);
}

TEST_F(MakerEdits, CuttingAndPastingRestoresEveryKindOfBlock) {
    for (const PlKind& kind : PL_KINDS) {
        SCOPED_TRACE(kind.key);
        open("on join {\n}");
        plInsert(kind.key);
        const std::string whole = program();
        // The list is built before the first cut, so both paths come from the selection after the
        // insertion.
        for (const PlPath& path : {g_ped.selPath, PlPath{g_ped.selPath[0]}}) { // the block, then its event
            plSelect(path);
            plCopy(true);
            plPaste();
            EXPECT_EQ(program(), whole);
        }
    }
}

TEST_F(MakerEdits, APastedPluginBringsItsSettingsAndIsArranged) {
    open(FOUR);
    const char* plugin = "setting text hi \"Hi\"\r\n# Why\r\non leave {\r\n send 5\r\n}\r\non join {\r\n}\r\n";
    paste(plugin);
    EXPECT_EQ(fstr(FIELD_SETTING_LABEL), "Hi");
    EXPECT_EQ(gv(g_ped.handlers.at(1), "note"), "Why");
    EXPECT_EQ(g_ped.selPath, PlPath{2});
    // The pasted events have no positions, so the layout must find room for them without overlap.
    for (int i : {1, 2}) EXPECT_GT(g_plStacks.at(i).box.top, g_plStacks[i - 1].box.bottom);

    // There are three events now and each paste brings two, so 18 pastes make 39. The next adds
    // only the one that still fits, and the setting, which exists already, is not added again.
    for (int i = 0; i < 20; i++) plPaste();
    EXPECT_EQ(g_ped.handlers.size(), 40u);
    EXPECT_EQ(g_ped.settings.size(), 1u);
    plDuplicate();
    EXPECT_TRUE(toasted("40 events and functions at most."));
    EXPECT_EQ(g_ped.handlers.size(), 40u);
}

TEST_F(MakerEdits, UnsuitableTextIsNotPasted) {
    open("");
    // Blocks alone need an event to go into, while a text with events could start a plugin.
    paste("send 1");
    EXPECT_TRUE(toasted("Add an event first"));
    open(FOUR);
    paste("Dear Moss, thank you.");
    EXPECT_TRUE(toasted("That can't be pasted here"));
    paste("# Greets\non join {\n    send to lobby \"Hi\"\n}\n"); // from a plugin that has this setting
    EXPECT_TRUE(toasted("There's no setting called 'lobby'. Add it at the top: setting channel lobby \"Label\""));
    // None of the refused texts may leave a part of itself behind.
    EXPECT_EQ(outline(), "on{1 2 3 4}");
}

TEST_F(MakerEdits, CuttingALooseStackCopiesItsBlocks) {
    open(FOUR);
    // This takes block 4 along, so the loose stack holds both 3 and 4.
    drag(gripOf({0, 0, 2}), freeGround());
    plSelect({PL_DRAFT_TOP});
    plCopy(true);
    EXPECT_EQ(outline(), "on{1 2}");
    EXPECT_TRUE(g_ped.selPath.empty());
    // Cutting left nothing selected, so the blocks go to the end of the event.
    plPaste();
    EXPECT_EQ(outline(), "on{1 2 3 4}");
}

TEST_F(MakerEdits, CleaningUpMakesAColumn) {
    open(std::string(FOUR) + "on leave {\n}");
    drag(gripOf({0, 0, 3}), freeGround());
    // The loose stack starts at the free ground, so 100 above it the click meets no block and
    // opens the menu of the canvas.
    rightClick({freeGround().x, freeGround().y - 100});
    click("Clean up the blocks");
    for (int i : {1, 2}) {
        EXPECT_EQ(g_plStacks.at(i).x, g_plStacks[0].x);
        // The gap between neighbouring stacks is 40, with one pixel allowed for rounding.
        EXPECT_NEAR(g_plStacks[i].box.top - g_plStacks[i - 1].box.bottom, 40, 1);
    }
}
