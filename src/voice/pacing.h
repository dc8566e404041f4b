// The pacing of a screen share: whether a frame may leave now, and how good it may be.
// Called by the worker's capture loop, once for each turn. Knows no screen, no network and no clock of its own. One
// thread at a time.
#pragma once
#include <cstddef>
#include <cstdint>

enum class Speech { MUTED, PAUSED, SPEAKING };

// What is known of the way to the viewers.
struct ShareLine {
    int kbps = 0;                   // that the service wants, 0 for no wish
    unsigned long long backlog = 0; // bytes that the client still has queued
    int delayMs = -1;               // that frames wait on the way, -1 when unknown
    int sharedKbps = 0;             // what the line carries, while my voice has to wait behind each frame; else 0
    Speech speech = Speech::MUTED;
};

class SharePacer {
public:
    static constexpr int USUAL_QUALITY = 70, WORST_QUALITY = 30, BEST_QUALITY = 80;

    // Ask when there is something to send. What is refused is not queued: a later frame takes its place.
    bool mayLeave(const ShareLine& line, uint32_t now);
    int quality() const { return level; }
    void left(size_t bytes, const ShareLine& line, uint32_t now);

    // Nothing overtakes a frame that has begun to leave. On a line that is shared with voice, frames are therefore as
    // small as the listeners' jitter buffers can bridge; a sharper one follows when screen and speaker are at rest.
    void moved(uint32_t now); // more has changed than a caret or a clock
    size_t mostBytes(const ShareLine& line, uint32_t now) const;

private:
    void earn(int kbps, uint32_t now);
    bool settled(uint32_t now) const;
    double restMs(const ShareLine& line, uint32_t now) const;

    int level = USUAL_QUALITY;
    double credit = 0; // bytes that the wanted rate still allows; below 0 after a frame that took more
    uint32_t earnedAt = 0, leftAt = 0, movedAt = 0;
    size_t lastBytes = 0;
    bool refused = false, hasMoved = false; // since the last frame
};
