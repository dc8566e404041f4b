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
        sent();
    }
    void TearDown() override {
        g_drafts.clear();
        forgetRequests();
        MainWindow::TearDown();
    }

    // Another member. The user has a conversation with Tovi, and one with Mira.
    void meetTovi() {
        receive("sync", {{{"k", "u"}, {"uid", "3"}, {"name", "tovi"}, {"display", "Tovi"}},
                         {{"k", "m"}, {"gid", "7"}, {"uid", "3"}},
                         {{"k", "c"}, {"cid", "20"}, {"type", "dm"}, {"peer", "2"}},
                         {{"k", "c"}, {"cid", "30"}, {"type", "dm"}, {"peer", "3"}}});
        frame();
    }
    void hearFrom(const std::string& uid) {
        receive("msg", {{{"cid", uid + "0"}, {"mid", "10" + uid}, {"uid", uid}, {"content", "Ahoy"}}});
        frame();
    }

    void stroke(int vk, bool repeats = false) {
        g_mo.unasked = false; // the user has read it
        HWND to = GetFocus() ? GetFocus() : g_hwnd;
        for (UINT message : {WM_KEYDOWN, WM_CHAR}) handle(to, message, WPARAM(vk), repeats ? 0x40000001 : 1);
        frame();
    }
    void strokes(const char* keys) {
        for (; *keys; keys++) stroke(*keys);
    }
    void clickComposer() { clickField(g_f[FIELD_COMPOSER].hwnd); }
    void clickField(HWND field) { // behind its text
        for (UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP}) handle(field, message);
        SendMessageW(field, EM_SETSEL, 0x7FFFFFFF, 0x7FFFFFFF);
    }
    void activate(bool active) {
        handle(g_hwnd, WM_ACTIVATE, active);
        handle(g_hwnd, WM_ACTIVATEAPP, active);
    }
    void twice(int vk) {
        stroke(vk);
        stroke(vk);
    }
    void hold(int vk) {
        stroke(vk);
        for (int i = 0; i < 20; i++) stroke(vk, true);
    }
    void later() { isUnmeantKey({g_hwnd, WM_KEYDOWN, VK_F24, 1}); } // another key was pressed in between
    void write(const std::string& text) {
        later();
        type(text);
    }
    void pass(int ms) {
        passTime(ms);
        passKeyTime(ms);
        g_wroteAt -= unsigned(ms);
    }
    // A desktop notice of the channel `cid`. In i3, a clicked notice `closes` immediately, and doesn't fade out.
    void clickNotice(long long cid, bool closes) {
        Overlay* notice = nullptr;
        const auto click = [&] {
            if (closes) destroyOverlay(notice);
            openChannel(cid);
        };
        g_overlayDesktop = true;
        notice = createOverlay(OV_NOTICE, 900, 600, 300, 80, [&](const RECT& r) { hit(r, click); });
        g_overlayDesktop = false;
        frame();
        pass(5000);
        const HWND window = notice->hwnd;
        for (UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP}) handle(window, message, 0, MAKELPARAM(100, 40));
        if (!closes) destroyOverlay(notice);
    }
    int count(const std::string& type) {
        int n = 0;
        for (const Pkt& p : sent()) n += p.type == type;
        return n;
    }
};

} // namespace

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

TEST_F(Enter, EveryPressCountsInTheSameField) {
    write("hello @mir");
    hold(VK_RETURN); // chooses a row of the completion list, and does not send
    EXPECT_EQ(fstr(FIELD_COMPOSER), "hello @mira ");
    EXPECT_EQ(count("msg_send"), 0);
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
        auto ban = [&](const char* typedOn) {
            fset(FIELD_COMPOSER, L"half a mess");
            openModeration(7, 2, ModAction::Ban);
            frame();
            fill(FIELD_DIALOG, "puns");
            noteRequest(Pkt{"ban", {{}}});
            strokes(typedOn);
            receive("ok", {{{"ctx", "ban"}}});
            frame();
            EXPECT_EQ(g_mo.kind, Mo::None);
            SendMessageW(g_f[FIELD_COMPOSER].hwnd, EM_SETSEL, 0x7FFFFFFF, 0x7FFFFFFF);
        };
        ban("42");
        strokes("42\r");
        EXPECT_EQ(fstr(FIELD_COMPOSER), "half a mess");
        EXPECT_EQ(count("msg_send"), 0);
        end();
        strokes("42");
        EXPECT_TRUE(controlText(GetFocus()).ends_with(L"42"));

        ban(""); // the user has waited for the answer
        stroke('\r');
        EXPECT_EQ(count("msg_send"), 0) << "meant for the dialog";
        strokes("42\r");
        EXPECT_EQ(count("msg_send"), 1);
    }
}

