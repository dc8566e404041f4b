// Menus: their size, position and keys, and the mouse in menus that scroll.
#include "ui/desk.h"
#include "ui/screens.h"

namespace {

// The actions of the rows append their names to `chosen`, so it shows which rows were used and in
// which order. It is not cleared between the menus of one test.
struct Menus : Desk {
    std::string chosen;

    // The action keeps the pointer and not a copy of the text, so `name` has to outlive the menu;
    // the tests pass literals. Rows with the same group number other than 0 form one group that
    // scrolls by itself.
    MenuItem row(const char* name, int group = 0) {
        MenuItem m = MI(std::wstring(name, name + strlen(name)), Ic::None, [this, name] { chosen += name; });
        m.group = group;
        return m;
    }
    static MenuItem slider() {
        MenuItem m;
        m.slider = true;
        return m;
    }
    // Waits for the end of the fade and for a frame that has registered its regions, since a click
    // before that would find nothing to hit. The pointer is valid only as long as the menu exists.
    Overlay* open(std::vector<MenuItem> items, POINT at = {300, 300}) {
        openMenu(std::move(items), at);
        Overlay* o = g_overlays.back();
        stage.until([o] { return o->fadeIn == 1 && !o->ctx.hits.empty(); });
        return o;
    }
    // Calls the key handler directly, so an action has already run when this returns and `chosen`
    // can be compared without waiting.
    void keys(std::initializer_list<unsigned> all) {
        for (unsigned vk : all) overlayKey(vk);
    }
};

} // namespace

// The menu adds 12 to the sum of its rows: 37 for a plain row, 34 for one in a group. A group
// shows at most five rows, so eight are as high as five. At a scale of 1.25, 15 + 3 * 46 = 153,
// whereas scaling the sum 123 would give 154.
TEST_F(Menus, AreAsHighAsTheirRows) {
    auto group = [&](int rows) { return std::vector(rows, row("x", 1)); };
    const struct {
        float scale;
        std::vector<MenuItem> items;
        int height;
    } cases[] = {{1, {row("a"), row("b"), row("c")}, 123},
                 {1.25, {row("a"), row("b"), row("c")}, 153}, // each length is rounded by itself
                 {1, {row("a"), menuSeparator(), menuHeader(L"More"), slider()}, 12 + 37 + 11 + 28 + 78},
                 {1, group(3), 12 + 3 * 34},
                 {1, group(8), 12 + 5 * 34}};
    for (auto& c : cases) {
        g_dpi = c.scale;
        openMenu(c.items, {100, 100});
        EXPECT_EQ(g_overlays.back()->h, c.height);
        EXPECT_EQ(g_overlays.back()->w, px(236));
    }
    // The scale is global and would otherwise stay at 1 only by the luck of the last case.
    g_dpi = 1;
}

// A menu opens to the right of and below its point, and flips to the other side of it where it
// would not fit: at right - 10 it begins 236 further left. A point at or beyond the left or top
// edge is moved in, to 4 pixels from that edge. The screen is chosen by the point, so the second
// one has its own limits.
TEST_F(Menus, StayOnTheScreenOfTheirPoint) {
    TwoScreens screens;
    const int w = 236, h = 123, right = TwoScreens::WIDTH, bottom = TwoScreens::HEIGHT, second = TwoScreens::SECOND;
    const struct {
        POINT at, place;
    } cases[] = {{{300, 300}, {300, 300}},
                 {{right - 10, 300}, {right - 10 - w, 300}}, // not across the edge between the screens
                 {{right, 300}, {right + 4, 300}},
                 {{300, bottom - 10}, {300, bottom - 10 - h}},
                 {{300, bottom - 140}, {300, bottom - 140 - h}},             // above the task bar
                 {{right + 300, bottom - 140}, {right + 300, bottom - 140}}, // the second screen has no task bar
                 {{2 * right - 1, second - 1}, {2 * right - 1 - w, second - 1 - h}},
                 {{-50, -50}, {4, 4}}};
    for (auto& c : cases) {
        openMenu({row("a"), row("b"), row("c")}, c.at);
        EXPECT_EQ(g_overlays.back()->x, c.place.x) << c.at.x;
        EXPECT_EQ(g_overlays.back()->y, c.place.y) << c.at.x;
    }
}

