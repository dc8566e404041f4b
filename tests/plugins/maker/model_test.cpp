// New blocks, where they are inserted, and which fields edit them.
#include "plugins/canvas/selection.h"
#include "plugins/canvas/view.h"
#include "plugins/maker/kinds.h"
#include "plugins/maker/maker.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/editor/settings.h"

using MakerModel = Maker;

TEST_F(MakerModel, EveryKindMakesABlockOfThatKind) {
    // Compares addresses, so the block must lead back to this very entry of PL_KINDS and not just
    // to one with a similar key.
    for (const PlKind& kind : PL_KINDS) EXPECT_EQ(plKindOf(plNew(kind.key, "command")), &kind) << kind.key;
    EXPECT_EQ(plKindOf(plNew("role:swap", "")), nullptr);
    // Shuffling has no entry of its own and shares the one of sorting.
    EXPECT_STREQ(plKindOf(plNew("list:shuffle", ""))->key, "list:sort");
}

// The second argument of plNew is the event in which the block will stand; defaults such as the
// channel of a message depend on it.
TEST_F(MakerModel, NewBlocksUseThePluginsSettingsAndNames) {
    open("");
    EXPECT_EQ(gv(plNew("send", "join"), "to"), "here");
    for (const char* type : {"channel", "roles", "channel"}) plAddSetting(plNewSetting(type));
    EXPECT_EQ(g_ped.settings[2].key, "channel2");
    EXPECT_EQ(fstr(FIELD_SETTING_LABEL + 1), "Roles to pick from");
    // A join has no channel of its own, so the first channel setting is used as soon as there is
    // one. A message event keeps "here" even then.
    EXPECT_EQ(gv(plNew("send", "join"), "to"), "channel1");
    EXPECT_EQ(gv(plNew("send", "message"), "to"), "here");
    EXPECT_EQ(gv(plNew("role:add", ""), "role"), "list1");

    // Two commands take the first two names, so the third becomes hello3. The split already makes
    // a list, which leaves list2 for the next, and a call picks the existing function.
    for (const char* key : {"on:function", "on:command", "on:command", "list:split"}) plInsert(key);
    EXPECT_EQ(gv(plNew("on:command", ""), "name"), "hello3");
    EXPECT_EQ(gv(plNew("list:new", ""), "name"), "list2");
    EXPECT_EQ(gv(plNew("call", ""), "name"), "helper");
}

// Servers store their choices under the setting's key.
TEST_F(MakerModel, ASettingNeverGetsTheKeyOfADeletedOne) {
    open("");
    plAddSetting(plNewSetting("role"));
    g_ped.settings.clear();
    // role1 is gone from the settings but still counts as used, otherwise the new setting would
    // inherit the choice stored for the old one.
    EXPECT_EQ(plNewSetting("role").key, "role2");
    open("setting role role2 \"Role\"\non join {\n}");
    g_ped.version = 3;
    // The opened plugin has a version, so earlier versions may have had keys that nobody here can
    // know. The new key therefore has another form than the plain numbered ones.
    EXPECT_EQ(plNewSetting("role").key, "role3_1") << "role1 may have been there before";
}

TEST_F(MakerModel, ANewMessageInAnEventWithoutAChannelGetsASetting) {
    open("on join {\n}");
    // plNew alone would fall back to "here", which a join doesn't have. Inserting adds the setting
    // first and directs the message to it.
    plInsert("send");
    EXPECT_EQ(program(),
              "setting channel channel1 \"Channel\"\n\non join {\n    send to channel1 \"Welcome {mention}!\"\n}\n");
    EXPECT_TRUE(toasted("Setting added"));
}

// Paths alternate between a block's index and the part it lies in: {0, 0, 0, 1, 0} is event 0,
// body, block 0, else part, block 0.
TEST_F(MakerModel, BlocksAreInsertedAfterTheSelection) {
    open("");
    EXPECT_FALSE(plInsert("send"));
    EXPECT_TRUE(toasted("Add an event first"));

    plInsert("on:command");
    plInsert("if:else");
    EXPECT_EQ(fstr(plCondSlotA(0)), "{arg1}");
    // The left side is already filled with the command's first word, so the focus goes to the side
    // that is still to be written.
    EXPECT_EQ(g_ped.focusField, plCondSlotB(0));
    plInsert("stop");
    // The selected `if` is a container, so the next block goes into it. `stop` can hold none, so
    // `foreach` comes after it, at index 1.
    EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 0, 0, 0}));
    plInsert("foreach");
    EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 0, 0, 1}));
    EXPECT_EQ(g_ped.focusField, FIELD_OPERAND + 1);
    // `true` selects the else part, so the reply becomes its first block.
    plSelect({0, 0, 0}, true);
    plInsert("reply");
    EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 0, 1, 0}));
    plDeselect();
    plInsert("wait");
    // Without a selection a block goes to the end of the event, after the `if`.
    EXPECT_EQ(g_ped.selPath, (PlPath{0, 0, 1}));
}

