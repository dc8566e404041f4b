// What the rows of the menus and the buttons of the main window send or change. The menus belong to nothing that is
// selected, so that an action on the wrong server, channel, person or message shows.
#include "app/main_window.h"

#include "app/roof.h"
#include "auth/screens.h"
#include "base/text.h"
#include "messages/composer/attached.h"
#include "platform/clipboard.h"
#include "servers/rail.h"
#include "servers/sidebar.h"
#include "store/account.h"
#include "store/order.h"
#include "store/permissions.h"
#include "store/prefs.h"
#include "ui/testwindow.h"
#include "voice/audio.h"

namespace {

// Runs tables of cases against one small world. Each case opens something, performs its steps and
// then compares what was sent and what changed. The world is built again for every case, so the
// order of the rows does not matter.
struct Menus : MainWindow {
    struct Case {
        std::function<void()> open;      // the menu, or the part of the window
        std::vector<std::string> steps;  // words to click on, or "type ..."
        const char* sends;               // see heard()
        std::function<bool()> then = {}; // what has changed in the client
    };

    void SetUp() override {
        MainWindow::SetUp();
        // Only my own record has "earned".
        receive("ready",
                {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}, {"status", "dnd"}, {"earned", ""}, {"founder", "1"}},
                 {{"k", "u"}, {"uid", "2"}, {"name", "alba"}, {"display", "Alba"}},
                 {{"k", "u"}, {"uid", "3"}, {"name", "tovi"}, {"display", "Tovi"}},
                 {{"k", "f"}, {"uid", "2"}, {"state", "friend"}},
                 {{"k", "f"}, {"uid", "4"}, {"state", "blocked"}},
                 {{"k", "f"}, {"uid", "5"}, {"state", "outgoing"}},
                 {{"k", "f"}, {"uid", "6"}, {"state", "incoming"}},
                 {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", "1"}},
                 {{"k", "g"}, {"gid", "8"}, {"name", "Quay"}, {"owner", "2"}},
                 {{"k", "g"}, {"gid", "9"}, {"name", "Moor"}, {"owner", "2"}, {"locked", "1"}},
                 {{"k", "r"}, {"rid", "80"}, {"gid", "8"}, {"name", "everyone"}, {"def", "1"}, {"perms", "8388607"}},
                 {{"k", "m"}, {"gid", "7"}, {"uid", "1"}},
                 {{"k", "m"}, {"gid", "7"}, {"uid", "2"}, {"mu", "4102444800"}},
                 {{"k", "m"}, {"gid", "7"}, {"uid", "3"}},
                 {{"k", "m"}, {"gid", "8"}, {"uid", "1"}},
                 {{"k", "c"}, {"cid", "50"}, {"gid", "7"}, {"name", "general"}, {"type", "text"}, {"perms", "8388607"}},
                 {{"k", "c"}, {"cid", "51"}, {"gid", "7"}, {"name", "tides"}, {"type", "text"}},
                 {{"k", "c"}, {"cid", "52"}, {"gid", "7"}, {"name", "Boats"}, {"type", "category"}},
                 {{"k", "c"}, {"cid", "53"}, {"gid", "7"}, {"name", "Jetty"}, {"type", "voice"}},
                 {{"k", "c"}, {"cid", "54"}, {"gid", "8"}, {"name", "crew"}, {"type", "text"}},
                 {{"k", "c"}, {"cid", "60"}, {"type", "dm"}, {"peer", "2"}, {"preq", "1"}},
                 {{"k", "c"}, {"cid", "61"}, {"type", "dm"}, {"peer", "3"}, {"req", "1"}},
                 {{"k", "v"}, {"uid", "3"}, {"cid", "53"}}});
        // Channel 50 of server 7 stays open, while the menus are mostly opened on server 8,
        // channel 51 or category 52. An action that wrongly used the selection would send 7 or 50.
        selectChannel(50);
        // The first record only names the channel. The two after it are messages, one by user 3
        // and one of my own, as some menu rows are only for one's own.
        receive("history", {{{"cid", "50"}},
                            {{"cid", "50"}, {"mid", "91"}, {"uid", "3"}, {"content", "High tide at noon"}},
                            {{"cid", "50"}, {"mid", "92"}, {"uid", "1"}, {"content", "Thanks"}}});
        // Leaves two channels unread in different servers. Marking one as read must leave exactly
        // the other: 51 after server 8 was marked, 54 after channel 51 was.
        for (long long cid : {51, 54}) writes(cid);
        frame();
    }
    // Clears what these tests add before the base closes the window and resets the rest.
    void TearDown() override {
        leaveVoice();
        forgetChanges();
        g_pending.clear();
        MainWindow::TearDown();
    }
    void check(const std::vector<Case>& cases) {
        // What the client also sends without being told to.
        const std::set<std::string> UNASKED{"typing", "history", "profile_get", "gif_search", "gif_get", "captcha_new"};
        for (const Case& c : cases) {
            SCOPED_TRACE(testing::PrintToString(c.steps) + " sends: " + c.sends);
            // The test framework has already called SetUp() once, so each case first tears down
            // what is there. The last case is left standing for the framework's own TearDown().
            TearDown();
            SetUp();
            c.open();
            // Opening may only change state, as selectGuild() does. The steps look for words in
            // the last frame, so it has to be painted first.
            frame();
            // Only the five characters of "type " are cut off. With two spaces, "type  a lot"
            // therefore types " a lot" and turns "Thanks" into "Thanks a lot". A line break at the
            // end presses Enter.
            for (const std::string& step : c.steps)
                if (step.starts_with("type ")) type(step.substr(5));
                else press(step);
            // Does not stop at a failure, so one run reports every wrong row. The trace above
            // names the case.
            EXPECT_EQ(heard(UNASKED), c.sends);
            EXPECT_TRUE(!c.then || c.then());
        }
    }
    // Clicks on the text or, if there is none, on the button with this tooltip.
    void press(const std::string& words) {
        if (find(words)) return click(words);
        // Works on a copy, because each move() below paints and so may rebuild the list being
        // walked.
        const std::vector<Hit> regions = g_mainCtx.hits;
        // Goes from the last region to the first, so what was added on top is tried before what
        // lies under it.
        for (auto region = regions.rbegin(); region != regions.rend(); ++region) {
            move(middle(region->rect));
            // Moving onto a region sets its pending tooltip, which is compared at once without
            // waiting for it to show.
            if (U(g_tipPending) == words) return click(middle(region->rect));
        }
        FAIL() << "not on the screen: " << words;
    }
    auto menuOf(const char* text) {
        // Looks the text up when the case opens and not when the table is built, since the world
        // is rebuilt in between. If the text is missing, the click lands at 0, 0 and the first
        // step then reports what it could not find.
        return [=, this] { rightClick(middle(find(text).value_or(RECT{}))); };
    }
    static auto unread(long long cid) { // only there
        return [=] { return unreadChannels() == std::vector{cid}; };
    }
    static auto copied(const char* text) {
        return [=] { return qv_clipboardText() == text; };
    }
    static auto opened(Mo kind, long long target) {
        return [=] { return g_mo.kind == kind && g_mo.target == target; };
    }
};

} // namespace

