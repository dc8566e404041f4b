// Dialogs that are put on hold by another one and return, in the real main window.
#include "app/main_window.h"
#include "base/text.h"
#include "messages/call/ring.h"
#include "modals/actions.h"
#include "modals/invitelink.h"
#include "people/presence.h"
#include "settings/settings.h"
#include "ui/writing.h"

namespace {

// Sets up server 7, owned by user 1, with voice channels 5 and 6 and a second member, user 2, for
// the dialogs to be about. With g_myVoice at 5, question() asks to join a different voice channel
// than the current one.
struct OnHold : MainWindow {
    void SetUp() override {
        MainWindow::SetUp();
        g_guilds[7] = {.name = "Harbour", .owner = 1};
        for (auto [cid, name] : {std::pair(5, "quay"), std::pair(6, "pier")}) {
            g_channels[cid] = {.gid = 7, .name = name, .kind = CH_VOICE};
            g_channels[cid].perms = 0x3CFE01;
        }
        g_users[2].display = "alba";
        g_members[7] = {{1, {}}, {2, {}}};
        g_myVoice = 5;
    }
    void TearDown() override {
        closeAllModals();
        MainWindow::TearDown();
    }
};

// Delivers a packet whose dialog opens above others, once the user has stopped typing.
void arrives(const char* type, Rec fields) {
    // Backdates the last keystroke instead of sleeping.
    g_wroteAt -= 2000;
    Store::receive(type, {std::move(fields)});
}
void notice() { arrives("mod_notice", {{"id", "3"}, {"title", "A warning"}, {"body", "Be kind."}}); }
void removal() { arrives("kicked", {{"name", "Reef"}}); }
void invite() { Store::receive("invite", {{{"code", "Ab3dE9"}, {"gid", "7"}}}); }
void question() { joinVoice(6, false); }

} // namespace

TEST_F(OnHold, TypedTextReturnsAfterInterruptingDialogs) {
    struct {
        const char* name;
        std::function<void()> open;
        int slot;
    } const dialogs[] = {
        {"report", [] { openReport("account", 2, 2, L"Report alba", L"alba"); }, FIELD_DIALOG_LONG},
        {"ban", [] { openModeration(7, 2, ModAction::Ban); }, FIELD_DIALOG},
        {"channel", [] { openCreateChannel(7, CH_TEXT, 0); }, FIELD_DIALOG},
        {"status", [] { openModal(Mo::Status); }, FIELD_DIALOG},
        {"password", [] { confirmBox(L"Really?", L"", L"Yes", true, true, closeModal); }, FIELD_DIALOG_PASSWORD},
    };
    for (const auto& dialog : dialogs) {
        dialog.open();
        frame();
        fill(dialog.slot, "half word");
        // Four steps back from the end of "half word" put the caret at 5, right before "word".
        // That is where "a " must land later to give "half a word".
        for (int i = 0; i < 4; i++) key(VK_LEFT);
        // Identifies this very dialog. Comparing only the kind would also accept a new, empty
        // dialog of the same kind.
        const unsigned id = g_mo.id;
        for (auto arrive : {notice, invite, question, removal}) {
            arrive();
            frame();
            EXPECT_NE(g_mo.id, id) << dialog.name;
            EXPECT_TRUE(holdsWork()) << dialog.name;
            if (arrive == question) notice(); // one dialog above the other
            while (g_mo.id != id && g_mo.kind != Mo::None) closeModal();
            frame();
            EXPECT_EQ(g_mo.id, id) << dialog.name;
            EXPECT_EQ(fstr(dialog.slot), "half word") << dialog.name;
        }
        type("a "); // the caret is where it was
        EXPECT_EQ(fstr(dialog.slot), "half a word") << dialog.name;
        closeModal();
        EXPECT_EQ(g_mo.kind, Mo::None) << dialog.name;
    }
}

