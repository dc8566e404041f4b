// Windows: how they are created and destroyed, their positions, and what is visible of their painting.
#include <unistd.h>

#include "driver/driver.h"
#include "windows.h"
#include "xpress.h"

TEST(Windows, AreDestroyedBeforeTheirOwner) {
    std::string order;
    auto note = [&](char name) {
        return Answer([&order, name](const MSG& m) -> std::optional<LRESULT> {
            if (m.message == WM_DESTROY) order += name;
            return {};
        });
    };
    // Main has a child and a popup, and the child has a child of its own. The expected "icpm"
    // means that the innermost window goes first and the owner last, after everything that belongs
    // to it.
    Window main({.style = WS_OVERLAPPEDWINDOW, .answer = note('m')});
    Window child({.style = WS_CHILD, .parent = main.w, .answer = note('c')});
    Window inner({.style = WS_CHILD, .parent = child.w, .answer = note('i')});
    Window popup({.style = WS_POPUP, .parent = main.w, .answer = note('p')});
    // This message is still waiting when its window is destroyed.
    PostMessageW(child.w, WM_APP, 0, 0);
    EXPECT_TRUE(DestroyWindow(main.w));
    EXPECT_EQ(order, "icpm");
    EXPECT_FALSE(DestroyWindow(main.w));
    EXPECT_FALSE(IsWindow(popup.w));
    runFor(20);
    EXPECT_EQ(child.count(WM_APP), 0); // messages to a destroyed window are dropped
}

TEST(Windows, MayRefuseToBeCreated) {
    // The answer -1 to WM_CREATE cancels the creation. The caller gets null, yet the window has
    // already heard messages, so it must hear WM_DESTROY once and its handle must be dead
    // afterwards.
    Window refused({.answer = [](const MSG& m) -> std::optional<LRESULT> {
        if (m.message == WM_CREATE) return -1;
        return {};
    }});
    EXPECT_EQ(refused.w, nullptr);
    EXPECT_EQ(refused.count(WM_DESTROY), 1);
    EXPECT_FALSE(IsWindow(refused.heard[0].hwnd));
}

TEST(Windows, LeaveNoRecordsBehind) {
    // The Window is a temporary, which ends as the lambda returns, so the handle it gives is
    // already dead.
    const auto popup = [] { return Window({.style = WS_POPUP}).w; };
    const HWND first = popup();
    for (int i = 0; i < 50; i++) popup();
    EXPECT_FALSE(IsWindow(first)); // and no new window has its handle
    for (int i = 0; i < 50; i++) popup();
    // By now 101 popups have come and gone, and the number of records should have settled. Another
    // 50 must reuse old records instead of adding new ones.
    const size_t records = qvs().records.size();
    for (int i = 0; i < 50; i++) popup();
    EXPECT_EQ(qvs().records.size(), records);
}

TEST(Windows, ReportOnlyRealChangesOfSize) {
    Window main;
    Window child({.style = WS_CHILD | WS_VISIBLE, .parent = main.w, .x = 10, .y = 20, .width = 100, .height = 50});
    RECT top, r;
    GetWindowRect(main.w, &top);
    GetWindowRect(child.w, &r);
    EXPECT_EQ(r.left - top.left, 10);
    // The child begins 20 below the top of its parent and is 50 high, which gives 70. In the same
    // way the point 3, 4 of the child is 13, 24 in the parent.
    EXPECT_EQ(r.bottom - top.top, 70);
    POINT p{3, 4};
    ClientToScreen(child.w, &p);
    ScreenToClient(main.w, &p);
    EXPECT_EQ(p.x, 13);
    EXPECT_EQ(p.y, 24);

    child.heard.clear();
    main.heard.clear();
    // SWP_NOSIZE makes the zeros for the size meaningless, and SWP_NOMOVE below does the same for
    // the position, so left is still 50 at the end.
    SetWindowPos(child.w, nullptr, 50, 60, 0, 0, SWP_NOSIZE);
    EXPECT_EQ(child.count(WM_SIZE), 0);
    SetWindowPos(child.w, nullptr, 0, 0, 90, 40, SWP_NOMOVE);
    ASSERT_EQ(child.count(WM_SIZE), 1);
    EXPECT_EQ(child.last(WM_SIZE)->lParam, MAKELPARAM(90, 40));
    EXPECT_EQ(child.w->rect.left, 50);
    // The window already has this size, so nothing may be reported. The step to 320 shows that a
    // real change is.
    SetWindowPos(main.w, nullptr, 0, 0, 300, 200, SWP_NOMOVE);
    EXPECT_EQ(main.count(WM_SIZE), 0);
    SetWindowPos(main.w, nullptr, 0, 0, 320, 200, SWP_NOMOVE);
    EXPECT_EQ(main.count(WM_SIZE), 1);
}

