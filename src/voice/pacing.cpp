#include "voice/pacing.h"

#include <algorithm>

static const unsigned long long MOST_BACKLOG = 512 << 10;
static const int MOST_DELAY_MS = 400;
static const uint32_t PROBE_MS = 2000;
static const double SAVED_MS = 250; // a longer pause doesn't save more bandwidth for later
static const int STEP_DOWN = 10, STEP_UP = 2;

static const double SPEECH_WAITS_MS = 60;  // voice can wait this long for a frame without an audible gap
static const double ONSET_WAITS_MS = 300;  // the first word after a pause can: it comes late, but complete
static const uint32_t SETTLED_MS = 400;    // without movement for this long, the viewers begin to read
static const double SHARP_STAYS_MS = 5000; // while I speak, no small change replaces a sharp picture for this long
static const int VOICE_KBPS = 100;         // including packet headers
static const double HEADROOM = 1.25;       // lets a queue in the network shrink

static double bytesIn(double ms, int kbps) { return ms * kbps / 8; }

void SharePacer::earn(int kbps, uint32_t now) {
    credit = kbps > 0 ? std::min(credit + bytesIn(now - earnedAt, kbps), bytesIn(SAVED_MS, kbps)) : 0;
    earnedAt = now;
}

void SharePacer::noteMovement(uint32_t now) {
    movedAt = now;
    hasMoved = true;
}

bool SharePacer::settled(uint32_t now) const { return now - movedAt >= SETTLED_MS; }

size_t SharePacer::mostBytes(const ShareLine& line, uint32_t now) const {
    const bool atRest = settled(now) && line.speech != Speech::SPEAKING;
    if (line.sharedKbps <= 0 || (atRest && line.speech == Speech::MUTED)) return SIZE_MAX;
    return size_t(bytesIn(atRest ? ONSET_WAITS_MS : SPEECH_WAITS_MS, line.sharedKbps));
}

// Returns the time to wait between the last frame and the next one.
double SharePacer::restMs(const ShareLine& line, uint32_t now) const {
    if (line.sharedKbps <= 0) return 0;
    // How long voice waited behind the last frame, and the time until that frame has left the network. Voice needs its
    // part of the speed, but frames always get a quarter.
    const double tookMs = double(lastBytes) / bytesIn(1, line.sharedKbps);
    const int spareKbps = std::max(line.sharedKbps - VOICE_KBPS, line.sharedKbps / 4 + 1);
    const double clearMs = double(lastBytes) / bytesIn(1, spareKbps) * HEADROOM;
    const bool sharp = !hasMoved && tookMs > 2 * SPEECH_WAITS_MS; // that frame was large, and nothing has moved since
    if (!sharp || line.speech == Speech::MUTED) return clearMs;
    // While I pause, sharp frames are so rare that my next word hardly ever has to wait for one.
    return std::max(clearMs, line.speech == Speech::SPEAKING ? SHARP_STAYS_MS : 5 * tookMs);
}

bool SharePacer::maySendFrame(const ShareLine& line, uint32_t now) {
    earn(line.kbps, now);
    // A frame that is never acknowledged looks late for ever, until another frame is sent and answered.
    bool late = line.delayMs > MOST_DELAY_MS && now - leftAt < PROBE_MS;
    bool may = credit >= 0 && line.backlog <= MOST_BACKLOG && !late && now - leftAt >= restMs(line, now);
    refused = refused || !may;
    return may;
}

// Reduces the quality before the frame rate, and raises it again slowly while there is bandwidth to spare.
void SharePacer::noteFrameSent(size_t bytes, const ShareLine& line, uint32_t now) {
    bool room = line.kbps <= 0 || credit >= bytesIn(SAVED_MS, line.kbps) / 2;
    int step = refused ? -STEP_DOWN : room ? STEP_UP : 0;
    level = std::clamp(level + step, WORST_QUALITY, line.kbps > 0 ? BEST_QUALITY : USUAL_QUALITY);
    credit -= double(bytes);
    leftAt = now;
    lastBytes = bytes;
    refused = hasMoved = false;
}
