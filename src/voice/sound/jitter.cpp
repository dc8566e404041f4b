#include "voice/sound/jitter.h"

#include <algorithm>
#include <utility>

#include "voice/sound/gate.h"
#include "voice/sound/retime.h"

namespace sound {

// ---- how long to wait ----

static const int MEMORY = 5 * RATE;          // a slow frame makes the delay longer for this time
static const size_t FEWEST = 50, MOST = 300; // number of transits to remember
static const int LONGEST_WAIT = 5 * FRAME;   // more delay than the quickest frames need, to wait for the slow ones

void Transits::note(int64_t now, int64_t transit) {
    // The route has become shorter, or my playback was stuck. Moves the older transits, or they would all look late.
    if (transit < quickest) moveBy(transit - quickest);
    recent.push_back({now, transit});
    while (recent.size() > MOST || (recent.size() > FEWEST && now - recent.front().at > MEMORY)) recent.pop_front();
    while (!losses.empty() && now - losses.front() > MEMORY) losses.pop_front();

    const std::vector<int64_t> all = sorted();
    const int64_t slowest = all[all.size() - 1 - all.size() / 100]; // but 1 % may be late: no delay for rare hiccups
    const int64_t forCopy = losses.size() >= 2 ? FRAME : 0;         // the next frame has a copy of a lost one
    quickest = all.front();
    lag = std::min(slowest + forCopy, quickest + LONGEST_WAIT);
}

void Transits::noteLoss(int64_t now) { losses.push_back(now); }

// An unusual transit after a pause says nothing about the network. Moves the old transits to the new one, which keeps
// the differences between them.
void Transits::resume(int64_t transit) {
    const std::vector<int64_t> all = sorted();
    if (all.empty() || (transit >= all.front() - BLOCK && transit <= all.back() + BLOCK)) return;
    moveBy(transit - all[all.size() / 2]);
}

void Transits::moveBy(int64_t change) {
    for (Entry& entry : recent) entry.transit += change;
    quickest += change;
}

std::vector<int64_t> Transits::sorted() const {
    std::vector<int64_t> all;
    all.reserve(recent.size());
    for (const Entry& entry : recent) all.push_back(entry.transit);
    std::sort(all.begin(), all.end());
    return all;
}

// ---- frames arrive ----

static const int MOST_GUESSED = 5; // frames; if more are missing in a row, the speaker has paused

// A speaker who leaves and comes back may begin with any sequence number. Such a frame just gets the next number.
int64_t JitterBuffer::numberOf(uint32_t sequence) {
    constexpr int LONGEST_PAUSE = 3600 * (RATE / FRAME), STRAGGLERS_END = 300 * MS;
    int step = int32_t(sequence - newestSequence);
    const bool leapt = step > (idle() ? LONGEST_PAUSE : MOST_HELD);
    const bool begunAgain = step < -MOST_HELD || (step <= 0 && sinceLastFrame() > STRAGGLERS_END);
    if (!newest) step = MOST_HELD + 1; // the first frame; smaller numbers are left for those that it has overtaken
    else if (leapt || begunAgain) step = 1;
    if (step <= 0) return newest + step;
    newestSequence = sequence;
    return newest += step;
}

// A frame may arrive twice, by datagram and through the session, and the second time long after it was played. The
// sequence number is not enough to recognise it, because a speaker may start again with the same numbers.
bool JitterBuffer::repeated(uint32_t sequence, const Coded& frame) {
    const std::pair now(sequence, std::hash<std::string>()(frame.bytes));
    return std::exchange(arrivals[sequence % arrivals.size()], now) == now;
}

void JitterBuffer::put(uint32_t sequence, Coded frame, bool barely) {
    if (repeated(sequence, frame)) return;
    const int64_t number = numberOf(sequence), transit = clock + (barely ? BLOCK : 0) - number * FRAME;
    if (idle() && number >= next) transits.resume(transit);
    transits.note(clock, transit);
    if (number < next) return; // too late; its transit makes the delay longer for the next ones
    lastFrameAt = clock;
    held.emplace(number, std::move(frame));
    if (held.size() <= MOST_HELD) return;
    held.erase(held.begin());
    next = held.begin()->first;
}

// ---- sound is taken ----

bool JitterBuffer::take(std::span<int16_t, BLOCK> block) {
    while (ready.size() < BLOCK) {
        const Samples more = nextSamples();
        if (more.empty()) break;
        ready.insert(ready.end(), more.begin(), more.end());
    }
    clock += BLOCK;
    if (ready.empty()) return false;
    if (ready.size() < BLOCK) ready.resize(BLOCK); // silence, because a pause begins
    std::copy_n(ready.begin(), BLOCK, block.begin());
    ready.erase(ready.begin(), ready.begin() + BLOCK);
    return true;
}

// Returns how much later than wanted the next frame would be heard, in samples.
int64_t JitterBuffer::excess() const { return clock + int64_t(ready.size()) - next * FRAME - transits.wanted(); }

// Returns the next piece of sound, or nothing in a pause.
Samples JitterBuffer::nextSamples() {
    if (!speaking) return startAfterPause();
    if (held.empty()) return concealMissing();
    skipOldFrames();

    // Skip missing frames whose time has passed.
    const int64_t first = held.begin()->first;
    if (first > next && excess() >= 0) transits.noteLoss(clock);
    while (first > next && excess() >= FRAME) next++;
    if (first > next && excess() < 0) return concealMissing(); // the missing frame may still arrive

    const int64_t over = excess();
    if (first > ++next) return concealMissing(); // the frame after the missing one is missing, too
    concealedInRow = 0;
    if (first == next) return decoder.rebuild(held.begin()->second); // it has a copy of the missing one
    return retimed(decoder.decode(held.extract(first).mapped()), over);
}

// After a long halt of playback or of the network, so much sound is waiting that playing it a little faster would take
// too long. Skips to the newest frames, and for half a second more, in which others may still arrive late.
void JitterBuffer::skipOldFrames() {
    constexpr int64_t TOO_MUCH = 30 * FRAME, REST = 3 * FRAME, COMING_IN = RATE / 2;
    if (excess() < (clock < catchingUpUntil ? REST : TOO_MUCH)) return;
    if (excess() >= TOO_MUCH) catchingUpUntil = clock + COMING_IN;
    next = std::min(next + excess() / FRAME, held.rbegin()->first);
    held.erase(held.begin(), held.lower_bound(next));
}

// Begins to play after a pause, once the first frame has waited for the usual delay. That frame is never skipped.
Samples JitterBuffer::startAfterPause() {
    if (held.empty()) return {};
    const int64_t before = std::exchange(next, held.begin()->first);
    speaking = excess() >= 0;
    if (speaking) return nextSamples();
    next = before; // an earlier frame may still arrive
    return {};
}

Samples JitterBuffer::concealMissing() {
    speaking = ++concealedInRow <= MOST_GUESSED;
    return speaking ? decoder.conceal() : Samples();
}

// Makes the frame shorter or longer to bring `excess` nearer to 0. Nobody hears that in a pause. Speech is changed at
// most in every fourth frame, and only where it repeats itself; far behind, it is shortened anyway.
Samples JitterBuffer::retimed(Samples frame, int64_t excess) {
    constexpr float QUIET_DB = -48, ALIKE = 0.9f;
    constexpr int EVERY = 4, FAR_BEHIND = 10 * FRAME;
    framesSinceRetiming = std::min(framesSinceRetiming + 1, EVERY);
    if (excess >= 0 && excess < SHORTEST_PERIOD) return frame;

    const bool quiet = levelOf(frame) < QUIET_DB, hurry = excess >= FAR_BEHIND;
    int period = int(std::clamp<int64_t>(std::abs(excess), SHORTEST_PERIOD, LONGEST_PERIOD));
    if (!quiet) {
        if (framesSinceRetiming < EVERY && !hurry) return frame;
        const Period best = periodOf(frame, excess < 0 ? LONGEST_PERIOD : period);
        if (!best.samples || (best.likeness < ALIKE && !hurry)) return frame;
        period = best.samples;
    }
    framesSinceRetiming = 0;
    if (excess < 0) lengthen(frame, period);
    else shorten(frame, period);
    return frame;
}

} // namespace sound
