// The service's answers to the maker: late, refused and lost ones.
#include "plugins/maker/maker.h"

#include "app/shell.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/requests.h"
#include "plugins/server/state.h"

namespace {

const char* const HELLO = "on command hello \"\" {\n    reply \"Hi\"\n}\n";

struct MakersAnswers : Maker {
    int closed = 0;

    static void saved(const char* pid) { receive("pl_saved", {{{"pid", pid}, {"ver", "1"}, {"caps", "send"}}}); }
    static void refuse(const char* request) { receive("error", {{{"ctx", request}, {"msg", "No."}}}); }
    static void edit(const char* text) {
        g_ped.handlers[0].body[0].args["text"] = text;
        g_ped.changes++;
    }
    void saveAndClose() {
        plAskDiscard([this] { closed++; });
        frame();
        click("Save and close");
    }
};

} // namespace

TEST_F(MakersAnswers, WhatWasSentIsSavedAndNotWhatWasEditedMeanwhile) {
    open(HELLO);
    saveAndClose();
    edit("Later");
    saved("5");
    EXPECT_EQ(g_ped.pid, 5);
    EXPECT_TRUE(plDirty());
    EXPECT_EQ(closed, 0);

    sent();
    frame();
    click("Save and close"); // the question came again
    EXPECT_EQ(sent().at(0).g("pid"), "5");
    saved("5");
    EXPECT_FALSE(plDirty());
    EXPECT_EQ(closed, 1);
}

TEST_F(MakersAnswers, ALateAnswerLeavesTheNextPluginAlone) {
    for (bool refused : {false, true}) {
        open(HELLO);
        plSave();
        open(HELLO);
        saveAndClose();
        refused ? refuse("pl_save") : saved("5");
        EXPECT_EQ(g_ped.pid, 0);
        EXPECT_TRUE(g_ped.saving && g_plAfterSave);
        saved("6");
        EXPECT_EQ(g_ped.pid, 6);
    }
    EXPECT_EQ(closed, 2);

    g_plDeleteOf = g_plResets;
    open(HELLO, 7);
    receive("ok", {{{"ctx", "pl_delete"}}});
    EXPECT_EQ(g_ped.pid, 7);
    g_plDeleteOf = g_plResets;
    receive("ok", {{{"ctx", "pl_delete"}}});
    EXPECT_FALSE(g_ped.open);
}

TEST_F(MakersAnswers, ALateCheckOrTestLeavesTheNextPluginAlone) {
    for (bool refused : {false, true}) {
        for (int plugins = 0; plugins < 2; plugins++) {
            open(HELLO);
            plSendCheck();
            plRunTest();
        }
        refused ? refuse("pl_check") : receive("pl_checked", {{{"err", "Wrong"}}});
        refused ? refuse("pl_test") : receive("pl_tested", {{{"data", R"({"old":1})"}}});
        EXPECT_FALSE(g_ped.checked);
        EXPECT_TRUE(g_ped.testing);
        EXPECT_EQ(g_ped.testData, "{}");
        receive("pl_checked");
        receive("pl_tested");
        EXPECT_TRUE(g_ped.checked && !g_ped.testing);
    }

    plRunTest();
    open(HELLO);
    onConnection(); // that answer will never come
    plRunTest();
    receive("pl_tested");
    EXPECT_FALSE(g_ped.testing);
}

TEST_F(MakersAnswers, NothingWaitsForWhatWasRefusedOrLost) {
    for (bool lost : {false, true}) {
        open(HELLO);
        plSendCheck();
        receive("pl_checked");
        edit("Other");
        plSendCheck();
        plRunTest();
        saveAndClose();
        ASSERT_TRUE(g_ped.saving && g_ped.testing);
        if (lost) {
            g_net.state = NET_DOWN;
            onConnection();
            g_net.state = NET_UP;
            plSave();
            EXPECT_FALSE(g_ped.saving) << "the first one may have arrived";
            receive("pl_mine");
        } else {
            for (const char* request : {"pl_check", "pl_test", "pl_save"}) refuse(request);
        }
        EXPECT_FALSE(g_ped.saving || g_ped.testing);
        sent();
        plSendCheck();
        EXPECT_EQ(sent().size(), 1u) << "the check is asked for again";
        plSave();
        saved("5");
        EXPECT_EQ(g_ped.pid, 5);
        EXPECT_EQ(closed, 0);
    }
}

TEST_F(MakersAnswers, ErrorsPointAtTheirBlockAndAFailedTestKeepsTheLastValues) {
    open(HELLO);
    g_ped.handlers[0].body[0].args["__line"] = "2";
    for (auto [at, line] : {std::pair{"0/0/0", 2}, {"0/0/1", 0}, {"10000/0/0", 0}, {"", 0}}) {
        receive("pl_checked", {{{"err", "Wrong"}, {"at", at}}});
        EXPECT_EQ(g_ped.checkErrLine, line) << at;
    }
    receive("pl_tested",
            {{{"vars", R"({"n":1,"n":2.5})"}, {"steps", "3"}}, {{"k", "t"}, {"at", "0/0/0"}}, {{"k", "t"}}});
    EXPECT_EQ(g_ped.testSteps.size(), 2u);
    EXPECT_EQ(g_ped.testLit, (std::set<PlPath>{{0, 0, 0}}));
    EXPECT_EQ(g_ped.testData, "{}");
    receive("pl_tested", {{{"err", "Too long"}, {"at", "0"}}});
    EXPECT_EQ(g_ped.testVars["n"], "2.5");
    EXPECT_EQ(g_ped.testStepCount, -1);
    EXPECT_EQ(g_ped.errPath, PlPath{0});
    EXPECT_TRUE(g_ped.testSteps.empty() && g_ped.testLit.empty());
}
