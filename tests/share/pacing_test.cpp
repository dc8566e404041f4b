#include "voice/pacing.h"

#include <gtest/gtest.h>

namespace {

// A screen that moves in each of thirty turns a second; a frame takes a kilobyte for each point of quality.
struct Pacing : testing::Test {
    SharePacer pacer;
    uint32_t now = 0xFFFFF000; // the tick wraps on the way
    int frames = 0;
    double kbps = 0;

    void run(int seconds, const ShareLine& line) {
        frames = 0, kbps = 0;
        for (int turn = 0; turn < seconds * 30; turn++, now += turn % 3 ? 33 : 34) {
            if (!pacer.mayLeave(line, now)) continue;
            size_t bytes = size_t(pacer.quality()) * 1000;
            pacer.left(bytes, line, now);
            frames++;
            kbps += double(bytes) * 8 / 1000 / seconds;
        }
    }
};

} // namespace

TEST_F(Pacing, KeepsTheWantedRateAndGivesUpQualityBeforeFrames) {
    const struct {
        int kbps, leastFrames, leastQuality, mostQuality;
    } steps[] = {{0, 300, 70, 70}, {12000, 290, 38, 60}, {2000, 75, 30, 30}, {50000, 300, 80, 80}, {0, 300, 70, 70}};
    for (auto& step : steps) {
        SCOPED_TRACE(step.kbps);
        run(3, {step.kbps});
        run(10, {step.kbps});
        EXPECT_LE(kbps, step.kbps ? step.kbps * 1.05 : 1e9);
        EXPECT_GE(frames, step.leastFrames);
        EXPECT_GE(pacer.quality(), step.leastQuality);
        EXPECT_LE(pacer.quality(), step.mostQuality);
    }
}

TEST_F(Pacing, ALongPauseBuysNoBurst) {
    run(1, {2000});
    now += 600000;
    run(1, {2000});
    EXPECT_LT(kbps, 2000 * 1.5);
}

TEST_F(Pacing, WaitsForAFullLineButNotForEverForALostAcknowledgement) {
    run(1, {0, 512 << 10, 400});
    EXPECT_EQ(frames, 30);
    run(10, {0, (512 << 10) + 1, -1});
    EXPECT_EQ(frames, 0);
    run(10, {0, 0, 401});
    EXPECT_EQ(frames, 5);
    EXPECT_LT(pacer.quality(), SharePacer::USUAL_QUALITY);
}
