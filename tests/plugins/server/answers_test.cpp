// The service's answers to the maker: late answers, refusals and lost ones.
#include "plugins/maker/maker.h"

#include "app/shell.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/view.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/requests.h"
#include "plugins/server/state.h"

namespace {

const char* const HELLO = "on command hello \"\" {\n    reply \"Hi\"\n}\n";

// Plays the service's side of the conversation. The tests call the maker's functions and then feed
// in answers in a chosen order, to see which request each answer is counted for.
struct MakersAnswers : Maker {
    // Goes up when the action that waited for a save or a discard is carried out.
    int closed = 0;

    static void saved(const char* pid) { receive("pl_saved", {{{"pid", pid}, {"ver", "1"}, {"caps", "send"}}}); }
    // A refusal names the refused request in ctx.
    static void refuse(const char* request) { receive("error", {{{"ctx", request}, {"msg", "No."}}}); }
    static void edit(const char* text) {
        g_ped.handlers[0].body[0].args["text"] = text;
        // The line above writes straight into the tree, so the change has to be counted by hand.
        g_ped.changes++;
    }
    static void nothingNewer(const char* pid) { receive("pl_mine", {{{"pid", pid}}}); } // a save waits for this answer
    // frame() draws the question so that its button can be clicked. The callback has to wait until
    // the save is answered.
    void saveAndClose() {
        plAskDiscard([this] { closed++; });
        frame();
        click("Save and close");
    }
};

} // namespace

// The answer belongs to the text that was sent. It gives the plugin its number, but the later edit
// stays unsaved and the waiting close is dropped.
TEST_F(MakersAnswers, EditsMadeDuringASaveStayUnsaved) {
    open(HELLO);
    saveAndClose();
    edit("Later");
    saved("5");
    EXPECT_EQ(g_ped.pid, 5);
    EXPECT_TRUE(plDirty());
    EXPECT_EQ(closed, 0);

    // sent() hands over the requests so far and empties the list, so later checks see just the new
    // ones.
    sent();
    frame();
    click("Save and close"); // the question opened again
    // Now that the plugin has a number, a save first asks for the newest version and goes out
    // after this answer.
    nothingNewer("5");
    EXPECT_EQ(sent().back().g("pid"), "5");
    saved("5");
    EXPECT_FALSE(plDirty());
    EXPECT_EQ(closed, 1);
}

