// The user settings without a service: what they send and refuse, and what ends when they close.
#include "settings/settings.h"

#include "app/main_window.h"
#include "app/packets/dispatcher.h"
#include "app/roof.h"
#include "app/shell.h"
#include "base/text.h"
#include "driver/driver.h"
#include "messages/composer/drafts.h"
#include "modals/actions.h"
#include "modals/asked.h"
#include "modals/pane.h"
#include "modals/requests.h"
#include "people/badges.h"
#include "platform/instance.h"
#include "settings/shortcuts.h"
#include "store/account.h"
#include "store/clock.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "voice/audio.h"

namespace {

// Drives the settings pages inside the test's own process, with the test in the role of the
// service: sent() hands over and empties the list of outgoing packets, and receive() delivers
// answers. Nearly everything lives in globals such as g_me, g_prefs, g_net and g_mo, which tests
// also set directly. Texts and controls exist only once a frame is drawn, so open(), click() and
// shows() each draw one. Tests that care about the number of packets call sent() first to drop
// those from opening a page.
struct UserPages : MainWindow {
    void SetUp() override {
        MainWindow::SetUp();
        resize(1200, 1400); // so that nothing needs scrolling
        signIn();
    }
    // Dialogs and preferences are finished while the window of the base class still exists, so its
    // TearDown comes last.
    void TearDown() override {
        closeAllModals();
        finishPrefs();
        MainWindow::TearDown();
    }

    // Assigns a whole new account, so fields not named here, such as totp and bcol, fall back to
    // their defaults. That makes it usable between rounds of a loop as well.
    static void signIn() {
        g_scr = Scr::Main;
        g_me = {.id = 1, .name = "moss", .display = "Moss", .email = "moss@example.test"};
        g_me.pronouns = "they";
        // Contains \r\n, and a profile that was only opened must still count as unchanged.
        g_me.bio = "two\r\nlines";
        g_me.banner = 3;
    }
    void open(int page) {
        // Set before opening, because the dialog starts on the page named here.
        g_settingsTab = page;
        openUserSettings();
        frame();
    }
    // Tests change records without a packet, so a frame is needed first.
    void click(const std::string& text) {
        frame();
        MainWindow::click(text);
    }
    bool shows(const std::string& part) {
        frame();
        return MainWindow::shows(part);
    }
    // Only the loss is announced to the client. Coming back just sets the state; a test that needs
    // the sign-in to follow delivers auth_ok and ready itself.
    void connection(int state) {
        g_net.state = state;
        if (state == NET_DOWN) onConnection();
    }
    // With another text in `again` the two new passwords differ, which the form has to refuse.
    void fillPasswords(const wchar_t* again = L"new secret") {
        fset(FIELD_OLD_PASSWORD, L"old secret");
        fset(FIELD_NEW_PASSWORD, L"new secret");
        fset(FIELD_NEW_PASSWORD2, again);
    }
};

// Each entry leaves the settings by another path, two of them with a question lying on top, so
// cleaning up can't depend on the settings being the topmost dialog.
const std::pair<const char*, void (*)()> WAYS_OUT[] = {
    {"closed", closeModal},
    {"replaced by the service", [] { openModal(Mo::Update); }},
    {"replaced while a question is open",
     [] {
         confirmBox(L"One?", L"", L"Yes", false, false, {});
         openModal(Mo::Update);
     }},
    {"signed out while a question is open",
     [] {
         confirmBox(L"Sure?", L"", L"Yes", false, false, {});
         signedOut(L"");
     }},
};

} // namespace

TEST_F(UserPages, ClosingInAnyWayStopsRecordingAndClearsPasswords) {
    for (auto [way, leave] : WAYS_OUT) {
        SCOPED_TRACE(way);
        // Needed in each round: the last way out leaves the main screen, and the colour must start
        // from -1 again.
        signIn();
        open(PAGE_PROFILE);
        click("Mix my own");
        // Mixing writes the colour straight into g_me as a preview. Leaving without saving
        // therefore has to put -1 back.
        ASSERT_GE(g_me.bcol, 0);
        g_audio.startCapture(false);
        g_bindRec = 2;
        g_capturePtt = g_revealPrivate = true;
        fillPasswords();
        revealPassword(FIELD_OLD_PASSWORD, true);

        leave();
        EXPECT_EQ(g_me.bcol, -1);
        EXPECT_FALSE(g_audio.capturing || g_capturePtt || g_revealPrivate || g_f[FIELD_OLD_PASSWORD].revealed);
        EXPECT_EQ(g_bindRec, -1);
        // The joined text is empty only if all three fields are.
        EXPECT_EQ(fstr(FIELD_OLD_PASSWORD) + fstr(FIELD_NEW_PASSWORD) + fstr(FIELD_NEW_PASSWORD2), "");
    }
}

