// Late answers: they act only where the request was made, and never disturb a user who has gone on.
#include "app/main_window.h"

#include "app/roof.h"
#include "auth/screens.h"
#include "base/text.h"
#include "messages/composer/attached.h"
#include "messages/composer/bar.h"
#include "messages/composer/upload.h"
#include "modals/actions.h"
#include "modals/asked.h"
#include "modals/filedialog.h"
#include "modals/pane.h"
#include "platform/internal.h"
#include "platform/support.h"
#include "servers/home.h"
#include "settings/settings.h"
#include "settings/signout.h"
#include "store/account.h"
#include "store/caches.h"
#include "store/messages.h"
#include "ui/writing.h"
#include "voice/share.h"

namespace {

// Checks what the client does with answers that come late, belong to something else or don't come
// at all. SetUp() fills a main window with two servers, their channels and a conversation, and
// hooks noteRequest() to what is sent, so ask() leaves a pending request behind. ok() and refuse()
// then play the service, with "ctx" naming the kind of request they answer. ageRequests() takes
// the place of waiting, and frame() must run before a test can click what a change has put on the
// screen.
struct LateAnswers : MainWindow {
    void SetUp() override {
        MainWindow::SetUp();
        g_net.sent = noteRequest;
        // The tests rely on these numbers. User 1 owns server 7 with channels 5 and 6, user 2 owns
        // server 8 with channel 9, and channel 20 is the conversation with user 2. User 3 has no
        // conversation yet, so calling him has to open one first.
        receive("ready",
                {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}, {"display", "Moss"}, {"status", "dnd"}},
                 {{"k", "u"}, {"uid", "2"}, {"name", "mira"}, {"display", "Mira"}},
                 {{"k", "u"}, {"uid", "3"}, {"name", "ines"}, {"display", "Ines"}},
                 {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", "1"}},
                 {{"k", "m"}, {"gid", "7"}, {"uid", "1"}},
                 {{"k", "m"}, {"gid", "7"}, {"uid", "2"}},
                 {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", "8388607"}},
                 {{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "ops"}, {"type", "text"}, {"perms", "8388607"}},
                 {{"k", "c"}, {"cid", "20"}, {"type", "dm"}, {"peer", "2"}},
                 {{"k", "g"}, {"gid", "8"}, {"name", "Quay"}, {"owner", "2"}},
                 {{"k", "c"}, {"cid", "9"}, {"gid", "8"}, {"name", "hall"}, {"type", "text"}, {"perms", "8388607"}}});
        calm();
    }
    void TearDown() override {
        // The hook and the pending requests are global and would otherwise reach the next test.
        g_net.sent = {};
        forgetRequests();
        MainWindow::TearDown();
    }
    // Brings a test back to channel 5 with nothing written, attached or pending. Packets and
    // toasts are emptied last, because the steps before may cause some that the test must not
    // count.
    void calm() {
        forgetRequests();
        closeAllModals();
        selectGuild(7);
        selectChannel(5);
        fset(FIELD_COMPOSER, L"");
        g_pending.clear();
        frame();
        sent();
        g_toasts.clear();
    }
    // Reading empties the list, so this counts the calls begun since sent() was last read.
    static long calls() { return std::ranges::count(sent(), "voice_join", &Pkt::type); }
    // Sends straight through g_net, so a request can be pending without the dialog that would
    // normally make it.
    static void ask(const char* type, Rec fields = {}) { g_net.send(Pkt{type, {std::move(fields)}}); }
    static void ok(const char* ctx, Rec fields = {}) {
        fields["ctx"] = ctx;
        receive("ok", {std::move(fields)});
    }
    static void refuse(const char* ctx, const char* msg) { receive("error", {{{"ctx", ctx}, {"msg", msg}}}); }
};

} // namespace

