// What the mouse does with the regions of a frame.
#include <gtest/gtest.h>

#include "app/shell.h"
#include "messages/view/select.h"
#include "platform/internal.h"
#include "platform/touch.h"
#include "ui/drag.h"
#include "ui/frame.h"
#include "ui/overlay.h"
#include "ui/press.h"
#include "ui/scroll.h"
#include "ui/wheel.h"

namespace {
// Stands in for a frame: four regions whose actions append their name to `heard`, so a test can
// compare one string to see which actions ran and in what order.
struct Mouse : testing::Test {
    std::string heard;

    // The state reset here is global and would otherwise carry over from one test to the next.
    void SetUp() override {
        g_mainCtx = {};
        g_scrollAreas.clear();
        std::fill(std::begin(g_scrollTo), std::end(g_scrollTo), 0.0f);
        add({0, 0, 100, 100}, "a");
        add({50, 50, 150, 150}, "b"); // overlaps a corner of the first
        // Records the x of each drag call and not its name, so a press at 210 and a move to 350
        // read "210 350 ".
        add({200, 0, 300, 100}, "slider")->drag = [this](int x, int) { heard += std::to_string(x) + " "; };
        add({400, 0, 500, 100}, "row")->drag = [](int, int y) {
            // Only the first call, with no drag under way, sets startY. Later calls measure from
            // the place of the press.
            if (!g_drag.kind) g_drag = {.kind = DRAG_RAIL, .id = 7, .startY = y};
            // A row counts as dragged beyond 6 pixels: from y 10, a move to 13 is still a click
            // and one to 30 is not. Because of the |= it stays a drag even if the mouse comes
            // back.
            g_drag.active |= abs(y - g_drag.startY) > 6;
        };
    }
    Hit* add(RECT r, const char* name) {
        return hit(r, [this, name] { heard += name; });
    }
    // Presses at one place and releases at another. Returns what was heard.
    std::string stroke(POINT from, POINT to) {
        heard.clear();
        passTime(10000);
        onInput(nullptr, WM_LBUTTONDOWN, 0, MAKELPARAM(from.x, from.y));
        if (from.x != to.x || from.y != to.y) onInput(nullptr, WM_MOUSEMOVE, 0, MAKELPARAM(to.x, to.y));
        onInput(nullptr, WM_LBUTTONUP, 0, MAKELPARAM(to.x, to.y));
        return heard;
    }
    float wheel(POINT at, int notches, int id) {
        // The high word holds the turn, 120 for each notch and negative towards the user. The low
        // word, for held keys and buttons, stays 0.
        onInput(nullptr, WM_MOUSEWHEEL, WPARAM(MAKELPARAM(0, notches * 120)), MAKELPARAM(at.x, at.y));
        return g_scrollTo[id];
    }
};
} // namespace

// The point 60, 60 lies in both "a" and "b", and the region added last wins. The last stroke
// starts outside all regions, so releasing on "a" does nothing.
TEST_F(Mouse, ClicksOnlyIfPressedAndReleasedOnTheSameRegion) {
    EXPECT_EQ(stroke({10, 10}, {20, 20}), "a");
    EXPECT_EQ(stroke({60, 60}, {60, 60}), "b");
    EXPECT_EQ(stroke({10, 10}, {140, 140}), "");
    EXPECT_EQ(stroke({180, 180}, {10, 10}), "");

    heard.clear(); // the second press of a double click has a message of its own
    onInput(nullptr, WM_LBUTTONDBLCLK, 0, MAKELPARAM(10, 10));
    onInput(nullptr, WM_LBUTTONUP, 0, MAKELPARAM(10, 10));
    EXPECT_EQ(heard, "a");
}

