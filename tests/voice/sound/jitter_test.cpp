// The jitter buffer and the mixer, with frames that arrive exactly when the test says.
#include <gtest/gtest.h>

#include "canvas.h"
#include "voice/sound/gate.h"
#include "voice/sound/line.h"
#include "voice/sound/mixer.h"

using namespace sound;

namespace {

// Returns a frame whose samples all have this value, so that it can be recognised in what is heard.
Coded marked(int value) {
    // The first 4 bytes are a header that begins with the first sample, low byte first: 1000
    // becomes E8 03. The other 160 bytes are codes. With step index 0 a zero code changes nothing,
    // so the whole frame keeps the value.
    std::string bytes(164, 0);
    bytes[0] = char(value);
    bytes[1] = char(value >> 8);
    return {bytes, false};
}

// A speaker whose frames are numbered in the order of speaking.
struct Talk {
    // Silence is 0 and becomes negative when this is subtracted, which keeps it apart from frame
    // 0. Samples have 16 bits, so a talk can have at most 31768 frames.
    static constexpr int FIRST_MARK = 1000;
    std::vector<Arrival> frames;
    std::vector<double> spokenAt;
    double now = 3;

    // A frame arrives when it is complete, frameMs after its beginning was spoken. Its mark counts
    // on through all calls, whatever the sequence numbers do; these may wrap.
    Talk& says(int count, uint32_t sequence, double frameMs = 20) {
        while (count--) {
            frames.push_back({now + frameMs, sequence++, marked(FIRST_MARK + int(spokenAt.size()))});
            spokenAt.push_back(now);
            now += frameMs;
        }
        return *this;
    }
    // A negative value sets the clock back: the next frames then count as spoken earlier, and
    // tests use this to make them overdue.
    Talk& pauses(double ms) {
        now += ms;
        return *this;
    }

    // Returns for each frame the milliseconds from mouth to ear, or -1 if it was not heard.
    std::vector<double> delays() {
        // The extra 1500 ms let the last frames be heard even if they are late.
        const Samples heard = listen(frames, int(now) + 1500);
        std::vector<double> all(spokenAt.size(), -1);
        int last = 0;
        // Looks at each sample: the first one with a new mark gives that frame's delay, and
        // negative numbers are silence. The variable last is only moved forward, inside the second
        // condition.
        for (size_t i = 0; i < heard.size(); i++) {
            const int n = heard[i] - FIRST_MARK;
            if (n >= 0 && n < last) {
                ADD_FAILURE() << "frame " << n << " after " << last;
                // Ends the loop, so that one wrong order is reported once and not for each sample.
                i = heard.size();
            } else if (n >= 0 && all[size_t(last = n)] < 0) {
                all[size_t(n)] = double(i) / MS - spokenAt[size_t(n)];
            } else if (n < 0 && last + 1 < int(all.size()) && all[0] >= 0) {
                // Silence counts only after frame 0 was heard and before the last frame begins, so
                // neither the initial wait nor the end of the recording is included.
                silentMs += 1.0 / MS;
            }
        }
        return all;
    }
    // Filled by delays(), which adds to it: read it afterwards, and call delays() once for each
    // Talk.
    double silentMs = 0; // between the first frame and the last
};

// Since Talk starts at 3 ms, its first frame is complete at 23 and is taken in by the block at 30.
// So 27 of the 37 ms have passed before the buffer adds any delay.
const double CLEAN_MS = 37; // the frame itself, the wait for the next block, the margin, and what retiming leaves over

} // namespace

