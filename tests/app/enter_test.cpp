// Enter and Esc that are held or pressed twice, and text that is typed while the keyboard focus changes.
#include "app/main_window.h"

#include "app/shell.h"
#include "auth/screens.h"
#include "messages/call/ring.h"
#include "messages/composer/bar.h"
#include "messages/composer/drafts.h"
#include "messages/composer/emojipanel.h"
#include "messages/composer/send.h"
#include "messages/navigation.h"
#include "messages/notices.h"
#include "modals/actions.h"
#include "modals/asked.h"
#include "people/card.h"
#include "platform/clipboard.h"
#include "settings/settings.h"
#include "store/unread.h"
#include "ui/control.h"
#include "ui/drag.h"
#include "ui/press.h"
#include "ui/writing.h"

namespace {

// Sends keys, clicks and server records to the main window, then checks which field got the text,
// which packets went out and which dialog is open. Every test starts as user 1 in channel 5 of
// server 7, with the caret in an empty composer. The helpers build on each other: strokes(),
// twice() and hold() go through stroke(), which sends to whatever has the keyboard at that moment
// and then paints a frame. Pauses are simulated by pass(), which shifts the clocks. Outgoing
// packets are collected by sent(), which also empties the list, so each check sees only what came
// after the previous one.
struct Enter : MainWindow {
    void SetUp() override {
        MainWindow::SetUp();
        receive("ready",
                {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}, {"display", "Moss"}, {"status", "dnd"}},
                 {{"k", "u"}, {"uid", "2"}, {"name", "mira"}, {"display", "Mira"}},
                 {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", "1"}},
                 {{"k", "m"}, {"gid", "7"}, {"uid", "1"}},
                 {{"k", "m"}, {"gid", "7"}, {"uid", "2"}},
                 {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", "8388607"}}});
        selectGuild(7);
        selectChannel(5);
        frame();
        clickComposer();
        // Drops the packets that opening the server and channel has caused, so that a test counts
        // only its own.
        sent();
    }
    void TearDown() override {
        // Drafts and noted requests are global and would otherwise reach into the next test.
        g_drafts.clear();
        forgetRequests();
        MainWindow::TearDown();
    }

    // Another member. The user has a conversation with Tovi, and one with Mira.
    void meetTovi() {
        // Conversation 20 is the one with Mira, 30 the one with Tovi. The test about the new
        // server relies on the number 20.
        receive("sync", {{{"k", "u"}, {"uid", "3"}, {"name", "tovi"}, {"display", "Tovi"}},
                         {{"k", "m"}, {"gid", "7"}, {"uid", "3"}},
                         {{"k", "c"}, {"cid", "20"}, {"type", "dm"}, {"peer", "2"}},
                         {{"k", "c"}, {"cid", "30"}, {"type", "dm"}, {"peer", "3"}}});
        frame();
    }

    // The same number serves as virtual key and as character, so this works only where both agree:
    // digits, capital letters, Enter, Tab and Esc. That is why the tests type "42" or "HI" with
    // it; a lower-case 'a' (0x61) would be the key VK_NUMPAD1. Other text goes through write().
    void stroke(int vk, bool repeats = false) {
        // Chosen once for both messages: if the key press moves the focus, its character still
        // goes to the window that got the press.
        HWND to = GetFocus() ? GetFocus() : g_hwnd;
        // Bit 30 of the last parameter says that the key was already down, which marks a repeat.
        // The 1 in the low bits is the repeat count.
        for (UINT message : {WM_KEYDOWN, WM_CHAR}) handle(to, message, WPARAM(vk), repeats ? 0x40000001 : 1);
        frame();
    }
    void strokes(const char* keys) {
        for (; *keys; keys++) stroke(*keys);
    }
    void clickComposer() { clickField(g_f[FIELD_COMPOSER].hwnd); }
    void clickField(HWND field) { // behind its text
        for (UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP}) handle(field, message);
        // Both ends lie beyond the text, so nothing is selected and the caret stands at the end.
        // What is typed next is appended.
        SendMessageW(field, EM_SETSEL, 0x7FFFFFFF, 0x7FFFFFFF);
    }
    void activate(bool active) {
        handle(g_hwnd, WM_ACTIVATE, active);
        handle(g_hwnd, WM_ACTIVATEAPP, active);
    }
    // Two separate presses: neither carries the repeat bit, unlike those in hold().
    void twice(int vk) {
        stroke(vk);
        stroke(vk);
    }
    // One real press and 20 repeats, so 21 key messages in all.
    void hold(int vk) {
        stroke(vk);
        for (int i = 0; i < 20; i++) stroke(vk, true);
    }
    // Called only for what it remembers about the last key; the result is dropped. Without it, an
    // Enter could count as belonging to the Enter of the previous step.
    void later() { isUnmeantKey({g_hwnd, WM_KEYDOWN, VK_F24, 1}); } // another key was pressed in between
    void write(const std::string& text) {
        later();
        type(text);
    }
    // Nothing waits here. Key times and g_wroteAt are kept apart from the general clock, so a
    // pause has to move all three, or the user would still seem to be typing.
    void pass(int ms) {
        passTime(ms);
        passKeyTime(ms);
        g_wroteAt -= unsigned(ms);
    }
    // A desktop notice of the channel `cid`. In i3, a clicked notice `closes` immediately, and doesn't fade out.
    void clickNotice(long long cid, bool closes) {
        Overlay* notice = nullptr;
        // Captures `notice` by reference, because the overlay that it destroys is created only
        // after this function object.
        const auto click = [&] {
            if (closes) destroyOverlay(notice);
            openChannel(cid);
        };
        // Set only while the notice is created, so that cards and panels opened by the click are
        // not made desktop overlays too.
        g_overlayDesktop = true;
        notice = createOverlay(OV_NOTICE, 900, 600, 300, 80, [&](const RECT& r) { hit(r, click); });
        g_overlayDesktop = false;
        frame();
        pass(5000);
        // Copied before the click: if the notice `closes`, it is destroyed while these messages
        // are handled, and must not be read for the second one or afterwards.
        const HWND window = notice->hwnd;
        for (UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP}) handle(window, message, 0, MAKELPARAM(100, 40));
        if (!closes) destroyOverlay(notice);
    }
    // Uses up all packets, also those of other types. A second call directly afterwards returns 0.
    int count(const std::string& type) {
        int n = 0;
        for (const Pkt& p : sent()) n += p.type == type;
        return n;
    }
};

} // namespace