TEST_F(Menus, DoWhatTheirRowsSay) {
    const std::string WHY = "Something else";
    // "Q" is matched as a whole text, so it finds server 8 by its initial and not by its name.
    const auto server = menuOf("Q"), channel = menuOf("tides"), category = menuOf("Boats"), person = menuOf("Tovi"),
               message = menuOf("High tide at noon"), mine = menuOf("Thanks");
    const auto plus = [=] {
        // Set before the menu opens, because the row for boosting depends on it. The same holds
        // for the states prepared below.
        g_me.plusUntil = 4102444800;
        server();
    };
    const auto boosted = [=] {
        // Server 8 is already boosted here, so the same menu offers to take the boost back.
        g_me.boostGuild = 8;
        plus();
    };
    const auto mutedServer = [=] {
        // Both servers are muted, so that the check can tell them apart: unmuting 8 must leave 7.
        // The muted channels and people below come in pairs for the same reason.
        g_prefs.mguilds = {7, 8};
        server();
    };
    const auto mutedChannel = [=] {
        g_prefs.mchans = {50, 51};
        channel();
    };
    const auto folded = [=] {
        g_collapsed = {52};
        category();
    };
    const auto mutedPerson = [=] {
        // Prepares two kinds of mute at once, my own for users 2 and 3 and the server's for user
        // 3. One opener thus serves both rows that lift them.
        g_audio.localMute = {2, 3};
        g_voice[3].smute = true;
        person();
    };
    const auto pinned = [=] {
        // The first message in the list is number 91, the one whose menu is opened.
        g_chan[50].msgs[0].pin = true;
        message();
    };
    const auto louder = [=, this] {
        person();
        // The label marks the right end of the volume slider. One pixel inside its right edge and
        // 10 above it is a point on the slider close to the maximum, hence the expected gain above
        // 1.9.
        const RECT end = find("200%").value_or(RECT{});
        click(POINT{end.right - 1, end.top - 10});
    };
    const auto conversation = [this] {
        goHome();
        frame();
        // Only the left 350 pixels count, since the name may be drawn elsewhere too and find()
        // would take the last place.
        rightClick(middle(find("Alba", {0, 0, 350, g_H}).value_or(RECT{})));
    };
    // Expected requests list their values by name in alphabetical order. Where a step is repeated,
    // the first click is on the menu row and the second on the button that confirms it. An empty
    // text means that nothing beyond the unasked requests may be sent. Orders start at 7,8,9, so
    // moving server 8 up gives 8,7,9 and down gives 7,9,8. Durations are in seconds: a day is
    // 86400 and a week 604800. A channel made from category 52 gets parent=52, one made from
    // channel 51 gets parent=0.
    check({
        {server, {"Invite people"}, "invite_create gid=8"},
        {server, {"Server info"}, "", [this] { return shows("Owned by Alba"); }},
        {server, {"Server settings"}, "", opened(Mo::ServerSettings, 8)},
        {server, {"Audit log"}, "audit_get gid=8", opened(Mo::ServerSettings, 8)},
        {server, {"Create channel", "type reef\n"}, "channel_create gid=8 name=reef parent=0 type=text"},
        {server, {"Create category", "type Docks\n"}, "channel_create gid=8 name=Docks parent=0 type=category"},
        {server, {"Move up"}, "guild_order order=8,7,9"},
        {server, {"Move down"}, "guild_order order=7,9,8"},
        {server, {"Mark as read"}, "", unread(51)},
        {server, {"Mute server"}, "", [] { return chanMuted(54) && !chanMuted(51); }},
        {mutedServer, {"Unmute server"}, "", [] { return g_prefs.mguilds == std::set{7LL}; }},
        {plus, {"Boost this server"}, "boost gid=8 on=1"},
        {boosted, {"Remove my boost"}, "boost gid=8 on=0"},
        {server, {"Report server", WHY, "Send report"}, "report id=8 kind=server reason=Something else text="},
        {server, {"Leave server", "Leave server"}, "guild_leave gid=8"},

        {channel, {"Mark as read"}, "", unread(54)},
        {channel, {"Mute channel"}, "", [] { return chanMuted(51) && !chanMuted(50); }},
        {mutedChannel, {"Unmute channel"}, "", [] { return g_prefs.mchans == std::set{50LL}; }},
        {channel, {"Edit channel"}, "", opened(Mo::ChannelSettings, 51)},
        {channel, {"Copy channel name"}, "", copied("tides")},
        {channel, {"Create channel here", "type reef\n"}, "channel_create gid=7 name=reef parent=0 type=text"},
        {channel, {"Invite people"}, "invite_create gid=7"},
        {channel, {"Move up"}, "channel_move cid=51 dir=-1"},
        {channel, {"Move down"}, "channel_move cid=51 dir=1"},
        {channel, {"Delete channel", "Delete channel"}, "channel_delete cid=51"},
        {category, {"Collapse category"}, "", [] { return g_collapsed == std::set{52LL}; }},
        {folded, {"Expand category"}, "", [] { return g_collapsed.empty(); }},
        {category, {"Edit category"}, "", opened(Mo::ChannelSettings, 52)},
        {category, {"Move up"}, "channel_move cid=52 dir=-1"},
        {category, {"Move down"}, "channel_move cid=52 dir=1"},
        {category, {"Create channel here", "type reef\n"}, "channel_create gid=7 name=reef parent=52 type=text"},
        {category, {"Delete category", "Delete category"}, "channel_delete cid=52"},
        {menuOf("Jetty"), {"Join voice"}, "voice_join cid=53 deaf=0 mute=0"},

        {person, {"Profile"}, "", [this] { return shows("Message @tovi"); }},
        {person, {"Message"}, "", [] { return g_selChan == 61; }},
        {person, {"Call"}, "voice_join cid=61 deaf=0 mute=0"},
        {person, {"Copy username"}, "", copied("tovi")},
        {person, {"Add friend"}, "friend_add username=tovi"},
        {person, {"Mute for me"}, "", [] { return g_audio.localMute == std::set{3LL}; }},
        {mutedPerson, {"Unmute for me"}, "", [] { return g_audio.localMute == std::set{2LL}; }},
        {person, {"Server mute"}, "server_mute on=1 uid=3"},
        {mutedPerson, {"Server unmute"}, "server_mute on=0 uid=3"},
        {person, {"Disconnect from voice"}, "voice_kick uid=3"},
        {person, {"Mute Tovi", "1 day", "Mute Tovi"}, "member_mute dur=86400 gid=7 reason= uid=3"},
        {person, {"Kick Tovi", "type rude\n"}, "kick gid=7 reason=rude uid=3"},
        {person, {"Ban Tovi", "1 week", "Ban Tovi"}, "ban dur=604800 gid=7 keep=0 reason= uid=3"},
        {person, {"Report Tovi", WHY, "Send report"}, "report id=3 kind=account reason=Something else text="},
        {person, {"Block", "Block"}, "block uid=3"},
        {louder, {}, "", [] { return g_audio.gains[3] > 1.9f; }},
        {menuOf("Alba"), {"Remove mute"}, "member_mute dur=0 gid=7 uid=2"},
        {menuOf("Alba"), {"Remove friend"}, "friend_remove uid=2"},
        {conversation, {"Call"}, "voice_join cid=60 deaf=0 mute=0"},
        {conversation, {"Profile"}, "", [this] { return shows("Message @alba"); }},
        {conversation, {"Close DM"}, "dm_close cid=60"},

        {message, {"Copy text"}, "", copied("High tide at noon")},
        {message, {"Reply", "type yes\n"}, "msg_send cid=50 content=yes reply=91"},
        {message, {"Add reaction", "type anchor\n"}, "react emoji=\u2693 mid=91 on=1"},
        {message, {"Pin message"}, "pin mid=91 on=1"},
        {pinned, {"Unpin message"}, "pin mid=91 on=0"},
        {message, {"Report message", WHY, "Send report"}, "report id=91 kind=message reason=Something else text="},
        {mine, {"Edit message", "type  a lot\n"}, "msg_edit content=Thanks a lot mid=92"},
        {mine, {"Delete message", "Delete"}, "msg_delete mid=92"},
    });
}

