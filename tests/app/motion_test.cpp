// What a frame of the main window draws while something in it moves.
#include "app/main_window.h"
#include "app/shell.h"
#include "platform/drawing.h"
#include "platform/windows.h"
#include "voice/audio.h"
#include "voice/calls.h"

namespace {
constexpr uint32_t MARK = 0xFF123456;

struct Motion : MainWindow {
    void SetUp() override {
        MainWindow::SetUp();
        frameCame(); // the last frame of an earlier test doesn't count
    }
    // A pixel far from all messages. What is written there stays until a frame draws over it.
    static uint32_t& corner() {
        return reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(g_hwnd->surface))[g_W * 3 - 2];
    }
    static bool frameCame() {
        static double last = 0;
        return std::exchange(last, g_mainCtx.frameMsPrecise) != g_mainCtx.frameMsPrecise;
    }
};
} // namespace

TEST_F(Motion, AnAnimationRedrawsOnlyItsOwnArea) {
    g_reducedMotion = false;
    receive("ready", {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}},
                      {{"k", "u"}, {"uid", "2"}, {"name", "alba"}},
                      {{"k", "c"}, {"cid", "20"}, {"type", "dm"}, {"peer", "2"}}});
    selectChannel(20); // its messages are pending, and their placeholders are animated
    repaint();
    EXPECT_TRUE(runUntil([] { return frameCame() && std::exchange(corner(), MARK) == MARK; }));
    receive("history", {{{"cid", "20"}}});
    EXPECT_TRUE(runUntil([] { return corner() != MARK; }));
    EXPECT_TRUE(runUntil([] { return !g_wantFrames; }));
}

// In a large server somebody comes or goes all the time.
TEST_F(Motion, SeveralStatusChangesShareAFrame) {
    const Rec alba{{"k", "u"}, {"uid", "2"}, {"name", "alba"}, {"status", "online"}};
    receive("ready", {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}},
                      alba,
                      {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", "1"}},
                      {{"k", "m"}, {"gid", "7"}, {"uid", "2"}}});
    selectGuild(7);
    frame();
    EXPECT_TRUE(shows("1 member, 1 online"));
    for (const char* status : {"idle", "dnd", "offline"}) {
        Rec changed = alba;
        changed["status"] = status;
        receive("sync", {changed});
        EXPECT_FALSE(g_hwnd->needPaint);
    }
    frameCame();
    EXPECT_TRUE(runUntil(frameCame));
    frame();
    EXPECT_TRUE(shows("1 member, 0 online"));

    Rec renamed = alba;
    renamed["display"] = "Alba";
    receive("sync", {renamed});
    EXPECT_TRUE(g_hwnd->needPaint);
}

// A call may last all evening.
TEST_F(Motion, ACallIsPaintedOnlyWhenItsLookChanges) {
    const auto paints = [] {
        onTimer(TIMER_VOICE);
        const bool asked = g_hwnd->needPaint;
        UpdateWindow(g_hwnd);
        return asked;
    };
    g_channels[20] = {.name = "quay", .kind = CH_VOICE};
    g_myVoice = 20;
    g_voiceJoinedAt = GetTickCount();
    paints();
    EXPECT_FALSE(paints());
    for (const bool speaks : {true, false}) {
        g_audio.talking = speaks;
        EXPECT_TRUE(paints()) << speaks;
    }
    g_voiceJoinedAt -= 1000;
    EXPECT_TRUE(paints());
    leaveVoice();
}