// The first Enter closes the dialog and the keyboard goes back to the composer. The second press,
// or the 20 repeats, must neither send the half message there nor change it.
TEST_F(Enter, ActsOnceAndLeavesTheDraftAlone) {
    using Stroke = void (Enter::*)(int);
    for (Stroke stroke : {&Enter::twice, &Enter::hold}) {
        fset(FIELD_COMPOSER, L"half a mess");
        openModal(Mo::Status);
        frame();
        write("away");
        (this->*stroke)(VK_RETURN);
        EXPECT_EQ(g_mo.kind, Mo::None);
        EXPECT_EQ(fstr(FIELD_COMPOSER), "half a mess");
        EXPECT_EQ(count("msg_send"), 0);

        fset(FIELD_COMPOSER, L"");
    }
}

// Here the focus stays in the composer, so a second press is meant and sends, while the repeats of
// a held key are not and do nothing.
TEST_F(Enter, EveryPressCountsInTheSameField) {
    write("hello @mir");
    hold(VK_RETURN); // chooses a row of the completion list, and does not send
    EXPECT_EQ(fstr(FIELD_COMPOSER), "hello @mira ");
    EXPECT_EQ(count("msg_send"), 0);
    // Appended to the text of the first half, so one message with both mentions is sent.
    write("@mir");
    twice(VK_RETURN); // chooses and sends
    EXPECT_EQ(fstr(FIELD_COMPOSER), "");
    EXPECT_EQ(count("msg_send"), 1);
}

