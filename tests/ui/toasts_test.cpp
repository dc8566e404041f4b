// Notices in the corner of the window, and tooltips.
#include "store/screen.h"
#include "ui/desk.h"

namespace {

struct Toasts : Desk {
    void SetUp() override {
        g_scr = Scr::SignIn;
        Desk::SetUp();
        g_reducedMotion = true; // notices are in place immediately
    }
    static void note(const wchar_t* title, const wchar_t* text = L"", unsigned life = 5000) {
        toast(title, text, GREEN, Ic::Check, life);
    }
    // Joins the titles in the order of g_toasts, oldest first, so one comparison checks both which
    // notices there are and their order.
    static std::wstring titles() {
        std::wstring all;
        for (const Toast& t : g_toasts) all += t.title;
        return all;
    }
    // Returns the notice's position in the main window's coordinates.
    static RECT placeOf(size_t i) {
        RECT r = g_toasts[i].hwnd->rect;
        // The popup's rectangle is in screen coordinates; taking away the main window's corner
        // makes it comparable with the 800 by 600 layout.
        OffsetRect(&r, -g_hwnd->rect.left, -g_hwnd->rect.top);
        return r;
    }
};

} // namespace

TEST_F(Toasts, StackUpFromTheCornerWithTheNewestLowest) {
    note(L"a");
    note(L"b", L"One line.");
    note(L"c", L"Two more words than fit into one line, so there are two.");
    stage.live(50);
    // The newest notice keeps 20 pixels from the right edge and 24 from the bottom; the older ones
    // follow above it with gaps of 10.
    EXPECT_EQ(placeOf(2).right, 800 - 20);
    EXPECT_EQ(placeOf(2).bottom, 600 - 24);
    EXPECT_GT(placeOf(2).bottom - placeOf(2).top, placeOf(1).bottom - placeOf(1).top);
    EXPECT_EQ(placeOf(1).bottom, placeOf(2).top - 10);
    EXPECT_EQ(placeOf(0).bottom, placeOf(1).top - 10);
    EXPECT_EQ(placeOf(0).bottom - placeOf(0).top, 50);
    g_scr = Scr::Main;
    // On the main screen the stack must stand higher, 96 pixels above the bottom. The direct call
    // lays it out without waiting for the message loop.
    layoutToasts();
    EXPECT_EQ(placeOf(2).bottom, 600 - 96);
}

TEST_F(Toasts, ShowAllWordsOfTheServiceAndLongEnough) {
    const std::wstring refusal =
        L"Your request could not be carried out, because the owner of the server has closed it to "
        L"new members until the end of the month. Ask a moderator, or try again in some weeks.";
    note(refusal.c_str());
    note(L"Something went wrong", refusal.c_str());
    stage.live(50);
    constexpr int LINES = 5, LINE = 15;
    // The long text is tried both as a title and as the text below one. Five lines of 15 and 34
    // around them need at least 109 pixels, and the life must grow beyond the 5000 that note asks
    // for.
    for (size_t i : {0, 1}) {
        EXPECT_GE(placeOf(i).bottom - placeOf(i).top, 34 + LINES * LINE) << i;
        EXPECT_GE(g_toasts[i].life, 8000u) << i;
    }
}

TEST_F(Toasts, GrowWithTheScale) {
    note(L"a");
    // Only the layout runs with the larger scale, which is put back at once so that later tests
    // don't inherit it. The popup keeps its rectangle: 340, 50 and 20 become 510, 75 and 30.
    float before = std::exchange(g_dpi, 1.5f);
    layoutToasts();
    g_dpi = before;
    EXPECT_EQ(placeOf(0).right - placeOf(0).left, 510);
    EXPECT_EQ(placeOf(0).bottom - placeOf(0).top, 75);
    EXPECT_EQ(placeOf(0).right, 800 - 30);
}

TEST_F(Toasts, ShowAtMostFourAndNoDuplicates) {
    for (const wchar_t* title : {L"a", L"b", L"c", L"d", L"e"}) note(title);
    EXPECT_EQ(titles(), L"bcde");
    // The notice that was pushed out must take its popup with it.
    EXPECT_EQ(g_overlays.size(), 4u);
    stage.live(30);
    note(L"c");
    EXPECT_EQ(titles(), L"bcde");
    // Life counts from birth, so the repeated notice needs its 5000 plus the time it has already
    // been shown. That is about 30 ms here, and 5020 leaves some slack.
    EXPECT_GT(g_toasts[1].life, 5020u);
    std::set<unsigned> births;
    for (const Toast& t : g_toasts) births.insert(t.birth);
    // Births must differ even among notices that are created within the same millisecond.
    EXPECT_EQ(births.size(), 4u);
}