TEST_F(LateAnswers, ANewServerOrChannelOpensOnlyIfTheUserStillWaits) {
    const std::string file = U(appDir()) + "/map.txt";
    writeFile(W(file), "x");
    struct Case {
        const char* request;
        Rec answer;
        long long shows;
    };
    // Joining server 8 must show channel 9, its only channel; creating channel 6 must show that
    // channel.
    const Case cases[] = {{"guild_join", {{"gid", "8"}}, 9}, {"channel_create", {{"cid", "6"}, {"type", "text"}}, 6}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.request);
        calm();
        ask(c.request);
        ok(c.request, c.answer);
        EXPECT_EQ(g_selChan, c.shows);

        // Each of these counts as having gone on: writing, adding an emoji or a file, changing the
        // channel and opening a dialog.
        const std::function<void()> elsewhere[] = {[&] { type("half a mess"); }, [] { insertEmoji("\U0001F980"); },
                                                   [&] { addPendingFile(W(file)); }, [] { selectChannel(6); },
                                                   [] { openUserSettings(); }};
        for (const auto& goOn : elsewhere) {
            calm();
            ask(c.request);
            goOn();
            // Read after goOn(), which may itself change the channel or open a dialog. Only the
            // answer must change nothing more.
            const long long here = g_selChan;
            const Mo dialog = g_mo.kind;
            ok(c.request, c.answer);
            EXPECT_EQ(g_selChan, here);
            EXPECT_EQ(g_mo.kind, dialog);
            // The answer isn't lost: one toast takes the place of the jump.
            EXPECT_EQ(g_toasts.size(), 1u);
        }
    }
}

TEST_F(LateAnswers, ACallBeginsOnlyIfRequestedAndItsConversationIsStillOpen) {
    // The service announces the conversation first and then answers the request; "call" says
    // whether a call was wanted.
    const auto answers = [](const char* call) {
        receive("sync", {{{"k", "c"}, {"cid", "21"}, {"type", "dm"}, {"peer", "3"}}});
        ok("dm_open", {{"cid", "21"}, {"call", call}});
    };
    answers("1"); // no request was made
    EXPECT_EQ(calls(), 0);
    for (const bool stays : {true, false}) {
        calm();
        // The round before has made this conversation known. Without it, openDm() has to ask the
        // service again.
        g_channels.erase(21);
        openDm(3, true);
        if (!stays) selectChannel(5);
        // An answer that wants no call comes first and must not begin one. After both answers
        // there is one call if the user stayed, and none if he went to channel 5.
        answers("0");
        answers("1");
        // The bool is compared as a number: true is one call, false none.
        EXPECT_EQ(calls(), stays);
        EXPECT_EQ(g_selChan, stays ? 21 : 5);
    }
}

TEST_F(LateAnswers, ACallWhoseConversationOpensTooLateDoesNotBegin) {
    openDm(3, true);
    // Makes the request too old before its answer comes. The conversation may still open, but a
    // call that begins by surprise would be worse than a toast.
    ageRequests(10000);
    receive("sync", {{{"k", "c"}, {"cid", "22"}, {"type", "dm"}, {"peer", "3"}}});
    ok("dm_open", {{"cid", "22"}, {"call", "1"}});
    EXPECT_EQ(calls(), 0);
    EXPECT_TRUE(toasted("The call didn't go through. Please try again."));
}

TEST_F(LateAnswers, CallingFromAHiddenConversationAsksBeforeSwitchingCalls) {
    g_myVoice = 6;
    g_callState = CallState::INSIDE;
    g_channels[20].hidden = true;
    openDm(2, true);
    frame();
    EXPECT_EQ(calls(), 0);
    click("Switch");
    EXPECT_EQ(calls(), 1);
}

