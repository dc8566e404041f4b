// The channel list and the pointer: which rows are shown, and what a press on each of their parts does.
#include "servers/sidebar.h"

#include "app/roof.h"
#include "app/shell.h"
#include "base/text.h"
#include "messages/navigation.h"
#include "packets/support.h"
#include "people/members.h"
#include "servers/rail.h"
#include "store/order.h"
#include "store/people.h"
#include "store/prefs.h"
#include "ui/canvas.h"
#include "ui/drag.h"
#include "ui/ui.h"

namespace {

// Paints the channel list and the member list onto a canvas and works them with mouse messages.
// frame() records where each text was drawn, rowOf() turns that into a height, and press() sends
// the button messages to onInput(). Tests then compare the selection, the scroll position, the
// painted texts or the packets from heard(). Clicks are resolved against regions left by painting,
// so a frame has to be painted before each press. Lists, pointer, drag and pending requests are
// all global state, which the fixture or the test itself resets.
constexpr long long HOME = 7, WREN = 2;
constexpr int ROW_LEFT = 96, ROW_RIGHT = 344; // next to the rail

struct Sidebar : Store {
    Canvas canvas{1000, 700};
    // Keyed by the text, so rows with equal names overwrite each other. Tests give a name of its
    // own to a row that they look up and call the others "more".
    std::map<std::wstring, RECT> texts;

    void SetUp() override {
        Store::SetUp();
        g_W = canvas.w;
        g_H = canvas.h;
        applyTheme();
        makeFonts();
        g_reducedMotion = true;
        g_prefs.mchans.clear();
        g_prefs.mguilds.clear();
        g_collapsed.clear();
        // Tests set both values together, so that the list stands at the wanted place at once.
        g_scroll[SCROLL_SIDEBAR] = g_scrollTo[SCROLL_SIDEBAR] = 0;
        g_guilds[HOME] = {.name = "Home", .owner = 1}; // I am the owner, so every row has its buttons
        g_members[HOME][1] = {};
        add(30, "tides", CH_TEXT);
        add(31, "boats", CH_TEXT);
        add(32, "jetty", CH_VOICE);
        g_selGuild = HOME;
        g_selChan = 30;
    }
    void TearDown() override {
        g_reducedMotion = false;
        // Regions, pointer and a begun drag would otherwise reach into the next test.
        g_mainCtx = {};
        g_drag = {};
        g_scrollAreas.clear();
        Store::TearDown();
    }

    static void add(long long cid, const char* name, int kind, long long parent = 0) {
        // The position equals the id, so channels of a kind are listed by id until a test changes
        // `pos`.
        g_channels[cid] = {.gid = HOME, .parent = parent, .pos = cid, .name = name, .kind = kind};
    }
    void frame() {
        // Emptied for each frame, so a missing text means that the row isn't painted now. Several
        // tests use this to check what is visible.
        texts.clear();
        g_textTap = [this](const std::wstring& text, const RECT& r) { texts[text] = r; };
        g_scrollAreas.clear();
        beginFrame();
        paintSidebar(84, 0);
        endFrame();
        g_textTap = {};
    }
    int rowOf(const wchar_t* name) { // returns its middle
        // Paints first, because an earlier press may have moved the rows.
        frame();
        // A call without using the result is therefore a check that the row is visible. A missing
        // row gives 0.
        EXPECT_TRUE(texts.count(name));
        return (texts[name].top + texts[name].bottom) / 2;
    }
    // Presses the button at one place of the list, and releases it at another.
    void press(int x, int y, int dx = 0, int dy = 0) {
        g_mainCtx.mouse = {x, y};
        g_mainCtx.mouseInside = true;
        for (int i = 0; i < 2; i++) frame(); // buttons fade in
        passTime(10000);                     // so that this isn't the second click of a double click
        pressAgain(x, y, dx, dy);
    }
    // Lets no time pass, so after press() this is the second click of a double click. The move is
    // sent only when the pointer is released elsewhere.
    void pressAgain(int x, int y, int dx = 0, int dy = 0) {
        frame();
        onInput(nullptr, WM_LBUTTONDOWN, 0, MAKELPARAM(x, y));
        if (dx || dy) onInput(nullptr, WM_MOUSEMOVE, 0, MAKELPARAM(x + dx, y + dy));
        onInput(nullptr, WM_LBUTTONUP, 0, MAKELPARAM(x + dx, y + dy));
    }
    // Returns the types of the packets sent, joined by blanks.
    static std::string heard() {
        std::string types;
        // sent() hands the packets over, so a call reports just what was sent since the one
        // before.
        for (const Pkt& p : sent()) types += (types.empty() ? "" : " ") + p.type;
        return types;
    }
};

} // namespace

