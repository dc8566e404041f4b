// Which events the user is notified of, and the notices in the corner of the screen.
#include "messages/notices.h"

#include "driver/driver.h"
#include "messages/call/ring.h"
#include "messages/view/jumps.h"
#include "packets/support.h"
#include "platform/support.h"
#include "platform/xpress.h"
#include "store/prefs.h"
#include "ui/desk.h"
#include "voice/audio.h"

namespace {

struct Notices : Desk {
    void SetUp() override {
        Store::forgetEarlierTests();
        Desk::SetUp();
        g_me.id = 1;
        g_users = {{2, User{.display = "Juniper"}}};
        g_guilds = {{7, Guild{.name = "Home"}}};
        g_channels[20] = {.peer = 2, .kind = CH_DM};
        g_channels[70] = {.gid = 7, .name = "general"};
        g_net.state = NET_UP;
        g_scr = Scr::Main;
        g_reducedMotion = true;
        lookElsewhere();
        // Reading the sent packets also empties their list, so a test sees only those it caused
        // itself.
        Store::sent();
    }
    void TearDown() override {
        closeRing();
        g_audio.stopPlayback();
        // The sound threads have to end here, or one started by a ring could run on into the next
        // test.
        EXPECT_TRUE(eventually(soundThreadsEnd));
        g_net.state = NET_DOWN;
        g_scr = Scr::Loading;
        g_prefs = {};
        Desk::TearDown();
    }
    static Msg from(long long uid, const char* text = "hi", bool mentions = false) {
        Msg m;
        m.uid = uid;
        m.content = text;
        m.mentionsMe = mentions;
        return m;
    }
    // Returns the position of a notice on the screen.
    static RECT placeOf(size_t i) { return g_desk[i].overlay->hwnd->rect; }
    // Notices are placed in screen coordinates, but the hand expects positions relative to our
    // window, so its origin is subtracted.
    void mouse(POINT onScreen) { hand.move(onScreen.x - origin().x, onScreen.y - origin().y); }
    void click(size_t i, int fromRight, int fromBottom) {
        passTime(500); // earlier it takes no click
        clickNow(i, fromRight, fromBottom);
    }
    // Clicks without the waiting time of click(), so that a test can also hit a notice that is too
    // new. The distances count from the lower right corner of the notice. Its place is read only
    // after the short wait, because it may move meanwhile.
    void clickNow(size_t i, int fromRight, int fromBottom) {
        stage.live(100);
        painted(g_desk[i].overlay);
        RECT r = placeOf(i);
        hand.click(r.right - fromRight - origin().x, r.bottom - fromBottom - origin().y);
    }
    POINT origin() const { return {g_hwnd->rect.left, g_hwnd->rect.top}; } // the window manager moves the shown window
};

} // namespace

// The preferences build on each other from step to step until they are reset near the end, so the
// order of the checks matters.
TEST_F(Notices, FollowTheUsersPreferences) {
    auto wants = [](long long cid, bool mention = false) { return wantsNotify(from(2, "hi", mention), cid); };
    EXPECT_TRUE(wants(20));
    EXPECT_FALSE(wants(70));
    EXPECT_TRUE(wants(70, true));
    // Channel 99 doesn't exist, and an unknown channel gives no notice even for a mention.
    EXPECT_FALSE(wants(99, true));

    g_prefs.srvevery = true;
    EXPECT_TRUE(wants(70));
    g_prefs.mguilds = {7};
    EXPECT_FALSE(wants(70));
    EXPECT_TRUE(wants(70, true)); // a muted server still notifies of mentions
    // With mode 1 only listed servers notify: the empty list silences server 7, and adding it lets
    // the mention through again, although the server is still muted. With mode 2 the same list has
    // the opposite result.
    g_prefs.srvmode = 1;
    EXPECT_FALSE(wants(70, true));
    g_prefs.srvlist = {7};
    EXPECT_TRUE(wants(70, true));
    g_prefs.srvmode = 2;
    EXPECT_FALSE(wants(70, true));

    // A muted channel is stricter than a muted server, because it silences mentions, too.
    g_prefs.mchans = {20};
    EXPECT_FALSE(wants(20, true));
    g_prefs.mchans = {};
    g_prefs.dmmode = 1;
    EXPECT_FALSE(wants(20));
    g_prefs.dmpeople = {2};
    EXPECT_TRUE(wants(20));
    g_prefs.dmmode = 2;
    EXPECT_FALSE(wants(20));
    g_prefs = {};
    EXPECT_TRUE(wants(20));
    g_channels[20].req = 1; // from a stranger
    EXPECT_FALSE(wants(20));
}