// Without a selection, Up begins at the last row and Down at the first that can be chosen. Headers
// and separators are skipped, and Down wraps round at the end: Up, Down, Down goes to c, a, b.
TEST_F(Menus, AreUsedWithTheKeys) {
    std::vector<MenuItem> items = {menuHeader(L"Head"), row("a"), menuSeparator(), row("b"), slider(), row("c")};
    open(items);
    keys({VK_UP, VK_RETURN});
    EXPECT_EQ(chosen, "c");
    open(items);
    keys({VK_DOWN, VK_RETURN});
    EXPECT_EQ(chosen, "ca");
    open(items);
    keys({VK_UP, VK_DOWN, VK_DOWN, VK_SPACE});
    EXPECT_EQ(chosen, "cab");
    open(items);
    // Down stops at a, b and then the slider, so Return closes the menu without adding to
    // `chosen`.
    keys({VK_DOWN, VK_DOWN, VK_DOWN, VK_RETURN}); // the slider has no action
    EXPECT_EQ(chosen, "cab");
    EXPECT_TRUE(g_overlays.empty());
}

TEST_F(Menus, TheMouseTakesOverFromTheKeysWhenItMoves) {
    Overlay* o = open({row("a"), row("b"), row("c")});
    POINT first = in(o, 50, 20);
    hand.move(first.x, first.y);
    ASSERT_TRUE(stage.until([&] { return o->sel == 0; }));
    hand.press("Down");
    EXPECT_TRUE(stage.until([&] { return o->sel == 1; }));
    // The pointer still rests on the first row while new frames are painted; only a real movement
    // may take the selection back.
    stage.live(50);
    EXPECT_EQ(o->sel, 1);
    hand.move(first.x + 3, first.y);
    EXPECT_TRUE(stage.until([&] { return o->sel == 0; }));
}

TEST_F(Menus, HiddenRowsOfAGroupCannotBePressed) {
    const char* names[] = {"0", "1", "2", "3", "4", "5", "6", "7"};
    std::vector<MenuItem> items;
    for (const char* name : names) {
        items.push_back(row(name, 1));
        items.back().keepOpen = true;
    }
    items.push_back(row("below"));
    items.back().keepOpen = true;
    Overlay* o = open(items);
    auto press = [&](int y) {
        chosen.clear();
        click(in(o, 60, y));
        stage.until([&] { return !chosen.empty(); });
        return chosen;
    };
    // The padding of 6 and five rows of 34 put the lower edge of the group at 176. A press just
    // below it must reach the plain row, although hidden rows of the group would lie there.
    const int end = 6 + 5 * 34;
    EXPECT_EQ(press(end - 10), "4");
    EXPECT_EQ(press(end + 10), "below");

    POINT p = in(o, 60, 60);
    hand.scroll(p.x, p.y, -1);
    // One notch scrolls by 40. The point end - 2 is then 168 + 40 = 208 pixels into the group, and
    // row 6 begins at 6 * 34 = 204.
    ASSERT_TRUE(stage.until([&] { return o->scroll == 40; }));
    stage.live(20);
    EXPECT_EQ(press(end - 2), "6"); // only its first pixels show
    EXPECT_EQ(press(end + 2), "below");
    hand.scroll(p.x, p.y, -9);
    // Nine more notches would lead to 400, but scrolling ends at 8 * 34 - 5 * 34 = 102.
    EXPECT_TRUE(stage.until([&] { return o->scroll == 102; }));
    while (o->sel != 0) overlayKey(VK_UP);
    EXPECT_TRUE(stage.until([&] { return o->scroll == 0; }));
}