TEST_F(UserPages, RemovalFromAServerKeepsChangesAndRecoveryCodes) {
    // Being removed from a server opens a message over whatever is shown. After OK the dialog
    // beneath must come back with its contents.
    auto removed = [&] {
        receive("kicked", {{{"name", "Harbour"}}});
        click("OK");
    };
    open(PAGE_PROFILE);
    fset(FIELD_PRONOUNS, L"she");
    removed();
    EXPECT_TRUE(shows("Discard"));
    EXPECT_EQ(fstr(FIELD_PRONOUNS), "she");

    // Recovery codes now take the place of the page. They are the harder case, because they can't
    // be read again from the settings record.
    receive("totp_on", {{{"code", "7dktu-x524r"}}});
    removed();
    EXPECT_TRUE(shows("7dktu-x524r"));
}

TEST_F(UserPages, LeavingThePageEndsTheMicrophoneTestButNotACall) {
    open(PAGE_VOICE);
    click("Test");
    EXPECT_TRUE(g_audio.capturing);
    click("Keybinds");
    EXPECT_FALSE(g_audio.capturing);

    click("Not set");
    // g_bindRec holds the index of the shortcut being recorded, here 3, and -1 while none is.
    EXPECT_EQ(g_bindRec, 3);
    // A notice from the service covers the page, so the next key press would no longer be meant
    // for the shortcut.
    receive("mod_notice", {{{"title", "Be kind"}}});
    EXPECT_EQ(g_bindRec, -1);
    closeModal();
    click("Not set");
    click("Voice & video");
    EXPECT_EQ(g_bindRec, -1);

    click("Test");
    g_myVoice = 7; // the call uses the microphone from here on
    // The test was already capturing when the call took over. Closing the settings must notice the
    // call and leave the microphone on.
    g_audio.startCapture(true);
    closeModal();
    EXPECT_TRUE(g_audio.capturing);
    // Nothing else ends the capture here, and g_audio outlives the test.
    g_audio.stopCapture();
}

TEST_F(UserPages, MinimisingEndsTheMicrophoneTest) {
    open(PAGE_VOICE);
    click("Test");
    g_capturePtt = true;
    // Switching to another program ends only the recording of a key; the microphone test goes on
    // until the window is minimised.
    SendMessageW(g_hwnd, WM_ACTIVATEAPP, FALSE, 0);
    EXPECT_FALSE(g_capturePtt);
    EXPECT_TRUE(g_audio.capturing);
    SendMessageW(g_hwnd, WM_SIZE, SIZE_MINIMIZED, 0);
    EXPECT_FALSE(g_audio.capturing);
}

TEST_F(UserPages, DialogsReturnToThePageThatRequestedThem) {
    const struct {
        int page;
        const char *answer, *button; // nullptr: Escape
    } CASES[] = {
        {PAGE_SECURITY, "totp_setup", "Cancel"}, {PAGE_SECURITY, "totp_setup", nullptr}, {PAGE_PLUS, "ad", "Cancel"}};
    for (auto [page, answer, button] : CASES) {
        open(page);
        // Drops what the previous case left pending, so that each case starts with just the
        // request noted below.
        forgetRequests();
        // Gives the "ad" answer a request it can belong to. The totp_setup cases work with it too.
        noteRequest(Pkt("ad_start"));
        receive(answer, {{{"code", "1234"}}});
        ASSERT_NE(g_mo.kind, Mo::Settings);
        if (button) click(button);
        else key(VK_ESCAPE);
        // Leaving the dialog must lead back to the settings and to the same page, not to the main
        // view or the first page.
        EXPECT_EQ(g_mo.kind, Mo::Settings) << answer;
        EXPECT_EQ(g_settingsTab, page);
    }

    open(PAGE_ABOUT);
    click("Terms");
    // Opened from here the terms are only for reading, so there is nothing to agree to.
    EXPECT_FALSE(shows("I agree"));
    click("Close");
    EXPECT_EQ(g_mo.kind, Mo::Settings);
}