TEST_F(Notices, TheTaskBarBlinksUntilTheMessageIsRead) {
    g_hwnd->gotFocusAt -= 5000;
    Msg msg = from(2);
    // The id is needed below, where reading up to 7 covers exactly this message.
    msg.mid = 7;
    messageArrived(msg, 20);
    notifyMessage(msg, 20);
    reviewFlash();
    EXPECT_TRUE(isUrgent(g_hwnd->sdlWindow));
    readUpTo(20, 7); // on the phone
    reviewFlash();
    EXPECT_FALSE(isUrgent(g_hwnd->sdlWindow));
}

// The mask names what game mode silences: with GAME_SERVERS only the server message is missing. It
// counts only while game mode is on, so 255 has no effect in the first case. Game mode also
// replaces the status, which is why "dnd" lets a direct message through in the third case.
TEST_F(Notices, FollowMyStatusOrTheSwitchesOfGameMode) {
    const struct {
        const char* status;
        bool game;
        int mask;
        bool direct, server, friends, ring;
    } cases[] = {{"online", false, 255, true, true, true, true},
                 {"dnd", false, 0, false, false, false, false},
                 {"dnd", true, GAME_SERVERS, true, false, true, true},
                 {"online", true, GAME_DIRECT | GAME_FRIENDS | GAME_RING, false, true, false, false}};
    // Tells whether a notice appeared and then clears everything, so that the next check starts
    // from an empty desk. Without forgetting the announced requests, the one from user 2 would
    // appear in the first case only.
    auto shown = [] {
        bool any = !g_desk.empty();
        g_desk.clear();
        closeOverlays(OV_NOTICE);
        g_toasts.clear();
        forgetMissed(); // and which friend requests were announced
        return any;
    };
    g_friends[2] = "incoming";
    for (auto& c : cases) {
        g_me.status = c.status;
        g_prefs.game = c.game;
        g_prefs.gmmask = c.mask;
        notifyMessage(from(2), 20);
        EXPECT_EQ(shown(), c.direct) << c.status << c.mask;
        notifyMessage(from(2), 70);
        EXPECT_EQ(shown(), c.server) << c.status << c.mask;
        notifyFriendRequest(2);
        EXPECT_EQ(shown(), c.friends) << c.status << c.mask;
        EXPECT_EQ(ringAudible(), c.ring) << c.status << c.mask;
    }
    g_me.status = "online";
    g_prefs.game = g_prefs.notify = false;
    notifyMessage(from(2), 20);
    EXPECT_FALSE(shown());
}

TEST_F(Notices, SayWhoWroteWhatAndWhere) {
    // One character more than fits: 140 are kept and "..." is added. The plugin's text below has
    // exactly 140 and stays whole.
    notifyMessage(from(2, std::string(141, 'x').c_str()), 70);
    EXPECT_EQ(g_desk.back().title, L"Juniper");
    EXPECT_EQ(g_desk.back().context, L"#general  \x2022  Home");
    EXPECT_EQ(g_desk.back().body, std::wstring(140, L'x') + L"...");
    Msg files = from(2, "");
    files.att.resize(1);
    notifyMessage(files, 20);
    EXPECT_EQ(g_desk.back().context, L"Direct message");
    EXPECT_EQ(g_desk.back().body, L"Sent 1 file");
    // The message still carries the id of user 2, but the notice must show the plugin's name and
    // no user id, so that nobody takes it for Juniper's.
    Msg plugin = from(2, std::string(140, 'x').c_str());
    plugin.pli = 5;
    plugin.pl = "Greeter";
    notifyMessage(plugin, 70);
    EXPECT_EQ(g_desk.back().title, L"Greeter");
    EXPECT_EQ(g_desk.back().context, L"Plugin  \x2022  #general  \x2022  Home")
        << "a plugin may have the name of a user";
    EXPECT_EQ(g_desk.back().uid, 0);
    EXPECT_EQ(g_desk.back().body, std::wstring(140, L'x'));
}