TEST_F(LateAnswers, EachDialogWaitsForItsOwnAnswer) {
    openReport("message", 100, 2, L"Report", L"");
    ask("report");
    closeModal();
    openReport("message", 101, 2, L"Report", L"");
    // This answers the report on message 100, whose dialog is closed. The dialog for message 101
    // looks the same but must go on waiting.
    receive("report_ok", {{{"id", "1"}}});
    EXPECT_EQ(g_mo.reportSent, 0);
    ask("report");
    receive("report_ok", {{{"id", "2"}}});
    EXPECT_EQ(g_mo.reportSent, 1);

    openModeration(7, 2, ModAction::Ban);
    ask("ban");
    closeModal();
    openModeration(7, 3, ModAction::Ban);
    ask("ban");
    // Two bans are pending, and answers are matched in the order of the requests. This one belongs
    // to user 2, so the dialog for user 3 stays open and the refusal after it is shown there.
    ok("ban");
    EXPECT_EQ(g_mo.uid, 3);
    refuse("ban", "Not allowed.");
    EXPECT_EQ(g_mo.msg, L"Not allowed.");

    g_toasts.clear(); // the dialog that asked is closed
    ask("ban");
    closeModal();
    openModal(Mo::Status);
    refuse("ban", "Not allowed.");
    EXPECT_EQ(g_mo.msg, L"");
    EXPECT_TRUE(toasted("Not allowed."));

    openModeration(7, 2, ModAction::Kick); // a maintenance error names no request
    ask("kick");
    refuse("maint", "Back soon.");
    goScreen(Scr::Main);
    closeAllModals();
    openModeration(7, 3, ModAction::Kick);
    ask("kick");
    // If the kick from before the maintenance were still pending, this answer would be taken for
    // it and the dialog would stay open.
    ok("kick");
    EXPECT_EQ(g_mo.kind, Mo::None);
}

TEST_F(LateAnswers, LateSignInAnswersAreIgnoredAfterASignOut) {
    g_token = "T-1";
    ask("resume");
    signedOut(L"");
    // Both packets answer the "resume" from before the sign-out. If they counted, the user would
    // be signed in again against his will.
    receive("auth_ok", {{{"uid", "1"}, {"name", "moss"}}});
    receive("ready", {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}}});
    EXPECT_EQ(g_scr, Scr::SignIn);
    EXPECT_EQ(g_me.id, 0);
}

TEST_F(LateAnswers, TheCodePageOpensOnlyIfTheUserStillWaits) {
    for (const char* answer : {"need_2fa", "need_verify"})
        for (bool waits : {true, false}) {
            SCOPED_TRACE(answer);
            goScreen(Scr::SignIn);
            ask("login");
            // Going to the registration page means that the user no longer waits, so the answer
            // must leave him there.
            if (!waits) goScreen(Scr::Register);
            receive(answer, {{{"ticket", "t"}}});
            EXPECT_EQ(g_scr == Scr::Register, !waits);
        }
}

TEST_F(LateAnswers, UnansweredRequestsDoNotAffectTheNextSession) {
    // Never answered in this session. If it were still pending in the next one, the message below,
    // also mine and in channel 5, could be taken for its answer.
    ask("msg_send", {{"cid", "5"}, {"content", "lost"}});
    signedOut(L"");
    ask("login");
    receive("auth_ok", {{{"uid", "1"}, {"name", "moss"}, {"token", "T-2"}}});
    receive("ready", {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}}});
    receive("msg", {{{"cid", "5"}, {"mid", "9"}, {"uid", "1"}, {"content", "from my telephone"}}});
    EXPECT_EQ(chanStateOf(5).msgs.size(), 1u);
}

TEST_F(LateAnswers, ARefusalEndsOnlyWhatWasRefused) {
    g_watching = 2;
    ask("stream_watch", {{"uid", "2"}, {"on", "1"}});
    g_watching = 3;
    ask("stream_watch", {{"uid", "3"}, {"on", "1"}});
    refuse("stream_watch", "Gone.");
    EXPECT_EQ(g_watching, 3);
    refuse("stream_watch", "Gone.");
    EXPECT_EQ(g_watching, 0);
}