TEST_F(MakersAnswers, ASaveThatIsAnsweredAfterMinutesCounts) {
    open(HELLO);
    saveAndClose();
    // Two minutes in milliseconds. The timer then gets the chance to give up on the request, but
    // the text hasn't changed, so the answer still completes the save and the close.
    ageRequests(120'000);
    for (int second = 0; second < 2; second++) fire(TIMER_SECOND);
    saved("5");
    EXPECT_FALSE(plDirty());
    EXPECT_EQ(closed, 1);
}

TEST_F(MakersAnswers, ALateAnswerDoesNotMarkANewerTextAsSaved) {
    open(HELLO);
    plSave();
    ageRequests(11'000); // the "Save" button works again
    fire(TIMER_SECOND);
    edit("Newer");
    sent();
    saveAndClose();
    // The first save may still have arrived, and its number isn't known yet. Sending the text
    // again with pid 0 could create a copy, so the maker asks for the list instead.
    EXPECT_EQ(sent().back().type, "pl_mine") << "a second plugin would be made";
    saved("5");
    EXPECT_EQ(g_ped.pid, 5);
    EXPECT_TRUE(plDirty());
    EXPECT_EQ(closed, 0);
    nothingNewer("5");
    EXPECT_EQ(sent().back().g("pid"), "5");
    saved("5");
    EXPECT_FALSE(plDirty());
    EXPECT_EQ(closed, 1);
}

// Answers carry no mark of their request, so they are matched in order: the first one, good or
// refused, belongs to the plugin that has been left, and the second to the one now open.
TEST_F(MakersAnswers, ALateAnswerDoesNotAffectTheNextPlugin) {
    for (bool refused : {false, true}) {
        open(HELLO);
        plSave();
        open(HELLO);
        saveAndClose();
        if (refused) refuse("pl_save");
        else saved("5");
        EXPECT_EQ(g_ped.pid, 0);
        EXPECT_TRUE(g_ped.saving && g_plAfterSave);
        saved("6");
        EXPECT_EQ(g_ped.pid, 6);
    }
    EXPECT_EQ(closed, 2);

    // The deletion notes the value of g_plResets. Opening plugin 7 changes that counter, so the
    // answer doesn't close it; with the value noted again and nothing opened since, the same
    // answer does.
    g_plDeleteOf = g_plResets;
    open(HELLO, 7);
    receive("ok", {{{"ctx", "pl_delete"}}});
    EXPECT_EQ(g_ped.pid, 7);
    g_plDeleteOf = g_plResets;
    receive("ok", {{{"ctx", "pl_delete"}}});
    EXPECT_FALSE(g_ped.open);
}

TEST_F(MakersAnswers, AnAnswerAfterTenSecondsDoesNotAffectTheNextPlugin) {
    open(HELLO, 5);
    plSave();
    nothingNewer("5");
    plSendCheck();
    plRunTest();
    // More than ten seconds, so the maker has stopped waiting for these three requests. Their
    // answers must still be told apart from those of the next plugin.
    ageRequests(11'000);
    fire(TIMER_SECOND);
    open(HELLO);
    plSave();
    plSendCheck();
    plRunTest();
    saved("5");
    EXPECT_EQ(g_ped.pid, 0) << "the next save would replace the first plugin";
    receive("pl_checked", {{{"err", "Wrong"}}});
    receive("pl_tested", {{{"data", R"({"old":1})"}}});
    EXPECT_FALSE(g_ped.checked);
    EXPECT_EQ(g_ped.testData, "{}");
    saved("6");
    receive("pl_checked");
    receive("pl_tested");
    EXPECT_EQ(g_ped.pid, 6);
    EXPECT_TRUE(g_ped.checked && g_ped.checkErr.empty() && !g_ped.testing);
}

TEST_F(MakersAnswers, ALateCheckOrTestDoesNotAffectTheNextPlugin) {
    for (bool refused : {false, true}) {
        // Both plugins have a check and a test on the way, so the first pair of answers is for the
        // plugin no longer open.
        for (int plugins = 0; plugins < 2; plugins++) {
            open(HELLO);
            plSendCheck();
            plRunTest();
        }
        if (refused) refuse("pl_check");
        else receive("pl_checked", {{{"err", "Wrong"}}});
        if (refused) refuse("pl_test");
        else receive("pl_tested", {{{"data", R"({"old":1})"}}});
        EXPECT_FALSE(g_ped.checked);
        EXPECT_TRUE(g_ped.testing);
        EXPECT_EQ(g_ped.testData, "{}");
        receive("pl_checked");
        receive("pl_tested");
        EXPECT_TRUE(g_ped.checked && !g_ped.testing);
    }

    plRunTest();
    open(HELLO);
    // Without this, the next answer would be counted for the test of the previous plugin, and the
    // new test would go on waiting.
    stopWaiting(); // that answer will never arrive
    plRunTest();
    receive("pl_tested");
    EXPECT_FALSE(g_ped.testing);
}

TEST_F(MakersAnswers, NothingWaitsAfterARefusalOrALostConnection) {
    for (std::string end : {"refused", "lost", "lost after a long silence", "maintenance"}) {
        SCOPED_TRACE(end);
        open(HELLO);
        plSendCheck();
        receive("pl_checked");
        edit("Other");
        plSendCheck();
        plRunTest();
        saveAndClose();
        ASSERT_TRUE(g_ped.saving && g_ped.testing);
        if (end == "lost after a long silence") {
            ageRequests(11'000);
            fire(TIMER_SECOND);
        }
        if (end == "refused") {
            for (const char* request : {"pl_check", "pl_test", "pl_save"}) refuse(request);
        } else {
            // During maintenance the connection stays up and the news comes as a refusal of
            // "maint"; otherwise the connection itself goes down.
            const bool lost = end.starts_with("lost");
            g_net.state = lost ? NET_DOWN : NET_UP;
            if (lost) onConnection();
            else refuse("maint");
            g_net.state = NET_UP;
            plSave();
            EXPECT_FALSE(g_ped.saving) << "the first save may have arrived";
            // The list shows whether the lost save was stored. It is empty here, so the plugin can
            // be saved as a new one.
            receive("pl_mine");
        }
        EXPECT_FALSE(g_ped.saving || g_ped.testing);
        sent();
        plSendCheck();
        // The text is the same as in the unanswered check, which must not count as checked
        // already.
        EXPECT_EQ(sent().size(), 1u) << "the check is requested again";
        plSave();
        saved("5");
        EXPECT_EQ(g_ped.pid, 5);
        // The later save succeeds, but the close that waited for the failed one isn't carried out
        // after all.
        EXPECT_EQ(closed, 0);
    }
}

TEST_F(MakersAnswers, MyPluginsOpensTheLastSavedVersionBeforeTheListIsUpdated) {
    open(HELLO);
    const Rec old{{"code", plJson()}, {"latest", "2"}, {"public", "1"}};
    Rec first = old, second = old;
    first.insert({{"pid", "5"}, {"name", "First"}});
    second.insert({{"pid", "6"}, {"name", "Second"}});
    plReset();
    receive("pl_mine", {first, second});
    frame();
    auto choose = [this](const char* name) {
        g_closedAnchor = {}; // otherwise this would count as part of the click that closed the last menu
        click("My plugins");
        click(name);
    };
    for (bool late : {false, true}) {
        choose("First");
        edit(late ? "Given up" : "Newer");
        plSave();
        // The same list comes back, so nothing newer is found and the save goes out. No fresh list
        // follows it.
        receive("pl_mine", g_plMine);
        if (!late) receive("pl_saved", {{{"pid", "5"}, {"ver", "3"}}});
        choose("Second");
        // In this round the answer arrives when the other plugin is already open, and must still
        // update the stored copy of the first: version 4 with the text that was sent.
        if (late) {
            click("Discard");
            receive("pl_saved", {{{"pid", "5"}, {"ver", "4"}}});
        }
        choose("First");
        EXPECT_NE(program().find(late ? "Given up" : "Newer"), std::string::npos) << program();
        EXPECT_EQ(g_ped.version, late ? 4 : 3);
        EXPECT_TRUE(g_ped.published);
        choose("Second");
    }
}

TEST_F(MakersAnswers, ANewerVersionFromAnotherDeviceIsNotReplacedWithoutAQuestion) {
    // Answers with a list in which plugin 5 has the given version and reply text.
    auto has = [this](const char* version, const std::string& text) {
        const std::string code = R"({"handlers":[{"on":"command","name":"hello","do":[{"do":"reply","text":")";
        receive("pl_mine",
                {{{"pid", "5"}, {"name", "Hello"}, {"latest", version}, {"code", code + text + R"("}]}]})"}}});
        frame();
    };
    open(HELLO, 5);
    // Without edits here, the newer version is simply taken over; after an edit, the same answer
    // leads to a question.
    has("2", "Theirs");
    EXPECT_NE(program().find("Theirs"), std::string::npos) << "nothing was changed here";
    EXPECT_EQ(g_ped.version, 2);

    edit("Mine");
    sent();
    plSave();
    EXPECT_EQ(sent().back().type, "pl_mine");
    has("3", "Newer");
    picture("plugin-newer");
    click("Keep editing");
    EXPECT_TRUE(sent().empty());
    plSave();
    has("3", "Newer");
    sent();
    click("Replace it");
    EXPECT_EQ(sent().at(0).g("pid"), "5");
    receive("pl_saved", {{{"pid", "5"}, {"ver", "4"}}});

    edit("Mine again");
    // The last save made version 4, so 5 must come from elsewhere and the question is asked again.
    plSave();
    has("5", "Newest");
    click("Open that one");
    EXPECT_NE(program().find("Newest"), std::string::npos);

    edit("Mine for ever");
    plSave();
    sent();
    receive("pl_mine"); // deleted on another device
    // The number is no longer in the list, so the work is saved as a new plugin instead of being
    // lost.
    EXPECT_EQ(sent().at(0).g("pid"), "0");
    saved("6");
    EXPECT_EQ(g_ped.pid, 6);
}

TEST_F(MakersAnswers, DiscardedWorkIsGone) {
    open(HELLO);
    receive("pl_mine", {{{"pid", "5"}, {"name", "Hello"}, {"latest", "1"}, {"code", plJson()}}});
    open(HELLO, 5);
    edit("Given up");
    plAskDiscard([this] { closed++; });
    frame();
    click("Discard");
    EXPECT_EQ(closed, 1);
    // The list still holds the saved text, and discarding goes back to it.
    EXPECT_NE(program().find("\"Hi\""), std::string::npos);
    EXPECT_FALSE(plDirty());
}

TEST_F(MakersAnswers, ARefusedCheckIsRepeated) {
    open(HELLO, 5);
    plSendCheck();
    receive("pl_checked", {{{"err", "Wrong"}}});
    edit("Right");
    plSendCheck();
    refuse("pl_check");
    sent();
    // The text hasn't changed since the refusal, so the timer itself has to send the check again.
    fire(TIMER_PLUGIN_CHECK);
    EXPECT_EQ(sent().size(), 1u);
    receive("pl_checked");
    frame();
    EXPECT_TRUE(shows("No problems"));
}

TEST_F(MakersAnswers, InputForOnePluginDoesNotReachTheNext) {
    // Each act leaves something unfinished in plugin 5 between the save and its answer, which
    // opens plugin 6.
    const std::function<void()> acts[] = {
        [this] { click("My plugins"); },                     // a menu
        [this] { press(middle(*find("Reply", g_plView))); }, // a drag
        [this] { key(VK_RETURN); },                          // the caret
    };
    for (const auto& act : acts) {
        open(HELLO, 5);
        edit("Other");
        plSelect({0, PL_BODY, 0});
        plAskDiscard([this] { open(HELLO, 6); });
        frame();
        click("Save and close");
        nothingNewer("5");
        act();
        saved("5");
        ASSERT_EQ(g_ped.pid, 6);
        EXPECT_TRUE(std::ranges::none_of(g_overlays, [](Overlay* popup) { return popup->kind & OV_ANCHORED; }));
        const std::string program = this->program();
        for (int x : {700, 800}) move({x, 700});
        // A drag that was still alive would drop its block here, and a caret or selection that was
        // kept would let the key below delete something.
        release({800, 700});
        key(VK_BACK);
        EXPECT_EQ(this->program(), program);
        EXPECT_TRUE(g_ped.drafts.empty());
    }
}

TEST_F(MakersAnswers, ErrorsNameTheirBlockAndAFailedTestKeepsTheLastValues) {
    open(HELLO);
    g_ped.handlers[0].body[0].args["__line"] = "2";
    // Of these paths, 0/0/0 alone leads to a block with a known line. A missing block, a missing
    // draft and an empty path give 0.
    for (auto [at, line] : {std::pair{"0/0/0", 2}, {"0/0/1", 0}, {"10000/0/0", 0}, {"", 0}}) {
        receive("pl_checked", {{{"err", "Wrong"}, {"at", at}}});
        EXPECT_EQ(g_ped.checkErrLine, line) << at;
    }
    // The first record holds the results and the others are steps. Both steps are kept, but the
    // one without a path lights up no block.
    receive("pl_tested",
            {{{"vars", R"({"n":1,"n":2.5})"}, {"steps", "3"}}, {{"k", "t"}, {"at", "0/0/0"}}, {{"k", "t"}}});
    EXPECT_EQ(g_ped.testSteps.size(), 2u);
    EXPECT_EQ(g_ped.testLit, (std::set<PlPath>{{0, 0, 0}}));
    EXPECT_EQ(g_ped.testData, "{}");
    receive("pl_tested", {{{"err", "Too long"}, {"at", "0"}}});
    // The failed test brings no variables, so the earlier ones stay, with the last of the two
    // values for n. The steps and lit blocks are cleared.
    EXPECT_EQ(g_ped.testVars["n"], "2.5");
    EXPECT_EQ(g_ped.testStepCount, -1);
    EXPECT_EQ(g_ped.errPath, PlPath{0});
    EXPECT_TRUE(g_ped.testSteps.empty() && g_ped.testLit.empty());
}
