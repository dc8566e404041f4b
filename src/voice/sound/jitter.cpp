#include "voice/sound/jitter.h"

#include <algorithm>
#include <utility>

#include "voice/sound/gate.h"
#include "voice/sound/retime.h"

namespace sound {

// ---- how long to wait ----

static const int MEMORY = 5 * RATE;          // a network that has calmed down is believed after this long
static const size_t FEWEST = 50, MOST = 300; // transits that are remembered
static const int LONGEST_WAIT = 5 * FRAME;   // for stragglers, after the quickest frames

void Transits::note(int64_t now, int64_t transit) {
    // Quicker than ever: the way has become shorter, or my own loudspeakers have stalled. Neither makes a frame late.
    if (transit < quickest) moveBy(transit - quickest);
    recent.push_back({now, transit});
    while (recent.size() > MOST || (recent.size() > FEWEST && now - recent.front().at > MEMORY)) recent.pop_front();
    while (!losses.empty() && now - losses.front() > MEMORY) losses.pop_front();

    const std::vector<int64_t> all = sorted();
    const int64_t slowest = all[all.size() - 1 - all.size() / 100]; // one hiccup is concealed, not waited for
    const int64_t forCopy = losses.size() >= 2 ? FRAME : 0;         // a lost frame's copy is in the next one
    quickest = all.front();
    lag = std::min(slowest + forCopy, quickest + LONGEST_WAIT);
}

void Transits::noteLoss(int64_t now) { losses.push_back(now); }

// A transit unlike the others says nothing about the network then. The jitter is kept, and moved to where frames are
// now.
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

// ---- frames come ----

static const int MOST_GUESSED = 5; // frames; then the speaker has paused

int64_t JitterBuffer::numberOf(uint32_t sequence) {
    constexpr int LONGEST_PAUSE = 3600 * (RATE / FRAME), STRAGGLERS_END = 300 * MS;
    int step = int32_t(sequence - newestSequence);
    const bool leapt = step > (idle() ? LONGEST_PAUSE : MOST_HELD);
    const bool begunAgain = step < -MOST_HELD || (step <= 0 && sinceLastFrame() > STRAGGLERS_END);
    if (!newest) step = MOST_HELD + 1; // the first of all; there is room for those that it has overtaken
    else if (leapt || begunAgain) step = 1;
    if (step <= 0) return newest + step;
    newestSequence = sequence;
    return newest += step;
}

// A frame may come both by datagram and through the session, and the slower one long after it was played. Its number
// alone does not tell: a speaker may begin again.
bool JitterBuffer::repeated(uint32_t sequence, const Coded& frame) {
    const std::pair now(sequence, std::hash<std::string>()(frame.bytes));
    return std::exchange(arrivals[sequence % arrivals.size()], now) == now;
}

void JitterBuffer::put(uint32_t sequence, Coded frame, bool barely) {
    if (repeated(sequence, frame)) return;
    const int64_t number = numberOf(sequence), transit = clock + (barely ? BLOCK : 0) - number * FRAME;
    if (idle() && number >= next) transits.resume(transit);
    transits.note(clock, transit);
    if (number < next) return; // too late; the next like it is waited for
    lastFrameAt = clock;
    held.emplace(number, std::move(frame));
    if (held.size() <= MOST_HELD) return;
    held.erase(held.begin());
    next = held.begin()->first;
}

// ---- sound leaves ----

bool JitterBuffer::take(std::span<int16_t, BLOCK> block) {
    while (ready.size() < BLOCK) {
        const Samples more = produce();
        if (more.empty()) break;
        ready.insert(ready.end(), more.begin(), more.end());
    }
    clock += BLOCK;
    if (ready.empty()) return false;
    if (ready.size() < BLOCK) ready.resize(BLOCK);
    std::copy_n(ready.begin(), BLOCK, block.begin());
    ready.erase(ready.begin(), ready.begin() + BLOCK);
    return true;
}

// How much later than wanted the next frame would be heard.
int64_t JitterBuffer::excess() const { return clock + int64_t(ready.size()) - next * FRAME - transits.wanted(); }

// Nothing when there is nothing to say yet.
Samples JitterBuffer::produce() {
    if (!speaking) return begin();
    if (held.empty()) return bridge();
    giveUpWhatIsOld();

    // Missing frames whose time has gone by meanwhile are not made up for.
    const int64_t first = held.begin()->first;
    if (first > next && excess() >= 0) transits.noteLoss(clock);
    while (first > next && excess() >= FRAME) next++;
    if (first > next && excess() < 0) return bridge(); // it may still come

    const int64_t over = excess();
    if (first > ++next) return bridge();
    guessed = 0;
    if (first == next) return decoder.rebuild(held.begin()->second);
    return retimed(decoder.decode(held.extract(first).mapped()), over);
}

// After a halt of many seconds, mine or the network's, it would take too long to hurry through what has waited. The
// rest of it may still be coming in.
void JitterBuffer::giveUpWhatIsOld() {
    constexpr int64_t TOO_MUCH = 30 * FRAME, REST = 3 * FRAME, COMING_IN = RATE / 2;
    if (excess() < (clock < restUntil ? REST : TOO_MUCH)) return;
    if (excess() >= TOO_MUCH) restUntil = clock + COMING_IN;
    next = std::min(next + excess() / FRAME, held.rbegin()->first);
    held.erase(held.begin(), held.lower_bound(next));
}

// The first frame after a pause waits its time like all the others, and is never skipped.
Samples JitterBuffer::begin() {
    if (held.empty()) return {};
    const int64_t before = std::exchange(next, held.begin()->first);
    speaking = excess() >= 0;
    if (speaking) return produce();
    next = before; // one that it has overtaken is still welcome
    return {};
}

Samples JitterBuffer::bridge() {
    speaking = ++guessed <= MOST_GUESSED;
    return speaking ? decoder.conceal() : Samples();
}

// Pauses take any change. Speech takes one now and then, where it repeats itself; far behind, it is hurried anyway.
Samples JitterBuffer::retimed(Samples frame, int64_t excess) {
    constexpr float QUIET_DB = -48, ALIKE = 0.9f;
    constexpr int EVERY = 4, FAR_BEHIND = 10 * FRAME;
    untouched = std::min(untouched + 1, EVERY);
    if (excess >= 0 && excess < SHORTEST_PERIOD) return frame;

    const bool quiet = levelOf(frame) < QUIET_DB, hurry = excess >= FAR_BEHIND;
    int period = int(std::clamp<int64_t>(std::abs(excess), SHORTEST_PERIOD, LONGEST_PERIOD));
    if (!quiet) {
        if (untouched < EVERY && !hurry) return frame;
        const Period best = periodOf(frame, excess < 0 ? LONGEST_PERIOD : period);
        if (!best.samples || (best.likeness < ALIKE && !hurry)) return frame;
        period = best.samples;
    }
    untouched = 0;
    if (excess < 0) lengthen(frame, period);
    else shorten(frame, period);
    return frame;
}

} // namespace sound