// A double click, whose second half comes after the answer.
TEST_F(LateAnswers, ADoubleClickDoesNotClearTheReasonOfARefusal) {
    // This hook lets g_net recognise a request that merely repeats the last one, as the second
    // half of a double click does.
    g_net.repeats = isRepeated;
    openModal(Mo::AddServer);
    frame();
    click("Join with an invite");
    fill(FIELD_DIALOG, "abcd");
    sent();
    const auto join = find("Join");
    ASSERT_TRUE(join);
    // The function runs between the two clicks, so the second one falls on a form that already
    // shows the reason.
    doubleClick(middle(*join), [this] {
        refuse("guild_join", "That invite has expired.");
        frame();
    });
    EXPECT_EQ(g_mo.msg, L"That invite has expired.");
    // Old enough that the next click is no longer a repetition but a new attempt.
    ageRequests(1000);
    click("Join");
    // One from the double click and one from the later click.
    EXPECT_EQ(std::ranges::count(sent(), "guild_join", &Pkt::type), 2);
    g_net.repeats = {};
}

TEST_F(LateAnswers, AfterADoubleClickAFormStillSaysWhyItWasRefused) {
    struct Form {
        std::function<void()> open;
        std::vector<int> slots;
        const char *button, *request;
    };
    const auto security = [] {
        openUserSettings();
        g_settingsTab = PAGE_SECURITY;
    };
    const Form forms[] = {
        {[] { goScreen(Scr::SignIn); }, {FIELD_LOGIN, FIELD_LOGIN_PASSWORD, FIELD_CAPTCHA}, "Log in", "login"},
        {security, {FIELD_OLD_PASSWORD, FIELD_NEW_PASSWORD, FIELD_NEW_PASSWORD2}, "Change password", "change_password"},
    };
    for (const Form& form : forms) {
        form.open();
        frame();
        // The same text everywhere, so that the new password and its repetition agree.
        for (int slot : form.slots) fill(slot, "123456");
        const auto button = find(form.button);
        ASSERT_TRUE(button) << form.button;
        doubleClick(middle(*button), [&] {
            refuse(form.request, "That password is wrong.");
            frame();
        });
        EXPECT_TRUE(shows("That password is wrong.")) << form.button;
        // The sign-in form has left the main screen, which the next form needs.
        g_scr = Scr::Main;
    }
}

TEST_F(LateAnswers, ARefusalThatTheUserDoesNotAwaitCancelsNoClick) {
    const auto channel = find("ops");
    ASSERT_TRUE(channel);
    press(middle(*channel));
    // Arrives while the mouse button is down and names no request. The press must survive it, so
    // that the release still opens channel 6.
    refuse("", "Slow down.");
    release(middle(*channel));
    EXPECT_EQ(g_selChan, 6);
}

TEST_F(LateAnswers, ARefusedSignOutDoesNotAnswerTheNextOne) {
    // While a sign-out waits for its answer, this timer runs.
    auto waits = [] { return std::ranges::count(qvs().timers, UINT_PTR(TIMER_SIGN_OUT), &QvTimer::id) != 0; };
    auto signOutEverywhere = [&] {
        askToSignOutEverywhere();
        frame();
        click("Yes, sign out");
        signOutRequestRead();
    };
    signOutEverywhere();
    refuse("logout_all", "Not now.");
    EXPECT_FALSE(waits());
    closeAllModals();
    // If the first refusal were remembered, this request would count as answered at once and no
    // timer would run.
    signOutEverywhere();
    EXPECT_TRUE(waits());
    // Ends the second wait, so that its timer isn't left to the next test.
    refuse("logout_all", "Nor now.");
}