// Somebody deletes the channel.
TEST_F(Enter, TextForADialogThatWasClosedIsNotPosted) {
    const Rec other{{"k", "c"},          {"cid", "6"},     {"gid", "7"},
                    {"name", "general"}, {"type", "text"}, {"perms", "8388607"}};
    receive("sync", {other});
    openChannelSettings(5);
    frame();
    receive("remove", {{{"k", "c"}, {"cid", "5"}}});
    frame();
    EXPECT_EQ(g_mo.kind, Mo::None);
    pass(1400);
    strokes("42\t42\r");
    EXPECT_EQ(fstr(FIELD_COMPOSER), "");
    EXPECT_EQ(count("msg_send"), 0);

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
    openedByLink();
    pass(2000); // some desktops activate the window late
    activate(true);
    strokes("42\r");
    EXPECT_EQ(fstr(FIELD_COMPOSER), "");
    EXPECT_EQ(count("msg_send"), 0);

    clickComposer();
    activate(false);
    activate(true); // by the user
    strokes("42");
    EXPECT_EQ(fstr(FIELD_COMPOSER), "42");
}

// The click did nothing, because the list had just moved.
TEST_F(Enter, TextAfterAClickThatDidNothingIsNotPosted) {
    const Rec ops{{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "ops"}, {"type", "text"}, {"perms", "8388607"}};
    const auto say = [&](const char* mid) {
        receive("msg", {{{"cid", "5"}, {"mid", mid}, {"uid", "2"}, {"content", "Ahoy"}}});
        frame();
    };
    struct Case {
        const char *what, *on;
        std::function<void()> news;
        int posted;
    };
    const Case cases[] = {
        {"a conversation", "ops",
         [&] {
             receive("remove", {{{"k", "c"}, {"cid", "6"}}});
         },
         0},
        {"a name", "Mira", [&] { say("92"); }, 0},
        {"a text, where a click only selects", "Ahoy", [&] { say("93"); }, 1},
    };
    receive("history", {{{"cid", "5"}}, {{"cid", "5"}, {"mid", "91"}, {"uid", "2"}, {"content", "Ahoy"}}});
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        receive("sync", {ops});
        frame();
        pass(5000);
        const auto place = find(c.on, {0, 0, g_W - 250, g_H});
        ASSERT_TRUE(place);
        move(middle(*place));
        pass(2000);
        c.news();
        frame();
        pass(300); // too long for the press to follow the control
        mouse(WM_LBUTTONDOWN, middle(*place));
        EXPECT_EQ(g_mousePress, MousePress::REFUSED);
        mouse(WM_LBUTTONUP, middle(*place));
        if (c.posted) { // again, where no control was meant
            pass(800);
            mouse(WM_LBUTTONDOWN, middle(*place));
            mouse(WM_LBUTTONUP, middle(*place));
        }
        strokes("HI\r");
        EXPECT_EQ(count("msg_send"), c.posted);
        EXPECT_EQ(fstr(FIELD_COMPOSER), "");
        if (!c.posted) continue;
        pass(1250);
        mouse(WM_LBUTTONDOWN, middle(*place));
        mouse(WM_LBUTTONUP, middle(*place));
        strokes("HI\r");
        EXPECT_EQ(count("msg_send"), 1) << "no control was ever meant";
    }
    for (int weeks = 0; weeks < 4; weeks++)
        passKeyTime(7 * 24 * 3600 * 1000); // the difference of two ticks is negative
    strokes("HI\r");
    EXPECT_EQ(count("msg_send"), 1);
}

// The hand is already on its way to the keyboard.
TEST_F(Enter, TextAfterAClickThatSlippedOffItsControlIsNotPosted) {
    receive("history", {{{"cid", "5"}}, {{"cid", "5"}, {"mid", "91"}, {"uid", "2"}, {"content", "Ask @mira"}}});
    frame();
    struct Case {
        const char* control;
        int held, posted; // how many ms, and how many messages
    };
    for (const Case& c :
         {Case{"Mira", 0, 0}, {"@Mira", 0, 0}, {"Mira", 1200, 1}}) { // 1200: the user has changed his mind
        pass(5000);
        const auto place = find(c.control, {0, 0, g_W - 250, g_H});
        ASSERT_TRUE(place) << c.control;
        press(middle(*place));
        pass(c.held);
        const POINT below{middle(*place).x, middle(*place).y + 50};
        move(below);
        release(below);
        strokes("HI\r");
        EXPECT_EQ(count("msg_send"), c.posted) << c.control << c.held;
    }
}

