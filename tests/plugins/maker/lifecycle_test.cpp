// A plugin from opening to closing: templates, undo, saving, details, publishing, and their keys.
#include "plugins/maker/maker.h"

#include "app/roof.h"
#include "app/shell.h"
#include "base/diskwork.h"
#include "base/text.h"
#include "driver/driver.h"
#include "modals/actions.h"
#include "modals/backdrop.h"
#include "platform/picturefiles.h"
#include "plugins/canvas/history.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/selection.h"
#include "plugins/maker/templates.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/requests.h"
#include "plugins/program/editor/variables.h"
#include "plugins/program/json/form.h"
#include "plugins/program/text/language.h"
#include "settings/settings.h"
#include "store/caches.h"
#include "store/prefs.h"
#include "ui/ui.h"

namespace {

// Adds shortcuts for the first block of the first event, at path event 0, body, block 0. They
// change and read the model directly, without a field or the focus, so the opened code must have a
// block with a text there.
struct MakerLife : Maker {
    static constexpr const char* GREETER = "on join {\n    send \"Hi\"\n}\n";
    // Hides the inherited sent() and keeps only packets of one type, so that a test can count
    // saves without minding the checks in between.
    static std::vector<Pkt> sent(const std::string& type) {
        std::vector<Pkt> packets = Store::sent();
        std::erase_if(packets, [&](const Pkt& p) { return p.type != type; });
        return packets;
    }
    static void say(const std::string& text) {
        plAt({0, PL_BODY, 0})->args["text"] = text;
        // Reports the change as an edit; the undo steps, the check and the unsaved state tested
        // below build on it.
        plChanged();
    }
    static std::string said() { return gv(*plAt({0, PL_BODY, 0}), "text"); }
};

} // namespace

// Takes each template from blocks to text and back through open(). The JSON must come out the
// same, so nothing a template uses may get lost in the language.
TEST_F(MakerLife, EveryTemplateOpensAndIsPreservedAsText) {
    picture("maker-start");
    for (const PlTemplate& t : PL_TEMPLATES) {
        click(U(t.title));
        ASSERT_TRUE(g_ped.open) << t.description;
        EXPECT_TRUE(shows("Not saved yet"));
        const std::string json = plJson();
        open(program());
        EXPECT_EQ(plJson(), json) << t.description;
        // Back to the start screen, and painted, so that the next title can be clicked.
        plReset();
        frame();
    }
}

// Until the check timer fires, edits gather in one undo step: "one" and "two" lead to a single
// check, and "one" never comes back.
TEST_F(MakerLife, QuickEditsAreOneUndoStepAndOneCheck) {
    open(GREETER, 4);
    say("one");
    say("two");
    fire(TIMER_PLUGIN_CHECK);
    EXPECT_EQ(sent("pl_check").size(), 1u);
    say("three"); // newer than the last undo step
    // "three" has no step of its own yet. The undo must keep it for redo before going back to
    // "two", as the redo below ends at "three".
    key('Z', CTRL);
    EXPECT_EQ(said(), "two");
    key('Z', CTRL);
    EXPECT_EQ(said(), "Hi");
    EXPECT_FALSE(plDirty());
    // A check between undo and redo must not clear the steps ahead.
    fire(TIMER_PLUGIN_CHECK);
    key('Y', CTRL);
    key('Z', CTRL | SHIFT);
    EXPECT_EQ(said(), "three");
    key('Z', CTRL);
    // A new edit after an undo drops the steps ahead, so the next Ctrl+Y has nothing to redo and
    // "four" stays.
    say("four");
    key('Y', CTRL);
    EXPECT_EQ(said(), "four");
}

TEST_F(MakerLife, UndoRemovesANewBlockAlsoWhileItsFieldHasTheFocus) {
    open(GREETER);
    const std::string before = plJson();
    key('K', CTRL);
    type("wait");
    key(VK_RETURN);
    // The focus is in the new block's field and not in the main window, so Ctrl+Z first belongs to
    // the typed text and only then to the plugin.
    ASSERT_NE(GetFocus(), g_hwnd);
    type("5");
    ASSERT_NE(plJson(), before);
    key('Z', CTRL); // undoes the letter
    ASSERT_NE(plJson(), before);
    key('Z', CTRL);
    EXPECT_EQ(plJson(), before);
}