TEST_F(UserPages, RecoveryCodesCloseOnlyWhenCopiedOrConfirmed) {
    receive("totp_on", {{{"code", "1234-5678"}}});
    frame();
    // Neither a click beside the dialog nor Escape may lose the codes: after all three attempts
    // "Done" must still be there to click.
    MainWindow::click(POINT{5, 5});
    key(VK_ESCAPE);
    key(VK_ESCAPE);
    click("Done");
    EXPECT_TRUE(shows("Close without saving the codes?"));
    click("Cancel");
    ASSERT_TRUE(shows("1234-5678"));
    // The button is found by position: with g_W at 1200 it is at x = 600 + 202 - 20 = 782, a
    // little below the top of the codes.
    MainWindow::click(POINT{g_W / 2 + 202 - 20, find("1234-5678")->top + 8}); // Copy
    EXPECT_TRUE(toasted("Copied"));
    // The same button asked a question before. Once the codes are copied it closes at once and
    // returns to the settings.
    click("Done");
    EXPECT_EQ(g_mo.kind, Mo::Settings);
}

TEST_F(UserPages, OfferedUpdateAndFailedDownloadAreShown) {
    // g_upd is shared by all tests, so it is emptied here and again at the end.
    g_upd = {};
    open(PAGE_ABOUT);
    EXPECT_TRUE(shows("up to date"));
    g_upd.build = 45;
    g_upd.notes = L"Faster pictures.";
    g_upd.url = "file:///bin/sh";
    g_upd.requiredFrom = 1900000000;
    EXPECT_TRUE(shows("Build 45") && shows("Faster pictures.") && shows("It becomes required on"));
    click("Download update");
    // When the address can't be opened, the message has to name it, so that the user can still get
    // there.
    EXPECT_TRUE(toasted("Your browser didn't open. The address is file:///bin/sh"));
    g_upd = {};
}

TEST_F(UserPages, ProfileIsFilledInWheneverItOpensAndSavedWhole) {
    // Stands for what another dialog left in the shared fields. Opening the page must overwrite it
    // and drop the old message.
    fset(FIELD_DISPLAY_NAME, L"left over");
    g_settingsMsg = L"an old answer";
    open(PAGE_ACCOUNT);
    EXPECT_FALSE(shows("an old answer"));
    click("Edit profile");
    EXPECT_EQ(fstr(FIELD_DISPLAY_NAME), "Moss");
    EXPECT_FALSE(anyDraftDirty());

    fset(FIELD_PRONOUNS, L"she");
    // Opening the profile asks for the full record. The answer arrives below, after the user has
    // already begun to type.
    ASSERT_EQ(sent().back().type, "profile_get");
    g_me.display = "Mossy"; // changed on another device
    receive("profile", {{{"uid", "1"}, {"pronouns", "he"}, {"bio", "three\nlines"}, {"banner", "4"}}});
    click("Security");
    // The press on "Security" had no effect, because a page with unsaved changes isn't left.
    EXPECT_EQ(g_settingsTab, PAGE_PROFILE);
    EXPECT_TRUE(shows("@moss  \u2022  she")); // the preview

    click("Save");
    std::vector<Pkt> out = sent();
    ASSERT_EQ(out.size(), 1u);
    // Merges both sides: "she" was typed and wins over the "he" that arrived, while display, bio
    // and banner weren't touched and take their newest values. Sending the old ones would undo the
    // change from the other device.
    EXPECT_EQ(out[0].records[0],
              (Rec{{"display", "Mossy"}, {"pronouns", "she"}, {"bio", "three\nlines"}, {"banner", "4"}}));
    // The service confirms by returning the saved values; only then do the drafts count as saved.
    Rec answer = out[0].records[0];
    answer["ctx"] = "profile";
    receive("ok", {answer});
    EXPECT_FALSE(shows("Discard"));
}

TEST_F(UserPages, BannerColourIsUnsavedUntilTheServiceHasIt) {
    open(PAGE_PROFILE);
    // Removes the request made by opening the page, so that the count below is that of the colour
    // alone.
    sent();
    click("Mix my own");
    click("Discard");
    EXPECT_EQ(g_me.bcol, -1);

    click("Mix my own");
    click("Save");
    std::vector<Pkt> out = sent();
    // One packet in all: the discarded colour was never sent.
    ASSERT_EQ(out.size(), 1u);
    EXPECT_EQ(out[0].type, "profile_colour");
    EXPECT_TRUE(anyDraftDirty());
    // Sending isn't enough to end the unsaved state. The user record with the same colour does it,
    // and from then on closing keeps the colour and no longer goes back to -1.
    applyRec({{"k", "u"}, {"uid", "1"}, {"display", "Moss"}, {"bcol", out[0].g("bcol")}});
    EXPECT_FALSE(anyDraftDirty());
    closeModal();
    EXPECT_EQ(g_me.bcol, toI(out[0].g("bcol")));
}