TEST(Windows, ReportTheirSizeAfterMinimisingAndAfterAResizeThatMoves) {
    Window main;
    const auto told = [&](int width, int height) {
        return runUntil([&] { return main.last(WM_SIZE)->lParam == MAKELPARAM(width, height); });
    };
    ASSERT_TRUE(runUntil([&] { return GetForegroundWindow() == main.w; }));
    ShowWindow(main.w, SW_MINIMIZE);
    ASSERT_TRUE(told(0, 0));
    ShowWindow(main.w, SW_SHOW);
    SetForegroundWindow(main.w);
    EXPECT_TRUE(told(300, 200));

    SDL_SetWindowPosition(main.w->sdlWindow, 40, 150); // as the desktop does it: both happen before the events arrive
    SDL_SetWindowSize(main.w->sdlWindow, 360, 200);
    // The move is handed over by hand while the event for the new size is still under way. When it
    // is handled, SDL already knows the new size, and the window must still be told about it.
    SDL_Event moved = {};
    moved.window = {.type = SDL_WINDOWEVENT, .windowID = main.w->sdlId, .event = SDL_WINDOWEVENT_MOVED};
    qv_translate(moved);
    EXPECT_TRUE(told(360, 200));
}

TEST(Windows, AreMinimisedOrMaximisedOrBoth) {
    Window main;
    ASSERT_TRUE(runUntil([&] { return GetForegroundWindow() == main.w; }));
    ShowWindow(main.w, SW_SHOWMAXIMIZED);
    ASSERT_TRUE(runUntil([&] { return IsZoomed(main.w) && main.last(WM_SIZE)->lParam != MAKELPARAM(300, 200); }));
    const LPARAM large = main.last(WM_SIZE)->lParam;
    ShowWindow(main.w, SW_MINIMIZE);
    ASSERT_TRUE(runUntil([&] { return IsIconic(main.w) && main.last(WM_SIZE)->lParam == 0; }));
    runFor(50); // for further events of the desktop
    EXPECT_TRUE(IsIconic(main.w));
    EXPECT_EQ(main.last(WM_SIZE)->lParam, 0);
    // Coming back from the task bar must restore the maximised size, not the 300 by 200 from
    // before.
    SetForegroundWindow(main.w);
    EXPECT_TRUE(runUntil([&] { return !IsIconic(main.w) && main.last(WM_SIZE)->lParam == large; }));
}

TEST(Windows, CanBeActivatedFromAnotherWorkspace) {
    Window main;
    ASSERT_TRUE(runUntil([&] { return GetForegroundWindow() == main.w; }));
    openWorkspace(main.w->sdlWindow, 1);
    ASSERT_TRUE(runUntil([&] { return GetForegroundWindow() != main.w; }));
    SetForegroundWindow(main.w);
    EXPECT_TRUE(runUntil([&] { return GetForegroundWindow() == main.w; }, 5000));
}

TEST(Windows, RequestAttentionOnlyWhereATaskBarShowsIt) {
    Window main, other;
    ASSERT_TRUE(runUntil([&] { return GetForegroundWindow() == other.w; }));
    // Makes it look as if the window got the focus longer ago than it did.
    main.w->gotFocusAt -= 5000;
    const auto asksOn = [&](const std::string& manager) {
        nameWindowManager(main.w->sdlWindow, manager);
        FlashWindow(main.w, TRUE);
        return isUrgent(main.w->sdlWindow);
    };
    // The real name has to be read before asksOn() replaces it. The second call puts it back and
    // asks again. In the opposite order, the mark of the successful request could still be there
    // when its absence is expected.
    const std::string before = qv_windowManager();
    EXPECT_FALSE(asksOn("GNOME Shell"));
    EXPECT_TRUE(asksOn(before));
}

