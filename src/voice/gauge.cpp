#include "voice/gauge.h"

#include <algorithm>

static const uint32_t EVERY_MS = 500, LOST_MS = 10000, DAY_MS = 86400000;
static const int ASSUMED_KBPS = 1000, LEAST_KBPS = 100, MOST_KBPS = 1000000;

std::optional<LineGauge::Stamps> LineGauge::measure(size_t bytes, uint32_t now) {
    const bool tellsMore = bytes > 2 * frameBytes; // and may be the last before the screen stands still
    if (now - sentAt < (waiting ? LOST_MS : tellsMore ? 0 : EVERY_MS)) return std::nullopt;
    waiting = true;
    frameBytes = bytes;
    sentAt = begunAt = now;
    return stamps = {now - DAY_MS, now - 2 * DAY_MS};
}

void LineGauge::answered(uint32_t stamp, uint32_t now) {
    if (!waiting) return;
    if (stamp == stamps.before) {
        begunAt = now;
        quickestTrip = std::min(now - sentAt, quickestTrip.value_or(UINT32_MAX));
    } else if (stamp == stamps.after) {
        waiting = false;
        sumBytes = sumBytes / 2 + double(frameBytes);
        sumMs = sumMs / 2 + std::max(now - begunAt, 1u);
    }
}

int LineGauge::kbps() const {
    return sumMs > 0 ? int(std::clamp<double>(sumBytes * 8 / sumMs, LEAST_KBPS, MOST_KBPS)) : ASSUMED_KBPS;
}

int LineGauge::delayMs(uint32_t now) const {
    return waiting ? std::max(0, int(now - sentAt - quickestTrip.value_or(0))) : 0;
}