// Elsewhere there is no composer for the edit.
TEST_F(Menus, OfferAnEditOnlyWhereIMayWrite) {
    // Returns whether the edit is offered by the button on the message and by the row in its menu.
    // The two are asked separately, so a rule that was applied to only one of them shows.
    const auto offers = [this] {
        const POINT message = middle(find("Thanks").value_or(RECT{}));
        move(message);
        // Needs a copy, because the moves inside paint again while the list is being searched.
        const bool button = std::ranges::any_of(std::vector(g_mainCtx.hits), [this](const Hit& h) {
            move(middle(h.rect));
            return g_tipPending == L"Edit";
        });
        rightClick(message);
        const bool row = find("Edit message").has_value();
        // Without this the menu would stay open and its "Edit message" would still be found by the
        // next call.
        closeOverlays(OV_MENU);
        return std::pair(button, row);
    };
    const std::pair both(true, true), none(false, false);
    EXPECT_EQ(offers(), both);
    // Gives my own membership in server 7 a mute time. The message is still mine, so only the
    // right to write has changed. A value of 0 lifts the mute, and both ways to edit must return.
    receive("sync", {{{"k", "m"}, {"gid", "7"}, {"uid", "1"}, {"mu", "4102444800"}}});
    EXPECT_EQ(offers(), none) << "muted";
    receive("sync", {{{"k", "m"}, {"gid", "7"}, {"uid", "1"}, {"mu", "0"}}});
    EXPECT_EQ(offers(), both);
    // Takes away this one permission and leaves the others, so nothing else can explain the
    // missing edit.
    g_channels[50].perms &= ~Perm::SendMessages;
    EXPECT_EQ(offers(), none) << "an announcement channel, for example";
}