TEST(Jitter, FramesPlayWithoutDelayWhateverTheirNumbers) {
    // Each case says 60 frames, pauses, and says 60 more. Numbers that go on without a gap start
    // at first + 60; numbers that count the pause add one for each 20 ms, so 800 ms give 60 + 40 =
    // 100. In the wrapping case 32 frames use up the range, and the next 28 have the numbers 0 to
    // 27.
    const struct {
        const char* what;
        uint32_t first;
        int pauseMs;
        uint32_t then;
    } cases[] = {
        {"no pause", 7, 0, 67},
        {"the numbers wrap", 0xFFFFFFE0, 0, 28},
        {"they go on in a pause", 0, 800, 100},
        {"they go on in a long pause", 0, 20000, 1060},
        {"they stand still in a pause", 0, 800, 60},
        {"they begin again", 5000, 500, 0},
        {"they begin again, not far back", 0, 500, 30},
        {"they begin again without a pause", 5000, 0, 0},
        {"they leap without a pause", 0, 0, 90000},
        {"they leap half way round", 0, 300, 0x80000030},
    };
    for (const auto& c : cases) {
        Talk talk;
        const std::vector<double> delays = talk.says(60, c.first).pauses(c.pauseMs).says(60, c.then).delays();
        // A frame that was not heard has -1, so this bound also shows that none is missing. Less
        // than 20 is impossible for a heard frame, which arrives only when it is complete.
        EXPECT_GE(std::ranges::min(delays), 20) << c.what;
        EXPECT_LE(std::ranges::max(delays), CLEAN_MS) << c.what;
        EXPECT_NEAR(talk.silentMs, c.pauseMs, 1) << c.what;
    }
}

TEST(Jitter, DriftingClocksChangeNothing) {
    for (double frameMs : {19.96, 20.04}) { // a minute of this is like ten minutes with two poor sound cards
        Talk talk;
        // Over 3000 frames the 0.04 ms add up to 120 ms. Without correction, the short frames
        // would pile up and raise the delay by that much, and the long ones would run out and
        // leave silence.
        const std::vector<double> delays = talk.says(3000, 0, frameMs).delays();
        EXPECT_GE(std::ranges::min(delays), 19) << frameMs;
        EXPECT_LE(delays.back(), CLEAN_MS + 10) << frameMs;
        EXPECT_EQ(talk.silentMs, 0) << frameMs;
    }
}

TEST(Jitter, TheDelayFollowsTheNetworkUpAndDown) {
    Talk talk;
    talk.says(900, 0);
    // No frame is lost, so indexes still equal marks. Up to 10 s each arrival is 0 to 60 ms late,
    // enough to overtake its neighbours; the last 8 s are punctual, which gives the delay time to
    // shrink.
    talk.frames = spoilt(talk.frames, 0, 60, 10000);
    // The copies have the same times and numbers as the originals. They must neither be heard
    // again nor change the delay.
    const std::vector<Arrival> twice(talk.frames.begin(), talk.frames.begin() + 400);
    talk.frames.insert(talk.frames.end(), twice.begin(), twice.end());
    const std::vector<double> delays = talk.delays();
    EXPECT_EQ(std::count(delays.begin() + 50, delays.end(), -1), 0) << "after a second the buffer waits long enough";
    EXPECT_LE(std::ranges::max(delays), CLEAN_MS + 70);
    EXPECT_LE(delays.back(), CLEAN_MS);
}

TEST(Jitter, FramesThatArriveOnTwoRoutesPlayOnce) {
    Talk talk;
    talk.says(400, 0);
    for (size_t n = 100; n < 250; n++) {
        talk.frames.push_back(talk.frames[n]);
        // The last copy is 1490 ms late, long after its original was played. If copies counted as
        // late frames, the delay would rise above CLEAN_MS.
        talk.frames.back().ms += double(10 * (n - 100)); // the second route falls behind
    }
    EXPECT_LE(std::ranges::max(talk.delays()), CLEAN_MS);
    EXPECT_EQ(talk.silentMs, 0);
}

TEST(Jitter, FramesFromAStalledSessionPlayAndTheDelayIsCaughtUp) {
    Talk talk;
    talk.says(600, 0);
    // 25 frames, half a second of speech, arrive together with frame 125. The stable sort in
    // listen() keeps them in order. Frame 225 is spoken two seconds after the stall, when most of
    // the delay must be gone.
    for (size_t n = 100; n < 125; n++) talk.frames[n].ms = talk.frames[125].ms;
    const std::vector<double> delays = talk.delays();
    EXPECT_GE(std::ranges::min(delays), 20);
    EXPECT_LE(delays[225], CLEAN_MS + 100);
    EXPECT_LE(delays.back(), CLEAN_MS);
}