TEST_F(OnHold, NewInviteLinkReplacesOnlyAnUneditedOne) {
    auto follow = [&](const char* code) {
        g_pendingInvite = code;
        tryPendingInvite();
        frame();
        return fstr(FIELD_DIALOG);
    };
    EXPECT_TRUE(follow("First1").ends_with("/invite/First1"));
    EXPECT_TRUE(follow("Second2").ends_with("/invite/Second2"));
    // From here on the field holds the user's own words, so the third link must not overwrite them
    // as the second overwrote the first.
    fill(FIELD_DIALOG, "a word of mine");
    EXPECT_EQ(follow("Third3"), "a word of mine");
    closeModal();
    frame();
    g_pendingInvite.clear();
}

TEST_F(OnHold, SettingsFormsKeepTypedTextDuringInterruptions) {
    g_roles[51] = {.gid = 7, .name = "Crew", .pos = 1};
    g_channels[20] = {.peer = 2, .kind = CH_DM};
    // Owner "2" takes the server from user 1 and with it the right to change settings; owner "1"
    // gives it back.
    auto server = [](const char* owner) {
        receive("sync", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", owner}}});
    };
    // Opens a page of the server settings and, if a button is named, the form behind it. An empty
    // name stays on the page itself.
    auto page = [this](int tab, const char* button) {
        openServerSettings(7, tab);
        frame();
        if (tab == SERVER_PAGE_OVERVIEW && *button) {
            // The rectangles limit the search to a part of the window: up to x 272 for the entry
            // on the left, from 300 on for the button, so that the same word elsewhere isn't
            // clicked.
            click("Plugins", {0, 70, 272, g_H});
            const char* inputs = R"([{"key":"word","type":"text","label":"Word"}])";
            // Answers with the server's record first and then one plugin that has a single text
            // input, which gives the plugin form a field to type in.
            receive("pl_server",
                    {{{"gid", "7"}, {"owner", "1"}}, {{"iid", "1"}, {"name", "Dice"}, {"settings", inputs}}});
            frame();
        }
        if (*button) click(button, {300, 0, g_W, g_H});
    };
    const struct {
        const char* name;
        std::function<void()> open;
        int slot;
    } forms[] = {
        {"plugin", [&] { page(SERVER_PAGE_OVERVIEW, "Settings"); }, FIELD_SETTING_VALUE},
        {"storage", [&] { page(SERVER_PAGE_OVERVIEW, "Link my storage"); }, FIELD_STORAGE},
        {"server", [&] { page(SERVER_PAGE_OVERVIEW, ""); }, FIELD_GUILD_NAME},
        {"role", [&] { page(SERVER_PAGE_ROLES, ""); }, FIELD_ROLE_NAME},
        {"greeting", [&] { page(SERVER_PAGE_WELCOME, "Join messages"); }, FIELD_JOIN_TEXT},
        {"channel", [] { openChannelSettings(5); }, FIELD_CHANNEL_NAME},
    };
    const std::pair<const char*, std::function<void()>> events[] = {
        {"a notice", notice},
        {"a removal elsewhere", removal},
        {"a call", [] { answerCall(20); }},
        {"a click on a message's notice", [] { openChannel(20); }},
        {"a permission that is lost for a moment",
         [&] {
             server("2");
             frame();
             server("1");
         }},
    };
    for (const auto& form : forms)
        for (const auto& [event, happen] : events) {
            SCOPED_TRACE(std::string(form.name) + ", " + event);
            // The last event moves the ownership away and back, so each combination starts by
            // setting it.
            server("1");
            form.open();
            frame();
            fill(form.slot, "half word");
            // The loop below stops at this id, or at Mo::None if the form was lost, so a lost form
            // fails the check instead of looping forever.
            const unsigned id = g_mo.id;
            happen();
            frame();
            while (g_mo.id != id && g_mo.kind != Mo::None) closeModal();
            frame();
            EXPECT_EQ(g_mo.id, id);
            EXPECT_EQ(fstr(form.slot), "half word");
            closeAllModals();
        }
}

TEST_F(OnHold, DoubleClickAnswersOnlyOneDialog) {
    bool deleted = false;
    confirmBox(L"Delete general?", L"It can't be undone.", L"Delete", true, false, [&] { deleted = true; });
    frame();
    // Taken while only the first dialog exists. The second is laid out alike, so its button is
    // expected under the same point.
    const POINT button = middle(find("Delete").value());
    confirmBox(L"Delete quay?", L"It can't be undone.", L"Delete", true, false, closeModal);
    frame();
    // The frame between the two clicks draws the dialog that returned, so the second click lands
    // on a visible Delete button, which must ignore it.
    doubleClick(button, [this] { frame(); });
    EXPECT_EQ(g_mo.title, L"Delete general?");
    EXPECT_FALSE(deleted);
}

TEST_F(OnHold, DialogsAboutARemovedServerDoNotReturn) {
    openServerSettings(7, SERVER_PAGE_MEMBERS);
    openModeration(7, 2, ModAction::Kick);
    frame();
    fill(FIELD_DIALOG, "Too many puns");
    // This notice is about another server, so it covers both dialogs and must outlive the removal
    // of server 7.
    removal();
    picture("dialog-on-hold");
    receive("remove", {{{"k", "g"}, {"gid", "7"}}});
    frame();
    EXPECT_EQ(g_mo.title, L"You were removed from Reef");
    EXPECT_TRUE(g_moStack.empty()); // they are no longer visible below, either
    closeModal();
    frame();
    EXPECT_EQ(g_mo.kind, Mo::None);
}

TEST_F(OnHold, QuestionKeepsNoticeAndEditedSettingsBelow) {
    openServerSettings(7, SERVER_PAGE_OVERVIEW);
    frame();
    fill(FIELD_GUILD_NAME, "Haven");
    notice();
    question();
    question(); // is shown only once
    frame();
    closeModal();
    EXPECT_EQ(g_mo.title, L"A warning");
    closeModal();
    frame();
    EXPECT_EQ(g_mo.kind, Mo::ServerSettings);
    EXPECT_EQ(fstr(FIELD_GUILD_NAME), "Haven");
    // The restored name must still count as an unsaved change, not just stand in the field.
    EXPECT_TRUE(shows("Save"));
}

TEST_F(OnHold, AccidentalClickOrEscapeKeepsTypedText) {
    const std::pair<std::function<void()>, int> dialogs[] = {
        {[] { openModeration(7, 2, ModAction::Appeal); }, FIELD_DIALOG},
        {[] { openReport("account", 2, 2, L"Report alba", L"alba"); }, FIELD_DIALOG_LONG}};
    for (const auto& [open, slot] : dialogs)
        for (bool written : {false, true}) {
            g_toasts.clear();
            open();
            frame();
            if (written) fill(slot, "A long story");
            // A point near the window's corner, outside the dialog. The click closes an empty
            // dialog, which is then opened again for the Escape part.
            click(POINT{5, 5});
            EXPECT_EQ(g_mo.kind != Mo::None, written);
            if (!written) {
                open();
                frame();
            }
            key(VK_ESCAPE);
            EXPECT_EQ(g_mo.kind != Mo::None, written);
            EXPECT_EQ(toasted("Press Esc again to close this"), written);
            // Closes the written one after the warning; the empty one is already gone.
            key(VK_ESCAPE);
            EXPECT_EQ(g_mo.kind, Mo::None);
        }
}

TEST_F(OnHold, OnlyDialogsWithChangesHoldWork) {
    EXPECT_FALSE(holdsWork());
    openModeration(7, 2, ModAction::Ban);
    frame();
    EXPECT_FALSE(holdsWork());
    // Choosing a duration counts as work, even with nothing typed.
    click("1 week");
    EXPECT_TRUE(holdsWork());
    openModal(Mo::Settings);
    frame();
    EXPECT_FALSE(holdsWork());
    invite();
    // After this one close the ban dialog doesn't come back either, though it had a change.
    closeModal();
    EXPECT_EQ(g_mo.kind, Mo::None); // the settings had no changes, so they don't return
}