TEST_F(Sidebar, ButtonInARowDoesNotSelectTheRow) {
    press(ROW_RIGHT - 19, rowOf(L"boats")); // the gear, shown under the pointer
    EXPECT_EQ(g_mo.kind, Mo::ChannelSettings);
    EXPECT_EQ(g_mo.target, 31);
    EXPECT_EQ(g_selChan, 30);
    // Closes the settings again, so that they aren't in the way of the next press.
    g_mo = {};

    press(ROW_RIGHT - 23, rowOf(L"jetty")); // the chat of a voice channel
    EXPECT_EQ(g_voiceChat, 32);
    EXPECT_EQ(heard(), "history");
    // The same row pressed away from its chat button joins the call instead of opening the chat.
    press(ROW_LEFT + 60, rowOf(L"jetty"));
    EXPECT_EQ(g_selChan, 32);
    EXPECT_EQ(heard(), "voice_join");
}

TEST_F(Sidebar, RowDroppedAtItsPlaceIsSelected) {
    // The first case loads the history of channel 31, so the later ones select it without sending
    // anything. Only the last drop, 60 lower, leaves the row's own place: it sends an order and
    // keeps channel 30 selected.
    const struct {
        int dx, dy;
        const char* sent;
    } cases[] = {{0, 0, "history"}, {50, 0, ""}, {0, 8, ""}, {-9, -25, ""}, {0, 60, "channel_order"}};
    for (auto& c : cases) {
        g_selChan = 30;
        press(ROW_LEFT + 60, rowOf(L"boats"), c.dx, c.dy);
        EXPECT_EQ(heard(), c.sent) << c.dx << " aside, " << c.dy << " down";
        EXPECT_EQ(g_selChan, *c.sent == 'c' ? 30 : 31);
    }
}

// Hidden channels of the same category have places there, too.
TEST_F(Sidebar, RowDroppedAtItsPlaceInAFoldedCategoryStays) {
    add(40, "Docks", CH_CATEGORY);
    for (long long cid : {41, 42, 43}) add(cid, cid == 41 ? "cranes" : "more", CH_TEXT, 40);
    add(50, "Quay", CH_CATEGORY);
    // Of the channels in Docks just the open one, 41, is shown; 42 and 43 keep their places
    // unseen. Moving a row by 9 must not count as moving it past them.
    g_collapsed = {40};
    g_selChan = 41;
    press(ROW_LEFT + 60, rowOf(L"cranes"), 0, 9);
    press(ROW_LEFT + 60, rowOf(L"Quay"), 0, 9);
    EXPECT_EQ(heard(), "history");
    EXPECT_TRUE(g_collapsed.count(50)) << "this was a click";
}