TEST_F(LateAnswers, TypingReplacesARefusedFieldUnlessTheUserTypedMeanwhile) {
    // `slots` are filled in order, and `refused` is the field that the reason is about, which need
    // not be the last one.
    struct Case {
        const char* request;
        std::function<void()> open;
        std::vector<int> slots; // Enter is pressed in the last one
        const char* reason;
        int refused;
    };
    const auto signIn = [] { goScreen(Scr::SignIn); };
    const auto reset = [] {
        goScreen(Scr::ResetPassword);
        // The stage with the fields for the code and the new password.
        g_forgotStage = 1;
    };
    const auto security = [] {
        openUserSettings();
        g_settingsTab = PAGE_SECURITY;
    };
    const auto goodbye = [&] {
        openUserSettings();
        g_settingsTab = PAGE_ACCOUNT;
        frame();
        click("Delete account");
    };
    const auto friends = [&] {
        selectGuild(0);
        frame();
        click("Add friend");
    };
    const std::vector<int> login = {FIELD_LOGIN, FIELD_LOGIN_PASSWORD, FIELD_CAPTCHA},
                           code = {FIELD_FORGOT_CODE, FIELD_FORGOT_PASSWORD, FIELD_FORGOT_PASSWORD2},
                           passwords = {FIELD_OLD_PASSWORD, FIELD_NEW_PASSWORD, FIELD_NEW_PASSWORD2};
    // One request can be refused for several fields, and only the text of the reason tells them
    // apart: both "login" cases differ in nothing else. FIELD_ACCOUNT_CODE is the one refused
    // field that was not filled in before.
    const Case cases[] = {
        {"login", signIn, login, "Those aren't the characters in the picture.", FIELD_CAPTCHA},
        {"login", signIn, login, "Wrong username or password.", FIELD_LOGIN_PASSWORD},
        {"pw_reset", reset, code, "That code isn't right.", FIELD_FORGOT_CODE},
        {"change_password", security, passwords, "That isn't your password.", FIELD_OLD_PASSWORD},
        {"change_password", security, passwords, "Use a password of at least 8 characters.", FIELD_NEW_PASSWORD},
        {"change_password", security, passwords, "That two-factor code isn't right.", FIELD_ACCOUNT_CODE},
        {"account_delete", goodbye, {FIELD_DIALOG_PASSWORD}, "That isn't your password.", FIELD_DIALOG_PASSWORD},
        {"friend_add", friends, {FIELD_ADD_FRIEND}, "Nobody is called that.", FIELD_ADD_FRIEND},
    };
    for (const Case& c : cases)
        for (const bool typesOn : {false, true}) {
            SCOPED_TRACE(c.reason);
            calm();
            c.open();
            frame();
            for (int slot : c.slots) fill(slot, "123456");
            key(VK_RETURN);
            EXPECT_EQ(std::ranges::count(sent(), c.request, &Pkt::type), 1);
            // A key typed before the refusal shows that the user is still writing, so the focus
            // must not be taken from him.
            if (typesOn) type("7");
            refuse(c.request, c.reason);
            frame();
            // Without the 7, the refused field has the focus and its old text is replaced, leaving
            // "89". With it, the typing goes on in the last field, after the 7.
            type("89");
            if (typesOn) EXPECT_TRUE(fstr(c.slots.back()).ends_with("89"));
            else EXPECT_EQ(fstr(c.refused), "89");
            g_scr = Scr::Main;
        }
}

TEST_F(LateAnswers, AUserNameIsCheckedAgainAfterALetterAndBackspace) {
    goScreen(Scr::Register);
    frame();
    fill(FIELD_REG_NAME, "ada");
    // Each letter is deleted again, so the name is "ada" every time. The earlier result disappears
    // with the letter, and the name must be checked anew although it is the same as before.
    for (const char letter : {'c', 'd'}) {
        type(std::string(1, letter));
        EXPECT_FALSE(shows("Available"));
        key(VK_BACK);
        // The check is sent when this timer fires, not with each key.
        fire(TIMER_USERNAME);
        receive("uname", {{{"username", "ada"}, {"ok", "1"}, {"msg", "Available"}}});
        frame();
        EXPECT_TRUE(shows("Available"));
    }
    // One check for each round.
    EXPECT_EQ(std::ranges::count(sent(), "username_check", &Pkt::type), 2);
    g_scr = Scr::Main;
}