// The composer contains half a message when the answer closes the dialog above it.
TEST_F(Enter, TypingAfterADialogClosesDoesNotReachTheComposer) {
    const std::pair<const char*, std::function<void()>> ends[] = {
        {"a pause", [&] { pass(2100); }},
        {"a click", [&] { clickComposer(); }},
    };
    for (const auto& [name, end] : ends) {
        SCOPED_TRACE(name);
        // Opens the ban dialog over half a message and lets the answer close it. `typedOn` is what
        // the user types between sending the request and the answer.
        auto ban = [&](const char* typedOn) {
            fset(FIELD_COMPOSER, L"half a mess");
            openModeration(7, 2, ModAction::Ban);
            frame();
            fill(FIELD_DIALOG, "puns");
            // Stands for the request that the dialog's button would send, so that the "ok" below
            // is taken as its answer.
            noteRequest(Pkt{"ban", {{}}});
            strokes(typedOn);
            receive("ok", {{{"ctx", "ban"}}});
            frame();
            EXPECT_EQ(g_mo.kind, Mo::None);
            // Puts the caret behind the half message, so that later text is appended and "ends
            // with 42" can be checked.
            SendMessageW(g_f[FIELD_COMPOSER].hwnd, EM_SETSEL, 0x7FFFFFFF, 0x7FFFFFFF);
        };
        // The user was typing when the dialog vanished, so the next "42" and Enter are still meant
        // for it and are dropped, until a pause or a click.
        ban("42");
        strokes("42\r");
        EXPECT_EQ(fstr(FIELD_COMPOSER), "half a mess");
        EXPECT_EQ(count("msg_send"), 0);
        end();
        strokes("42");
        EXPECT_TRUE(controlText(GetFocus()).ends_with(L"42"));

        // Nothing was typed during the wait, so the text that follows is meant for the composer
        // and is sent at once.
        ban(""); // the user has waited for the answer
        strokes("42\r");
        EXPECT_EQ(count("msg_send"), 1);
    }
}

// Somebody deletes the channel.
TEST_F(Enter, TextForADialogThatWasClosedIsNotPosted) {
    // Channel 6 remains when 5 is removed, so there is still a conversation into which the text
    // could slip.
    const Rec other{{"k", "c"},          {"cid", "6"},     {"gid", "7"},
                    {"name", "general"}, {"type", "text"}, {"perms", "8388607"}};
    receive("sync", {other});
    openChannelSettings(5);
    frame();
    receive("remove", {{{"k", "c"}, {"cid", "5"}}});
    frame();
    EXPECT_EQ(g_mo.kind, Mo::None);
    // A short pause is not enough when somebody else has closed the dialog, and neither is the Tab
    // within the text.
    pass(1400);
    strokes("42\t42\r");
    EXPECT_EQ(fstr(FIELD_COMPOSER), "");
    EXPECT_EQ(count("msg_send"), 0);

    // Banning a member does not depend on a channel, so even the removal of the last one leaves
    // this dialog and its keyboard focus alone.
    openModeration(7, 2, ModAction::Ban); // this dialog stays open
    frame();
    clickField(g_f[FIELD_DIALOG].hwnd);
    receive("remove", {{{"k", "c"}, {"cid", "6"}}});
    strokes("42");
    EXPECT_EQ(fstr(FIELD_DIALOG), "42");
}

// The user types in another program, and a web page there opens an invite link.
TEST_F(Enter, TextForAnotherProgramIsNotPostedWhenALinkOpensTheWindow) {
    activate(false);
    // Must come between losing and regaining activation: this is what distinguishes the link from
    // a user who switches back, as in the second half.
    openedByLink();
    pass(2000); // some desktops activate the window late
    activate(true);
    strokes("42\r");
    EXPECT_EQ(fstr(FIELD_COMPOSER), "");
    EXPECT_EQ(count("msg_send"), 0);

    // The click ends the state in which text is ignored, so the second half starts afresh.
    clickComposer();
    activate(false);
    activate(true); // by the user
    strokes("42");
    EXPECT_EQ(fstr(FIELD_COMPOSER), "42");
}