TEST_F(Sidebar, DraggingToTheEdgeScrollsTheList) {
    for (long long cid = 100; cid < 140; cid++) add(cid, "more", CH_TEXT);
    // Presses at one height, moves to another and holds there for three frames. The press is
    // abandoned, not released, so nothing is dropped. Returns how far the list was told to scroll.
    auto hold = [&](int from, int to) {
        frame();
        passTime(10000);
        onInput(nullptr, WM_LBUTTONDOWN, 0, MAKELPARAM(ROW_LEFT + 60, from));
        onInput(nullptr, WM_MOUSEMOVE, 0, MAKELPARAM(ROW_LEFT + 60, to));
        const float before = g_scrollTo[SCROLL_SIDEBAR];
        for (int i = 0; i < 3; i++) frame();
        abandonPress();
        return g_scrollTo[SCROLL_SIDEBAR] - before;
    };
    // 632, the lower end of the list. The second hold starts and ends near it but moves just 10,
    // so it must not scroll.
    const int end = g_H - 68;
    EXPECT_GT(hold(300, end - 5), 0);
    EXPECT_EQ(hold(end - 20, end - 10), 0) << "the pointer has hardly moved";
    // Needs the distance that the first hold has scrolled: from the very top the list couldn't go
    // up.
    EXPECT_LT(hold(300, 120), 0);
}

TEST_F(Sidebar, SecondDropBuildsOnTheFirst) {
    add(33, "reefs", CH_TEXT);
    auto drop = [this](const wchar_t* name, const wchar_t* over) {
        // 12 above the middle of the other row, so the dropped row lands before it.
        const int from = rowOf(name), to = rowOf(over) - 12;
        press(ROW_LEFT + 60, from, 0, to - from);
        return sent().back().g("order");
    };
    // The packet lists every channel as id:parent. The voice channel 32 stays behind the text
    // channels.
    EXPECT_EQ(drop(L"boats", L"tides"), "31:0,30:0,33:0,32:0");
    // Built on the records alone, this would be 33,30,31,32 and undo the first drop.
    EXPECT_EQ(drop(L"reefs", L"tides"), "31:0,33:0,30:0,32:0"); // the records still have the old order

    g_requests.clear();
    g_channels[33].parent = 90; // a category that I can't see
    // 33 keeps its parent 90 in the packet; a 0 there would move it out of its category.
    EXPECT_EQ(drop(L"boats", L"tides"), "31:0,30:0,33:90,32:0");
}

// A folded category shows only the open channel. When another one opens, its row disappears and others move up.
TEST_F(Sidebar, DoubleClickOpensOneChannel) {
    add(40, "Docks", CH_CATEGORY);
    add(41, "cranes", CH_TEXT, 40);
    add(50, "Quay", CH_CATEGORY);
    add(51, "ropes", CH_TEXT, 50);
    add(52, "Tavern", CH_VOICE, 50);
    g_collapsed = {40};
    g_selChan = 41;
    const int y = rowOf(L"ropes");
    press(ROW_LEFT + 60, y);
    // Makes sure that the voice channel has really moved up to the pointer. Otherwise the second
    // click couldn't hit it, and the test would prove nothing.
    ASSERT_LT(rowOf(L"Tavern"), y + 10);
    pressAgain(ROW_LEFT + 60, y);
    EXPECT_EQ(g_selChan, 51);
    // A second click that took effect on the row now there would add "voice_join".
    EXPECT_EQ(heard(), "history");
}

TEST_F(Sidebar, MemberCountsAreNotCutOff) {
    for (int members : {2, 22, 2000}) {
        for (long long uid = 1; uid <= members; uid++) {
            g_members[HOME][uid];
            // Two of three are online: of 22 members 15, of 2000 members 1334.
            g_users[uid].status = uid % 3 ? "online" : "offline";
        }
        frame();
        int found = 0;
        for (auto& [text, r] : texts) {
            if (text.find(L" members") == text.npos && text.find(L" online") == text.npos) continue;
            found++;
            EXPECT_LE(textSize(F[FONT_CAPTION], text), r.right - r.left) << U(text);
        }
        // Below 1000 members the counts are found in one text, for 2000 in two.
        EXPECT_EQ(found, members < 1000 ? 1 : 2) << members;
    }
}