// Steps through 3, 99999 and 5. Two undos must reach 3 and two redos 5, so the value that the JSON
// form would limit may neither block a step nor count as an extra one.
TEST_F(MakerLife, UndoWorksAlsoWithValuesThatAreLimitedWhenSaved) {
    open("on join {\n repeat 3 {\n stop\n }\n}");
    for (const char* times : {"99999", "5"}) { // the first is more than the JSON form allows
        plAt({0, PL_BODY, 0})->args["times"] = times;
        plSnapshot();
    }
    plUndo();
    plUndo();
    EXPECT_EQ(gv(*plAt({0, PL_BODY, 0}), "times"), "3");
    plRedo();
    plRedo();
    EXPECT_EQ(gv(*plAt({0, PL_BODY, 0}), "times"), "5");
}

TEST_F(MakerLife, FoldsStayWithTheirEventsThroughUndoAndRedo) {
    open("on join {\n stop\n}\non leave {\n stop\n}");
    // Folds are kept as indexes of events. The new event comes before the folded one, so 1 must
    // become 2, and undo and redo have to shift it along with the events.
    g_ped.folded = {1};
    plInsert("on:message");
    ASSERT_EQ(g_ped.folded, std::set{2});
    plUndo();
    EXPECT_EQ(g_ped.folded, std::set{1});
    plRedo();
    EXPECT_EQ(g_ped.folded, std::set{2});
}

// A search in the palette belongs to the plugin in which it was typed. Opening another one must
// clear it, or most blocks would seem to be missing.
TEST_F(MakerLife, TheNextPluginHasAllBlocks) {
    open(GREETER, 4);
    fill(FIELD_PALETTE_SEARCH, "repeat");
    EXPECT_FALSE(find("When someone leaves"));
    open(GREETER, 5);
    EXPECT_TRUE(find("When someone leaves"));
}

TEST_F(MakerLife, AltAndAnArrowMoveTheBlock) {
    open("on join {\n stop\n send \"Hi\"\n}");
    plSelect({0, PL_BODY, 1});
    key(VK_UP, ALT);
    EXPECT_EQ(said(), "Hi");
    // Alt+Delete must do nothing: the blocks are both still there after Alt+Down has restored
    // their order.
    key(VK_DELETE, ALT);
    key(VK_DOWN, ALT);
    EXPECT_EQ(program(), "on join {\n    stop\n    send \"Hi\"\n}\n");
}

TEST_F(MakerLife, AClickOnTheNameEditsIt) {
    open(GREETER);
    click("My plugin");
    type("Doorman");
    // The typed name replaces the old one instead of being added to it.
    EXPECT_EQ(g_ped.name, "Doorman");
}

TEST_F(MakerLife, AfterDeletingAPluginTheStartScreenIsScrolledToItsTop) {
    // The small window makes the page long enough to scroll.
    resize(940, 640);
    open(GREETER, 4);
    click("Publish");
    // Position and target are set together, so the page is there at once and doesn't glide.
    g_scroll[SCROLL_SETTINGS] = g_scrollTo[SCROLL_SETTINGS] = 1000;
    frame(); // computes the height of the page
    frame();
    click("Delete");
    // The first click asks and the second confirms. The plugin still stays open until the service
    // has answered.
    click("Delete");
    EXPECT_EQ(sent("pl_delete").at(0).g("pid"), "4");
    EXPECT_TRUE(g_ped.open);
    receive("ok", {{{"ctx", "pl_delete"}}});
    EXPECT_FALSE(g_ped.open);
    frame();
    EXPECT_EQ(g_scroll[SCROLL_SETTINGS], 0);
}