TEST_F(LateAnswers, TypingReplacesAnInvalidInviteLink) {
    openModal(Mo::AddServer);
    frame();
    click("Join with an invite");
    // By Enter and by the button. The text is refused without the service, and its field must be
    // ready to be overwritten: "abcd" replaces "no link" and isn't added to it.
    for (const std::function<void()>& join : {std::function([&] { key(VK_RETURN); }), {[&] { click("Join"); }}}) {
        fill(FIELD_DIALOG, "no link");
        join();
        type("abcd");
        EXPECT_EQ(fstr(FIELD_DIALOG), "abcd");
    }
}

// A waiting dialog waits for its own answer, whatever lies above it and whatever else is answered.
TEST_F(LateAnswers, ADialogWaitsOnlyForItsOwnAnswer) {
    // Stays pending below the dialog. Its refusal comes later as "command" and must not end the
    // dialog's own wait.
    ask("msg_send", {{"cid", "5"}, {"content", "/dance"}});
    openModal(Mo::AddServer);
    frame();
    fill(FIELD_DIALOG, "Moor");
    key(VK_RETURN);
    g_wroteAt -= 2000; // the notice waits until the user has stopped typing
    receive("mod_notice", {{{"id", "1"}, {"title", "Please be kind"}}});
    frame();
    // Closes only the notice; the dialog below it is still waiting for its server.
    click("OK");
    refuse("command", "No such command.");
    // Still waiting, so Enter must not create a second server.
    key(VK_RETURN);
    EXPECT_EQ(std::ranges::count(sent(), "guild_create", &Pkt::type), 1);
    EXPECT_EQ(g_mo.msg, L"");
    EXPECT_TRUE(toasted("No such command."));

    click("Join with an invite"); // another page, with another request
    EXPECT_FALSE(g_mo.loading);
    fill(FIELD_DIALOG, "abcd");
    // Answers the page that the user has left. It must neither close the dialog nor touch the
    // invite he is typing.
    ok("guild_create", {{"gid", "8"}});
    EXPECT_EQ(g_mo.kind, Mo::AddServer);
    EXPECT_EQ(fstr(FIELD_DIALOG), "abcd");
}

TEST_F(LateAnswers, WaitingEndsAfterATimeoutAndALateAnswerStillCounts) {
    openModal(Mo::AddServer);
    frame();
    fill(FIELD_DIALOG, "Moor");
    key(VK_RETURN);
    // Too early: the request has only just been made.
    fire(TIMER_SECOND);
    EXPECT_TRUE(g_mo.loading);
    ageRequests(12000);
    // The last answered ping is older than the request, so the service may merely be slow and the
    // wait goes on.
    g_net.answeredPing = GetTickCount() - 20000; // on a slow connection a picture arrives before the answer
    fire(TIMER_SECOND);
    EXPECT_TRUE(g_mo.loading);
    // Without that sign of a slow connection, the same age ends the wait.
    g_net.answeredPing = 0;
    fire(TIMER_SECOND);
    EXPECT_FALSE(g_mo.loading);
    EXPECT_TRUE(shows("hasn't answered"));
    // The user is still in the same dialog, so the answer closes it and opens server 8 even after
    // the timeout.
    ok("guild_create", {{"gid", "8"}});
    EXPECT_EQ(g_mo.kind, Mo::None);
    EXPECT_EQ(g_selGuild, 8);
}

// The session stays valid until the service refuses "resume" itself.
TEST_F(LateAnswers, ARefusalWithoutARequestDoesNotEndTheSession) {
    g_token = "T-1";
    ask("resume");
    // Names no request, so it can't be held against the pending "resume".
    refuse("", "Slow down.");
    EXPECT_EQ(g_scr, Scr::Main);
    refuse("resume", "Please sign in again.");
    EXPECT_EQ(g_scr, Scr::SignIn);

    g_token = "T-2"; // where "resume" is the only pending request, the sign-in screen appears after a timeout
    g_scr = Scr::Loading;
    ask("resume");
    refuse("", "Slow down.");
    ageRequests(10000);
    fire(TIMER_SECOND);
    EXPECT_EQ(g_scr, Scr::SignIn);
    // Silence is not a refusal: the sign-in screen appears, but the token is kept.
    EXPECT_EQ(g_token, "T-2");
}

