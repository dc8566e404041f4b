// A window that the desktop manages, with real popups over it, and a hand that presses and types as a person does.
// Called by tests of popups, one at a time; they need a screen.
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

    // The user goes on in another window.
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

    // A place in a popup, seen from the main window.
    static POINT in(const Overlay* o, int x, int y) {
        return {o->x + x - g_hwnd->rect.left, o->y + y - g_hwnd->rect.top};
    }
    void click(POINT p) {
        passTime(500); // he has seen it
        hand.click(p.x, p.y);
    }
    // A popup takes clicks once its first frame has registered its regions.
    void painted(const Overlay* o) {
        ASSERT_TRUE(stage.until([o] { return !o->ctx.hits.empty(); }));
        passTime(500);
    }

    Overlay* popup(int kind, int x = 100, int y = 100) {
        POINT p{x, y};
        ClientToScreen(g_hwnd, &p);
        return createOverlay(kind, p.x, p.y, 200, 150, [](RECT client) { fillRect(client, RGB(1, 2, 3)); });
    }
    // True when a popup is on the screen with its colour at this place of the main window.
    bool shows(int x, int y) { return hand.pixel(x, y) == 0x010203; }
};
