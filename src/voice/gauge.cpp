#include "voice/gauge.h"

#include <algorithm>
#include <cmath>

static const uint32_t EVERY_MS = 500, LOST_MS = 10000, DAY_MS = 86400000;
static const int ASSUMED_KBPS = 1000, LEAST_KBPS = 100, MOST_KBPS = 1000000;

std::optional<LineGauge::Stamps> LineGauge::measure(size_t bytes, uint32_t now) {
    const bool tellsMore = bytes > 2 * frameBytes; // don't wait: the screen may stand still after this frame
    if (now - sentAt < (waiting ? LOST_MS : tellsMore ? 0 : EVERY_MS)) return std::nullopt;
    waiting = true;
    frameBytes = bytes;
    sentAt = begunAt = now;
    return stamps = {now - DAY_MS, now - 2 * DAY_MS};
}

void LineGauge::answered(uint32_t stamp, uint32_t now, std::optional<uint32_t> lineTrip) {
    if (!waiting) return;
    if (stamp == stamps.before) {
        begunAt = now;
        quickestTrip = std::min(now - sentAt, quickestTrip.value_or(UINT32_MAX));
    } else if (stamp == stamps.after) {
        waiting = false;
        const double tookMs = std::max(now - begunAt, 1u);
        sumBytes = sumBytes / 2 + double(frameBytes);
        sumMs = sumMs / 2 + tookMs;
        judge(tookMs, lineTrip);
    }
}

// While narrow() is true, frames are so small that they don't queue. Only a much higher speed shows that there is room.
void LineGauge::judge(double tookMs, std::optional<uint32_t> lineTrip) {
    constexpr double JAM_MS = 100;
    constexpr uint32_t QUEUE_MS = 20;
    constexpr double FIRST_WINDOW = 14000; // bytes that TCP sends after a pause, twice as many each round trip
    const double roundsMs = quickestTrip.value_or(0) * std::log2(1 + double(frameBytes) / FIRST_WINDOW);
    const double speed = double(frameBytes) / tookMs;
    const bool lineIsFree = lineTrip && quickestTrip && *lineTrip < *quickestTrip + QUEUE_MS;
    if (tookMs > roundsMs + JAM_MS && !lineIsFree) {
        jams++;
        jamSpeed = speed;
    } else if (!narrow() || speed > 4 * jamSpeed) {
        jams = 0;
    }
}

int LineGauge::kbps() const {
    return sumMs > 0 ? int(std::clamp<double>(sumBytes * 8 / sumMs, LEAST_KBPS, MOST_KBPS)) : ASSUMED_KBPS;
}

int LineGauge::delayMs(uint32_t now) const {
    return waiting ? std::max(0, int(now - sentAt - quickestTrip.value_or(0))) : 0;
}
