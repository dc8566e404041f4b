// Every screen that fills the window: during a call, without a connection, after a removal, in any size.
// QV_TOUR=1 also saves pictures of them in build/shots.
#include "app/main_window.h"

#include "app/roof.h"
#include "app/shell.h"
#include "driver/driver.h"
#include "messages/call/ring.h"
#include "messages/call/room.h"
#include "messages/composer/attached.h"
#include "messages/view/jumps.h"
#include "modals/actions.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/state.h"
#include "plugins/plugins.h"
#include "plugins/program/json/form.h"
#include "settings/settings.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"

namespace {

// User 1 owns guild 7 and is the one that overEveryScreen signs in, so the server's own screens
// can be opened. Channel 5 belongs to that guild, but channel 20 is a direct chat with user 2 and
// outlives its removal.
const std::vector<Rec> RECORDS{
    {{"k", "u"}, {"uid", "1"}, {"name", "moss"}, {"display", "Moss"}, {"status", "dnd"}},
    {{"k", "u"}, {"uid", "2"}, {"name", "alba"}, {"display", "Alba"}, {"status", "online"}},
    {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", "1"}},
    {{"k", "r"}, {"rid", "70"}, {"gid", "7"}, {"name", "everyone"}, {"def", "1"}},
    {{"k", "m"}, {"gid", "7"}, {"uid", "1"}},
    {{"k", "m"}, {"gid", "7"}, {"uid", "2"}},
    {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", "8388607"}},
    {{"k", "c"}, {"cid", "20"}, {"type", "dm"}, {"peer", "2"}}};

// A screen is opened by calling open after RECORDS have arrived. Where ofTheServer is true, the
// screen has to close when guild 7 is removed; the others have to stay.
struct Screen {
    std::string name;
    bool ofTheServer;
    std::function<void()> open;
};

// The draft holds one small command, so the tabs have something to show. The tab is set last, so
// that nothing the opening calls do to it can win over the tab asked for.
void openMaker(int tab, bool code) {
    g_prefs.dev = true;
    g_prefs.plcode = code;
    openPluginMaker();
    const PlNode event{.kind = "on", .args = {{"on", "command"}, {"name", "hi"}}, .body = {{.kind = "stop"}}};
    plOpenDraft({.name = "Greeter", .code = plCodeJsonOf({}, {event})});
    g_ped.tab = tab;
}

std::vector<Screen> screens() {
    std::vector<Screen> all{{"channel settings", true, [] { openChannelSettings(5); }},
                            {"profile", false, [] { openFullProfile(2, 7); }},
                            {"code", false, [] { openMaker(PL_TAB_BUILD, true); }}};
    // The last page is included: a last of 2 gives three screens, numbered 0 to 2. The inner
    // lambda copies i and open, because it runs long after the loop and this call have ended;
    // references would be dangling by then.
    auto add = [&](const char* name, bool ofTheServer, int last, void (*open)(int)) {
        for (int i = 0; i <= last; i++) all.push_back({name + std::to_string(i), ofTheServer, [=] { open(i); }});
    };
    // The tab is chosen before the settings open, and it is a global that outlasts them. That is
    // why overEveryScreen puts PAGE_ACCOUNT back at its end.
    add("user page ", false, PAGE_ABOUT, [](int page) { g_settingsTab = page, openUserSettings(); });
    add("server page ", true, SERVER_PAGE_AUDIT, [](int page) { openServerSettings(7, page); });
    add("maker tab ", false, PL_TAB_GUIDE, [](int tab) { openMaker(tab, false); });
    return all;
}

struct WindowScreens : MainWindow {
    // Takes each screen through the same round: records, open, one frame, the caller's moment,
    // clean up. The moment gets the kind of dialog that was open before it, to compare with what
    // is open afterwards.
    void overEveryScreen(const std::function<void(const Screen&, Mo)>& moment, SIZE size = {940, 640}) {
        resize(size.cx, size.cy);
        for (const Screen& screen : screens()) {
            SCOPED_TRACE(screen.name);
            // Set again in each round, because a moment may sign out, and that resets g_me.
            g_me.id = 1;
            receive("ready", RECORDS);
            screen.open();
            frame();
            // If nothing had opened, a later comparison with this kind would pass without proving
            // anything, so the whole run stops here.
            ASSERT_NE(g_mo.kind, Mo::None);
            moment(screen, g_mo.kind);
            // A moment may leave its screen open or may have closed it already. Both calls are
            // made either way, so that the next screen starts with neither a plugin draft nor a
            // dialog.
            plReset();
            closeModal();
        }
        g_settingsTab = PAGE_ACCOUNT;
    }

    // Tells whether an input control could cover the given place. Text fields count when they are
    // shown and overlap it; sharing just an edge is no overlap for IntersectRect. The code window
    // counts wherever it is, as long as it is visible.
    static bool controlOver(const RECT& place) {
        RECT both;
        for (const EditSlot& f : g_f)
            if (f.shown && IntersectRect(&both, &f.curRect, &place)) return true;
        return g_plCodeWnd && IsWindowVisible(g_plCodeWnd);
    }
};

} // namespace

TEST_F(WindowScreens, AScreenSurvivesACallALostConnectionAndBeingMinimised) {
    overEveryScreen([&](const Screen&, Mo kind) {
        // The menu is there only to be in the way: the call that rings next has to close it.
        openMenu({MI(L"Duplicate", Ic::Copy, [] {})}, {400, 300});
        showRing(20, 2);
        frame();
        EXPECT_FALSE(find("Duplicate"));
        EXPECT_TRUE(shows("Incoming call"));
        EXPECT_FALSE(controlOver(ringPanel()));
        declineCall(20);

        // The loss is announced through onConnection, but the return is played by the state and a
        // new "ready" alone. The open screen has to live through all its records being replaced.
        g_net.state = NET_DOWN;
        onConnection();
        frame();
        g_net.state = NET_UP;
        receive("ready", RECORDS);

        // A minimised window reports a size of 0 x 0, and a frame is drawn in that state, too.
        // Afterwards the window gets back 940 x 640, the default size of overEveryScreen.
        SendMessageW(g_hwnd, WM_SIZE, SIZE_MINIMIZED, 0);
        frame();
        SendMessageW(g_hwnd, WM_SIZE, 0, MAKELPARAM(940, 640));
        frame();
        EXPECT_EQ(g_mo.kind, kind);
        // Nobody has typed anything, so neither the new records nor the new size may count as an
        // edit.
        EXPECT_FALSE(anyDraftDirty());
    });
}

TEST_F(WindowScreens, CallButtonsStayVisibleAbovePendingFiles) {
    receive("ready", RECORDS);
    resize(940, 500);
    selectChannel(20);
    joinVoice(20, false);
    receive("voice_ok", {{{"cid", "20"}, {"speak", "1"}}});
    g_pending = {{.name = L"one.png"}, {.name = L"two.png"}};
    frame();
    const auto below = find("Nobody else is here"), file = find("two.png"); // 84 pixels below its tile's top
    ASSERT_TRUE(below && file);
    // The name's top minus 84 is the top of the tile. A name at y = 400 means a tile from y = 316,
    // and the text of the call has to end above that.
    EXPECT_LT(below->bottom, file->top - 84);
    g_pending.clear();
    leaveVoice();
    g_audio.stopPlayback();
}

TEST_F(WindowScreens, TheCallPanelShowsEverywhereOutsideTheRoom) {
    std::vector<Rec> records = RECORDS;
    records.push_back({{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "Jetty"}, {"type", "voice"}});
    records.push_back({{"k", "g"}, {"gid", "8"}, {"name", "Moor"}, {"locked", "1"}});
    receive("ready", records);
    selectChannel(6);
    receive("voice_ok", {{{"cid", "6"}, {"speak", "1"}}});
    const std::function<void()> places[] = {[] { openVoiceChat(6); }, [] { selectChannel(5); },
                                            [] { selectChannel(20); }, [] { selectGuild(8); }, goHome};
    for (const auto& go : places) {
        // Each round starts in the room of channel 6. The guild has to be selected again, because
        // the place before may have led to another guild or home.
        g_selGuild = 7;
        selectChannel(6);
        g_hideChannels = true;
        frame();
        EXPECT_TRUE(!find("Voice connected") && find("Open chat")) << "the room has the controls, too";
        go();
        frame();
        // The loop variable is a reference into the array, so the difference of the addresses is
        // the index of the place, 0 to 4. With a copy it would mean nothing.
        EXPECT_TRUE(find("Voice connected")) << "place " << &go - places;
        if (guildOf(g_selGuild).locked) picture("ban-beside-a-call");
    }
    g_hideChannels = false;
    leaveVoice();

    // After I hang up, a late answer about my state arrives, but the service never says that I left.
    const Rec me = {{"k", "v"}, {"uid", "1"}, {"cid", "20"}, {"jt", "1700000000"}};
    joinVoice(20, false);
    receive("voice_ok", {{{"cid", "20"}, {"speak", "1"}}, me});
    leaveVoice();
    // By this record user 1 is still in channel 20, although leaveVoice came before it. A client
    // that believed it would take the ringing call for one it is already in.
    receive("vs", {me});
    openUserSettings();
    showRing(20, 2);
    EXPECT_EQ(g_ringCid, 20) << "the friend calls back";
    answerCall(20);
    EXPECT_EQ(g_mo.kind, Mo::None) << "the call begins in sight";
    leaveVoice();
    g_audio.stopPlayback();
}

TEST_F(WindowScreens, ServerScreensCloseWithTheServerAndAllScreensWithTheSession) {
    overEveryScreen([&](const Screen& screen, Mo kind) {
        receive("remove", {{{"k", "g"}, {"gid", "7"}}});
        frame();
        EXPECT_EQ(g_mo.kind, screen.ofTheServer ? Mo::None : kind);

        // The removal closed only the server's screens, so only they are opened again. That way
        // the sign-out finds an open screen in every round.
        receive("ready", RECORDS);
        if (screen.ofTheServer) screen.open();
        signedOut(L"");
        frame();
        EXPECT_EQ(g_mo.kind, Mo::None);
        EXPECT_EQ(g_scr, Scr::SignIn);
        // The code editor is a window of its own, so a closed dialog alone doesn't prove that it
        // is hidden.
        EXPECT_FALSE(g_plCodeWnd && IsWindowVisible(g_plCodeWnd));
    });
}

TEST_F(WindowScreens, EveryScreenFitsIntoAnyWindowSize) {
    // 1366 x 768 at scale 1.5 with the desktop's panel, and the halves of tiling desktops
    for (SIZE size : {SIZE{870, 472}, SIZE{683, 768}, SIZE{455, 512}, SIZE{960, 300}}) {
        // Half of 1366 is 683, and 683 x 768 divided by 1.5 gives about 455 x 512: the same half
        // of the screen with larger text.
        overEveryScreen(
            [&](const Screen& screen, Mo) {
                if (getenv("QV_TOUR")) picture("tour_" + std::to_string(size.cx) + "_" + screen.name);
                for (const Hit& region : g_mainCtx.hits) {
                    const RECT& r = region.rect; // scrolled out of a list, a region is empty
                    if (r.left >= r.right || r.top >= r.bottom) continue;
                    EXPECT_TRUE(r.left >= 0 && r.top >= 0 && r.right <= g_W && r.bottom <= g_H)
                        << size.cx << ": " << r.left << " " << r.top << " " << r.right << " " << r.bottom;
                }
            },
            size);
        // The cropper is opened through g_crop and isn't among screens(), so it is checked here on
        // its own, in the window size that overEveryScreen has left behind.
        for (int mode : {CROP_AVATAR, CROP_BANNER}) {
            g_crop = {};
            g_crop.image = std::make_unique<Gdiplus::Bitmap>(1600, 900);
            g_crop.mode = mode;
            g_crop.aspect = mode == CROP_BANNER ? 3.75f : 1;
            g_crop.open = true;
            frame();
            if (getenv("QV_TOUR")) picture("tour_" + std::to_string(size.cx) + "_crop" + std::to_string(mode));
            // A button that isn't found counts as one with its bottom at INT_MAX, so the check
            // fails instead of reading an empty result.
            EXPECT_LE(find("Apply").value_or(RECT{0, 0, 0, INT_MAX}).bottom, g_H - px(16)) << size.cx;
            g_crop = {};
        }
    }
}

namespace {
struct ActiveWindow : MainWindow {
    // Set in the constructor, which runs before SetUp, so the window already counts as looked at
    // while it is being set up.
    ActiveWindow() { lookedAt = true; }
};
} // namespace

TEST_F(ActiveWindow, AClickOnANoticeOpensTheChannelUnlessChangesAreUnsaved) {
    receive("sync", RECORDS);
    for (bool edits : {false, true}) {
        selectChannel(5);
        receive("msg", {{{"cid", "20"}, {"mid", edits ? "902" : "901"}, {"uid", "2"}, {"content", "hi"}}});
        g_chan[20].loaded = true;
        openUserSettings();
        // The draft's condition always returns true, so it stays dirty until g_drafts is cleared.
        // In that round the click must change neither channel nor dialog, and the message stays
        // unread.
        if (edits) draft("page", [] { return true; }, {}, {});
        frame();
        openChannel(20);
        frame();
        EXPECT_EQ(g_selChan, edits ? 5 : 20);
        EXPECT_EQ(g_mo.kind, edits ? Mo::Settings : Mo::None);
        EXPECT_EQ(countForMe(20), edits ? 1 : 0);
        EXPECT_EQ(anyDraftDirty(), edits);
    }
    EXPECT_TRUE(toasted("Still unread"));
    // The drafts go first, so that no unsaved change is left when the dialogs are closed.
    g_drafts.clear();
    closeAllModals();
}

TEST_F(ActiveWindow, OneNoticeTellsOfMentionsFarAboveTheNewestMessage) {
    receive("sync", RECORDS);
    g_me.status = "online";
    g_chan[5].loaded = true;
    long long newest = 1000;
    // Ids count up from 1001 and never repeat, because all calls share the same counter. The
    // result is the id of the last message written.
    const auto write = [&](const char* text, int times = 1) {
        for (int i = 0; i < times; i++)
            receive("msg", {{{"cid", "5"}, {"mid", std::to_string(++newest)}, {"uid", "2"}, {"content", text}}});
        return newest;
    };
    const auto noticesExpire = [] {
        closeOverlays(OV_NOTICE);
        g_desk.clear();
        g_audio.stopPlayback();
    };
    // Channel 5 is left first, so that coming back counts as opening it anew. With an id it is
    // opened at that message, as a click on a notice does.
    const auto visit = [&](long long mid = 0) { // the other channel, and then this one
        selectChannel(20);
        frame();
        if (mid) openChannel(5, mid);
        else selectChannel(5);
        frame();
    };
    visit();

    g_prefs.mchans = {5}; // mentions count there, too
    selectChannel(20);
    // The mentions get the ids 1001 and 1002, and 60 messages up to 1062 push them out of sight.
    // The one notice has to lead to 1002 and count 1001 as "1 more".
    write("@moss");
    const long long last = write("@moss");
    write("hi", 60);
    // Removes the notices shown when the messages arrived, so that what g_desk holds after the
    // visit comes from the visit.
    noticesExpire();
    visit();
    ASSERT_EQ(g_desk.size(), 1u);
    EXPECT_EQ(g_desk[0].mid, last);
    EXPECT_NE(g_desk[0].context.find(L"1 more"), std::wstring::npos);
    EXPECT_TRUE(g_desk[0].holds());
    EXPECT_FALSE(g_audio.playing) << "the user is there";
    noticesExpire();
    visit();
    EXPECT_TRUE(g_desk.empty()) << "told already";
    g_prefs.mchans.clear();

    const struct {
        const char* what;
        std::function<void()> before;
        bool clicksNotice;
    } quiet[] = {{"in view", [&] { write("hi", 60), write("@moss"); }, false},
                 {"its own notice was clicked", [&] { write("@moss"), write("hi", 60); }, true},
                 {"no notices", [&] { g_prefs.notify = false, write("@moss"), write("hi", 60); }, false}};
    for (const auto& c : quiet) {
        selectChannel(20);
        frame();
        // The id that the next message will get. It is read before the case writes anything; only
        // the case that clicks a notice uses it, and there the mention comes first.
        const long long mention = newest + 1;
        c.before();
        noticesExpire();
        visit(c.clicksNotice ? mention : 0);
        showPresent();
        for (int i = 0; i < 3; i++) frame();
        EXPECT_FALSE(hasUnread(5)) << c.what;
        EXPECT_TRUE(g_desk.empty()) << c.what;
        g_prefs.notify = true;
    }

    g_me.status = "dnd";
    selectChannel(20);
    write("@moss");
    write("hi", 60);
    visit();
    EXPECT_TRUE(g_desk.empty());
    // Nothing but the status changes here, and one frame is enough to bring up the notice that was
    // held back.
    g_me.status = "online";
    frame();
    EXPECT_EQ(g_desk.size(), 1u) << "told when notices are wanted again";
    noticesExpire();

    // This time the notices don't expire before the visit. The one from the message's arrival is
    // still there, and no second one may join it.
    selectChannel(20);
    write("@moss");
    write("hi", 60);
    visit();
    EXPECT_EQ(g_desk.size(), 1u) << "its own notice is still shown";
    noticesExpire();
}

TEST_F(ActiveWindow, NoTooltipOpensOverAnotherProgram) {
    receive("sync", RECORDS);
    selectChannel(20);
    frame();
    const auto tips = [] { return std::ranges::count(g_overlays, int(OV_TIP), &Overlay::kind); };
    const auto box = find("Call");
    ASSERT_TRUE(box);
    const POINT profile{box->right + px(40), middle(*box).y};
    // The variable is set just for this move and the first timer, then removed, so that it doesn't
    // affect what follows.
    setenv("WAYLAND_DISPLAY", "wayland-0", 1); // there the pointer may leave unnoticed
    move(profile);
    fire(TIMER_TOOLTIP);
    unsetenv("WAYLAND_DISPLAY");
    EXPECT_EQ(tips(), 1);
    EXPECT_TRUE(eventually([&] { return fire(TIMER_TOOLTIP), !tips(); }));
    // The pointer goes to the middle first, so that it enters the button anew and a tooltip is due
    // when the window loses the focus to another program.
    move({g_W / 2, g_H / 2});
    move(profile);
    SendMessageW(g_hwnd, WM_ACTIVATEAPP, FALSE, 0);
    frame();
    fire(TIMER_TOOLTIP);
    EXPECT_EQ(tips(), 0);
}

TEST_F(WindowScreens, ANarrowWindowShowsTheProfileAsACard) {
    receive("ready", RECORDS);
    resize(1000, 700);
    selectChannel(20);
    frame();
    const auto box = find("Call");
    ASSERT_TRUE(box);
    click(POINT{box->right + px(40), middle(*box).y});
    EXPECT_TRUE(shows("@alba")) << "two friends may have the same name";
}

// A call may not hide the conversation, also with large text on a laptop.
TEST_F(WindowScreens, TheLastMessagesStayInSightBelowACall) {
    receive("ready", RECORDS);
    // A laptop's 1366 pixels at scale 1.5 leave about 910.
    resize(910, 472);
    receive("msg", {{{"cid", "20"}, {"mid", "900"}, {"uid", "2"}, {"content", "Can you hear me?"}}});
    g_chan[20].loaded = true;
    selectChannel(20);
    joinVoice(20, false);
    receive("voice_ok", {{{"cid", "20"}, {"speak", "1"}}, {{"k", "v"}, {"uid", "2"}, {"cid", "20"}}});
    for (int i = 0; i < 3; i++) frame();
    EXPECT_TRUE(find("Can you hear me?"));
    leaveVoice();
    g_audio.stopPlayback();
}