TEST(Windows, ReleaseTheMouseWhenTheyAreDestroyed) {
    // The temporary window lives until the end of this statement, so it is destroyed while it
    // holds the mouse.
    SetCapture(Window().w);
    EXPECT_EQ(GetCapture(), nullptr);
}

// ---- on the screen ----

namespace {
constexpr COLORREF grey = RGB(80, 80, 80), red = RGB(255, 0, 0), blue = RGB(0, 0, 255);
// A COLORREF has red in its lowest byte, a pixel of the screen in the highest of three. RGB(255,
// 0, 0) is 0x0000FF and becomes 0xFF0000.
constexpr uint32_t onScreen(COLORREF c) { return uint32_t(GetRValue(c) << 16 | GetGValue(c) << 8 | GetBValue(c)); }

Answer paints(COLORREF colour) {
    return [colour](const MSG& m) -> std::optional<LRESULT> {
        if (m.message != WM_PAINT) return {};
        paintAll(m.hwnd, colour);
        return 0;
    };
}

// The child covers x from 200 to 599 and y from 50 to 99 of the main window, so the tests look at
// 250, 75 for the child and at 10, 10 for its parent. The child needs main.w and therefore must be
// declared after it.
struct OnScreen : testing::Test {
    Window main{{.answer = paints(grey)}};
    Window child{{.style = WS_CHILD | WS_VISIBLE,
                  .parent = main.w,
                  .x = 200,
                  .y = 50,
                  .width = 400,
                  .height = 50,
                  .answer = paints(red)}};
    Driver eye{getpid()};
    bool shows(int x, int y, COLORREF c) {
        // Messages must be handled while waiting, since the windows paint themselves in this same
        // thread.
        return runUntil([&] { return eye.pixel(x, y) == onScreen(c); });
    }
};
} // namespace

TEST_F(OnScreen, ChildrenArePaintedWithoutTheirParent) {
    EXPECT_TRUE(shows(10, 10, grey));
    EXPECT_TRUE(shows(250, 75, red));
    // Lets late frames pass. A WM_PAINT from the start of the test would otherwise be counted
    // below.
    runFor(50);
    main.heard.clear();
    child.heard.clear();
    child.answer = paints(blue);
    InvalidateRect(child.w, nullptr, FALSE);
    EXPECT_TRUE(shows(250, 75, blue));
    EXPECT_EQ(main.count(WM_PAINT), 0); // a blinking caret causes no frame of the window
    EXPECT_EQ(child.count(WM_PAINT), 1);

    ShowWindow(child.w, SW_HIDE);
    EXPECT_TRUE(shows(250, 75, grey));
    EXPECT_EQ(main.count(WM_PAINT), 1); // for the part that was covered
}

TEST_F(OnScreen, APartIsPaintedWithoutTheRest) {
    ASSERT_TRUE(shows(10, 10, grey));
    ASSERT_TRUE(shows(250, 75, red));
    runFor(50);
    main.answer = [](const MSG& m) -> std::optional<LRESULT> {
        if (m.message != WM_PAINT) return {};
        PAINTSTRUCT ps;
        // Always fills the same large area, whatever was asked for. What turns blue therefore
        // shows how far the painting was clipped.
        const RECT all{0, 0, 300, 200};
        HBRUSH brush = CreateSolidBrush(blue);
        FillRect(BeginPaint(m.hwnd, &ps), &all, brush);
        DeleteObject(brush);
        EndPaint(m.hwnd, &ps);
        return 0;
    };
    // Together they span 0, 0 to 220, 60. Right and bottom edges are excluded, so row 59 turns
    // blue, while row 60 and column 220 stay grey.
    for (const RECT& part : {RECT{0, 0, 20, 60}, RECT{40, 20, 220, 60}}) InvalidateRect(main.w, &part, FALSE);
    EXPECT_TRUE(shows(190, 30, blue));
    EXPECT_TRUE(shows(10, 10, blue));
    EXPECT_TRUE(shows(10, 59, blue)); // one rectangle around both
    EXPECT_TRUE(shows(210, 55, red)); // the child window above stays
    EXPECT_TRUE(shows(10, 60, grey));
    EXPECT_TRUE(shows(220, 10, grey));
    InvalidateRect(main.w, nullptr, FALSE);
    EXPECT_TRUE(shows(10, 60, blue));
}