TEST_F(UserPages, OfflineNothingIsSentButSigningOutHereWorks) {
    const std::pair<int, const char*> BUTTONS[] = {{PAGE_ACCOUNT, "Sign out everywhere"},
                                                   {PAGE_ACCOUNT, "Delete account"},
                                                   {PAGE_SECURITY, "Set up"},
                                                   {PAGE_SECURITY, "Change password"},
                                                   {PAGE_PRIVACY, "Friends only"},
                                                   {PAGE_PRIVACY, "Export my data"},
                                                   {PAGE_PLUS, "Watch an ad"}};
    // Each button is tried offline and online, so that a button which never does anything can't
    // pass for one that rightly refuses.
    for (auto [page, label] : BUTTONS)
        for (bool online : {false, true}) {
            g_myRepAsked = 0;
            connection(online ? NET_UP : NET_DOWN);
            open(page);
            // Without these, "Change password" would be refused for its empty fields and say
            // nothing about the connection.
            fillPasswords();
            g_settingsMsg = L"untouched";
            click(label);
            // A press that is accepted either clears the old message or opens a confirmation.
            // Offline neither may happen, so "untouched" stays.
            EXPECT_EQ(g_settingsMsg.empty() || g_mo.kind == Mo::Confirm, online) << label;
            // Ends what the press has started, so that no pending request holds up the next
            // button.
            connection(NET_DOWN);
        }

    open(PAGE_PROFILE);
    fset(FIELD_PRONOUNS, L"she");
    sent();
    click("Save");
    EXPECT_TRUE(sent().empty() && anyDraftDirty());

    connection(NET_UP);
    open(PAGE_ACCOUNT);
    click("Sign out everywhere");
    connection(NET_DOWN); // while the confirmation is open
    click("Yes, sign out");
    // The connection is checked again when the question is answered, not only when it is asked.
    EXPECT_EQ(g_scr, Scr::Main);
    click("Cancel");
    connection(NET_UP);
    click("Sign out");
    g_myVoice = 7;
    // Empties the list, so that at(0) below is the first packet of signing out. Leaving the call
    // has to come before the session ends.
    sent();
    click("Yes, sign out");
    EXPECT_EQ(g_scr, Scr::SignIn);
    EXPECT_EQ(sent().at(0).type, "voice_leave") << "others would see me in the room";
}

TEST_F(UserPages, LostOrRefusedSignOutEverywhereIsReported) {
    auto ask = [this] {
        click("Yes, sign out");
        return sent();
    };
    open(PAGE_ACCOUNT);
    click("Sign out everywhere");
    std::vector<Pkt> out = ask();
    // The request is followed by a second packet whose records come back in a pong. Since answers
    // arrive in order, that pong shows that the request has been dealt with.
    ASSERT_EQ(out.size(), 2u);
    receive("error", {{{"ctx", "logout_all"}, {"msg", "Not now."}}});
    // The refusal came before the pong, so its text must stay and not be replaced by a success.
    receive("pong", out[1].records);
    EXPECT_TRUE(shows("Not now."));

    out = ask();
    receive("error", {{{"ctx", "maint"}}});
    receive("pong", out[1].records);
    EXPECT_EQ(g_scr, Scr::Maintenance);
    g_token = "T-1";
    // The old token is still accepted, which means that the devices were not signed out. The user
    // has to be told.
    receive("auth_ok", {{{"uid", "1"}}});
    receive("ready", {});
    EXPECT_TRUE(shows("didn't go through"));

    ask();
    connection(NET_DOWN);
    connection(NET_UP);
    g_token = "T-1";
    receive("auth_ok", {{{"uid", "1"}}});
    receive("ready", {});
    EXPECT_TRUE(shows("didn't go through"));

    ask();
    connection(NET_DOWN);
    connection(NET_UP);
    // Here the token is refused on return, so the request did arrive. The same lost connection as
    // above now has to be reported as a success.
    receive("error", {{{"ctx", "resume"}, {"msg", "Please sign in again."}}}); // only the confirmation was lost
    EXPECT_TRUE(shows("You signed out on all devices."));
}

