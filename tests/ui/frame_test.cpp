#include <gtest/gtest.h>

#include <thread>

#include "ui/anim.h"
#include "ui/frame.h"

namespace {

struct Frame : testing::Test {
    void SetUp() override {
        g_ctx = &ctx;
        g_animating = g_reducedMotion = g_hoverBlocked = false;
    }
    void TearDown() override { g_ctx = &g_mainCtx; }

    // One frame, as if the previous one had begun `gap` ms ago.
    void frame(double gap, const std::function<void()>& paint = {}) {
        while (preciseMs() <= gap) std::this_thread::sleep_for(std::chrono::milliseconds(5)); // the clock starts at 0
        ctx.frameMsPrecise = gap ? preciseMs() - gap : 0;
        beginFrame();
        if (paint) paint();
        endFrame();
    }
    UiCtx ctx;
};

} // namespace

TEST_F(Frame, StepsByTheTimeBetweenFrames) {
    const struct {
        double gap;
        float low, high;
    } cases[] = {{0, 16, 16}, {0.01, 1, 15}, {20, 20, 49}, {60, 50, 50}, {121, 16, 16}}; // wide for a busy machine
    for (auto& c : cases) {
        frame(c.gap);
        EXPECT_GE(g_frameDt, c.low) << c.gap;
        EXPECT_LE(g_frameDt, c.high) << c.gap;
    }
}

TEST_F(Frame, TheRegionRegisteredLastTakesTheMouse) {
    EXPECT_EQ(hitIndexAt({5, 5}), -1);
    hit({0, 0, 100, 100});
    hit({10, 10, 20, 20});
    EXPECT_EQ(hitIndexAt({10, 10}), 1);
    EXPECT_EQ(hitIndexAt({20, 10}), 0); // right and bottom edges lie outside
    EXPECT_EQ(hitIndexAt({100, 50}), -1);
    frame(16);
    EXPECT_EQ(hitIndexAt({10, 10}), -1);
}

TEST_F(Frame, AnimationsRiseFasterThanTheyFallAndStopAtTheirTarget) {
    const RECT r{0, 0, 10, 10};
    float v = 0;
    auto step = [&](float target) {
        g_animating = false;
        frame(0, [&] { v = animTo(rectKey(r), target, 140); });
    };
    step(1);
    EXPECT_EQ(v, 1); // a new one starts at its target
    EXPECT_FALSE(g_animating);

    int down = 0, up = 0;
    do step(0), down++;
    while (g_animating);
    EXPECT_EQ(v, 0);
    do step(1), up++;
    while (g_animating);
    EXPECT_EQ(v, 1);
    EXPECT_EQ(down, 9);
    EXPECT_EQ(up, 6);

    step(0);
    EXPECT_GT(v, 0);
    frame(0); // not drawn: forgotten
    step(0);
    EXPECT_EQ(v, 0);

    g_reducedMotion = true;
    step(1);
    EXPECT_EQ(v, 1);
    EXPECT_FALSE(g_animating);
}

TEST_F(Frame, HoverNeedsTheMouseInsideAndNoDialogAbove) {
    const RECT r{0, 0, 10, 10};
    ctx.mouse = {5, 5};
    EXPECT_FALSE(hovered(r));
    ctx.mouseInside = true;
    EXPECT_TRUE(hovered(r));
    g_hoverBlocked = true;
    EXPECT_FALSE(hovered(r));
}

namespace {

// How often a window was marked for painting in that time.
int marked(QvWnd& popup, int ms) {
    int times = 0;
    for (double end = preciseMs() + ms; preciseMs() < end; std::this_thread::sleep_for(std::chrono::milliseconds(1)))
        times += popup.needPaint.exchange(0);
    return times;
}

} // namespace

TEST(FramePacing, RunsWhileAPopupMoves) {
    QvWnd popup;
    popup.live = 1;
    popup.needPaint = 0;
    ovFrames(&popup, true);
    ovFrames(&popup, true);
    EXPECT_EQ(g_ovFr.size(), 1u);
    int frames = marked(popup, 500);
    EXPECT_GE(frames, 20); // 60 on a quiet machine
    EXPECT_LE(frames, 61);
    ovFrames(&popup, false);
    marked(popup, 30);
    EXPECT_EQ(marked(popup, 50), 0);
}

// In a process of its own, since frames never come back after the end.
TEST(FramePacing, EndsWithTheProgram) {
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    static QvWnd popup;
    popup.live = 1;
    EXPECT_EXIT(
        {
            ovFrames(&popup, true);
            std::exit(0); // with the thread still running
        },
        testing::ExitedWithCode(0), "");
    EXPECT_EXIT(
        {
            ovFrames(&popup, true);
            stopFramePump();
            popup.needPaint = 0;
            ovFrames(&popup, false);
            ovFrames(&popup, true);
            std::exit(marked(popup, 50));
        },
        testing::ExitedWithCode(0), "");
}
