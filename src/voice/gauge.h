// How fast the line to the service is: a frame goes between two pings, and their answers lie as far apart as it took.
// Called by the host of a share, with each frame and each answer. Knows no network and no clock of its own.
// One thread at a time.
#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>

class LineGauge {
public:
    struct Stamps { // for the pings; too old to pass for those that measure the round trip
        uint32_t before, after;
    };
    std::optional<Stamps> measure(size_t bytes, uint32_t now);                          // most frames go without
    void answered(uint32_t stamp, uint32_t now, std::optional<uint32_t> lineTrip = {}); // see lineTripMs

    int kbps() const;                // that of a slow line until it is known
    int delayMs(uint32_t now) const; // by how much the answer is overdue

    // Frames have queued on the line itself, where datagrams wait behind them too. On a long or lossy way a frame also
    // takes its time, but waits in my own socket and holds up nothing else.
    bool narrow() const { return jams >= 2; }

private:
    void judge(double tookMs, std::optional<uint32_t> lineTrip);

    Stamps stamps{};
    bool waiting = false;
    size_t frameBytes = 0;
    uint32_t sentAt = 0, begunAt = 0;
    std::optional<uint32_t> quickestTrip;
    double sumBytes = 0, sumMs = 0; // of the frames so far; each counts half as much as the next
    int jams = 0;                   // frames in a row that have queued
    double jamSpeed = 0;            // of the last one, in bytes a millisecond
};
