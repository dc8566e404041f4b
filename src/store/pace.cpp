#include "store/pace.h"

#include <algorithm>

UploadPace g_uploadPace;

size_t UploadPace::piece() const { return std::clamp(allowed / 4, LEAST_PIECE, LARGEST_PIECE); }

// Doubles or halves the limit within one round trip.
void UploadPace::answered(size_t bytes, uint32_t tookMs) {
    constexpr uint32_t SHORT_QUEUE_MS = 250, LONG_QUEUE_MS = 500;
    // With the smallest limit, each piece waits for the answer to the one before. Then there is no queue, and a longer
    // time means that the connection itself has become slower.
    shortestMs = allowed == LEAST_PIECE ? tookMs : std::min(shortestMs, tookMs);
    const uint32_t queueMs = tookMs - shortestMs;
    if (queueMs < SHORT_QUEUE_MS) allowed = std::min(allowed + bytes, LARGEST_WINDOW);
    if (queueMs > LONG_QUEUE_MS) allowed = std::max(allowed - std::min(allowed, bytes / 2), LEAST_PIECE);
}
