#include "voice/pacing.h"

#include <algorithm>

static const unsigned long long MOST_BACKLOG = 512 << 10;
static const int MOST_DELAY_MS = 400;
static const uint32_t PROBE_MS = 2000;
static const double SAVED_MS = 250; // of a pause only so much can be spent afterwards
static const int STEP_DOWN = 10, STEP_UP = 2;

static double bytesIn(double ms, int kbps) { return ms * kbps / 8; }

void SharePacer::earn(int kbps, uint32_t now) {
    credit = kbps > 0 ? std::min(credit + bytesIn(now - earnedAt, kbps), bytesIn(SAVED_MS, kbps)) : 0;
    earnedAt = now;
}

bool SharePacer::mayLeave(const ShareLine& line, uint32_t now) {
    earn(line.kbps, now);
    // A frame that was never acknowledged looks late for ever, and only the next one can show that it is not so.
    bool late = line.delayMs > MOST_DELAY_MS && now - leftAt < PROBE_MS;
    bool may = credit >= 0 && line.backlog <= MOST_BACKLOG && !late;
    refused = refused || !may;
    return may;
}

// Quality gives way before smoothness does, and comes back slowly while there is room to spare.
void SharePacer::left(size_t bytes, const ShareLine& line, uint32_t now) {
    bool room = line.kbps <= 0 || credit >= bytesIn(SAVED_MS, line.kbps) / 2;
    int step = refused ? -STEP_DOWN : room ? STEP_UP : 0;
    level = std::clamp(level + step, WORST_QUALITY, line.kbps > 0 ? BEST_QUALITY : USUAL_QUALITY);
    credit -= double(bytes);
    leftAt = now;
    refused = false;
}