TEST_F(Enter, TextAfterARowWasDraggedIsOnlyPostedIfThatWasOnPurpose) {
    receive("sync", {{{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "ops"}, {"pos", "9"}, {"perms", "8388607"}}});
    frame();
    const auto row = find("ops", {0, 0, 300, g_H});
    ASSERT_TRUE(row);
    const POINT from = middle(*row), below{from.x, from.y + 90}, beside{from.x + 400, from.y};
    for (const auto& [to, posted] : {std::pair{below, 1}, {beside, 0}}) { // below: it is put back in its place
        pass(5000);
        press(from);
        move(to);
        pass(600);
        release(to);
        strokes("HI\r");
        EXPECT_EQ(g_selChan, 5);
        EXPECT_EQ(count("msg_send"), posted) << to.x;
    }
}

TEST_F(Enter, TextAfterAClickOnANoticeThatDidNothingIsNotPosted) {
    for (const bool closes : {false, true}) { // false: the pointer slips off it
        g_overlayDesktop = true;
        Overlay* notice = createOverlay(OV_NOTICE, 900, 600, 300, 80, [](const RECT& r) { hit(r, [] {}); });
        g_overlayDesktop = false;
        frame();
        pass(5000);
        handle(notice->hwnd, WM_LBUTTONDOWN, 0, MAKELPARAM(100, 40));
        if (closes) {
            destroyOverlay(notice); // while it is pressed
            handle(g_hwnd, WM_QV_PACKETS);
        } else {
            handle(notice->hwnd, WM_LBUTTONUP, 0, MAKELPARAM(100, 110));
            destroyOverlay(notice);
        }
        strokes("HI\r");
        EXPECT_EQ(count("msg_send"), 0) << closes;
    }
}

// Enter would choose the row on which the pointer rests now: it would call Mira.
TEST_F(Enter, AMenuWhoseRowWasMissedOnlyTakesEsc) {
    const auto place = find("Mira", {g_W - 250, 0, g_W, g_H});
    ASSERT_TRUE(place);
    rightClick(middle(*place));
    const auto row = find("Message"), next = find("Call");
    ASSERT_TRUE(row && next);
    press(middle(*row));
    move(middle(*next));
    release(middle(*next));
    strokes("HI\r");
    EXPECT_FALSE(g_overlays.empty());
    EXPECT_EQ(g_selChan, 5);
    stroke(VK_ESCAPE);
    EXPECT_TRUE(g_overlays.empty());
}

// The user selects a name with a short movement, which looks like a click that has slipped.
TEST_F(Enter, ASelectedNameCanBeCopiedAndPastedAtOnce) {
    receive("history", {{{"cid", "5"}}, {{"cid", "5"}, {"mid", "91"}, {"uid", "2"}, {"content", "Ask @mira"}}});
    frame();
    const auto name = find("@Mira", {0, 0, g_W - 250, g_H});
    ASSERT_TRUE(name);
    drag(middle(*name), {name->right + 10, middle(*name).y});
    qvs().held.mods = KMOD_LCTRL;
    for (const int vk : {'C', 'V'}) handle(GetFocus(), WM_KEYDOWN, WPARAM(vk));
    qvs().held = {};
    EXPECT_EQ(fstr(FIELD_COMPOSER), "@mira");
}

TEST_F(Enter, TextAfterAClickThatSlippedOnAMentionIsNotPosted) {
    receive("history", {{{"cid", "5"}}, {{"cid", "5"}, {"mid", "91"}, {"uid", "2"}, {"content", "Ask @mira"}}});
    frame();
    const auto name = find("@Mira", {0, 0, g_W - 250, g_H});
    ASSERT_TRUE(name);
    const struct {
        int slip, ms, posted;
    } cases[] = {{100, 0, 0}, {12, 0, 0}, {12, 600, 0}, {100, 600, 1}}; // the last one selects text on purpose
    for (const auto& [slip, ms, posted] : cases) {
        pass(5000);
        const POINT from = middle(*name), to{from.x + slip, from.y};
        press(from);
        move(to);
        pass(ms);
        release(to);
        strokes("HI\r");
        EXPECT_EQ(count("msg_send"), posted) << slip << ", " << ms;
    }
}