TEST_F(MakerLife, SaveAndCloseReturnsToWhereTheMakerWasOpened) {
    g_guilds[7].owner = g_me.id;
    openServerSettings(7, SERVER_PAGE_PLUGINS);
    openPluginMaker();
    open(GREETER);
    click("Server settings");
    g_net.state = NET_DOWN;
    click("Save and close");
    // Without a connection nothing may remain pending, otherwise a later save would close the
    // maker unasked.
    EXPECT_FALSE(g_ped.saving || g_plAfterSave);
    g_net.state = NET_UP;
    click("Server settings");
    click("Save and close");
    // While the first save waits for its answer, Ctrl+S must not send a second: for a plugin
    // without a pid that could create two.
    key('S', CTRL);
    std::vector<Pkt> saves = sent("pl_save");
    ASSERT_EQ(saves.size(), 1u);
    EXPECT_EQ(saves[0].g("code"), plJson());
    // Only the answer brings the pid and carries out the postponed closing, back to the tab from
    // which the maker was opened.
    receive("pl_saved", {{{"pid", "9"}, {"ver", "1"}}});
    EXPECT_EQ(g_ped.pid, 9);
    EXPECT_EQ(g_mo.kind, Mo::ServerSettings);
    EXPECT_EQ(g_mo.tab, SERVER_PAGE_PLUGINS);
}

TEST_F(MakerLife, QuittingAsksAboutUnsavedWork) {
    open(GREETER, 4);
    EXPECT_FALSE(plWorkAtRisk());
    say("Hello");
    g_prefs.tray = false;
    // The second WM_CLOSE arrives while the question is already open and must not count as
    // consent.
    for (int times = 0; times < 2; times++) SendMessageW(g_hwnd, WM_CLOSE, 0, 0);
    ASSERT_FALSE(g_exiting);
    frame();
    click("Keep editing");
    EXPECT_EQ(g_mo.kind, Mo::PluginMaker);

    openModal(Mo::Update); // the service may open it in place of the maker
    // Unsaved work counts even when another modal has taken the maker's place, and reopening the
    // maker finds it again.
    EXPECT_TRUE(plWorkAtRisk());
    openPluginMaker();
    tryCloseModal();
    frame();
    click("Discard");
    EXPECT_FALSE(plWorkAtRisk());
}

TEST_F(MakerLife, TheMakerSurvivesAKickAndReportsUnsavedWorkAtASignOut) {
    open(GREETER);
    // The notice takes the maker's place for a moment; OK must lead back to it and not to the main
    // screen.
    receive("kicked", {{{"name", "Harbour"}}});
    frame();
    click("OK");
    EXPECT_EQ(g_mo.kind, Mo::PluginMaker);
    signedOut(L"");
    EXPECT_TRUE(toasted("Your plugin isn't saved"));
}

TEST_F(MakerLife, AClickCountsAfterTheBackgroundWasRepainted) {
    const POINT card = middle(*find("Dice"));
    passTime(1000); // the user has seen it
    forgetBackdrops();
    repaint();
    UpdateWindow(g_hwnd); // this frame also has the regions of the screen behind the maker
    // Sent directly, without a move before it: the press has to find the card in the maker's own
    // regions, although the frame just painted also holds those of the screen behind.
    SendMessageW(g_hwnd, WM_LBUTTONDOWN, 0, MAKELPARAM(card.x, card.y)); // the pointer was resting there
    frame();
    release(card);
    EXPECT_EQ(g_ped.name, "Dice");
}

TEST_F(MakerLife, NoProblemsIsNotShownOffline) {
    open(GREETER);
    // An answer without "err" means the check has passed. Offline that verdict must disappear, as
    // newer edits couldn't be checked.
    receive("pl_checked", {{{"caps", "send"}}});
    g_net.state = NET_DOWN;
    frame();
    EXPECT_FALSE(shows("No problems"));
}

// A failed check disables the button only. Ctrl+S still sends the plugin and leaves the verdict to
// the service.
TEST_F(MakerLife, ACheckErrorBlocksTheSaveButtonButNotCtrlS) {
    open(GREETER);
    receive("pl_checked", {{{"err", "No such setting."}}});
    frame();
    click("Save");
    EXPECT_TRUE(sent("pl_save").empty());
    key('S', CTRL);
    EXPECT_EQ(sent("pl_save").size(), 1u);
}