TEST_F(Sidebar, MutedChannelShowsMentionsButNoUnreadMark) {
    auto marked = [this] { // the mark left of the row
        // Looks at one pixel, 6 left of the row at its middle height. rowOf() paints a frame
        // first, so `texts` is up to date afterwards as well.
        return canvas.at(ROW_LEFT - 6, rowOf(L"boats")) == C.text;
    };
    writes(31);
    EXPECT_TRUE(marked());
    // Mutes the channel alone in the first round and the whole server in the second, and clears
    // the one before trying the other.
    for (auto* muted : {&g_prefs.mchans, &g_prefs.mguilds}) {
        *muted = {muted == &g_prefs.mchans ? 31 : HOME};
        writes(31, true);
        EXPECT_FALSE(marked());
        EXPECT_TRUE(texts.count(std::to_wstring(countForMe(31))));
        muted->clear();
    }
}

// "Boats" is the category and "boats" a channel in it; the texts differ in case, so both can be
// looked up. Channel 30 is open and 32 is my call, so these two stay visible when the category
// folds, while 31 and 33 disappear.
TEST_F(Sidebar, FoldedCategoryShowsTheOpenChannelAndTheCall) {
    add(40, "Boats", CH_CATEGORY);
    for (long long cid : {30, 31, 32}) g_channels[cid].parent = 40;
    add(33, "quay", CH_VOICE, 40);
    g_myVoice = 32;
    press(ROW_LEFT + 20, rowOf(L"Boats"));
    frame();
    EXPECT_TRUE(texts.count(L"tides") && texts.count(L"jetty"));
    EXPECT_FALSE(texts.count(L"boats") || texts.count(L"quay"));
    writes(31, true);
    rowOf(L"1"); // the number of mentions in hidden channels
    press(ROW_LEFT + 20, rowOf(L"Boats"));
    rowOf(L"quay");
}

TEST_F(Sidebar, OpenedChannelIsScrolledIntoView) {
    for (long long cid = 100; cid < 300; cid++) add(cid, cid == 250 ? "reef" : "more", CH_TEXT);
    frame();
    g_selChan = 250; // opened from a notice, or by returning to another server
    frame();
    const int at = rowOf(L"reef");
    EXPECT_TRUE(at > 150 && at < g_H - 100) << at;
    // The selection hasn't changed since, so the next frame must not bring the row back.
    g_scroll[SCROLL_SIDEBAR] = g_scrollTo[SCROLL_SIDEBAR] = 0;
    frame();
    EXPECT_FALSE(texts.count(L"reef")) << "the user must be able to scroll away";
}

TEST_F(Sidebar, ScrolledListsStayWhenPeopleComeAndGo) {
    for (long long cid = 100; cid < 105; cid++) add(cid, "room", CH_VOICE);
    add(110, "Docks", CH_CATEGORY);
    for (long long cid = 111; cid < 150; cid++) add(cid, cid == 125 ? "reef" : "more", CH_TEXT, 110);
    for (long long uid = 1; uid < 200; uid++) {
        g_members[HOME][uid] = {};
        g_users[uid] = {.name = std::to_string(1000 + uid), .status = "online"};
    }
    peopleChanged();
    const auto people = [this] {
        texts.clear();
        g_textTap = [this](const std::wstring& text, const RECT& r) { texts[text] = r; };
        paintMembers({700, 0, 940, 700}, HOME);
        g_textTap = {};
        // The person with uid 100. Without a painted row this is 0, which is why the value is
        // checked before it is compared.
        return texts[L"1100"].top;
    };
    // Both lists are painted once before they are scrolled, so that they have been laid out.
    rowOf(L"tides");
    people();
    for (int area : {SCROLL_SIDEBAR, SCROLL_MEMBERS})
        g_scroll[area] = g_scrollTo[area] = area == SCROLL_SIDEBAR ? 600 : 4600;
    const int row = rowOf(L"reef"), member = people();
    ASSERT_GT(member, 0);
    // Uid 5 joins channel 100 and uid 6 channel 101. Rows added above "reef" must be made up for
    // by the scroll position, so that it stays where it was on the screen.
    for (long long uid : {5, 6}) g_voice[uid] = {.cid = 100 + uid - 5}; // two voice channels get members
    EXPECT_EQ(rowOf(L"reef"), row);
    EXPECT_EQ(people(), member);
    g_users[7].status = "offline";
    personChanged(7);
    EXPECT_EQ(people(), member);
    const auto lastAtTheEnd = [&] {
        // Far beyond the end, so painting has to limit it. 1007 is the only one offline and stands
        // last.
        g_scroll[SCROLL_MEMBERS] = g_scrollTo[SCROLL_MEMBERS] = 1e6;
        people();
        return texts[L"1007"].top;
    };
    const int last = lastAtTheEnd();
    ASSERT_GT(last, 0);
    g_voice.clear();
    EXPECT_EQ(lastAtTheEnd(), last) << "voice rooms must not change the space below the list";
}

