#include "store/pace.h"

#include <algorithm>

UploadPace g_uploadPace;

size_t UploadPace::piece() const { return std::clamp(allowed / 4, LEAST_PIECE, LARGEST_PIECE); }

// Doubles or halves within one round trip.
void UploadPace::answered(size_t bytes, uint32_t tookMs) {
    constexpr uint32_t SHORT_QUEUE_MS = 250, LONG_QUEUE_MS = 500;
    constexpr size_t ONE_PIECE = LEAST_PIECE * 3 / 4; // the shortest has a byte more, so the next waits for its answer
    // What is alone meets no queue of ours: the way has become longer.
    quickest = allowed == ONE_PIECE ? tookMs : std::min(quickest, tookMs);
    const uint32_t queue = tookMs - quickest;
    if (queue < SHORT_QUEUE_MS) allowed = std::min(allowed + bytes, MOST);
    if (queue > LONG_QUEUE_MS) allowed = std::max(allowed - std::min(allowed, bytes / 2), ONE_PIECE);
}