TEST_F(MakerLife, AnUnreadablePluginDoesNotOpen) {
    // The code breaks off inside its array, so parsing fails. The maker must then stay closed
    // instead of showing an empty plugin that could be saved over the real one.
    receive("pl_mine", {{{"pid", "3"}, {"name", "Broken"}, {"code", "{\"handlers\":["}, {"latest", "2"}}});
    click("My plugins");
    click("Broken");
    EXPECT_FALSE(g_ped.open);
    EXPECT_TRUE(toasted("This plugin couldn't be read."));
}

TEST_F(MakerLife, AnOpenPluginIsKeptOnlyForItsAuthor) {
    open(GREETER);
    plResume();
    EXPECT_TRUE(g_ped.open);
    // Another user in the same process must not get the plugin that the previous one left open.
    g_me.id = 2;
    plResume();
    EXPECT_FALSE(g_ped.open);
}

TEST_F(MakerLife, TheNextRunChecksWhetherAnUnansweredSaveSucceeded) {
    open(GREETER);
    plSave();
    const Rec saved = sent("pl_save").at(0).records[0];
    const auto work = plUnfinished();
    ASSERT_TRUE(work);
    // Stands for the restart: only `work` survives, and it doesn't tell whether the save arrived.
    // Reopening therefore asks for the user's plugins and looks for one that matches.
    plReset();
    plReopenUnfinished(*work);
    EXPECT_EQ(sent("pl_mine").size(), 1u);
    Rec listed = saved;
    listed["pid"] = "9";
    listed["latest"] = "1";
    receive("pl_mine", {{}, listed});
    EXPECT_EQ(g_ped.pid, 9) << "saved again, it would be a second plugin";
    EXPECT_FALSE(plDirty());
}

// The assignment, the condition and both {var.red} change, while the role named "red" and
// {var.reddish} stay. The expected JSON comes from opening `after`, so both sides went through the
// same conversion.
TEST_F(MakerLife, RenamingAVariableChangesItsUsesAndNothingElse) {
    const std::string before =
        "setting roles colours \"Colours\"\non command go \"Go\" {\n    red = 1\n    role add colours named \"red\"\n  "
        "  if red > 2 {\n        reply \"{var.red}{var.red} {var.reddish}\"\n    }\n}";
    const std::string after =
        "setting roles colours \"Colours\"\non command go \"Go\" {\n    n = 1\n    role add colours named \"red\"\n    "
        "if n > 2 {\n        reply \"{var.n}{var.n} {var.reddish}\"\n    }\n}";
    open(after);
    const std::string wanted = plJson();
    open(before);
    g_ped.renameFrom = "red";
    // The first three names are refused, and each refusal must leave the renaming open, as the
    // check at the start of the next round shows. " n " is accepted without its spaces.
    for (const wchar_t* name : {L"2nd", L"user", L"chance", L" n "}) {
        EXPECT_EQ(g_ped.renameFrom, "red");
        fset(FIELD_VARIABLE_NAME, name);
        plVarCommit();
    }
    EXPECT_EQ(plJson(), wanted);

    for (const char* from : {"", "other"}) { // neither creating a variable nor renaming another one may use this name
        g_ped.renameFrom = from;
        fset(FIELD_VARIABLE_NAME, L"n");
        plVarCommit();
        EXPECT_EQ(plJson(), wanted);
    }
    g_ped.renameFrom.clear();
    // With this set, the same name box creates a list instead of a variable and selects the new
    // block.
    g_ped.nameBoxList = true;
    fset(FIELD_VARIABLE_NAME, L"guests");
    plVarCommit();
    EXPECT_EQ(plAt(g_ped.selPath)->kind + " " + gv(*plAt(g_ped.selPath), "name"), "list guests");
}

