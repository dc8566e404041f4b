/*
 * Drives the pacer and the gauge of a screen share with a simulated clock, so that ten minutes
 * pass at once and no result depends on the machine's speed. The fixture asks the pacer before
 * each frame and reports back what it sent; the pacer's answers depend on that history, so
 * successive runs in a test continue with the same pacer and clock. The gauge hands out a pair of
 * pings around a frame, and the tests answer them at chosen times to imitate fast, slow and
 * congested connections.
 */
#include "voice/pacing.h"

#include <gtest/gtest.h>

#include "voice/gauge.h"

namespace {

// A screen that changes 30 times a second. Each frame takes 1 KB for each point of quality.
struct Pacing : testing::Test {
    SharePacer pacer;
    uint32_t now = 0xFFFFF000; // the tick wraps during the test
    int frames = 0;
    double kbps = 0;

    void run(int seconds, const ShareLine& line) {
        frames = 0;
        kbps = 0;
        // Three turns take 34 + 33 + 33 = 100 ms, so 30 turns are exactly one second.
        for (int turn = 0; turn < seconds * 30; turn++, now += turn % 3 ? 33 : 34) {
            if (!pacer.maySendFrame(line, now)) continue;
            size_t bytes = size_t(pacer.quality()) * 1000;
            pacer.noteFrameSent(bytes, line, now);
            frames++;
            kbps += double(bytes) * 8 / 1000 / seconds;
        }
    }
};

} // namespace

TEST_F(Pacing, ReducesQualityBeforeTheFrameRate) {
    const struct {
        // At 2000 kbps a frame of quality 30 has 240 kbit, which allows about 83 frames in ten
        // seconds. At 12000 kbps all 30 frames a second fit if the quality falls to about 50. A
        // rate of 0 sets no limit.
        int kbps, leastFrames, leastQuality, mostQuality;
    } steps[] = {{0, 300, 70, 70}, {12000, 290, 38, 60}, {2000, 75, 30, 30}, {50000, 300, 80, 80}, {0, 300, 70, 70}};
    for (auto& step : steps) {
        SCOPED_TRACE(step.kbps);
        // Lets the pacer settle at the new rate; the next run starts its counts afresh.
        run(3, {step.kbps});
        run(10, {step.kbps});
        EXPECT_LE(kbps, step.kbps ? step.kbps * 1.05 : 1e9);
        EXPECT_GE(frames, step.leastFrames);
        EXPECT_GE(pacer.quality(), step.leastQuality);
        EXPECT_LE(pacer.quality(), step.mostQuality);
    }
}

TEST_F(Pacing, ALongPauseAllowsNoBurst) {
    run(1, {2000});
    now += 600000;
    run(1, {2000});
    EXPECT_LT(kbps, 2000 * 1.5);
}

TEST_F(Pacing, WaitsForAFullConnectionButNotForeverForALostAcknowledgement) {
    run(1, {0, 512 << 10, 400});
    EXPECT_EQ(frames, 30);
    run(10, {0, (512 << 10) + 1, -1});
    EXPECT_EQ(frames, 0);
    // One frame every two seconds still goes out, which makes 5 in ten seconds. With 400 instead
    // of 401, the first run above kept the full rate.
    run(10, {0, 0, 401});
    EXPECT_EQ(frames, 5);
    EXPECT_LT(pacer.quality(), SharePacer::USUAL_QUALITY);
}