TEST(Jitter, AStallOfTheLoudspeakersDoesNotCountAsJitter) {
    Talk talk; // the listener's clock stands still for 80 ms, while four frames arrive
    talk.says(100, 0).pauses(-80).says(100, 100);
    // Setting the clock back would make frames 100 to 102 arrive before frame 99. They get its
    // time, 2003 ms, and so keep their order.
    for (size_t n = 100; n < 104; n++) talk.frames[n].ms = talk.frames[99].ms;
    EXPECT_LE(talk.delays()[150], CLEAN_MS);
    EXPECT_EQ(talk.silentMs, 0);
}

TEST(Jitter, AfterAStallOfManySecondsTheVoiceIsOnTimeWithinOneSecond) {
    for (double step : {0, 1}) { // the network delivers the waiting frames all together, or one by one
        Talk talk;
        talk.says(100, 0).pauses(-8000).says(700, 100);
        // Must run upwards, since each time depends on the corrected one before it. With step 0,
        // frames 100 to 499 all arrive at 2003 ms, and frame 550 follows 1020 ms later. With step
        // 1 the backlog ends at frame 520.
        for (size_t n = 100; n < 800; n++)
            talk.frames[n].ms = std::max(talk.frames[n].ms, talk.frames[n - 1].ms + step);
        const std::vector<double> delays = talk.delays();
        // Frames that were skipped to catch up have -1 and do not count as late.
        const auto late = std::count_if(delays.begin() + 550, delays.end(), [](double ms) { return ms > CLEAN_MS; });
        EXPECT_EQ(late, 0) << step;
    }
}

TEST(Jitter, LostFramesAreRebuiltFromTheirCopies) {
    const Samples speech = samplesOf(standin::murmur(8, 0));
    auto heard = [&](const std::vector<Arrival>& frames) {
        return typical(compare(speech, listen(frames, 8500), 1000, 8000));
    };
    const std::vector<Arrival> frames = spoken(speech);
    const Match clean = heard(frames), rebuilt = heard(spoilt(frames, 10, 60));
    // The dice start alike in each call and both lists have the same length, so the same frames
    // are lost as above. Only the error correction differs.
    const Match concealed = heard(spoilt(spoken(speech, false), 10, 60));
    EXPECT_GT(clean.likeness, 0.99);
    EXPECT_GT(rebuilt.likeness, 0.97);
    // Compares what is missing from full likeness: if concealment reaches 0.95, rebuilding must
    // get above 0.965.
    EXPECT_LT(1 - rebuilt.likeness, (1 - concealed.likeness) * 0.7);
    EXPECT_LE(rebuilt.delayMs, clean.delayMs + 95);
}

TEST(Jitter, TheFirstSyllableAfterAPauseIsWhole) {
    const Samples speech = samplesOf(standin::murmur(3.2, 1)); // its second phrase begins at 2.6 s
    Encoder encoder;
    Gate gate;
    std::vector<Arrival> frames;
    for (uint32_t n = 0; (n + 1) * FRAME <= speech.size(); n++) {
        const std::span<const int16_t> frame(&speech[n * FRAME], FRAME);
        // The number n counts on while the gate is closed, so the buffer sees a gap as long as the
        // pause. Each frame arrives 5 ms after it is complete.
        if (gate.byVoice(levelOf(frame), -50)) frames.push_back({20.0 * n + 25, n, {encoder.encode(frame, 48)}});
    }
    ASSERT_LT(frames.size(), speech.size() / FRAME - 5) << "nothing is sent in the pause";
    const Samples heard = listen(frames, 3600);
    // The range holds exactly one piece of 500 ms, around the beginning of the phrase.
    const Match match = typical(compare(speech, heard, 2550, 3050));
    EXPECT_GT(match.likeness, 0.98);
    // Likeness hardly depends on volume, so the level of the first 60 ms is compared separately,
    // shifted by the delay that was found.
    EXPECT_NEAR(levelOf({&heard[size_t(2600 + match.delayMs) * MS], 60 * MS}), levelOf({&speech[2600 * MS], 60 * MS}),
                2);
}

// ---- the mixer ----