// Somebody deletes the conversation just before the click.
TEST_F(Enter, TextAfterAClickThatDidNothingIsNotPosted) {
    const Rec ops{{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "ops"}, {"type", "text"}, {"perms", "8388607"}};
    const std::pair<const char*, std::function<void()>> ends[] = {
        {"a pause", [&] { pass(1600); }},
        {"a click", [&] { clickComposer(); }},
    };
    for (const auto& [name, end] : ends) {
        SCOPED_TRACE(name);
        receive("sync", {ops});
        frame();
        // The row has been in place for long, so the user had time to aim at it. It disappears
        // only 300 ms before the click.
        pass(5000);
        const auto place = find("ops", {0, 0, 300, g_H});
        ASSERT_TRUE(place);
        receive("remove", {{{"k", "c"}, {"cid", "6"}}});
        frame();
        pass(300);
        for (UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP}) mouse(message, middle(*place));
        strokes("HI\r");
        EXPECT_EQ(fstr(FIELD_COMPOSER), "");
        end();
        strokes("HI\r");
        // Covers both lines: the first "HI" and its Enter sent nothing, the second sent one
        // message.
        EXPECT_EQ(count("msg_send"), 1);
    }
}

// The user selects a name with a short movement, which looks like a click that has slipped.
TEST_F(Enter, ASelectedNameCanBeCopiedAndPastedAtOnce) {
    receive("history", {{{"cid", "5"}}, {{"cid", "5"}, {"mid", "91"}, {"uid", "2"}, {"content", "Ask @mira"}}});
    frame();
    // The message contains "@mira" but is drawn with the display name. Copying must give the
    // written form, as the last check shows.
    const auto name = find("@Mira", {0, 0, g_W - 250, g_H});
    ASSERT_TRUE(name);
    drag(middle(*name), {name->right + 10, middle(*name).y});
    qvs().held.mods = KMOD_LCTRL;
    // Only the key press is sent: stroke() would add a plain character 'C' or 'V'. The focus is
    // asked for anew for each key, since the copy may happen outside of the composer.
    for (const int vk : {'C', 'V'}) handle(GetFocus(), WM_KEYDOWN, WPARAM(vk));
    qvs().held = {};
    EXPECT_EQ(fstr(FIELD_COMPOSER), "@mira");
}

// All conversations share one composer field. Its text is deleted before the switch, so that no
// draft is kept and only the field's undo history could bring "HI" back.
TEST_F(Enter, UndoDoesNotBringBackATextInAnotherConversation) {
    meetTovi();
    strokes("HI");
    key('A', CTRL);
    key(VK_BACK);
    openDm(2, false);
    frame();
    key('Z', CTRL);
    EXPECT_EQ(fstr(FIELD_COMPOSER), "");
}

// A search gives its field the keyboard with the next frame. That must not come after the key that ends the search.
TEST_F(Enter, EscAfterASearchGivesTheKeyboardBackToTheComposer) {
    const HWND box = g_f[FIELD_MESSAGE_SEARCH].hwnd;
    clickField(box);
    type("shed");
    frame();
    for (int key : {VK_RETURN, VK_ESCAPE}) {
        // Not stroke(), whose frame() would carry out a pending change of focus after Enter, and
        // so hide that it could come after Esc.
        handle(box, WM_KEYDOWN, WPARAM(key), 1);
        UpdateWindow(g_hwnd); // unlike frame(), paints only if something has asked for a frame
    }
    // A request for the focus that was left over from the search would take effect here.
    frame();
    EXPECT_EQ(GetFocus(), g_f[FIELD_COMPOSER].hwnd);
}

