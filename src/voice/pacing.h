// Decides when a frame of a screen share may be sent, and in which quality. Has no screen, network or clock of its own.
// Called by the worker process for each reading of the screen. One thread at a time.
#pragma once
#include <cstddef>
#include <cstdint>

enum class Speech { MUTED, PAUSED, SPEAKING };

// The state of the connection to the service.
struct ShareLine {
    int kbps = 0;                   // bit rate that the service asks for; 0 for no limit
    unsigned long long backlog = 0; // bytes in the client's send queue
    int delayMs = -1;               // how long frames wait on the way; -1 if unknown
    int sharedKbps = 0;             // speed of the network if my voice has to wait behind frames there; otherwise 0
    Speech speech = Speech::MUTED;
};

class SharePacer {
public:
    static constexpr int USUAL_QUALITY = 70, WORST_QUALITY = 30, BEST_QUALITY = 80;

    // Ask only when there is something to send. A refused frame is not queued: a later one replaces it.
    bool maySendFrame(const ShareLine& line, uint32_t now);
    int quality() const { return level; }
    void noteFrameSent(size_t bytes, const ShareLine& line, uint32_t now);

    // A frame delays everything that is sent after it. If that includes my voice, frames are so small that the
    // listeners' jitter buffers bridge the delay. A sharper one follows when nothing moves and I am not speaking.
    void noteMovement(uint32_t now); // more has changed than a caret or a clock
    size_t mostBytes(const ShareLine& line, uint32_t now) const;

private:
    void earn(int kbps, uint32_t now);
    bool settled(uint32_t now) const;
    double restMs(const ShareLine& line, uint32_t now) const;

    int level = USUAL_QUALITY;
    double credit = 0; // bytes that may be sent at the wanted bit rate; negative after a large frame
    uint32_t earnedAt = 0, leftAt = 0, movedAt = 0;
    size_t lastBytes = 0;
    bool refused = false, hasMoved = false; // since the last frame
};