TEST_F(Sidebar, ReopenedServerShowsItsListsFromTheTop) {
    for (long long cid = 100; cid < 140; cid++) add(cid, "more", CH_TEXT);
    for (long long uid = 1; uid < 200; uid++) g_members[HOME][uid] = {};
    peopleChanged();
    const auto scrolled = [this] {
        frame();
        paintMembers({700, 0, 940, 700}, HOME);
        return std::pair(g_scroll[SCROLL_SIDEBAR], g_scroll[SCROLL_MEMBERS]);
    };
    scrolled();
    for (int area : {SCROLL_SIDEBAR, SCROLL_MEMBERS}) g_scroll[area] = g_scrollTo[area] = 600;
    ASSERT_EQ(scrolled(), std::pair(600.0f, 600.0f));
    // Opening the server again resets both lists, even though it is already the selected one.
    selectGuild(HOME);
    EXPECT_EQ(scrolled(), std::pair(0.0f, 0.0f));
}

TEST_F(Sidebar, ListScrollsToTheConversationOnlyWhenTheUserWrites) {
    // A smaller id has a later `last`, so the list starts with 100, and 115 is far enough down to
    // be moved by a new message.
    for (long long cid = 100; cid < 130; cid++) g_channels[cid] = {.peer = cid, .last = 1000 - cid, .kind = CH_DM};
    g_selGuild = 0;
    g_selChan = 115;
    const auto writes = [&](long long uid, long long mid) {
        g_chan[115].msgs.push_back({.mid = mid, .uid = uid});
        g_channels[115].last = mid;
        frame();
        return g_scroll[SCROLL_SIDEBAR];
    };
    frame();
    g_scroll[SCROLL_SIDEBAR] = g_scrollTo[SCROLL_SIDEBAR] = 700;
    frame();
    // Somebody else's message moves the conversation to the top, above the visible part. The list
    // must not follow it.
    EXPECT_GT(writes(WREN, 1001), 700);
    EXPECT_LT(writes(g_me.id, 1002), 200) << "the user answers";
    g_scroll[SCROLL_SIDEBAR] = g_scrollTo[SCROLL_SIDEBAR] = 700;
    frame();
    EXPECT_EQ(writes(g_me.id, 1003), 700) << "the user has scrolled since";
    g_chan[115].msgs.pop_back();
    writes(WREN, 1004);
    g_scroll[SCROLL_SIDEBAR] = g_scrollTo[SCROLL_SIDEBAR] = 700;
    g_chan[115].msgs.pop_back(); // deleted, so my message is the last one again
    frame();
    // Message 1002, one of mine, is last again. An old message that becomes the last must not be
    // taken for one just written.
    EXPECT_EQ(g_scroll[SCROLL_SIDEBAR], 700);
}

TEST_F(Sidebar, ScrolledMemberListStaysAtEveryScale) {
    for (long long uid = 1; uid < 200; uid++) {
        g_members[HOME][uid] = {};
        g_users[uid] = {.name = std::to_string(1000 + uid), .status = uid % 2 ? "online" : "offline"};
    }
    g_voice[5] = {.cid = 32};
    peopleChanged();
    for (const float scale : {1.0f, 1.05f, 1.25f, 1.135f}) {
        g_dpi = scale;
        // Fonts depend on the scale, so they are made again after each change of it.
        makeFonts();
        for (int i = 0; i < 3; i++) {
            // The first round lays the list out at the new scale, the second starts from 6500, and
            // the third would show a shift caused by rounding.
            if (i == 1) g_scroll[SCROLL_MEMBERS] = g_scrollTo[SCROLL_MEMBERS] = 6500;
            paintMembers({700, 0, 940, 700}, HOME);
        }
        EXPECT_EQ(g_scroll[SCROLL_MEMBERS], 6500) << scale;
    }
    g_dpi = 1;
}