// While the pointer travels over the list, the banner "Reconnecting" moves it down.
TEST_F(Enter, AClickStillReachesItsPersonIfTheConnectionHasJustBeenLost) {
    meetTovi();
    const auto mira = find("Mira", {g_W - 250, 0, g_W, g_H}), tovi = find("Tovi", {g_W - 250, 0, g_W, g_H});
    ASSERT_TRUE(mira && tovi);
    // The order of the two rows is not fixed here, so the lower one is looked up, and `uid` is set
    // to the person in it.
    const RECT lower = std::max(*mira, *tovi, [](const RECT& a, const RECT& b) { return a.top < b.top; });
    const long long uid = lower.top == mira->top ? 2 : 3;
    const POINT aim{middle(lower).x, lower.top + 2}; // the row above will lie there
    // Starts well above the target, so that the pointer is still on its way when the list moves.
    move({aim.x, aim.y - 300});
    pass(5000);
    g_net.state = NET_DOWN;
    onConnection();
    handle(g_hwnd, WM_MOUSEMOVE, 0, MAKELPARAM(aim.x, aim.y));
    frame();
    // Too short for the user to notice that another person now lies under the pointer, so the
    // click counts for the one who was there before.
    pass(150);
    mouse(WM_LBUTTONDOWN, aim);
    mouse(WM_LBUTTONUP, aim);
    strokes("HI");
    EXPECT_EQ(g_cardTexts[uid], L"HI");
    // The connection state is global, so it is restored for the tests that follow.
    g_net.state = NET_UP;
    onConnection();
}

// The user has forgotten the draft, and sees the card.
TEST_F(Enter, APrivateTextIsNotPostedWithAnOldDraft) {
    receive("sync",
            {{{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "ops"}, {"type", "text"}, {"perms", "8388607"}}});
    const auto writeToMira = [&] {
        frame();
        pass(5000);
        const auto place = find("Mira", {g_W - 250, 0, g_W, g_H});
        ASSERT_TRUE(place);
        click(middle(*place));
        strokes("HI");
    };
    receive("history", {{{"cid", "5"}}, {{"cid", "5"}, {"mid", "91"}, {"uid", "1"}, {"content", "Ahoy"}}});
    // Ways in which the composer is occupied although the user has not just begun a message: a
    // draft restored on return, an own message being edited, and a reply without text. The first
    // member is what the composer must still contain afterwards.
    const std::pair<const char*, std::function<void()>> unchanged[] = {
        {"HO",
         [&] {
             strokes("HO");
             selectChannel(6);
             frame();
             selectChannel(5);
         }},
        {"Ahoy", [&] { handle(GetFocus(), WM_KEYDOWN, VK_UP); }},
        {"", [&] { g_replyTo = 91; }},
    };
    for (const auto& [text, open] : unchanged) {
        open();
        writeToMira();
        EXPECT_EQ(fstr(FIELD_COMPOSER), text);
        // Reads the text of the card and empties it, so that the next round does not find it
        // there.
        EXPECT_EQ(std::exchange(g_cardTexts[2], L""), L"HI") << text;
        closeOverlays(OV_CARD);
        g_closedAnchor = {};
        cancelReplyOrEdit();
        fset(FIELD_COMPOSER, L"");
        clickComposer();
    }
    // The same pause of 5 seconds as above, but this text was typed in the open channel and never
    // left, so the next letters continue it.
    strokes("HO");
    writeToMira();
    EXPECT_EQ(fstr(FIELD_COMPOSER), "HOHI") << "a message that was begun is written on";
}

// One hand clicks on the next person while the other one still finishes a line for the channel.
TEST_F(Enter, ACardThatWasOpenedJustBeforeEnterGetsTheNextText) {
    struct Case {
        int open;                   // ms between the click and Enter
        std::wstring before, after; // in the card's box
    };
    // Enter always sends "HO". Then "HI" goes to the card only if the card was opened just before
    // (100 ms) and its box is empty. With "old" in the box, or after 2000 ms, it stays in the
    // composer.
    for (const Case& c : {Case{100, L"", L"HI"}, {100, L"old", L"old"}, {2000, L"", L""}}) {
        pass(5000);
        clickComposer();
        strokes("HO");
        g_cardTexts[2] = c.before;
        const auto place = find("Mira", {g_W - 250, 0, g_W, g_H});
        ASSERT_TRUE(place);
        click(middle(*place));
        ASSERT_FALSE(g_overlays.empty());
        // Makes only the card older. pass() would also move the times of the last keys.
        g_overlays.back()->openedAt -= c.open;
        strokes("\rHI");
        EXPECT_EQ(count("msg_send"), 1);
        EXPECT_EQ(g_cardTexts[2], c.after);
        // If the card's text is unchanged, "HI" must be in the composer: no text may get lost.
        EXPECT_EQ(fstr(FIELD_COMPOSER), c.before == c.after ? "HI" : "");
        closeOverlays(OV_CARD);
        g_closedAnchor = {}; // otherwise the next click would count as the one that has closed it
        fset(FIELD_COMPOSER, L"");
        frame();
    }
}

