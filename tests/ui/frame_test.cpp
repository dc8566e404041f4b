#include <gtest/gtest.h>

#include <thread>

#include "ui/anim.h"
#include "ui/frame.h"
#include "ui/nextframe.h"
#include "ui/stage.h"

namespace {

struct Frame : testing::Test {
    void SetUp() override {
        g_ctx = &ctx;
        g_animating = g_reducedMotion = g_hoverBlocked = false;
    }
    void TearDown() override { g_ctx = &g_mainCtx; }

    // Runs one frame, as if the previous one had begun `gap` ms ago.
    void frame(double gap, const std::function<void()>& paint = {}) {
        ctx.frameMsPrecise = gap ? preciseMs() - gap : 0;
        beginFrame();
        if (paint) paint();
        endFrame();
    }
    UiCtx ctx;
};

} // namespace

TEST_F(Frame, StepsByTheTimeBetweenFrames) {
    for (double gap : {0.0, 0.01, 20.0, 60.0, 121.0}) {
        double before = preciseMs();
        frame(gap);
        double most = gap + preciseMs() - before; // the test may have been held up meanwhile
        if (gap == 0 || gap >= 120) EXPECT_EQ(g_frameDt, 16) << gap;
        else if (most < 120) {
            EXPECT_GE(g_frameDt, std::clamp(gap, 1.0, 50.0)) << gap;
            EXPECT_LE(g_frameDt, std::clamp(most, 1.0, 50.0) + 0.01) << gap;
        }
    }
}

// Otherwise an animation that a slow computer paints in a few frames would take seconds.
TEST_F(Frame, ASlowFrameDoesNotCountAsAPauseDuringAnimations) {
    frame(16, [] { g_animating = true; });
    frame(300);
    EXPECT_EQ(g_frameDt, 50);
    g_animating = false;
    frame(16);
    frame(300);
    EXPECT_EQ(g_frameDt, 16);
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
    do {
        step(0);
        down++;
    } while (g_animating);
    EXPECT_EQ(v, 0);
    do {
        step(1);
        up++;
    } while (g_animating);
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

TEST(NextFrame, ComesAtTheEarliestRequestedTime) {
    Stage stage(200, 100);
    int frames = 0;
    auto paint = [&] {
        frames++;
        for (unsigned ms : {30000, 50, 30000}) frameIn(ms);
    };
    for (int i = 0; i < 20; i++) {
        stage.frame(paint);
        Sleep(2);
    }
    frames = 0;
    const double start = preciseMs();
    ASSERT_TRUE(stage.until([&] { return frames >= 5; }));
    EXPECT_GE(preciseMs() - start, 4 * 50);
}

namespace {

// Counts how often the window is marked for painting, until that has happened `enough` times or `ms` have passed.
int marked(QvWnd& popup, int ms, int enough = INT_MAX) {
    int times = 0;
    for (double end = preciseMs() + ms; times < enough && preciseMs() < end;
         std::this_thread::sleep_for(std::chrono::milliseconds(1)))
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
    double start = preciseMs();
    EXPECT_EQ(marked(popup, 30000, 30), 30);
    EXPECT_GE(preciseMs() - start, 29 * 8.3) << "no more than 120 a second";
    EXPECT_LT(marked(popup, 300), 5) << "a popup that is not painted is not visible";
    ovFrames(&popup, true);
    EXPECT_EQ(marked(popup, 30000, 3), 3) << "it is visible again";
    ovFrames(&popup, false);
    popup.needPaint = 0; // from now on it is never marked: marking happens under the lock that ovFrames just held
    EXPECT_EQ(marked(popup, 50), 0);
}

// In a process of its own, since frames never come back after stopFramePump().
TEST(FramePacing, EndsWithTheProgram) {
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    static QvWnd popup;
    popup.live = 1;
    EXPECT_EXIT(
        {
            ovFrames(&popup, true);
            std::exit(0); // while the thread is still running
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