TEST_F(Notices, AFriendRequestIsAnnouncedOnceAndWithItsName) {
    const Rec request = {{"k", "f"}, {"uid", "3"}, {"state", "incoming"}};
    const Rec otis = {{"uid", "3"}, {"display", "Otis"}};
    Store::receive("sync", {request}); // the service sends no record of strangers
    EXPECT_TRUE(g_desk.empty());
    Store::receive("profile", {otis});
    ASSERT_EQ(g_desk.size(), 1u);
    EXPECT_EQ(g_desk[0].title, L"Otis");
    // This "ready" contains the request, so it is still the same one and isn't announced again.
    // Further down an empty "ready" makes the program forget it, and the next "sync" counts as a
    // new request.
    for (const char* packet : {"ready", "sync"}) Store::receive(packet, {request}); // the connection was lost
    Store::receive("profile", {otis});
    EXPECT_EQ(g_desk.size(), 1u);

    for (const char* packet : {"remove", "sync"}) Store::receive(packet, {request}); // declined, and sent again
    EXPECT_EQ(g_desk.size(), 2u);
    Store::receive("ready"); // declined on the phone while the connection was lost
    Store::receive("sync", {request});
    Store::receive("profile", {otis});
    EXPECT_EQ(g_desk.size(), 3u);
}

TEST_F(Notices, StackInTheCornerOfTheScreenAndStayUnderTheMouse) {
    // Five notices are raised but only four fit, so the oldest one, "a", is dropped. The newest is
    // the last in g_desk and the lowest on the screen.
    for (const wchar_t* title : {L"a", L"b", L"c", L"d", L"e"}) deskToast(title, L"", L"x", 2, 0, 20, false);
    ASSERT_EQ(g_desk.size(), 4u);
    EXPECT_EQ(g_desk[0].title, L"b");
    RECT work = workArea({0, 0});
    EXPECT_EQ(placeOf(3).right, work.right - 16);
    EXPECT_EQ(placeOf(3).bottom, work.bottom - 16);
    EXPECT_EQ(placeOf(2).bottom, placeOf(3).top - 10);

    mouse({placeOf(3).left + 100, placeOf(3).top + 60}); // the lowest notice keeps its place when others disappear
    // A life counts from the birth of the notice, so its present age is added to leave each one
    // 1500 ms from now.
    for (DeskToast& d : g_desk) d.life = int(ptick() - d.born) + 1500;
    EXPECT_TRUE(stage.until([] { return g_desk.size() == 1; }));
    EXPECT_EQ(g_desk[0].title, L"e");
    // The life of "e" is over by now, and only the pointer keeps it.
    stage.live(1000);
    ASSERT_EQ(g_desk.size(), 1u);
    mouse({100, 100});
    EXPECT_TRUE(stage.until([] { return g_desk.empty(); }));
    EXPECT_TRUE(g_overlays.empty());
}

// Over a Wayland program the X server keeps reporting the position where the pointer left our windows.
TEST_F(Notices, ExpireAlsoIfThePointerSeemsToRestOnThem) {
    deskToast(L"Juniper", L"", L"x", 2, 0, 20, false);
    mouse({placeOf(0).left + 100, placeOf(0).top + 60});
    // A resting pointer delays the end but doesn't prevent it: the notice is still there after
    // 7500 ms and then goes without any movement of the mouse.
    stage.live(7500);
    EXPECT_EQ(g_desk.size(), 1u) << "it stays while the pointer is on it";
    EXPECT_TRUE(stage.until([] { return g_desk.empty(); }, 10000));
}