// What lies below the call's panel doesn't react.
TEST_F(Enter, TextAfterAClickOnAPersonWhileACallRingsIsNotPosted) {
    receive("ring", {{{"cid", "5"}, {"uid", "2"}}});
    frame();
    strokes("HO\r");
    EXPECT_EQ(count("msg_send"), 1);
    click("Mira", {g_W - 250, 0, g_W, g_H});
    strokes("HI\r");
    EXPECT_EQ(count("msg_send"), 0);
    closeRing();
}

// The user writes to several people, and is quicker than the eye.
TEST_F(Enter, TextAfterAClickWhereEnterHasRemovedAPersonIsNotSentToTheLastOne) {
    meetTovi();
    const auto tovi = find("Tovi", {g_W - 250, 0, g_W, g_H});
    ASSERT_TRUE(tovi);
    click("Mira", {g_W - 250, 0, g_W, g_H});
    strokes("HI\r");
    EXPECT_EQ(count("msg_send"), 1);
    EXPECT_EQ(g_selChan, 20);
    pass(650);
    mouse(WM_LBUTTONDOWN, middle(*tovi));
    mouse(WM_LBUTTONUP, middle(*tovi));
    strokes("HO\r");
    EXPECT_EQ(count("msg_send"), 0);
}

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

// The conversation has its search field where the menu was.
TEST_F(Enter, TheSecondHalfOfADoubleClickDoesNotGoIntoATextField) {
    meetTovi();
    POINT pointer;
    GetCursorPos(&pointer);
    createOverlay(OV_MENU, pointer.x - 20, pointer.y - 20, 100, 40, [](const RECT& r) {
        hit(r, [] {
            closeOverlays(OV_MENU);
            openDm(2, false);
        });
    });
    frame();
    ScreenToClient(g_hwnd, &pointer);
    click(pointer);
    EXPECT_EQ(g_selChan, 20);
    clickField(g_f[FIELD_MESSAGE_SEARCH].hwnd);
    strokes("HI\r");
    EXPECT_EQ(count("msg_send"), 1);
}

// A search gives its field the keyboard with the next frame. That must not come after the key that ends the search.
TEST_F(Enter, EscAfterASearchGivesTheKeyboardBackToTheComposer) {
    const HWND box = g_f[FIELD_MESSAGE_SEARCH].hwnd;
    clickField(box);
    type("shed");
    frame();
    for (int key : {VK_RETURN, VK_ESCAPE}) {
        handle(box, WM_KEYDOWN, WPARAM(key), 1);
        UpdateWindow(g_hwnd); // unlike frame(), paints only if something has asked for a frame
    }
    frame();
    EXPECT_EQ(GetFocus(), g_f[FIELD_COMPOSER].hwnd);
}

// While the pointer travels over the list, the banner "Reconnecting" moves it down.
TEST_F(Enter, AClickStillReachesItsPersonIfTheConnectionHasJustBeenLost) {
    meetTovi();
    const auto mira = find("Mira", {g_W - 250, 0, g_W, g_H}), tovi = find("Tovi", {g_W - 250, 0, g_W, g_H});
    ASSERT_TRUE(mira && tovi);
    const RECT lower = std::max(*mira, *tovi, [](const RECT& a, const RECT& b) { return a.top < b.top; });
    const long long uid = lower.top == mira->top ? 2 : 3;
    const POINT aim{middle(lower).x, lower.top + 2}; // the row above will lie there
    move({aim.x, aim.y - 300});
    pass(5000);
    g_net.state = NET_DOWN;
    onConnection();
    handle(g_hwnd, WM_MOUSEMOVE, 0, MAKELPARAM(aim.x, aim.y));
    frame();
    pass(150);
    mouse(WM_LBUTTONDOWN, aim);
    mouse(WM_LBUTTONUP, aim);
    strokes("HI");
    EXPECT_EQ(g_cardTexts[uid], L"HI");
    g_net.state = NET_UP;
    onConnection();
}