TEST_F(Menus, ASwitchStaysAndShowsItsState) {
    MenuItem mute = row("m");
    mute.check = mute.keepOpen = true;
    Overlay* o = open({mute, row("a")});
    // The action of the row only notes its name, so the change to green shows that the menu itself
    // turns the switch.
    auto green = [&] { return hand.pixel(in(o, 0, 0).x + o->w - 6 - 40, in(o, 0, 0).y + 23) == 0x38C98A; };
    EXPECT_FALSE(green());
    click(in(o, 50, 20));
    EXPECT_TRUE(stage.until(green));
    EXPECT_EQ(chosen, "m");
    click(in(o, 50, 60));
    EXPECT_TRUE(stage.until([] { return g_overlays.empty(); }));
    EXPECT_EQ(chosen, "ma");
}

// The second menu is opened while the action of the first is still running, once with fades and
// once without. Waiting for x == 400 makes sure that the keys go to the new menu.
TEST_F(Menus, AnActionMayOpenTheNextMenu) {
    for (bool atOnce : {false, true}) {
        g_reducedMotion = atOnce;
        Overlay* first = open({MI(L"More", Ic::None, [this] { openMenu({row("x")}, {400, 400}); })});
        click(in(first, 50, 20));
        ASSERT_TRUE(stage.until([] { return !g_overlays.empty() && g_overlays.back()->x == 400; }));
        keys({VK_DOWN, VK_RETURN});
        stage.live(200);
    }
    EXPECT_EQ(chosen, "xx");
}

TEST_F(Menus, ScrollWhenTheyAreHigherThanTheScreen) {
    std::vector<MenuItem> items(40, row("x"));
    items.push_back(row("last"));
    Overlay* o = open(items);
    EXPECT_LE(o->y + o->h, workArea({300, 300}).bottom);
    keys({VK_UP});
    ASSERT_TRUE(stage.until([o] { return o->ctx.hits.back().rect.bottom <= o->h; }));
    click(in(o, 50, o->ctx.hits.back().rect.top + 10));
    EXPECT_TRUE(stage.until([&] { return chosen == "last"; }));
}

// The menu and the group in it scroll separately here: `scroll` stays 0 until the group has
// reached its end. The group begins after six plain rows, at 6 + 6 * 37 = 228.
TEST_F(Menus, KeepGroupsShortWhenTheyAreHigherThanTheScreen) {
    std::vector<MenuItem> items(6, row("x"));
    for (const char* name : {"0", "1", "2", "3", "4", "5", "6", "7"}) items.push_back(row(name, 1));
    items.resize(50, row("below"));
    for (MenuItem& item : items) item.keepOpen = true;
    Overlay* o = open(items);
    const int top = 6 + 6 * 37, end = top + 5 * 34;
    // Takes `y` as if the menu were not scrolled, and subtracts its scrolling to find the place on
    // the screen.
    auto press = [&](int y) {
        chosen.clear();
        click(in(o, 60, y - (int)o->scroll));
        stage.until([&] { return !chosen.empty(); });
        return chosen;
    };
    EXPECT_EQ(press(end - 10), "4");
    EXPECT_EQ(press(end + 10), "below");

    const POINT p = in(o, 60, top + 60);
    hand.scroll(p.x, p.y, -3);
    stage.live(100);
    EXPECT_EQ(press(end - 10), "7");
    EXPECT_EQ(o->scroll, 0);
    hand.scroll(p.x, p.y, -2); // the group is at its end: the menu itself scrolls on
    ASSERT_TRUE(stage.until([&] { return o->scroll == 80; }));
    stage.live(100);
    EXPECT_EQ(press(end - 10), "7");
    // Item 6 is the first row of the group. Selecting it with a key has to bring it back into
    // view, which the press on "0" then proves.
    for (o->sel = 7; o->sel != 6;) overlayKey(VK_UP);
    stage.live(50);
    EXPECT_EQ(press(top + 10), "0");
}