TEST_F(Notices, DoNotCoverTheComposer) {
    // The lower edge of the messages, where the composer begins, in window coordinates. The frame
    // captures it by reference, so a new value takes effect when the window is drawn again.
    int composer = 504;
    stage.frame([&] { scrollArea({0, 0, g_W, composer}, SCROLL_MESSAGES, 0); });
    const RECT work = workArea({0, 0});
    SetWindowPos(g_hwnd, nullptr, work.right - 800, work.bottom - 600, 0, 0,
                 SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    stage.live(100);
    auto isAbove = [&](int y) { return placeOf(0).bottom == origin().y + y; };
    deskToast(L"Juniper", L"Incoming call", L"x", 2, 0, 20, true);
    // The notice has to rise by `way` to end where the composer begins, so corner - way is that
    // edge on the screen. The pointer waits 35 above it and 60 from the right, which is where
    // "Decline" arrives.
    const int corner = work.bottom - 16, way = corner - origin().y - composer;
    EXPECT_EQ(placeOf(0).bottom, corner);
    mouse({placeOf(0).right - 60, corner - way - 35}); // on its text, where "Decline" will be
    stage.live(600);
    SetForegroundWindow(g_hwnd);
    EXPECT_TRUE(stage.until([&] { return isAbove(composer); }));
    hand.click(placeOf(0).right - 60 - origin().x, corner - way - 35 - origin().y);
    stage.live(100);
    EXPECT_TRUE(Store::sent().empty()) << "the notice has just moved there";

    composer = 400; // a text of many lines
    InvalidateRect(g_hwnd, nullptr, FALSE);
    EXPECT_TRUE(stage.until([&] { return isAbove(composer); }));
    g_mo.kind = Mo::CreateChannel; // this dialog has its button above that place
    EXPECT_TRUE(stage.until([&] { return placeOf(0).bottom == corner; }));
    g_mo = {};
    EXPECT_TRUE(stage.until([&] { return isAbove(composer); }));
    lookElsewhere(); // while another program is in front, no notice moves
    stage.live(300);
    EXPECT_TRUE(isAbove(composer));
    g_desk.clear();
    closeOverlays(OV_NOTICE);
    // The other program is still in front, so a new notice begins in the corner and not above the
    // composer.
    deskToast(L"b", L"", L"x", 2, 0, 20, false);
    EXPECT_EQ(placeOf(0).bottom, corner);
}

TEST_F(Notices, AClickOpensTheMessage) {
    // A server is selected first, so that the check for 0 below proves the change to the direct
    // messages.
    g_selGuild = 7;
    Msg msg = from(2);
    msg.mid = 7;
    messageArrived(msg, 20);
    passTime(10000);
    noteMessage({});
    passTime(-60000); // the next half second lasts a minute
    notifyMessage(msg, 20);
    // No time is passed before this click, so it falls into the half second in which the notice
    // takes none.
    clickNow(0, 150, 30);
    EXPECT_TRUE(stage.until(isTypingIgnored)) << "the click was meant for another program";
    EXPECT_NE(g_selChan, 20);
    passTime(60000);
    click(0, 150, 30);
    EXPECT_TRUE(stage.until([] { return g_selChan == 20; }));
    EXPECT_EQ(std::exchange(g_jumpMid, 0), 7) << "others may have written since";
    EXPECT_EQ(g_selGuild, 0);
    EXPECT_TRUE(stage.until(appActive));
    EXPECT_TRUE(stage.until([] { return g_desk.empty(); }));
}

TEST_F(Notices, ACallRingsUntilItIsAnswered) {
    // Collects only the packets about calls, because opening a channel may send others. The list
    // is emptied by reading, so the second result doesn't contain the "call_decline" of the first.
    auto packets = [] {
        std::string all;
        for (const Pkt& p : Store::sent())
            if (p.type.rfind("call", 0) == 0 || p.type.rfind("voice", 0) == 0) all += p.type + " " + p.g("cid") + " ";
        return all;
    };
    showRing(20, 2);
    EXPECT_EQ(g_desk[0].life, 15000);
    EXPECT_EQ(g_desk[0].overlay->kind, 0x30);
    click(0, 150, 90); // its text does nothing
    stage.live(50);
    EXPECT_EQ(g_ringCid, 20);
    click(0, 60, 35);
    EXPECT_TRUE(stage.until([] { return !g_ringCid; }));
    EXPECT_EQ(packets(), "call_decline 20 ");
    EXPECT_TRUE(g_desk.empty());

    lookElsewhere();
    showRing(20, 2);
    click(0, 280, 35);
    EXPECT_TRUE(stage.until([] { return !g_ringCid; }));
    EXPECT_EQ(g_selChan, 20);
    EXPECT_EQ(packets(), "voice_join 20 ");

    lookElsewhere();
    leaveVoice();
    showRing(20, 2);
    // The call and five messages compete for four places. The call keeps its own, so the three
    // newest messages remain beside it, and these are the three counted after the ring is closed.
    for (int i = 0; i < 5; i++) deskToast(L"Another", L"", L"", 0, 0, 0, false);
    EXPECT_TRUE(g_desk[0].call) << "messages must not push out the call";
    closeRing();     // the caller gave up
    stage.live(250); // the timer continues for the others
    EXPECT_EQ(g_desk.size(), 3u);
    EXPECT_EQ(g_overlays.size(), 3u);
}