// The user knows the rows of the menu by heart.
TEST_F(Enter, KeysForAMenuThatHasNotOpenedAreIgnored) {
    strokes("HO");
    for (const bool moved : {true, false}) {
        const auto place = find("Mira", {g_W - 250, 0, g_W, g_H});
        ASSERT_TRUE(place);
        pass(5000);
        if (moved) receive("remove", {{{"k", "m"}, {"gid", "7"}, {"uid", "2"}}});
        frame();
        mouse(WM_RBUTTONDOWN, middle(*place));
        mouse(WM_RBUTTONUP, middle(*place));
        EXPECT_EQ(g_overlays.empty(), moved);
        stroke(VK_DOWN);
        stroke('\r');
        EXPECT_EQ(fstr(FIELD_COMPOSER), "HO");
        receive("sync", {{{"k", "m"}, {"gid", "7"}, {"uid", "2"}}});
        frame();
    }
    // A notice has just covered the person.
    pass(5000);
    Overlay* notice = createOverlay(OV_NOTICE, 900, 600, 300, 80, [](const RECT& r) { hit(r, [] {}); });
    frame();
    for (UINT message : {WM_RBUTTONDOWN, WM_RBUTTONUP}) handle(notice->hwnd, message, 0, MAKELPARAM(100, 40));
    stroke('\r');
    EXPECT_EQ(fstr(FIELD_COMPOSER), "HO");
    destroyOverlay(notice);
}

// Nobody drags a server within half a second.
TEST_F(Enter, TextAfterAClickThatDraggedAServerIsNotPosted) {
    receive("sync",
            {{{"k", "g"}, {"gid", "8"}, {"name", "Quay"}, {"owner", "2"}}, {{"k", "m"}, {"gid", "8"}, {"uid", "1"}}});
    for (const int held : {0, 600}) {
        frame();
        pass(5000);
        ASSERT_EQ(g_guildSlots.size(), 2);
        const DragSlot first = g_guildSlots[0], last = g_guildSlots[1];
        mouse(WM_LBUTTONDOWN, {40, (first.top + first.bottom) / 2});
        pass(held);
        move({40, last.bottom - 1});
        mouse(WM_LBUTTONUP, {40, last.bottom - 1});
        EXPECT_NE(g_guildSlots[0].id, first.id);
        strokes("HI\r");
        EXPECT_EQ(count("msg_send"), held == 0 ? 0 : 1);
    }
}

TEST_F(Enter, TextAfterAnotherClickOnAPersonIsNotPostedInTheChannel) {
    struct Case {
        const char* what;
        int clicks, open, apart; // ms for which the card has been open, and between the clicks
        bool arrives;
    };
    for (const Case& c : {Case{"a slow double click", 1, 600, 0, true},
                          {"a click that closes the card", 1, 3000, 0, false},
                          {"a double click on somebody whose card is open", 2, 3000, 200, true}}) {
        SCOPED_TRACE(c.what);
        pass(5000);
        selectChannel(5);
        frame();
        const auto place = find("Mira", {g_W - 250, 0, g_W, g_H});
        ASSERT_TRUE(place);
        click(middle(*place));
        ASSERT_FALSE(g_overlays.empty());
        g_overlays.back()->openedAt -= c.open;
        pass(c.open);
        for (int i = 0; i < c.clicks; i++) {
            pass(c.apart);
            mouse(WM_LBUTTONDOWN, middle(*place));
            mouse(WM_LBUTTONUP, middle(*place));
        }
        strokes("HI\r");
        bool arrived = false;
        for (const Pkt& p : sent()) {
            if (p.type != "msg_send") continue;
            arrived = true;
            EXPECT_NE(p.g("cid"), "5");
        }
        EXPECT_EQ(arrived || g_selChan != 5, c.arrives);
    }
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
        EXPECT_EQ(std::exchange(g_cardTexts[2], L""), L"HI") << text;
        closeOverlays(OV_CARD);
        g_closedAnchor = {};
        cancelReplyOrEdit();
        fset(FIELD_COMPOSER, L"");
        clickComposer();
    }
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
    for (const Case& c : {Case{100, L"", L"HI"}, {100, L"old", L"old"}, {2000, L"", L""}}) {
        pass(5000);
        clickComposer();
        strokes("HO");
        g_cardTexts[2] = c.before;
        const auto place = find("Mira", {g_W - 250, 0, g_W, g_H});
        ASSERT_TRUE(place);
        click(middle(*place));
        ASSERT_FALSE(g_overlays.empty());
        g_overlays.back()->openedAt -= c.open;
        strokes("\rHI");
        EXPECT_EQ(count("msg_send"), 1);
        EXPECT_EQ(g_cardTexts[2], c.after);
        EXPECT_EQ(fstr(FIELD_COMPOSER), c.before == c.after ? "HI" : "");
        closeOverlays(OV_CARD);
        g_closedAnchor = {}; // otherwise the next click would count as the one that has closed it
        fset(FIELD_COMPOSER, L"");
        frame();
    }
}