TEST_F(Mouse, DragsSlidersAndClicksRowsThatHardlyMoved) {
    // 350 is outside the slider, which ends at 300, but the region that was pressed keeps
    // receiving the drag.
    EXPECT_EQ(stroke({210, 10}, {350, 10}), "210 350 ");
    EXPECT_EQ(stroke({410, 10}, {410, 13}), "row");
    EXPECT_EQ(stroke({410, 10}, {410, 30}), "");
    EXPECT_EQ(g_drag.kind, DRAG_NONE);
}

TEST_F(Mouse, AnActionMayReplaceItsFrame) {
    hit({0, 0, 600, 600}, [this] {
        // This empties the list that holds the region being clicked, and the next line still needs
        // the captured `this`. The action must therefore survive the removal of its region.
        g_mainCtx.hits.clear();
        heard += "gone";
    });
    EXPECT_EQ(stroke({10, 10}, {10, 10}), "gone");
}

TEST_F(Mouse, ALongTapClicksAControlWithoutAMenuUnlessItChanged) {
    SDL_Window* const touched = SDL_CreateWindow("", 0, 0, 200, 200, 0);
    // Finger positions are fractions of the window: 0.05 of 200 is 10, the point where the mouse
    // is put and the buttons are pressed.
    qv_followFinger(
        {.tfinger = {.type = SDL_FINGERDOWN, .x = 0.05f, .y = 0.05f, .windowID = SDL_GetWindowID(touched)}});
    SDL_WarpMouseInWindow(touched, 10, 10);
    const auto rest = [this] {
        heard.clear();
        onInput(nullptr, WM_RBUTTONDOWN, 0, MAKELPARAM(10, 10));
        passTime(10000); // before the next message is handled
        onInput(nullptr, WM_RBUTTONUP, 0, MAKELPARAM(10, 10));
        return heard;
    };
    passTime(10000);
    EXPECT_EQ(rest(), "a");
    // Time passes before the region is replaced but not after it, so the tap meets a control that
    // has only just appeared.
    passTime(10000);
    noteMessage({});
    g_mainCtx = {};
    hit({0, 0, 100, 100}, [this] { heard += "another"; });
    EXPECT_EQ(rest(), "");
    SDL_DestroyWindow(touched);
}

TEST_F(Mouse, TheWheelScrollsTheInnermostListAndStopsAtItsEnds) {
    g_scrollAreas = {{{0, 0, 600, 600}, SCROLL_SETTINGS, 1000},
                     {{0, 0, 100, 100}, SCROLL_SIDEBAR, 100},
                     {{200, 0, 300, 100}, SCROLL_MESSAGES, 500}};
    EXPECT_EQ(wheel({50, 50}, -1, SCROLL_SIDEBAR), 90);
    // Another 90 would make 180, which is cut to the list's end at 100. The 80 left over do not
    // move the settings list around it.
    EXPECT_EQ(wheel({50, 50}, -1, SCROLL_SIDEBAR), 100);
    EXPECT_EQ(g_scrollTo[SCROLL_SETTINGS], 0);
    EXPECT_EQ(wheel({50, 50}, 5, SCROLL_SIDEBAR), 0);
    EXPECT_EQ(wheel({250, 50}, 1, SCROLL_MESSAGES), 90); // scrolled up: older messages
}

TEST_F(Mouse, TinyTouchpadMovementsCloseNoPopup) {
    const auto scroll = [](int turn) {
        int by = 0;
        for (int way : {turn, turn, turn}) by += wheelBesidePopup(way);
        return by;
    };
    EXPECT_EQ(scroll(5), 15);
    createOverlay(OV_PICKER, 0, 0, 50, 50, [](RECT) {});
    EXPECT_EQ(scroll(5), 0);
    EXPECT_EQ(scroll(-5), 0);
    EXPECT_EQ(g_overlays.size(), 1u);
    // 45 is all three movements, so the first one of 15 already scrolled. Three movements of 5 add
    // up to the same 15 but neither scroll nor close the popup.
    EXPECT_EQ(scroll(15), 45);
    EXPECT_TRUE(g_overlays.empty());
}