TEST_F(OnScreen, ChildrenStayInsideTheirParent) {
    // In the main window it begins at 220, 90, but its parent ends at row 100. So it shows at row
    // 95 and is cut off at row 110, where the main window is seen.
    Window inner({.style = WS_CHILD | WS_VISIBLE, .parent = child.w, .x = 20, .y = 40, .answer = paints(blue)});
    EXPECT_TRUE(shows(230, 95, blue));
    EXPECT_TRUE(shows(230, 110, grey));
    EXPECT_TRUE(shows(210, 95, red));
}

TEST_F(OnScreen, DrawingBetweenFramesLastsUntilTheNext) {
    ASSERT_TRUE(shows(10, 10, grey));
    // A frame that is still due would paint over the drawing.
    runFor(50);
    HDC dc = GetDC(main.w);
    HBRUSH brush = CreateSolidBrush(blue);
    const RECT r{0, 0, 20, 20};
    FillRect(dc, &r, brush);
    DeleteObject(brush);
    ReleaseDC(main.w, dc);
    EXPECT_TRUE(shows(10, 10, blue));
    EXPECT_TRUE(shows(250, 75, red));
    InvalidateRect(main.w, nullptr, FALSE);
    EXPECT_TRUE(shows(10, 10, grey));
}

TEST_F(OnScreen, PopupsDoNotCoverOtherWindows) {
    ASSERT_TRUE(shows(10, 10, grey));
    POINT at{20, 120};
    // Popups are placed in coordinates of the screen, unlike children.
    ClientToScreen(main.w, &at);
    Window popup({.style = WS_POPUP | WS_VISIBLE,
                  .parent = main.w,
                  .x = at.x,
                  .y = at.y,
                  .width = 60,
                  .height = 40,
                  .answer = paints(blue)});
    EXPECT_TRUE(shows(40, 140, blue));
    // Its corner lies on that of the main window, so 40, 140 is the same spot in both and inside
    // the popup.
    Window other({.x = at.x - 20, .y = at.y - 120, .width = 400, .height = 300, .answer = paints(red)});
    SetForegroundWindow(other.w);
    EXPECT_TRUE(shows(40, 140, red));
    ShowWindow(popup.w, SW_HIDE);
    ShowWindow(popup.w, SW_SHOWNOACTIVATE); // a notice that appears while another program is in front
    // The spot was red before the popup was shown again. Without this pause the check would pass
    // before the popup could appear.
    runFor(50);
    EXPECT_TRUE(shows(40, 140, red));
    SetForegroundWindow(main.w);
    EXPECT_TRUE(shows(40, 140, blue));
}

TEST_F(OnScreen, ADragMayLeaveAWindowThatWasInTheBackground) {
    ASSERT_TRUE(shows(10, 10, grey));
    // Far enough to the right to leave the point 20, 120 of the main window free for the mouse.
    Window other({.x = 900});
    SetForegroundWindow(other.w);
    ASSERT_TRUE(runUntil([&] { return other.last(WM_ACTIVATE) && other.last(WM_ACTIVATE)->wParam; }));
    eye.move(20, 120);
    eye.hold(Driver::left, true);
    ASSERT_TRUE(runUntil([&] { return main.count(WM_LBUTTONDOWN) == 1; }));
    // Forgets earlier activations, so that the wait below sees the one that happens while the
    // button is down.
    main.heard.clear();
    SetForegroundWindow(main.w); // as window managers do at a press
    ASSERT_TRUE(runUntil([&] { return main.last(WM_ACTIVATE) && main.last(WM_ACTIVATE)->wParam; }));
    eye.move(-50, 120);
    eye.hold(Driver::left, false);
    ASSERT_TRUE(runUntil([&] { return main.count(WM_LBUTTONUP) == 1; }));
    // The button is released left of the window, which must still hear of it. The coordinate is
    // signed: read as an unsigned word, -50 would be 65486.
    EXPECT_EQ(GET_X_LPARAM(main.last(WM_LBUTTONUP)->lParam), -50);
}