// Three categories of ten channels. The heading of the second one is cut off, but only the space above its name.
TEST_F(Sidebar, RowsFoldedOrDroppedAtTheTopEdgeStayVisible) {
    // Ids 100, 111 and 122 leave a remainder of 1 and become the categories. Channel 116 gets 116
    // - 115 % 11 = 111 as its parent.
    for (long long cid = 100; cid < 133; cid++)
        if (cid % 11 == 1) add(cid, "Docks", CH_CATEGORY);
        else add(cid, "more", CH_TEXT, cid - (cid - 1) % 11);
    // More channels at the end, so that the list is long enough for the scroll positions below.
    for (long long cid = 133; cid < 160; cid++) add(cid, "more", CH_TEXT, 122);
    const auto placeOf = [this](long long cid) {
        frame();
        return std::ranges::find(g_sideSlots, cid, &DragSlot::id)->top;
    };
    const int heading = placeOf(111), top = g_scrollAreas.back().rect.top;
    // Puts the second heading 6 above the top edge of the list, so placeOf(111) gives top - 6.
    const auto scroll = [&] { g_scroll[SCROLL_SIDEBAR] = g_scrollTo[SCROLL_SIDEBAR] = float(heading - top + 6); };
    scroll();
    for (int i = 0; i < 2; i++) {
        press(ROW_LEFT + 20, top + 10);
        // The first press folds the category (1), the second unfolds it (0). The heading must keep
        // its place both times.
        EXPECT_EQ(g_collapsed.count(111), 1 - i);
        EXPECT_EQ(placeOf(111), top - 6);
    }
    scroll();
    // Takes row 116 at 20 below its top and releases it 4 below the top of row 112, so it lands
    // before that one.
    press(ROW_LEFT + 60, placeOf(116) + 20, 0, placeOf(112) + 4 - placeOf(116) - 20);
    EXPECT_EQ(heard(), "channel_order");
    g_channels[116].pos = 111; // the answer
    g_channels[112].pos = 112;
    EXPECT_GE(placeOf(116), top);

    scroll();
    press(ROW_LEFT + 60, placeOf(122) + 16, 0, top + 2 - placeOf(122) - 16); // unfolded, so its channels move with it
    EXPECT_EQ(heard(), "channel_order");
    // Between 100 and 111, so the third category now comes second.
    g_channels[122].pos = 110;
    EXPECT_GE(placeOf(122), top);
}

TEST_F(Sidebar, UnfoldedCategoryStaysUnderThePointer) {
    add(40, "Docks", CH_CATEGORY);
    for (long long cid = 100; cid < 140; cid++) add(cid, "more", CH_TEXT, 40);
    g_collapsed = {40};
    g_selChan = 130;
    // The last message is mine, as when the list scrolls to a conversation. Unfolding moves the
    // open channel's row far down, but the list must not follow it.
    g_chan[130].msgs = {{.mid = 1, .uid = g_me.id}};
    const int row = rowOf(L"Docks");
    press(ROW_LEFT + 20, row);
    EXPECT_EQ(rowOf(L"Docks"), row);
}

TEST_F(Sidebar, ScrolledListStaysAfterARefusedDrop) {
    add(40, "Docks", CH_CATEGORY);
    for (long long cid = 100; cid < 140; cid++) add(cid, cid == 130 ? "reef" : "more", CH_TEXT, 40);
    add(99, "quay", CH_TEXT, 40);
    press(ROW_LEFT + 60, rowOf(L"quay"), 0, 100);
    // After the refusal nothing may remain that scrolls the list back to the dropped row.
    receive("error", {{{"ctx", "channel_order"}, {"msg", "No."}}});
    g_scroll[SCROLL_SIDEBAR] = g_scrollTo[SCROLL_SIDEBAR] = 1200;
    const int row = rowOf(L"reef");
    g_voice[5] = {.cid = 32}; // far above
    EXPECT_EQ(rowOf(L"reef"), row);
}