// Two-factor sign-in may have been switched on or off on another device.
TEST_F(UserPages, CodeFieldAppearsOnlyWhenTheServiceRequiresIt) {
    const auto refuse = [](const char* request) {
        receive("error", {{{"ctx", request}, {"msg", "That two-factor code isn't right."}}});
    };
    // Goes all the way to the request with only the password filled in, and returns the last
    // packet sent.
    const auto deleteAccount = [this] {
        open(PAGE_ACCOUNT);
        click("Delete account");
        frame();
        fill(FIELD_DIALOG_PASSWORD, "old secret");
        key(VK_RETURN);
        return sent().back();
    };
    open(PAGE_SECURITY);
    fillPasswords();
    click("Change password");
    // g_me.totp is still false, so the form can't know about the code until the service refuses.
    EXPECT_FALSE(shows("Two-factor code"));
    refuse("change_password");
    EXPECT_TRUE(shows("Two-factor code"));

    EXPECT_EQ(deleteAccount().type, "account_delete");
    EXPECT_FALSE(shows("Two-factor code"));
    // The dialog stays open after the refusal and gains the field. The next Return sends the same
    // request with the code.
    refuse("account_delete");
    frame();
    fill(FIELD_DIALOG_CODE, "123456");
    key(VK_RETURN);
    EXPECT_EQ(sent().back().g("code"), "123456");
    closeAllModals();

    // The reverse case: the client believes that a code is needed although the service may not. An
    // empty code field must not hold the request back.
    g_me.totp = true;
    open(PAGE_SECURITY);
    fillPasswords();
    click("Change password");
    EXPECT_EQ(sent().back().type, "change_password");
    EXPECT_EQ(deleteAccount().type, "account_delete");
}

TEST_F(UserPages, LeavingWarnsAboutUnsentTextsAndRecoveryCodes) {
    // Returns true if no question stopped the closing. Otherwise the question stays open for the
    // checks that follow.
    const auto quits = [this] {
        SendMessageW(g_hwnd, WM_CLOSE, QV_CLOSE_QUITS, 0);
        return !shows("Close Quorvel?");
    };
    const char* const WARNING = "haven't sent";
    g_cardTexts[2] = L"half a thought";
    for (const char* button : {"Sign out", "Sign out everywhere"}) {
        open(PAGE_ACCOUNT);
        click(button);
        EXPECT_TRUE(shows(WARNING)) << button;
    }
    // Closing the window has to ask about the unsent text with this off. It is a shared
    // preference, so it is set back at the end.
    g_prefs.keep = false;
    ASSERT_FALSE(quits());
    EXPECT_TRUE(shows(WARNING));
    g_cardTexts.clear();
    closeAllModals();

    receive("totp_on", {{{"code", "1234-5678"}}});
    ASSERT_FALSE(quits());
    EXPECT_TRUE(shows("recovery codes"));
    // Declining to close must lead back to the codes, which are still not saved.
    click("Cancel");
    EXPECT_TRUE(shows("1234-5678"));
    closeAllModals();

    open(PAGE_ACCOUNT);
    click("Sign out");
    // The counterpart of the first loop: without unsent texts the question must not warn about
    // them.
    EXPECT_FALSE(shows(WARNING));
    g_prefs.keep = true;
}

TEST_F(UserPages, FormIsSentOnceUntilItsAnswerComesOrIsLost) {
    open(PAGE_SECURITY);
    // The repeated password is misspelt. This is noticed before anything is sent.
    fillPasswords(L"new secrte");
    click("Change password");
    EXPECT_TRUE(shows("don't match"));
    EXPECT_TRUE(sent().empty());
    // No field is clicked first. The text still ends up in the repeated password and replaces it,
    // so the refusal must have moved the focus there and selected the contents.
    type("once more");
    EXPECT_EQ(fstr(FIELD_NEW_PASSWORD2), "once more");

    fillPasswords();
    // A second click while the first request is unanswered must add nothing, so the result is 1
    // and not 2.
    auto requestsOfTwoClicks = [this] {
        click("Change password");
        click("Change password");
        return sent().size();
    };
    EXPECT_EQ(requestsOfTwoClicks(), 1u);
    connection(NET_DOWN);
    connection(NET_UP);
    // The answer can't come any more after a lost connection, so the form has to be free again.
    EXPECT_EQ(requestsOfTwoClicks(), 1u);
    receive("error", {{{"ctx", "change_password"}, {"msg", "That isn't your password."}}});
    // Nothing is filled in again before this: a refusal frees the form and keeps what was typed.
    EXPECT_EQ(requestsOfTwoClicks(), 1u);
    receive("ok", {{{"ctx", "change_password"}}});
    fillPasswords();
    EXPECT_EQ(requestsOfTwoClicks(), 1u);
}