TEST_F(Enter, SomebodyWhoComesOnlineDoesNotSpoilTheClickAfterEsc) {
    receive("sync", {{{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "ops"}, {"perms", "8388607"}}});
    frame();
    const auto row = find("ops", {0, 0, 300, g_H});
    ASSERT_TRUE(row);
    openModal(Mo::Settings);
    frame();
    pass(5000);
    // Arrives while the dialog covers the window, so the list behind may change only when Esc
    // uncovers it. The channel row does not move, so a click on it 300 ms later must still count.
    receive("sync", {{{"k", "u"}, {"uid", "2"}, {"name", "mira"}, {"display", "Mira"}, {"status", "online"}}});
    stroke(VK_ESCAPE);
    EXPECT_EQ(g_mo.kind, Mo::None);
    pass(300);
    for (UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP}) mouse(message, middle(*row));
    EXPECT_EQ(g_selChan, 6);
}

// The user clicks on "Join", and then writes to Mira or here before the answer has come.
TEST_F(Enter, ANewServerDoesNotOpenAndTakeTheTextIfTheUserHasGoneOn) {
    meetTovi();
    receive("sync", {{{"k", "g"}, {"gid", "8"}, {"name", "Reef"}, {"owner", "2"}},
                     {{"k", "m"}, {"gid", "8"}, {"uid", "1"}},
                     {{"k", "c"}, {"cid", "9"}, {"gid", "8"}, {"name", "dev"}, {"perms", "8388607"}}});
    frame();
    const auto join = find("dev", {0, 0, 300, g_H}), mira = find("Mira", {g_W - 250, 0, g_W, g_H});
    ASSERT_TRUE(join && mira); // the channel's row stands for the button "Join"
    const auto openCard = [&] {
        click(middle(*mira));
        // The composer is empty here, so the card takes the keyboard at once.
        EXPECT_EQ(std::ranges::count(g_overlays, true, &Overlay::takesText), 1);
        pass(1500);
    };
    // `to` is the channel that must get the text: 9 in the new server, 20 with Mira, or 5, where
    // the user was. Only a real step elsewhere keeps the new server from opening; a second click
    // on the same place or an Enter that sends nothing does not.
    const struct {
        const char* what;
        std::function<void()> goOn;
        const char* to;
    } ways[] = {
        {"nothing", [] {}, "9"},
        {"a double click", [&] { mouse(WM_LBUTTONDOWN, middle(*join)), mouse(WM_LBUTTONUP, middle(*join)); }, "9"},
        {"her card", openCard, "20"},
        {"the composer", [&] { clickComposer(); }, "5"},
        {"its margin",
         [&] {
             click(POINT{g_f[FIELD_COMPOSER].editRect.left, g_f[FIELD_COMPOSER].editRect.top - 4});
         },
         "5"},
        {"Enter without a message", [] { sendComposer(); }, "9"},
    };
    for (const auto& [what, goOn, to] : ways) {
        SCOPED_TRACE(what);
        selectChannel(5);
        frame();
        pass(6000);
        click(middle(*join));
        // Sent by hand, because the row that was clicked only stands for the button. It must
        // precede goOn(), which happens while the answer is awaited.
        g_net.send(Pkt("guild_join").s("code", "reef"));
        goOn();
        receive("ok", {{{"ctx", "guild_join"}, {"gid", "8"}}});
        frame();
        strokes("HO\r");
        std::string sentTo;
        for (const Pkt& p : sent())
            if (p.type == "msg_send") sentTo = p.g("cid");
        EXPECT_EQ(sentTo, to);
    }
}