TEST_F(OnScreen, ResizingPaintsAll) {
    ASSERT_TRUE(shows(10, 10, grey));
    main.heard.clear();
    eye.resize(500, 300);
    EXPECT_TRUE(shows(490, 290, grey));
    // The child keeps its place and is cut off at the new edge, 500, so this point still belongs
    // to it.
    EXPECT_TRUE(shows(450, 75, red));
    ASSERT_GE(main.count(WM_SIZE), 1);
    EXPECT_EQ(main.last(WM_SIZE)->lParam, MAKELPARAM(500, 300));
}

TEST_F(OnScreen, MayDestroyItselfWhilePainting) {
    main.answer = [](const MSG& m) -> std::optional<LRESULT> {
        if (m.message == WM_PAINT) DestroyWindow(m.hwnd);
        return {};
    };
    UpdateWindow(main.w);
    // The window may be gone by now, because UpdateWindow paints at once. The calls from here on
    // must cope with a dead handle, and the child must have gone with its parent.
    InvalidateRect(main.w, nullptr, FALSE);
    UpdateWindow(main.w);
    EXPECT_FALSE(IsWindow(main.w));
    EXPECT_FALSE(IsWindow(child.w));
}

TEST(Monitors, FollowTheCurrentSetup) {
    Window main;
    const auto size = [&] {
        MONITORINFO info;
        GetMonitorInfoW(MonitorFromWindow(main.w, 0), &info);
        // Takes one number from the whole monitor and one from its work area, so the wait ends
        // when both have followed the change.
        return std::pair(info.rcMonitor.right, info.rcWork.bottom);
    };
    const auto before = size();
    // The window manager reports the new work area a moment later.
    setMonitor(main.w->sdlWindow, 800, 600);
    EXPECT_TRUE(runUntil([&] { return size() == std::pair(LONG(800), LONG(600)); }));
    setMonitor(main.w->sdlWindow, 0, 0);
    EXPECT_TRUE(runUntil([&] { return size() == before; }));
}

TEST(Monitors, KeepWindowsOnTheScreen) {
    Window main({.x = 900, .y = 300, .width = 500, .height = 600, .cls = QV_MAIN_CLASS});
    const auto moves = [&](LONG right, LONG bottom) {
        return runUntil([&] { return main.w->rect.right == right && main.w->rect.bottom == bottom; }, 5000);
    };
    runFor(1500); // the position counts as chosen after a while
    const RECT chosen = main.w->rect;
    setMonitor(main.w->sdlWindow, 800, 600);
    // With its width of 500 kept, the window has 150 free on either side of a screen of 800, so
    // its right edge is at 650. The bottom at 560 leaves 40 of the 600 rows.
    EXPECT_TRUE(moves(650, 560)); // in the middle, with room for a title bar
    setMonitor(main.w->sdlWindow, 0, 0);
    // The place chosen before must have been remembered, as the move to the small screen was not
    // the user's.
    EXPECT_TRUE(moves(chosen.right, chosen.bottom));

    SetWindowPos(main.w, nullptr, 1400, 300, 0, 0, SWP_NOSIZE); // half over the edge, as moved by the user
    runFor(1500);
    EXPECT_EQ(main.w->rect.left, 1400);
}

TEST(Monitors, MayAllBeDisconnected) {
    Window main;
    loseMonitors(main.w->sdlWindow);
    runFor(50);
    // A popup must still be created when there is no monitor to place it on.
    EXPECT_NE(Window({.style = WS_POPUP | WS_VISIBLE, .parent = main.w}).w, nullptr);
}

TEST(Monitors, MayChangeTheirScale) {
    Window main({.cls = QV_MAIN_CLASS});
    // 144 dpi are one and a half times the usual 96, hence the scale of 1.5. The line before it
    // makes sure that the entry is found anywhere in the text.
    setResources(main.w->sdlWindow, "Xft.hinting:\t1\nXft.dpi:\t144\n");
    EXPECT_TRUE(runUntil([&] { return main.count(WM_DPICHANGED) == 1; }));
    EXPECT_EQ(qv_screenScale(), 1.5f);
    // Without the entry the scale goes back, which is a second change to report.
    setResources(main.w->sdlWindow, "");
    EXPECT_TRUE(runUntil([&] { return main.count(WM_DPICHANGED) == 2; }));
}