TEST_F(UserPages, AddressIsMaskedUntilRevealed) {
    open(PAGE_ACCOUNT);
    // A change of address is waiting for its code, so the page now has two addresses to hide.
    receive("code_sent", {{{"ctx", "change_email"}, {"email", "fern@example.test"}}});
    EXPECT_FALSE(shows("moss@") || shows("fern@"));
    click("Reveal");
    EXPECT_TRUE(shows("moss@") && shows("fern@"));
    click("About");
    click("Account");
    // Revealing lasts only until the page is left.
    EXPECT_FALSE(shows("moss@"));
    click("Cancel");
    EXPECT_FALSE(shows("Code from the email"));
}

TEST_F(UserPages, SliderActsWhileDraggedAndIsSavedWhenReleased) {
    open(PAGE_SOUNDS);
    auto onDisk = [] {
        std::string text;
        readFile(appDir() + L"\\settings.ini", text);
        return text;
    };
    // The slider lies to the left of its reading, so the press starts 120 before the right edge of
    // "80%".
    RECT reading = find("80%").value();
    press({reading.right - 120, middle(reading).y});
    // Far left of the slider, where the value must stop at 0 and not become negative.
    move({0, reading.top});
    EXPECT_EQ(g_prefs.sfxvol, 0);
    // Each movement changes the value, so saving during the drag would write the file again and
    // again.
    EXPECT_EQ(onDisk(), "");
    release({0, reading.top});
    EXPECT_TRUE(eventually([&] { return onDisk().find("sfxvol=0.00") != std::string::npos; }));
}

// Presses every control on the pages, and those that only appear after another press. Each change of g_prefs must also
// change settings.ini, and be read back from there.
TEST_F(UserPages, EveryPreferenceIsSaved) {
    const Folder programs; // contains a program that cancels each file dialog
    programs.write("zenity", "#!/bin/sh\nexit 1\n", 0755);
    const Variable path{"PATH", programs.path.c_str()};
    // A friend, a server and Plus make more controls appear; without them those would never be
    // pressed.
    g_users[2].name = "pip";
    g_friends[2] = "friend";
    g_guilds[7].name = "Harbour";
    g_me.plusUntil = serviceNow() + 1000;
    g_prefs.gmmask &= ~GAME_PRIORITY; // it would slow the tests down

    const Prefs usual = g_prefs;
    std::vector<Prefs> changed; // with each of these a page may show more controls
    bool somebodyPicked = false;
    const auto press = [&](const Hit& control, const RECT& row) {
        // Compares the raw bytes and not prefsText(), because a field that the text lacks is just
        // what has to be noticed.
        const auto bytes = [] { return std::string(reinterpret_cast<const char*>(&g_prefs), sizeof g_prefs); };
        const Prefs before = g_prefs;
        const std::string bytesBefore = bytes();
        const RECT r = control.rect;
        // Runs the control's own action in place of a mouse click. A slider is dragged to a
        // quarter of its width.
        if (control.drag) runIn(g_mainCtx, control.drag, r.left + (r.right - r.left) / 4, r.top);
        else runIn(g_mainCtx, control.click.run, r);
        capturePttKey('K'); // in case it waits for a key
        if (bytes() == bytesBefore) return;

        const std::string text = prefsText(g_prefs);
        Prefs read;
        readPrefs(text, read);
        // The first half fails if the changed field isn't written, the second if it is written but
        // not read back to the same value.
        EXPECT_TRUE(text != prefsText(before) && text == prefsText(read))
            << "eachLine in src/store/prefs.cpp lacks what this changes, or has its name twice:\n"
            << textsIn(row);
        somebodyPicked |= !g_prefs.dmpeople.empty();
        // Keeps the changed settings for a later visit and puts the earlier ones back, so that the
        // next control is judged alone.
        changed.push_back(std::exchange(g_prefs, before));
    };
    for (int page = PAGE_ACCOUNT; page <= PAGE_ABOUT; page++) {
        std::set<std::tuple<const void*, size_t, LONG>> pressed;
        // Works through a list of settings. The page is drawn with each of them, and every new
        // change adds another. If a switch reveals a slider, the slider is pressed in a later
        // round.
        for (changed = {usual}; !changed.empty();) {
            g_prefs = changed.back();
            changed.pop_back();
            open(page);
            const RECT pane = paneRect();
            // A copy, because pressing a control or drawing a frame replaces the list.
            for (const Hit& control : std::vector(g_mainCtx.hits)) {
                const RECT row{pane.left, control.rect.top, pane.right, control.rect.bottom};
                const Action& click = control.click;
                // Controls outside the pane, such as the navigation, would leave the page.
                if (!PtInRect(&pane, middle(control.rect)) || !(click || control.drag)) continue;
                // Presses each control once for a page, which is also what ends the loop. A click
                // is known by its line in the code and the thing it acts on; a slider has no
                // click, so its height on the page counts.
                if (!pressed.emplace(click.line, click.thing, click ? 0 : row.top).second) continue;
                press(control, row);
                // The press may have opened a list of choices. Each choice is a change of its own,
                // so all are pressed before the list is closed.
                if (g_overlays.empty() || !(g_overlays.back()->kind & OV_ANCHORED)) continue;
                frame();
                for (const Hit& choice : std::vector(g_overlays.back()->ctx.hits)) press(choice, row);
                closeOverlays(OV_ANCHORED);
            }
        }
    }
    EXPECT_TRUE(somebodyPicked) << "no name was chosen in the list that appears after a choice";
}