TEST_F(LateAnswers, ARefusedPictureDoesNotCancelAFileUpload) {
    smallUpload("picture", "me.png", UP_AVATAR, {});
    g_up.active = true;
    g_up.key = "7-0";
    // The picture and the file both begin with this request, the picture first. The refusal below
    // therefore belongs to the picture, and the file goes on.
    ask("upload_begin", {{"key", "7-0"}, {"kind", "0"}});
    refuse("upload_begin", "Too large.");
    EXPECT_TRUE(g_up.active && g_small.empty());
    smallUpload("picture", "me.png", UP_AVATAR, {});
    // A refusal during the upload itself ends the file, and now the new picture must stay in the
    // queue.
    refuse("upload", "The disk is full.");
    EXPECT_FALSE(g_up.active || g_small.empty());
    // The queue is global, so the picture would be left to the next test.
    g_small.clear();
}

TEST_F(LateAnswers, ANewEmailAddressCountsOnlyAfterItsCode) {
    openUserSettings();
    ask("change_email", {{"email", "new@example.test"}, {"password", "x"}});
    ok("change_email");
    receive("code_sent", {{{"ctx", "change_email"}, {"email", "new@example.test"}}});
    // An answer without a new request. It must not pass for the confirmation, so the address is
    // still pending.
    ok("change_email");
    EXPECT_EQ(g_emailPending, "new@example.test");
    // Only this request carries the code, so only its answer makes the address mine.
    ask("change_email", {{"email", "new@example.test"}, {"confirm", "123456"}});
    ok("change_email");
    EXPECT_EQ(g_emailPending, "");
    EXPECT_EQ(g_me.email, "new@example.test");
}

TEST_F(LateAnswers, AnAdOpensOnlyIfRequested) {
    // Nobody asked for this one, so no dialog opens; after "ad_start" one does.
    receive("ad", {{{"token", "t"}, {"web", "https://ads.example/"}}});
    EXPECT_EQ(g_mo.kind, Mo::None);
    ask("ad_start");
    receive("ad", {{{"token", "t"}, {"title", "Tea"}}});
    EXPECT_EQ(g_mo.kind, Mo::Ad);
}

// A small script replaces the desktop's file chooser.
TEST_F(LateAnswers, AChosenFileIsUsedOnlyWhereTheDialogWasOpened) {
    Folder desk;
    desk.write("map.txt", "x");
    // Prints the chosen path, as zenity does, and must be executable. PATH holds only this folder,
    // which is enough: the shell is named by its full path and echo is built into it.
    desk.write("zenity", "#!/bin/sh\necho '" + desk / "map.txt" + "'\n", 0755);
    Variable path("PATH", desk.path.c_str());
    chooseFiles(addPendingFile);
    // The chosen file is handed over during a frame, not inside chooseFiles(), so a test can go
    // elsewhere in between.
    frame();
    EXPECT_EQ(g_pending.size(), 1u);
    chooseFiles(addPendingFile);
    // The file was meant for channel 5. Attached here, it could be sent to the wrong people.
    selectChannel(6);
    frame();
    EXPECT_EQ(g_pending.size(), 0u);
    EXPECT_TRUE(toasted("That file wasn't used"));

    int used = 0;
    const auto use = [&](const std::wstring&) { used++; };
    openUserSettings();
    chooseFile(L"", use);
    frame();
    EXPECT_EQ(used, 1);
    chooseFile(L"", use);
    // The page that wanted the file is gone, so `use` must not be called again.
    closeAllModals();
    frame();
    EXPECT_EQ(used, 1);

    // The callback runs inside the outer frame() and opens a second chooser. The inner frame()
    // must not hand over that file yet; `used` reaches 2 only once the first callback is done.
    chooseFile(L"", [&](const std::wstring&) { // a second dialog waits for the first
        chooseFile(L"", use);
        frame();
        EXPECT_EQ(used, 1);
    });
    frame();
    EXPECT_EQ(used, 2);
}