TEST_F(Toasts, TheCloseButtonClosesOneNotice) {
    // A life of a minute, so that none expires while the test waits for clicks and movement.
    for (const wchar_t* title : {L"a", L"b", L"c"}) note(title, L"", 60000);
    for (const Overlay* o : g_overlays) painted(o);
    HWND middle = g_toasts[1].hwnd;
    RECT r = placeOf(1), above = placeOf(0);
    click({r.right - 21, r.top + 24});
    EXPECT_TRUE(stage.until([&] { return !IsWindowVisible(middle); })); // it takes no clicks while it waits for "a"
    // The closed notice stays in the list behind its hidden popup while the older one above it
    // moves down. It leaves together with "a", which is why the second click takes the list from
    // "abc" to "c".
    EXPECT_EQ(titles(), L"abc");
    EXPECT_TRUE(stage.until([&] { return placeOf(0).top > above.top; }));
    click({placeOf(0).left + 100, placeOf(0).top + 20});
    EXPECT_TRUE(stage.until([] { return titles() == L"c"; }));
}

TEST_F(Toasts, HideWithTheWindowAndExpire) {
    note(L"a");
    HWND popup = g_toasts[0].hwnd;
    ShowWindow(g_hwnd, SW_HIDE);
    layoutToasts();
    EXPECT_FALSE(IsWindowVisible(popup));
    ShowWindow(g_hwnd, SW_SHOW);
    EXPECT_TRUE(stage.until([&] { return IsWindowVisible(popup); }));
    // Counted from birth, so part of the 300 ms may be over already.
    g_toasts[0].life = 300;
    EXPECT_TRUE(stage.until([] { return g_toasts.empty(); }));
    EXPECT_TRUE(g_overlays.empty());
}

TEST_F(Toasts, WaitWhileAnotherProgramIsInFront) {
    const auto left = [] {
        layoutToasts();
        // The layout runs first because it does the bookkeeping for the time spent waiting. The
        // unsigned sum stays right when the tick count wraps around.
        return g_toasts[0].birth + g_toasts[0].life - ptick();
    };
    note(L"a", L"", 60000);
    HWND popup = g_toasts[0].hwnd;
    lookElsewhere(); // where some desktops would show the notice above the other program
    EXPECT_TRUE(stage.until([&] { return !IsWindowVisible(popup); }));
    const unsigned before = left();
    stage.live(1000);
    // Of the second that has passed, at most half may be taken from the notice's life.
    EXPECT_GE(left(), before - 500);
    SetForegroundWindow(g_hwnd);
    EXPECT_TRUE(stage.until([&] { return IsWindowVisible(popup); }));
}

// ---- tooltips ----

namespace {

struct Tooltips : Desk {
    void SetUp() override {
        Desk::SetUp();
        // The stage keeps this function and calls it for later paints too, so a change of
        // `instant` takes effect without another call of frame.
        stage.frame([this] {
            tip(at(300, 2, 40, 30), L"Top");
            tip(at(760, 300, 40, 30), L"A longer text at the side");
            if (instant) g_tipInstant = true;
        });
    }
    bool shown() {
        return stage.until([] { return !g_overlays.empty(); });
    }
    bool gone() {
        return stage.until([] { return g_overlays.empty(); });
    }
    bool instant = false;
};

} // namespace

TEST_F(Tooltips, AppearAfterAMomentBesideTheirWidget) {
    double began = preciseMs();
    hand.move(320, 15);
    ASSERT_TRUE(shown());
    EXPECT_GE(preciseMs() - began, 440);
    Overlay* o = g_overlays[0];
    // The widget spans 2 to 32, and a gap of 6 leads to 38. Its middle is 300 + 20 = 320.
    EXPECT_EQ(in(o, 0, 0).y, 38); // below, since there is no room above
    EXPECT_EQ(in(o, 0, 0).x + o->w / 2, 320);

    hand.move(770, 310);
    ASSERT_TRUE(gone());
    ASSERT_TRUE(shown());
    o = g_overlays[0];
    // Centred on its widget at 780 the long text would leave the window, so it is pushed back to 4
    // pixels from the edge.
    EXPECT_EQ(in(o, o->w, 0).x, 800 - 4);
    EXPECT_EQ(in(o, 0, o->h).y, 300 - 6);

    instant = true;
    double waited = 1000;
    for (int tries = 0; tries < 10 && waited >= 400; tries++) { // a busy machine may be late, but not each time
        hand.move(770, 310);
        ASSERT_TRUE(stage.until([] { return g_tipShown.starts_with(L"A longer"); }));
        began = preciseMs();
        hand.move(320, 15);
        ASSERT_TRUE(stage.until([] { return g_tipShown == L"Top"; }));
        waited = preciseMs() - began;
    }
    // Less than the 440 that an ordinary tooltip takes at least, so the second one can't have
    // waited its full time.
    EXPECT_LT(waited, 400);
}

TEST_F(Tooltips, GiveWayToMenus) {
    hand.move(320, 15);
    ASSERT_TRUE(shown());
    openMenu({MI(L"x")}, {500, 400});
    EXPECT_EQ(g_overlays.size(), 1u);
    closeOverlays(OV_MENU);
    // Rests on a spot without a widget, so that the next move starts a new wait.
    hand.move(400, 200);
    stage.live(30);

    hand.move(320, 15); // a tooltip that is about to appear
    stage.live(100);
    openMenu({MI(L"x")}, {500, 400});
    hand.move(770, 310);
    // Longer than a tooltip's delay: neither the one that was pending nor one for the second
    // widget may appear while the menu is open.
    stage.live(600);
    EXPECT_EQ(g_overlays.size(), 1u);
}