TEST(Mixer, AddsEachVoiceAtItsVolumeAndKnowsWhoSpeaks) {
    Mixer mixer;
    mixer.addVoiceFrame(1, 7, marked(1000));
    mixer.addVoiceFrame(2, std::nullopt, marked(30000));
    mixer.addVoiceFrame(3, 0, marked(5000));
    mixer.addVoiceFrame(4, 0, {"no frame", false});
    auto beep = std::make_shared<Samples>(BLOCK + 1, int16_t(100));
    mixer.play(beep, 0.5f);
    mixer.play(beep, 0.5f); // a burst of messages is not louder than one
    // addTo() adds to what is there, so each block starts from zero.
    auto next = [&] {
        Sum sum{};
        mixer.addTo(sum, [](long long uid) { return uid == 1 ? 0.5f : uid == 2 ? 2.0f : 0.0f; });
        return sum;
    };
    // The second voice gives 30000 * 2 = 60000, more than 16 bits hold: the sum must not be
    // limited here. The beep counts once, 100 * 0.5.
    EXPECT_EQ(next()[0], 500 + 60000 + 50);
    // The beep has one sample more than a block, so it ends at index 0 of this block and is absent
    // at index 1.
    EXPECT_EQ(next()[1], 500 + 60000);
    // After 24 blocks, 240 ms, the sound is over but the speakers still count as speaking, even at
    // volume 0. Two blocks later they no longer do.
    for (int i = 0; i < 22; i++) next();
    EXPECT_TRUE(mixer.silent());
    EXPECT_TRUE(mixer.speaking(1) && mixer.speaking(3));
    EXPECT_FALSE(mixer.speaking(4));
    next();
    next();
    EXPECT_FALSE(mixer.speaking(1));
}

TEST(Mixer, AThousandSpeakersWithRandomBytesLeaveRoomForTheNext) {
    std::minstd_rand dice;
    Mixer mixer;
    auto block = [&] {
        Sum sum{};
        mixer.addTo(sum, [](long long) { return 2.0f; });
    };
    for (int i = 0; i < 20000; i++) {
        const size_t sizes[] = {0, 1, 3, 164, 244, dice() % 200, dice() % 3000};
        std::string bytes(sizes[dice() % std::size(sizes)], 0);
        for (size_t k = 0; k < std::min<size_t>(bytes.size(), 60); k++) bytes[k] = char(dice());
        // Half of the numbers are spread over almost all 32 bits, the others are below 100, so
        // that both leaps and repetitions occur.
        const uint32_t sequence = uint32_t(dice() % 2 ? dice() * 2 : dice() % 100);
        // Odd rounds choose among 1000 speakers, even ones among 3, so that some get very many
        // frames.
        mixer.addVoiceFrame((long long)(dice() % (i % 2 ? 1000 : 3)), sequence, {bytes, dice() % 2 == 0});
        if (i % 500 == 0) block();
    }
    // This is 40 seconds of sound with no block taken out, yet fewer than 300 blocks, 3 seconds,
    // may remain.
    for (uint32_t n = 0; n < 2000; n++) mixer.addVoiceFrame(1, n, marked(1000));
    size_t speaking = 0;
    for (long long uid = 0; uid < 1000; uid++) speaking += mixer.speaking(uid);
    EXPECT_EQ(speaking, Mixer::MOST_SPEAKERS);

    int blocks = 0;
    for (; !mixer.silent() && blocks < 1000; blocks++) block();
    EXPECT_LT(blocks, 300) << "only a moment of sound is stored";
    mixer.addVoiceFrame(5000, 0, marked(1000));
    EXPECT_TRUE(mixer.speaking(5000));
}

TEST(Adpcm, DecodesTheLowHalfFirstAndFillsAFrame) {
    for (size_t size : {160, 240}) {
        // From 100 with a step of 7: +11, then with a step of 16: -(2 + 8).
        const Samples out = Decoder().decode({std::string("\x64\0\0\0\xA7", 5) + std::string(size - 1, 0), false});
        // Both sizes fill the same frame, so each of the 2 * size codes covers this many samples.
        const size_t each = FRAME / 2 / size;
        ASSERT_EQ(out.size(), size_t(FRAME));
        EXPECT_EQ(out[each - 1], 111);
        EXPECT_EQ(out[each], 101);
    }
}