TEST_F(Sidebar, ADropThatWasLostWithTheConnectionCanBeRepeated) {
    add(40, "Docks", CH_CATEGORY);
    for (long long cid = 100; cid < 104; cid++) add(cid, "more", CH_TEXT, 40);
    add(99, "quay", CH_TEXT, 40);
    const auto drop = [this] {
        press(ROW_LEFT + 60, rowOf(L"quay"), 0, 60);
        return heard();
    };
    EXPECT_EQ(drop(), "channel_order");
    stopWaiting();
    ageRequests(11'000);
    g_net.answeredPing = GetTickCount(); // a new connection is there, but not its records
    settleRequests();                    // called once a second
    // The records still have the old order, so the same drop must be sent again instead of
    // counting as done.
    EXPECT_EQ(drop(), "channel_order");
    g_requests.clear();
}

TEST_F(Sidebar, NewConnectionKeepsTheScrollPosition) {
    std::vector<Rec> records{{{"k", "g"}, {"gid", "7"}, {"name", "Home"}}};
    for (int cid = 100; cid < 140; cid++)
        records.push_back({{"k", "c"}, {"cid", std::to_string(cid)}, {"type", "dm"}, {"peer", std::to_string(cid)}});
    g_selGuild = g_selChan = 0;
    for (int i = 0; i < 2; i++) {
        receive("ready", records);
        frame();
        // Scrolls after the first "ready"; the second brings the same records, as after a
        // reconnection.
        if (!i) g_scroll[SCROLL_SIDEBAR] = g_scrollTo[SCROLL_SIDEBAR] = 700;
    }
    EXPECT_EQ(g_scroll[SCROLL_SIDEBAR], 700);
}

TEST_F(Sidebar, RowsBelowTheListTakeDropsButNoClicks) {
    for (long long cid = 100; cid < 140; cid++) add(cid, "more", CH_TEXT);
    frame();
    int end = g_H - 68, crossing = 0;
    // Counts draggable regions that reach across the lower end of the list, 632. Regions have to
    // end there, or a press below the list would hit a row.
    for (const Hit& region : g_mainCtx.hits)
        crossing += region.drag && region.rect.top < end && region.rect.bottom > end;
    EXPECT_EQ(crossing, 0);
    // The 40 channels and the fixture's three: rows outside the visible part have a place for
    // drops as well.
    EXPECT_EQ(g_sideSlots.size(), 43u);
    EXPECT_GT(g_sideSlots.back().top, g_H);
}

TEST_F(Sidebar, VoiceChannelsFollowTextAndServersKeepTheSavedOrder) {
    g_channels[32].pos = -5;
    g_channels[31].pos = 1;
    add(50, "under text", CH_TEXT, 30);
    add(51, "orphan", CH_TEXT, 999);
    // 32 is a voice channel and comes last in spite of its position, -5. 50 has a text channel as
    // its parent and is left out, while 51, whose parent is unknown, is listed outside any
    // category.
    EXPECT_EQ(orderedChannels(HOME), (std::vector<long long>{31, 30, 51, 32}));

    g_guilds[3] = g_guilds[5] = {};
    g_guildOrder = {5, 9, 5};
    // The saved order has an unknown server, 9, and 5 twice; both are skipped. Servers missing
    // from it follow by id.
    EXPECT_EQ(orderedGuilds(), (std::vector<long long>{5, 3, 7}));
    moveGuild(7, 1);
    // Server 7 is already last, so moving it down sends nothing.
    EXPECT_EQ(heard(), "");
    moveGuild(7, -1);
    EXPECT_EQ(sent().at(0).g("order"), "5,7,3");
    g_guildOrder.clear();
}