using Buttons = Menus;

// Uses the same world as the menus, but starts from buttons. Many of them show no words and are
// found by their tooltips.
TEST_F(Buttons, DoWhatTheySay) {
    const auto channel = [] {}; // it is open already
    // Conversation 61 with user 3 is a message request, so it shows the choice to accept or
    // decline.
    const auto request = [] { selectChannel(61); };
    // Server 9 is the locked one, which offers only a way out or an appeal.
    const auto banned = [] { selectGuild(9); };
    // The buttons of a message belong to the one under the mouse, so the mouse has to rest on it
    // first.
    const auto message = [this] { move(middle(find("High tide at noon").value_or(RECT{}))); };
    const auto composer = [this] {
        fill(FIELD_COMPOSER, "hello");
        // Filling the box leaves no selection, but Bold and Delete act on one: with all of "hello"
        // selected they give "**hello**" and an empty box.
        SendMessageW(g_f[FIELD_COMPOSER].hwnd, EM_SETSEL, 0, -1);
        SendMessageW(g_f[FIELD_COMPOSER].hwnd, WM_CONTEXTMENU, 0, 0);
    };
    const auto holds = [](const char* text) { return [=] { return fstr(FIELD_COMPOSER) == text; }; };
    const auto file = [] { g_pending = {{.name = L"map.png"}}; };
    const auto gif = [this] {
        g_gifsOn = true;
        click("GIF");
        // Plays the answer to the search that opening the panel sends. Without it there would be
        // no picture to click on.
        receive("gifs", {{{"q", ""}, {"prev", "https://g/1"}, {"url", "https://g/1"}}});
        frame();
        // The panel was opened last, so it is the last overlay. The click is measured from its
        // corner and lands on the first picture.
        const POINT panel = originOf(g_overlays.back()->hwnd);
        click(POINT{panel.x + 60, panel.y + 100});
    };
    const auto more = [this] { // the last button of the server's card, which has no words
        click("Harbour");
        const RECT settings = find("Settings").value_or(RECT{});
        RECT card;
        GetClientRect(g_overlays.back()->hwnd, &card);
        // The button is level with "Settings", so that text gives the height, and the card's width
        // less 36 gives the place across.
        click(POINT{originOf(g_overlays.back()->hwnd).x + card.right - 36, middle(settings).y});
    };
    const auto badge = [this] { // the third of four pictures
        click("Harbour");
        const RECT title = find("Founder: server badge").value_or(RECT{});
        // Measured from the title above the pictures. Badges are counted from 0, so the third
        // picture sends badge=2.
        click(POINT{title.left + 190, title.bottom + 15});
    };
    const auto maintenance = [] { g_mt.phase = MAINT_PLANNED; };
    // One more than the client's own build is enough to count as newer.
    const auto update = [] { g_upd.build = CLIENT_BUILD + 1; };
    const auto terms = [] {
        g_tosNeed = true;
        // An empty "ready" makes the client look at the flag set above, as it would after signing
        // in.
        receive("ready");
    };
    const auto signIn = [] { goScreen(Scr::SignIn); };
    // "All 1" is the friends tab with its count, as only user 2 is a friend. The ids show that
    // each button took the right person: 6 sent a request, 5 was sent one and 4 is blocked,
    // although ignoring and cancelling send the same command. "Sorry" is typed without a line
    // break, because the next step presses the button that sends it. The last row expects the
    // preference to be off after one click, so it has to start switched on.
    check({
        {goHome, {"All 1", "Accept"}, "friend_accept uid=6"},
        {goHome, {"All 1", "Ignore"}, "friend_remove uid=6"},
        {goHome, {"All 1", "Alba"}, "", [this] { return shows("Message @alba"); }},
        {goHome, {"All 1", "Message"}, "", [this] { return shows("Sent as a message request"); }},
        {goHome, {"Pending", "Ignore"}, "friend_remove uid=6"},
        {goHome, {"Pending", "Cancel request"}, "friend_remove uid=5"},
        {goHome, {"Blocked", "Unblock"}, "friend_remove uid=4"},
        {goHome, {"Message requests", "Accept"}, "dm_request accept=1 cid=61"},
        {goHome, {"Message requests", "Decline"}, "dm_request accept=0 cid=61"},
        {request, {"Decline"}, "dm_request accept=0 cid=61"},
        {banned, {"Leave server", "Leave server"}, "guild_leave gid=9"},
        {banned, {"Appeal", "type Sorry", "Send appeal"}, "ban_appeal gid=9 text=Sorry"},

        {channel, {"Q"}, "", [] { return g_selGuild == 8; }},
        {channel, {"Alba"}, "", [this] { return shows("Message @alba"); }},
        {channel, {"Invite"}, "invite_create gid=7"},
        {channel, {"Server menu", "Move down"}, "guild_order order=8,7,9"},
        {channel, {"Harbour", "Settings"}, "", opened(Mo::ServerSettings, 7)},
        {channel, {"Harbour", "Invite"}, "invite_create gid=7"},
        {channel, {"Harbour", "Everyone joins this server", "Make official"}, "guild_official gid=7 on=1"},
        {more, {"Move down"}, "guild_order order=8,7,9"},
        {badge, {}, "guild_badge badge=2 gid=7"},
        {channel, {"Do not disturb", "Idle"}, "presence custom= status=idle"},
        {channel, {"Do not disturb", "Set a custom status", "Idle", "type hi\n"}, "presence custom=hi status=idle"},
        {channel, {"Do not disturb", "View my card"}, "", [this] { return shows("Edit profile"); }},

        {message, {"Reply", "type yes\n"}, "msg_send cid=50 content=yes reply=91"},
        {message, {"More", "Pin message"}, "pin mid=91 on=1"},
        {composer, {"Bold"}, "", holds("**hello**")},
        {composer, {"Delete"}, "", holds("")},
        {composer, {"Insert emoji", "type anchor\n"}, "", holds("\u2693")},
        {file, {"Mark as spoiler"}, "", [] { return g_pending.at(0).spoiler; }},
        {gif, {}, "msg_send cid=50 content=https://g/1"},

        {maintenance, {"Details", "OK", "Hide"}, "", [] { return g_mt.dismissed; }},
        {update, {"Download update"}, "", [] { return g_mo.kind == Mo::Update; }},
        {update, {"Later"}, "", [] { return g_upd.dismissed; }},
        {terms, {"I agree"}, "tos_accept"},
        {terms, {"Decline"}, "logout", [] { return g_scr == Scr::SignIn; }},
        {signIn, {"Keep me signed in"}, "", [] { return !g_prefs.keep; }},
    });
}