TEST_F(UserPages, PrivacyAndBadgesAreSentAsAWhole) {
    g_users[2].name = "pip";
    g_users[3].name = "fern";
    g_me.dmAllow = {3};
    open(PAGE_PRIVACY);
    click("Friends only");
    // The packet replaces the whole setting, so the allowed person has to be repeated although
    // only the policy changed.
    EXPECT_EQ(sent().back().records[0], (Rec{{"dmp", "2"}, {"dmallow", "3"}}));
    click("Add someone");
    click("pip");
    EXPECT_EQ(sent().back().records[0], (Rec{{"dmp", "2"}, {"dmallow", "2,3"}}));

    g_me.earned = 3;
    g_me.badgesHidden = 1;
    open(PAGE_PROFILE);
    click("Early Tester");
    // Bit 1 was hidden already and the click adds bit 2: 1 | 2 = 3. Sending 2 alone would show the
    // other badge again.
    EXPECT_EQ(sent().back().g("bh"), "3");
}

TEST_F(UserPages, ABadgeSwitchDoesWhatItShowsAlsoAfterALostConnection) {
    g_me.earned = 3;
    g_me.badgesHidden = 1;
    open(PAGE_PROFILE);
    click("Early Tester");
    EXPECT_EQ(sent().back().g("bh"), "3");
    stopWaiting();
    // Makes the unanswered request old enough to be given up, without waiting for it.
    ageRequests(11'000);
    g_net.answeredPing = GetTickCount(); // a new connection is there, but not its records
    settleRequests();                    // called once a second
    frame();
    // The other badge is hidden, so this text can only belong to the one clicked. Either state is
    // accepted, but the next click must do the opposite of what is shown: hiding gives 3, showing
    // gives 1.
    const bool isShown = shows("Shown on your profile.");
    click("Early Tester");
    EXPECT_EQ(sent().back().g("bh"), isShown ? "3" : "1");
    // Requests are global and would otherwise be pending in the next test.
    g_requests.clear();
}

TEST_F(UserPages, GameModeSetsItsStatusOnlyWhileItIsOn) {
    g_me.status = "online";
    g_prefs.gmmask &= ~GAME_PRIORITY; // it would slow the tests down
    open(PAGE_GAME);
    click("Idle");
    // While the mode is off the choice is only remembered. It takes effect when the mode is
    // switched on.
    EXPECT_EQ(g_me.status, "online");
    click("Game Mode is off");
    click("Invisible");
    EXPECT_EQ(sent().back().g("status"), "invisible");
    click("Keep mine");
    // Choosing to keep one's own status has to bring back the one from before, even though the
    // mode stays on.
    EXPECT_EQ(g_me.status, "online");
}

TEST_F(UserPages, ReportsAreRequestedOnceOnEachConnection) {
    g_myRepAsked = 0;
    open(PAGE_PRIVACY);
    frame();
    // Several frames have been drawn, yet one request went out: drawing the page asks only if this
    // connection hasn't asked yet.
    EXPECT_EQ(sent().size(), 1u);
    g_net.connects++;
    frame();
    EXPECT_EQ(sent().size(), 1u);
    // The time can't be read as a number, and the report must be listed all the same.
    receive("reports_mine", {{{"st", "open"}, {"id", "12"}, {"label", "Spam from pip"}, {"at", "nonsense"}},
                             {{"k", "nt"}, {"title", "Be kind"}, {"body", "Please."}}});
    EXPECT_TRUE(shows("Spam from pip") && shows("Report #12") && shows("Be kind"));
}

TEST_F(UserPages, FullProfileListsOnlyServersInCommon) {
    g_users[2].name = "pip";
    g_guilds[10].name = "Harbour";
    g_guilds[11].name = "Kitchen";
    // Only the membership counts: the client knows both servers, but pip is a member of just the
    // first.
    g_members[10][2] = {};
    openFullProfile(2, 10);
    frame();
    EXPECT_TRUE(shows("Harbour"));
    EXPECT_FALSE(shows("Kitchen"));
    std::vector<Pkt> out = sent();
    ASSERT_EQ(out.size(), 1u);
    // Type, user and server in one text: "profile_get" + "2" + "10".
    EXPECT_EQ(out[0].type + out[0].g("uid") + out[0].g("gid"), "profile_get210");

    click("Call");
    EXPECT_EQ(g_mo.kind, Mo::None);
    EXPECT_EQ(sent().at(0).g("call"), "1");
}

TEST_F(UserPages, MissingProfileShowsTheReason) {
    openFullProfile(2, 0);
    receive("error", {{{"ctx", "profile_get"}, {"msg", "This account doesn't exist any more."}}});
    EXPECT_TRUE(shows("doesn't exist any more"));
    connection(NET_DOWN);
    // Without a connection the earlier reason gives way to the offline notice.
    EXPECT_TRUE(shows("offline"));
}

TEST_F(UserPages, ShortcutsAreNamedAsOnTheKeyboard) {
    // Covers a modifier without a key, which isn't a shortcut; all four modifiers, 1 + 2 + 4 + 8 =
    // 15, in their fixed order; a mouse button; and a key without a name, shown by its number,
    // 0xE2 = 226.
    const struct {
        int vk, mods;
        const wchar_t* label;
    } CASES[] = {{0, MOD_ALT, L"Not set"},
                 {VK_F11, 15, L"Ctrl+Alt+Shift+Win+F11"},
                 {VK_XBUTTON1, 0, L"Mouse 4"},
                 {0xE2, MOD_SHIFT, L"Shift+Key 226"}};
    for (auto [vk, mods, label] : CASES) {
        g_prefs.bindVk[1] = vk;
        g_prefs.bindMods[1] = mods;
        EXPECT_EQ(bindLabel(1), label);
    }
}

// Each packet contains the whole setting, and no record arrives between them.
TEST_F(UserPages, QuickChangesOfOneSettingAddUp) {
    for (auto [uid, name] : {std::pair(2, "alba"), std::pair(3, "wren")}) g_users[uid].display = name;
    g_me.dmPolicy = 1;
    g_me.dmAllow = {2, 3};
    g_me.earned = USER_BADGES[0].mask | USER_BADGES[1].mask;
    // Clicks the cross behind a name. It has no text, so its place is worked out from the left
    // edge and the width of the name.
    auto removeChip = [this](const char* name) {
        std::optional<RECT> label = find(name);
        ASSERT_TRUE(label) << name;
        MainWindow::click(POINT{label->left + textSize(F[FONT_SMALL], W(name)) + px(16), middle(*label).y});
    };
    open(PAGE_PRIVACY);
    sent();
    removeChip("alba");
    click("Friends only");
    removeChip("wren");
    std::string told;
    for (const Pkt& p : sent()) told += p.g("dmp") + ":" + p.g("dmallow") + " ";
    // Each packet builds on the one before: alba goes and leaves "1:3", the policy makes it "2:3",
    // and without wren it is "2:". Starting from the stored record each time would bring alba
    // back.
    EXPECT_EQ(told, "1:3 2:3 2: ");

    open(PAGE_PROFILE);
    for (int i : {0, 1}) click(U(USER_BADGES[i].name));
    // Both badges are hidden one after the other, so the last packet must hold both bits, which
    // are all that were earned.
    EXPECT_EQ(toI(sent().back().g("bh")), g_me.earned);
}