TEST_F(MakerLife, DetailsApplyImmediatelyAndSettingsKeepTheirLabels) {
    open(GREETER, 4);
    click("Details");
    fill(FIELD_PLUGIN_NAME, "Doorman");
    EXPECT_TRUE(shows("v0 • private • unsaved"));
    for (const char* label : {"First", "Second"}) {
        click("Add setting");
        click("words the admin types");
        type(label);
    }
    for (int index : {0, 2}) {
        theme(index);
        picture("maker-details-" + std::to_string(index));
    }
    // The first setting's label field. Deleting that setting must leave the second with its own
    // key text2 and its label, not with those of the deleted one.
    const RECT box = g_f[FIELD_SETTING_LABEL].curRect;
    click(POINT{box.right + px(44), middle(box).y}); // its delete button
    ASSERT_EQ(g_ped.settings.size(), 1u);
    EXPECT_EQ(g_ped.settings[0].key + g_ped.settings[0].label + g_ped.name, "text2SecondDoorman");
    resize(940, 640);
    picture("maker-details-small");
    EXPECT_LT(find("Guide")->right, find("My plugins")->left);
}

TEST_F(MakerLife, PublishingAsksFirstAndALateAnswerDoesNotAffectAnotherPlugin) {
    open(GREETER, 4);
    receive("pl_checked", {{{"caps", "send,join"}}});
    click("Publish");
    picture("maker-publish");
    const RECT row = *find("Show it in the plugin library");
    click(POINT{find("Testing")->left - px(70), row.bottom}); // the switch
    // The switch only opens the question; nothing is sent before it is confirmed.
    EXPECT_TRUE(sent("pl_publish").empty());
    picture("maker-publish-question");
    click("Publish");
    EXPECT_EQ(sent("pl_publish").at(0).g("on"), "1");
    // The answer names no plugin, so it must not mark the one opened meanwhile as published.
    open(GREETER, 5);
    receive("ok", {{{"ctx", "pl_publish"}}});
    EXPECT_FALSE(g_ped.published);
}

TEST_F(MakerLife, ATestRunsTheSelectedEvent) {
    open("on join {\n stop\n}\non leave {\n stop\n}");
    plSelect({1, PL_BODY, 0});
    key(VK_F5);
    EXPECT_EQ(sent("pl_test").at(0).g("h"), "1");
    // Left goes from the block to its event, the first Escape clears the selection, and only the
    // next one tries to close. The question comes although nothing was edited, because a plugin
    // without a pid was never saved.
    key(VK_LEFT);
    EXPECT_EQ(g_ped.selPath, PlPath{1});
    key(VK_ESCAPE);
    EXPECT_TRUE(g_ped.selPath.empty());
    key(VK_ESCAPE);
    EXPECT_TRUE(shows("Save your changes?"));
}

TEST_F(MakerLife, APictureGoesToThePluginForWhichItWasChosen) {
    Folder desk;
    desk.write("door.bmp", bmp(40, 30));
    // Stands in for the system's file dialog: the script prints the path of the picture as if the
    // user had chosen it.
    desk.write("zenity", "#!/bin/sh\necho '" + desk / "door.bmp" + "'\n", 0755);
    Variable path("PATH", desk.path.c_str());
    for (bool opensAnother : {true, false}) {
        open(GREETER, 4);
        click("Details");
        click("Upload a picture");
        // The picture is read in the background, so each try has to deliver finished disk work and
        // paint before looking for the button.
        ASSERT_TRUE(eventually([&] { return deliverDiskWork(), frame(), find("Apply"); }));
        click("Apply");
        ASSERT_EQ(g_small.size(), 1u);
        // In the first round another plugin is open when the upload finishes, and its picture must
        // stay empty.
        if (opensAnother) open(GREETER, 5);
        receive("upload_ready", {{{"key", g_small[0].key}, {"fid", "f9"}}});
        receive("upload_done", {{{"fid", "f9"}}});
        EXPECT_EQ(g_ped.img, opensAnother ? "" : "f9");
    }
    const RECT hint = find("A square picture (you choose the part to use). Or use one of the icons below.").value();
    click(POINT{hint.left + 20, hint.bottom + 30}); // the third icon
    EXPECT_EQ(g_ped.img, "") << "the icon replaces the picture";
    EXPECT_EQ(g_ped.icon, 2);
}