TEST_F(Enter, AClickOpensTheCardOfSomebodyWhoHasMovedToThePlaceOfTheLastOne) {
    meetTovi();
    const RECT row{300, 300, 400, 340};
    // The earlier card is either still open, or the press of this same click has just closed it.
    // The second state is set up by hand, with the same anchor and the current time.
    for (const bool open : {true, false}) {
        openProfileCard(2, 7, row);
        if (!open) closeOverlays(OV_ANCHORED), g_closedAnchor = row, g_closedAt = GetTickCount(); // by the press
        openProfileCard(3, 7, row);
        ASSERT_EQ(g_overlays.size(), 1u) << open;
        EXPECT_EQ(g_overlays[0]->ownerId, 3);
        openProfileCard(3, 7, row);
        EXPECT_TRUE(g_overlays.empty()) << "a second click closes it";
    }
}

TEST_F(Enter, TextAfterANoticeThatOpensNoConversationIsIgnored) {
    for (const bool dialog : {false, true}) { // true: it holds half a status
        for (const bool closes : {false, true}) {
            // The dialog is opened once and reused in the second round if it is still there.
            if (dialog && g_mo.kind == Mo::None) {
                openModal(Mo::Status);
                frame();
                write("away");
            }
            clickNotice(dialog ? 5 : 0, closes);
            sent();
            strokes("HI\r");
            // No packet of any type may go out: in the dialog, Enter would otherwise set the
            // half-written status.
            EXPECT_TRUE(sent().empty()) << dialog << closes;
        }
    }
}

TEST_F(Enter, TheLoginCanBeTypedAfterTheNoticeOfASignOut) {
    // The notice opens no conversation here either, but on the sign-in screen there is none to
    // protect, so text is accepted at once.
    goScreen(Scr::SignIn);
    frame();
    clickNotice(0, false);
    strokes("MOSS");
    EXPECT_EQ(fstr(FIELD_LOGIN), "MOSS");
}

TEST_F(Enter, TextAfterANoticeOfTheOpenChannelIsPostedThereThoughACardWasOpen) {
    openProfileCard(2, 7, {300, 300, 301, 301});
    frame();
    pass(5000);
    openChannel(5); // as by a click on the notice
    strokes("HO");
    EXPECT_EQ(fstr(FIELD_COMPOSER), "HO");
}

// The card doesn't have the keyboard yet, because half a message stands in the composer.
TEST_F(Enter, TextForTheBoxOfACardDoesNotReachTheComposer) {
    strokes("HO");
    click("Mira", {g_W - 250, 0, g_W, g_H});
    ASSERT_FALSE(g_overlays.empty());
    const Overlay* card = g_overlays.back();
    EXPECT_FALSE(card->takesText);
    pass(3000);
    // Clicks 30 pixels above the lower edge of the card, in its box.
    for (UINT message : {WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP})
        handle(card->hwnd, message, 0, MAKELPARAM(100, card->h - 30));
    strokes("HI\r");
    // A message to Mira would be fine; only channel 5 must not get it.
    for (const Pkt& p : sent()) EXPECT_FALSE(p.type == "msg_send" && p.g("cid") == "5");
    closeOverlays(OV_CARD);
    // Sending from the card may have led to another conversation. On return, the half message must
    // still be there.
    selectChannel(5);
    frame();
    EXPECT_EQ(fstr(FIELD_COMPOSER), "HO");
}

// The user is typing elsewhere when the dialog opens, and then wants to close it.
TEST_F(Enter, ADialogOpenedByALinkAcceptsEscSoon) {
    openedByLink();
    openModal(Mo::AddServer);
    frame();
    strokes("42");
    int presses = 0;
    // Presses Esc every 400 ms. The sixth press comes after five pauses, so the dialog has to
    // accept it within about 2 seconds. The limit of 10 ends the loop if it never closes.
    for (; g_mo.kind != Mo::None && presses < 10; presses++, pass(400)) stroke(VK_ESCAPE);
    EXPECT_LE(presses, 6);
}

