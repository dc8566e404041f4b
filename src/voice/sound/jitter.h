// The jitter buffer of one speaker: frames arrive irregularly, and are played evenly with as little delay as possible.
// It measures time by the sound that is taken from it, so a sound card that runs too fast or too slow is just jitter.
// Called by the mixer. One thread at a time.
#pragma once
#include <array>
#include <deque>
#include <map>

#include "voice/sound/codec.h"

namespace sound {

// Remembers how long the latest frames took to arrive, and tells how long after its recording a frame should be played.
// A transit is the time of arrival minus the frame's own place in time (its number times FRAME), in samples. The two
// clocks differ, so only differences between transits have a meaning.
class Transits {
public:
    void note(int64_t now, int64_t transit);
    void noteLoss(int64_t now);
    void resume(int64_t transit);          // after a pause, in which the numbers may have stood still or started again
    int64_t wanted() const { return lag; } // the transit at which frames should be played

private:
    struct Entry {
        int64_t at, transit;
    };
    std::vector<int64_t> sorted() const;
    void moveBy(int64_t change);
    std::deque<Entry> recent;
    std::deque<int64_t> losses;
    int64_t quickest = 0, lag = 0;
};

class JitterBuffer {
public:
    static constexpr int MOST_HELD = 50; // frames

    // `barely`: the next block is about to be taken, so the frame only just arrives in time for it.
    void put(uint32_t sequence, Coded frame, bool barely = false);
    uint32_t nextSequence() const { return newestSequence + 1; } // for frames without a number

    bool take(std::span<int16_t, BLOCK> block); // false: silence, and `block` is unchanged
    bool idle() const { return !speaking && held.empty() && ready.empty(); }
    int64_t sinceLastFrame() const { return clock - lastFrameAt; } // in samples

private:
    bool repeated(uint32_t sequence, const Coded& frame);
    int64_t numberOf(uint32_t sequence);
    int64_t excess() const;
    Samples nextSamples();
    void skipOldFrames();
    Samples startAfterPause();
    Samples concealMissing();
    Samples retimed(Samples frame, int64_t excess);

    std::array<std::pair<uint32_t, size_t>, 256> arrivals{}; // sequence number and hash of the latest frames
    Decoder decoder;
    Transits transits;
    std::map<int64_t, Coded> held;      // frames by number: the sequence number, but it neither wraps nor starts again
    Samples ready;                      // decoded, but not taken yet
    int64_t clock = 0, lastFrameAt = 0; // in samples taken
    int64_t catchingUpUntil = 0;        // until then, frames may still arrive late after a long halt
    int64_t next = 0, newest = 0;       // numbers of the next frame to play, and of the newest one received
    uint32_t newestSequence = 0;
    bool speaking = false;
    int concealedInRow = 0;      // frames
    int framesSinceRetiming = 0; // since one was made longer or shorter
};

} // namespace sound
