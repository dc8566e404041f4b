// Which frames of the microphone are sent.
#include <cmath>
#include <numbers>

#include <gtest/gtest.h>

#include "voice/sound/gate.h"

using namespace sound;

TEST(Gate, StaysOpenAfterSpeechAndAfterTheKey) {
    Gate gate;
    // Counts the frames until the gate shuts, up to 100, so that a gate stuck open can't loop
    // forever.
    auto framesOpen = [](auto ask) {
        int count = 0;
        while (count < 100 && ask()) count++;
        return count;
    };
    // Just below the threshold of -50, which itself still opens the gate.
    auto quiet = [&] { return gate.byVoice(-50.1f, -50); };
    EXPECT_FALSE(quiet());
    EXPECT_TRUE(gate.byVoice(-50, -50));
    EXPECT_EQ(framesOpen(quiet), 15);

    gate.byVoice(0, -50);
    // Drops the 15 frames that would otherwise follow speech.
    gate.shut(); // muted in the middle of a word
    EXPECT_FALSE(quiet());

    EXPECT_TRUE(gate.byKey(true));
    EXPECT_EQ(framesOpen([&] { return gate.byKey(false); }), 1);
}

TEST(Gate, AConstantOffsetIsSilentAndALoudSignalDoesNotWrap) {
    Preamp preamp;
    Samples frame;
    // The offset is removed over several frames, so only the last is measured.
    for (int i = 0; i < 10; i++) preamp.apply(frame = Samples(FRAME, 2000), 1);
    EXPECT_LT(levelOf(frame), -80);

    // Doubled, 30000 exceeds 16 bits and must stop at 32767; wrapped, it would become -5536.
    for (size_t i = 0; i < FRAME; i++) frame[i] = i % 2 ? 30000 : -30000;
    preamp.apply(frame, 2);
    EXPECT_NEAR(levelOf(frame), 0, 0.01);
    EXPECT_EQ(frame.back(), 32767);
}

TEST(Gate, MainsHumIsFilteredAndADeepVoiceIsNot) {
    for (const auto& [hertz, from, to] :
         {std::tuple{50, -90, -65}, {60, -90, -60}, {120, -47, -44}, {1000, -46, -44}}) {
        Ear ear;
        float level = 0;
        for (int n = 0; n < 50; n++) {
            Samples frame(FRAME);
            // A peak of 261 out of 32768 is -42 dB, and a sine's effective level lies 3 dB lower.
            // The phase runs on across frames, as a jump would add other frequencies.
            for (int i = 0; i < int(FRAME); i++) // at -45 dB
                frame[size_t(i)] =
                    int16_t(std::lround(261 * std::sin(2 * std::numbers::pi * hertz * (n * int(FRAME) + i) / RATE)));
            level = ear.levelOf(frame);
        }
        EXPECT_TRUE(level >= float(from) && level <= float(to)) << hertz << " Hz: " << level;
    }
}
