// A window that the desktop manages, with real popups over it, and a driver that clicks and types like a user.
// Used by tests of popups, one at a time; they need a screen.
#pragma once
#include <gtest/gtest.h>
#include <unistd.h>

#include <optional>

#include "driver/driver.h"
#include "ui/stage.h"

struct Desk : testing::Test {
    std::optional<Translucency> translucency{std::in_place};
    Stage stage{800, 600, WS_OVERLAPPEDWINDOW};
    Driver hand{getpid()};

    void SetUp() override {
        g_mainCtx = {};
        g_closedAnchor = g_pendingAnchor = {};
        g_hoverBlocked = false;
        g_reducedMotion = false;
        hand.move(5, 590); // out of the way
        ASSERT_TRUE(hand.open());
        ASSERT_TRUE(stage.until(appActive));
        stage.live(50);
    }
    void TearDown() override {
        g_reducedMotion = false;
        if (other) DestroyWindow(other);
    }

    // The user switches to another window.
    void lookElsewhere() {
        if (!other)
            other = CreateWindowExW(0, L"", L"Another", WS_OVERLAPPEDWINDOW, 900, 100, 300, 200, nullptr, nullptr,
                                    nullptr, nullptr);
        ShowWindow(other, SW_SHOW);
        SetForegroundWindow(other);
        EXPECT_TRUE(stage.until([] { return !appActive(); }));
    }
    HWND other = nullptr;

    static RECT at(int x, int y, int w, int h) { return {x, y, x + w, y + h}; }

    // Converts a position in a popup to the main window's coordinates.
    static POINT in(const Overlay* o, int x, int y) {
        return {o->x + x - g_hwnd->rect.left, o->y + y - g_hwnd->rect.top};
    }
    void click(POINT p) {
        passTime(500); // the user has seen what is there
        hand.click(p.x, p.y);
    }
    // Waits for the popup's first frame: only then its hit regions exist and it takes clicks.
    void painted(const Overlay* o) {
        ASSERT_TRUE(stage.until([o] { return !o->ctx.hits.empty(); }));
        passTime(500);
    }

    Overlay* popup(int kind, int x = 100, int y = 100) {
        POINT p{x, y};
        ClientToScreen(g_hwnd, &p);
        return createOverlay(kind, p.x, p.y, 200, 150, [](RECT client) { fillRect(client, RGB(1, 2, 3)); });
    }
    // True if a popup shows its colour at this position of the main window.
    bool shows(int x, int y) { return hand.pixel(x, y) == 0x010203; }
};