TEST_F(Pacing, DuringSpeechFramesStaySmallAndSharpPicturesWaitForAPause) {
    ShareLine line{.sharedKbps = 1000, .speech = Speech::SPEAKING};
    auto nextFrame = [&](bool moving) { // returns the ms of waiting for the frame and the ms that its transfer takes
        const uint32_t from = now;
        do {
            now += 10;
            if (moving) pacer.noteMovement(now);
        } while (!pacer.maySendFrame(line, now));
        // Sends the largest frame that the pacer allows. 1000 kbps are 125 bytes per ms, so 10000
        // bytes would take 80 ms.
        const size_t bytes = pacer.mostBytes(line, now);
        pacer.noteFrameSent(bytes, line, now);
        return std::pair{now - from, bytes / 125};
    };
    nextFrame(true);
    auto [waited, takes] = nextFrame(true);
    EXPECT_LE(takes, 80u) << "more than a jitter buffer bridges";
    // The frames use less than four fifths of the line's time, and the rest is left for voice.
    EXPECT_GT(waited, takes * 5 / 4);

    line.speech = Speech::PAUSED;
    EXPECT_EQ(nextFrame(true).second, takes);
    now += 1000;
    EXPECT_GT(nextFrame(false).second, 3 * takes);
    line.speech = Speech::SPEAKING;
    EXPECT_GT(nextFrame(false).first, 3000u) << "a blinking caret would blur the page";
    line.speech = Speech::PAUSED;
    nextFrame(false);
    pacer.noteMovement(now);
    EXPECT_LT(nextFrame(false).first, 500u) << "a new page is not held back";
}

TEST(LineGauge, MeasuresTheSpeedWhateverTheRoundTripAndSurvivesALostAnswer) {
    LineGauge gauge;
    uint32_t now = 0xFFFFF800;
    for (uint32_t kbps : {4000, 400}) {
        for (int i = 0; i < 6; i++, now += 500) {
            // 10000 bytes are 80000 bits, so the second answer comes 20 ms after the first at 4000
            // kbps and 200 ms after it at 400. Only this gap tells the speed; the 200 ms before
            // the first answer are the round trip.
            const auto pings = gauge.measure(10000, now);
            ASSERT_TRUE(pings);
            gauge.answered(pings->before, now += 200);
            gauge.answered(now - 200, now); // a ping by the session itself
            EXPECT_EQ(gauge.delayMs(now), 0);
            gauge.answered(pings->after, now += 80000 / kbps);
        }
        EXPECT_NEAR(gauge.kbps(), kbps, kbps / 20);
    }
    ASSERT_TRUE(gauge.measure(10000, now));
    // Of the 700 ms without an answer, 200 are the usual round trip. While this measurement is
    // open no other can start, until it is given up as lost.
    EXPECT_EQ(gauge.delayMs(now + 700), 500);
    EXPECT_FALSE(gauge.measure(10000, now + 700));
    EXPECT_TRUE(gauge.measure(10000, now + 20000));
}

TEST(LineGauge, NeitherALongRoundTripNorOneSlowFrameMeansANarrowConnection) {
    // 170000 bytes in 1400 ms are about 970 kbps. One such frame changes nothing, but a second in
    // a row does. Then 7500 bytes in 60 ms, 1000 kbps, keep the verdict, and 3 ms end it at once.
    const struct {
        uint32_t bytes, tookMs;
        bool narrow;
    } frames[] = {{170000, 300, false},  {170000, 300, false}, {170000, 900, false}, {170000, 300, false},
                  {170000, 1400, false}, {170000, 1400, true}, {7500, 60, true},     {7500, 3, false}};
    LineGauge gauge;
    uint32_t now = 0;
    for (auto& frame : frames) {
        const auto pings = gauge.measure(frame.bytes, now += 1000);
        gauge.answered(pings.value().before, now += 100);
        gauge.answered(pings->after, now += frame.tookMs);
        EXPECT_EQ(gauge.narrow(), frame.narrow) << "frame " << &frame - frames;
    }
}

TEST(LineGauge, SlowFramesMeanANarrowConnectionOnlyIfTheyQueued) {
    LineGauge gauge;
    uint32_t now = 0;
    for (uint32_t lineTrip : {83, 400}) { // 83: TCP has slowed down after a loss; 400: a router's queue is full
        for (int i = 0; i < 3; i++) {
            const auto pings = gauge.measure(300000, now += 1000);
            gauge.answered(pings.value().before, now += 80, 80);
            gauge.answered(pings->after, now += 1400, lineTrip);
        }
        EXPECT_EQ(gauge.narrow(), lineTrip == 400);
    }
}