TEST_F(MakerModel, EventsKeepTheirFoldsAndPositionsWhenOneIsAdded) {
    open("");
    g_ped.handlers.assign(39, plNew("on:join", ""));
    g_ped.folded = {0, 1, 3};
    g_plOrg = {10, 20};
    g_plStacks = {{1, {30, 50, 200, 320}, 30, 67}, {0, {10, 20, 200, 40}, 10, 38}};
    plSelect({0});
    EXPECT_TRUE(plInsert("on:leave"));
    // The new event gets index 1, after the selected one. Fold 0 stays, while 1 and 3 move to 2
    // and 4.
    EXPECT_EQ(g_ped.folded, (std::set{0, 2, 4}));
    auto place = [](int top) { return gv(*plTop(top), "x") + "," + gv(*plTop(top), "y"); };
    // Places are relative to g_plOrg. The stack of the old event 1 starts at x 30 and ends at y
    // 320, so the new event gets 30 - 10 = 20 and, 48 beneath that end, 320 - 20 + 48 = 348.
    EXPECT_EQ(place(1), "20,348");
    // The old event 1 keeps its drawn place, now written down: 30 - 10 and 67 - 20.
    EXPECT_EQ(place(2), "20,47");

    // The insertion above made it 40 events, so this one is refused.
    EXPECT_FALSE(plInsert("on:leave"));
    EXPECT_TRUE(toasted("40 events and functions at most."));
}

TEST_F(MakerModel, TheSelectionFollowsItsStackWhenEmptyOnesAreRemoved) {
    PlNode empty, full;
    full.body = {plNew("stop", "")};
    // Paths from 10000 on lead into the drafts. When the empty stack before it goes, the full one
    // moves from 10001 to 10000 and a selected block moves along. A selection in a removed stack
    // is cleared, and one in an event stays.
    const std::pair<PlPath, PlPath> cases[] = {
        {{10001, 0, 0}, {10000, 0, 0}}, {{10002, 0, 0}, {}}, {{10001}, {}}, {{0, 0, 2}, {0, 0, 2}}};
    for (const auto& [before, after] : cases) {
        g_ped.drafts = {empty, full, empty};
        g_ped.selPath = before;
        plTidyDrafts();
        EXPECT_EQ(g_ped.drafts, std::vector{full});
        EXPECT_EQ(g_ped.selPath, after);
    }
}

TEST_F(MakerModel, OnlyFlatConditionsAreShownAsRows) {
    auto over = [](const char* op, std::vector<PlCond> kids) { return PlCond{op, "", "", "", kids}; };
    PlCond leaf{"gt", "a", "b", "", {}}, negated = over("not", {leaf});
    // Rows can show a single comparison, its negation, or up to six of these joined by one "and"
    // or "or". Groups within groups, double negations and a seventh row can't be shown that way.
    for (const PlCond& cond : {leaf, negated, over("or", {leaf, negated}), over("and", std::vector(6, leaf))})
        EXPECT_TRUE(plCondSimple(cond));
    for (const PlCond& cond : {over("not", {}), over("not", {negated}), over("not", {over("or", {leaf})}),
                               over("and", {leaf, over("or", {leaf})}), over("and", std::vector(7, leaf))})
        EXPECT_FALSE(plCondSimple(cond));

    PlNode node = plNew("if", "");
    node.cond = over("or", {leaf, negated});
    // A negated row is stored as "not" around its comparison, so its slot must lead to the inner
    // operand. A slot past the last row gives null.
    EXPECT_EQ(plOperandIn(node, plCondSlotB(1)), &node.cond.kids[1].kids[0].b);
    EXPECT_EQ(plOperandIn(node, plCondSlotA(2)), nullptr);
}
