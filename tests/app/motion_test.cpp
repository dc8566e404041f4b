// What a frame of the main window draws while something in it moves.
#include "app/main_window.h"
#include "app/shell.h"
#include "platform/windows.h"

namespace {
constexpr uint32_t MARK = 0xFF123456;

struct Motion : MainWindow {
    // Far from all messages. What is written there stays until a frame draws over it.
    static uint32_t& corner() {
        BITMAP picture;
        GetObjectW(g_backBmp, sizeof picture, &picture);
        return static_cast<uint32_t*>(picture.bmBits)[picture.bmWidth * 3 - 2];
    }
    static bool frameCame() {
        static double last = 0;
        return std::exchange(last, g_mainCtx.frameMsPrecise) != g_mainCtx.frameMsPrecise;
    }
};
} // namespace

TEST_F(Motion, WhatMovesIsDrawnAndNoMore) {
    g_reducedMotion = false;
    receive("ready", {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}},
                      {{"k", "u"}, {"uid", "2"}, {"name", "alba"}},
                      {{"k", "c"}, {"cid", "20"}, {"type", "dm"}, {"peer", "2"}}});
    selectChannel(20); // its messages are on the way, and what stands for them shines
    repaint();
    EXPECT_TRUE(runUntil([] { return frameCame() && std::exchange(corner(), MARK) == MARK; }));
    receive("history", {{{"cid", "20"}}});
    EXPECT_TRUE(runUntil([] { return corner() != MARK; }));
    EXPECT_TRUE(runUntil([] { return !g_wantFrames; }));
}