// With both hands at once, the first letter may come before the button is up.
TEST_F(Enter, ALetterTypedDuringAClickDoesNotReachTheComposer) {
    const auto place = find("Mira", {g_W - 250, 0, g_W, g_H});
    ASSERT_TRUE(place);
    strokes("HO");
    press(middle(*place));
    EXPECT_TRUE(ignoresLetters(GetTickCount())) << "an input method would begin a word in the composer";
    stroke('\r'); // sends what was typed before the click
    EXPECT_EQ(count("msg_send"), 1);
    stroke('H');
    EXPECT_EQ(fstr(FIELD_COMPOSER), "");
    release(middle(*place));
    strokes("I\r");
    EXPECT_NE(g_selChan, 5) << "the card has sent it";
}

// The hand is already on its way to the composer. Channels can be dragged, but nobody does that so quickly.
TEST_F(Enter, AClickThatSlipsAlongAChannelStillOpensIt) {
    receive("sync", {{{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "ops"}, {"perms", "8388607"}}});
    frame();
    pass(5000);
    const auto row = find("ops", {0, 0, 300, g_H});
    ASSERT_TRUE(row);
    const POINT from = middle(*row), to{from.x + 70, from.y};
    press(from);
    move(to);
    release(to);
    EXPECT_EQ(g_selChan, 6);
}

// In a large server that happens several times a second.
TEST_F(Enter, SomebodyWhoComesOnlineDoesNotSpoilTheClickAfterEsc) {
    receive("sync", {{{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "ops"}, {"perms", "8388607"}}});
    frame();
    const auto row = find("ops", {0, 0, 300, g_H});
    ASSERT_TRUE(row);
    openModal(Mo::Settings);
    frame();
    pass(5000);
    receive("sync", {{{"k", "u"}, {"uid", "2"}, {"name", "mira"}, {"display", "Mira"}, {"status", "online"}}});
    stroke(VK_ESCAPE);
    EXPECT_EQ(g_mo.kind, Mo::None);
    pass(300);
    for (UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP}) mouse(message, middle(*row));
    EXPECT_EQ(g_selChan, 6);
}

// The list has moved, but nobody can have seen that yet.
TEST_F(Enter, AClickAfterAKeyCountsForThePersonWhoWasThereBeforeSomebodyCame) {
    receive("sync", {{{"k", "u"}, {"uid", "2"}, {"name", "mira"}, {"display", "Mira"}, {"status", "online"}}});
    for (const char* uid : {"3", "4"}) { // 3 comes online, 4 joins
        const auto user = [uid](const char* status) -> Rec {
            return {{"k", "u"}, {"uid", uid}, {"name", "ada"}, {"display", "Ada"}, {"status", status}};
        };
        const Rec member{{"k", "m"}, {"gid", "7"}, {"uid", uid}};
        if (*uid == '3') receive("sync", {user("offline"), member});
        frame();
        pass(5000);
        const auto row = find("Mira", {g_W - 250, 0, g_W, g_H});
        ASSERT_TRUE(row);
        if (*uid == '3') receive("sync", {user("online")});
        else receive("sync", {user("online"), member});
        stroke(VK_END);
        ASSERT_NE(find("Mira", {g_W - 250, 0, g_W, g_H})->top, row->top);
        pass(150);
        for (UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP}) mouse(message, middle(*row));
        ASSERT_EQ(g_overlays.size(), 1u) << uid;
        EXPECT_EQ(g_overlays[0]->ownerId, 2) << uid;
        closeOverlays(OV_ANCHORED);
    }
}

TEST_F(Enter, TextAfterAClickThatSlippedWhileEnterWasPressedIsNotPosted) {
    const auto place = find("Mira", {g_W - 250, 0, g_W, g_H});
    ASSERT_TRUE(place);
    strokes("HO");
    press(middle(*place));
    stroke('\r');
    const POINT below{middle(*place).x, middle(*place).y + 50};
    move(below);
    release(below);
    strokes("HI\r");
    EXPECT_EQ(count("msg_send"), 1) << "HO";
}

// The first one leaves the rail, because it is read, and the next one moves under the pointer.
TEST_F(Enter, ASlowDoubleClickOnAnUnreadConversationOpensOnlyThatOne) {
    meetTovi();
    hearFrom("2");
    hearFrom("3");
    const POINT first{40, 95};
    click(first);
    const long long opened = g_selChan;
    EXPECT_NE(opened, 5);
    hideMarks(opened); // nobody looks at this window, so it isn't read by itself
    frame();
    pass(850);
    mouse(WM_LBUTTONDOWN, first);
    mouse(WM_LBUTTONUP, first);
    EXPECT_EQ(g_selChan, opened);
    strokes("HI\r");
    EXPECT_EQ(count("msg_send"), 0) << "too slow for a double click: the other person may be meant";
    pass(350);
    mouse(WM_LBUTTONDOWN, first);
    mouse(WM_LBUTTONUP, first);
    EXPECT_NE(g_selChan, opened);
}

