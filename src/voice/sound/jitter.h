// One speaker's jitter buffer: frames come as the network likes, blocks of sound leave evenly and as early as they can.
// Called by the mixer. Its only clock is the sound taken from it, so a drifting sound card is just more jitter. One
// thread at a time.
#pragma once
#include <array>
#include <deque>
#include <map>

#include "voice/sound/codec.h"

namespace sound {

// How long frames have been under way of late, and from that how long after its making a frame is best played.
// Times are samples. They count from the frame's number, so only their differences mean something.
class Transits {
public:
    void note(int64_t now, int64_t transit);
    void noteLoss(int64_t now);
    void resume(int64_t transit); // after a pause, in which the numbers may have stood still or begun again
    int64_t wanted() const { return lag; }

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

    // `barely`: the next block is just about to be taken. A little later, and this frame would have missed it.
    void put(uint32_t sequence, Coded frame, bool barely = false);
    uint32_t nextSequence() const { return newestSequence + 1; } // for frames that come without one

    bool take(std::span<int16_t, BLOCK> block); // false: silence, the block is untouched
    bool idle() const { return !speaking && held.empty() && ready.empty(); }
    int64_t sinceLastFrame() const { return clock - lastFrameAt; } // in samples

private:
    bool repeated(uint32_t sequence, const Coded& frame);
    int64_t numberOf(uint32_t sequence);
    int64_t excess() const;
    Samples produce();
    void giveUpWhatIsOld();
    Samples begin();
    Samples bridge();
    Samples retimed(Samples frame, int64_t excess);

    std::array<std::pair<uint32_t, size_t>, 256> arrivals{}; // the latest, and what tells their sound
    Decoder decoder;
    Transits transits;
    std::map<int64_t, Coded> held; // by number: a sequence number that neither wraps nor begins again
    Samples ready;                 // decoded, not yet taken
    int64_t clock = 0, lastFrameAt = 0;
    int64_t restUntil = 0;        // the clock until which a halt is made up for
    int64_t next = 0, newest = 0; // numbers: the frame to be played, the highest that came
    uint32_t newestSequence = 0;
    bool speaking = false;
    int guessed = 0;   // frames concealed in a row
    int untouched = 0; // frames since one was retimed
};

} // namespace sound