TEST_F(Enter, UnrequestedDialogsWaitUntilTheUserStopsTyping) {
    const std::pair<const char*, std::function<void()>> news[] = {
        {"a notice",
         [] {
             receive("mod_notice", {{{"id", "3"}, {"title", "Be kind"}}});
         }},
        {"a removal",
         [] {
             receive("kicked", {{{"name", "Reef"}}});
         }},
        {"a draft's end",
         [] {
             receive("remove", {{{"k", "c"}, {"cid", "6"}}});
         }},
    };
    receive("sync",
            {{{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "ops"}, {"type", "text"}, {"perms", "8388607"}}});
    selectChannel(6);
    frame();
    // Leaves a draft in channel 6, so that the removal of that channel has something to report.
    write("an old one");
    selectChannel(5);
    frame();
    for (const auto& [what, comes] : news) {
        SCOPED_TRACE(what);
        write("half a ");
        comes();
        // The timer is the chance for a waiting dialog to open. It must not use it in the middle
        // of the sentence, only at the second tick, after 2100 ms without a key.
        fire(TIMER_SECOND);
        write("sentence");
        EXPECT_EQ(fstr(FIELD_COMPOSER), "half a sentence");
        EXPECT_EQ(g_mo.kind, Mo::None);
        pass(2100);
        fire(TIMER_SECOND);
        EXPECT_EQ(g_mo.kind, Mo::Confirm);
        closeAllModals();
        fset(FIELD_COMPOSER, L"");
        frame();
    }
}

TEST_F(Enter, TextTypedIntoASearchDoesNotReachTheComposerWhenACallComes) {
    write("half a mess");
    openEmojiPanel({300, 300, 301, 301}, insertEmoji, L"Emoji");
    // Goes to the search of the panel. The call then takes the panel's place, and the rest of the
    // word and Enter must not fall through to the composer.
    strokes("42");
    receive("ring", {{{"cid", "5"}, {"uid", "2"}}});
    frame();
    strokes("42\r");
    EXPECT_EQ(fstr(FIELD_COMPOSER), "half a mess");
    EXPECT_EQ(count("msg_send"), 0);
    closeRing();
}

TEST_F(Enter, EveryMessageIsSentHoweverQuicklyItIsWritten) {
    for (const char* text : {"a", "b", "c"}) {
        type(text); // each letter has a key of its own
        // type() alone does not count as a key press here. Without this one, the second Enter
        // would directly follow the first and could be taken for a double press.
        isUnmeantKey({g_hwnd, WM_KEYDOWN, 'A', 1});
        stroke(VK_RETURN);
    }
    EXPECT_EQ(count("msg_send"), 3);
}

TEST_F(Enter, InsertsLineBreaksWhileItIsHeld) {
    openReport("account", 2, 2, L"Report Mira", L"");
    frame();
    SetFocus(g_f[FIELD_DIALOG_LONG].hwnd);
    write("one");
    hold(VK_RETURN);
    // One press and 20 repeats make 21 line breaks: in a field of several lines, repeats count,
    // unlike in the composer. The two presses below make it 23.
    EXPECT_EQ(fstr(FIELD_DIALOG_LONG), "one" + std::string(21, '\n'));
    later();
    twice(VK_RETURN);
    EXPECT_EQ(fstr(FIELD_DIALOG_LONG), "one" + std::string(23, '\n'));
}

TEST_F(Enter, IsIgnoredIfItWasPressedInAnotherProgram) {
    write("draft");
    later();
    // A repeat without a first press in this window: the key went down elsewhere, so the draft is
    // not sent.
    stroke(VK_RETURN, true);
    EXPECT_EQ(fstr(FIELD_COMPOSER), "draft");
}

// The first Esc only warns about the changed name. A quick second press or the repeats must not
// count as the answer that discards it; only an Esc after another key does.
TEST_F(Enter, AHeldEscGoesBackOnlyOneStep) {
    using Stroke = void (Enter::*)(int);
    for (Stroke stroke : {&Enter::twice, &Enter::hold}) {
        later();
        openOwnProfile();
        frame();
        fill(FIELD_DISPLAY_NAME, "Mossy");
        (this->*stroke)(VK_ESCAPE); // only shows a warning
        EXPECT_EQ(g_mo.kind, Mo::Settings);
        later();
        // The loop variable hides the method of the same name, hence `this->`.
        this->stroke(VK_ESCAPE);
        EXPECT_EQ(g_mo.kind, Mo::None);
    }
}