// Tovi's picture appears in the rail where Mira's was, and the user sees it.
TEST_F(Enter, TextForSomebodyWhoHasJustWrittenIsNotSentToTheLastPerson) {
    meetTovi();
    hearFrom("2");
    const POINT first{40, 95};
    click(first);
    EXPECT_EQ(g_selChan, 20);
    hideMarks(20);
    frame();
    pass(400);
    hearFrom("3");
    pass(800);
    mouse(WM_LBUTTONDOWN, first);
    mouse(WM_LBUTTONUP, first);
    strokes("HI\r");
    EXPECT_EQ(count("msg_send"), 0);
}

TEST_F(Enter, TheRestOfATextForACardThatHasClosedIsNotPosted) {
    const std::pair<const char*, std::function<void()>> ends[] = {
        {"the wheel", [&] { handle(g_hwnd, WM_MOUSEWHEEL, MAKEWPARAM(0, 120)); }},
        {"another place of the window", [&] { handle(g_hwnd, WM_MOVE); }},
        {"another program",
         [&] {
             activate(false);
             pass(60'000);
             activate(true);
         }},
    };
    struct Begun {
        const char* what;
        std::function<void()> begin;
        int posted;
    };
    const Begun begun[] = {
        {"nothing, for a while", [] { g_overlays.back()->openedAt -= 2000; }, 1},
        {"nothing yet", [] {}, 0},
        {"HI", [&] { strokes("HI"); }, 0},
        {"a pasted text", [&] { key('V', CTRL); }, 0},
    };
    qv_copy("HI");
    int x = 300; // at the same place, the next click would count as the one that has closed it
    for (const auto& [wrote, begin, posted] : begun)
        for (const auto& [what, close] : ends) {
            SCOPED_TRACE(std::string(what) + ", begun: " + wrote);
            pass(5000);
            openProfileCard(2, 7, {++x, 300, x + 1, 301});
            begin();
            handle(g_hwnd, WM_MOUSEMOVE);
            EXPECT_TRUE(g_overlays.back()->takesText);
            close();
            EXPECT_TRUE(std::ranges::none_of(g_overlays, &Overlay::takesText));
            EXPECT_EQ(GetFocus(), g_f[FIELD_COMPOSER].hwnd);
            strokes("HO\r");
            EXPECT_EQ(count("msg_send"), posted);
            g_cardTexts.clear();
        }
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
        EXPECT_EQ(std::ranges::count(g_overlays, true, &Overlay::takesText), 1);
        pass(1500);
    };
    const struct {
        const char* what;
        std::function<void()> goOn;
        const char* to;
    } ways[] = {
        {"nothing", [] {}, "9"},
        {"a double click", [&] { click(middle(*join)); }, "9"},
        {"her card", openCard, "20"},
        {"her card, which has closed", [&] { openCard(), handle(g_hwnd, WM_MOVE); }, ""},
        {"the composer", [&] { clickComposer(); }, "5"},
        {"its margin",
         [&] {
             click(POINT{g_f[FIELD_COMPOSER].editRect.left, g_f[FIELD_COMPOSER].editRect.top - 4});
         },
         "5"},
        {"a key", [] { handle(g_f[FIELD_COMPOSER].hwnd, WM_KEYDOWN, VK_END); }, "5"},
        {"a refused click on her", [] { g_clickMissed = true, handle(g_hwnd, WM_LBUTTONUP); }, ""},
        {"a message", [&] { strokes("\r"); }, "5"},
        {"Enter without a message", [] { sendComposer(); }, "9"},
        {"an edit", [&] { startEdit(91, "Ahoy"), fset(FIELD_COMPOSER, L"Ahoy!"), sendComposer(); }, "5"},
    };
    for (const auto& [what, goOn, to] : ways) {
        SCOPED_TRACE(what);
        selectChannel(5);
        frame();
        pass(6000);
        fset(FIELD_COMPOSER, what == std::string("a message") ? L"Ahoy" : L"");
        click(middle(*join));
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

TEST_F(Enter, TextAfterTheCardOfThePersonWhoseConversationIsOpenIsPostedThere) {
    meetTovi();
    openDm(2, false);
    frame();
    for (const auto& [uid, posted] : {std::pair{2, 1}, {3, 0}}) {
        openProfileCard(uid, 0, {300, 300, 301, 301});
        handle(g_hwnd, WM_MOUSEMOVE);
        activate(false); // closes the card
        pass(1000);
        activate(true);
        strokes("HO\r");
        EXPECT_EQ(count("msg_send"), posted) << "after the card of " << uid;
    }
}

TEST_F(Enter, AClickOpensTheCardOfSomebodyWhoHasMovedToThePlaceOfTheLastOne) {
    meetTovi();
    const RECT row{300, 300, 400, 340};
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

TEST_F(Enter, TextAfterADoubleClickThatSlipsOffANameIsNotPosted) {
    receive("history", {{{"cid", "5"}}, {{"cid", "5"}, {"mid", "91"}, {"uid", "2"}, {"content", "Ahoy"}}});
    frame();
    const auto name = find("Mira", {0, 0, g_W - 250, g_H});
    ASSERT_TRUE(name);
    for (const auto& [pause, posted] : {std::pair{200, 0}, {3000, 1}}) { // 3000: the user closes the card on purpose
        pass(5000);
        click(middle(*name));
        EXPECT_EQ(std::ranges::count(g_overlays, true, &Overlay::takesText), 1);
        pass(pause);
        for (Overlay* card : g_overlays) card->openedAt -= pause;
        click(POINT{middle(*name).x, name->bottom + 4});
        EXPECT_TRUE(g_overlays.empty());
        strokes("HI\r");
        EXPECT_EQ(count("msg_send"), posted) << pause;
    }
}

TEST_F(Enter, TextAfterANoticeThatOpensNoConversationIsIgnored) {
    for (const bool dialog : {false, true}) { // true: it holds half a status
        for (const bool closes : {false, true}) {
            if (dialog && g_mo.kind == Mo::None) {
                openModal(Mo::Status);
                frame();
                write("away");
            }
            clickNotice(dialog ? 5 : 0, closes);
            sent();
            strokes("HI\r");
            EXPECT_TRUE(sent().empty()) << dialog << closes;
        }
    }
}

TEST_F(Enter, TheLoginCanBeTypedAfterTheNoticeOfASignOut) {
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
    for (const int slip : {0, 50}) {
        pass(5000);
        fset(FIELD_COMPOSER, L"");
        clickComposer();
        const char* half = slip ? "HE" : "HO";
        strokes(half);
        g_closedAnchor = {};
        click("Mira", {g_W - 250, 0, g_W, g_H});
        ASSERT_FALSE(g_overlays.empty());
        const Overlay* card = g_overlays.back();
        EXPECT_FALSE(card->takesText);
        pass(3000);
        const LPARAM box = MAKELPARAM(100, card->h - 30), end = MAKELPARAM(100, card->h - 30 + slip);
        handle(card->hwnd, WM_MOUSEMOVE, 0, box);
        handle(card->hwnd, WM_LBUTTONDOWN, 0, box);
        if (!slip) stroke('H'); // with the other hand
        handle(card->hwnd, WM_MOUSEMOVE, 0, end);
        handle(card->hwnd, WM_LBUTTONUP, 0, end);
        strokes("HI\r");
        for (const Pkt& p : sent()) EXPECT_FALSE(p.type == "msg_send" && p.g("cid") == "5");
        closeOverlays(OV_CARD);
        selectChannel(5);
        frame();
        EXPECT_EQ(fstr(FIELD_COMPOSER), half);
    }
}

// The user is typing elsewhere when the dialog opens, and then wants to close it.
TEST_F(Enter, ADialogOpenedByALinkAcceptsEscSoon) {
    openedByLink();
    openModal(Mo::AddServer);
    frame();
    strokes("42");
    int presses = 0;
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
    write("an old one");
    selectChannel(5);
    frame();
    for (const auto& [what, comes] : news) {
        SCOPED_TRACE(what);
        write("half a ");
        comes();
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
    EXPECT_EQ(fstr(FIELD_DIALOG_LONG), "one" + std::string(21, '\n'));
    later();
    twice(VK_RETURN);
    EXPECT_EQ(fstr(FIELD_DIALOG_LONG), "one" + std::string(23, '\n'));
}

TEST_F(Enter, IsIgnoredIfItWasPressedInAnotherProgram) {
    write("draft");
    later();
    stroke(VK_RETURN, true);
    EXPECT_EQ(fstr(FIELD_COMPOSER), "draft");
}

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
        this->stroke(VK_ESCAPE);
        EXPECT_EQ(g_mo.kind, Mo::None);
    }
}
