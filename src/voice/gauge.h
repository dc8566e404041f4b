// Measures the speed of the connection to the service: a frame is sent between two pings, and the time between their
// answers is the time the frame took. Has no network or clock of its own.
// Called by the client's side of a screen share, for each frame and each answer. One thread at a time.
#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>

class LineGauge {
public:
    // What the two pings send as their time. It is days old, to tell their answers from those of other pings.
    struct Stamps {
        uint32_t before, after;
    };
    std::optional<Stamps> measure(size_t bytes, uint32_t now); // returns nothing if this frame is not to be measured
    void answered(uint32_t stamp, uint32_t now, std::optional<uint32_t> lineTrip = {}); // see sessionTripMs

    int kbps() const;                // a low value until the first measurement
    int delayMs(uint32_t now) const; // by how much the answer to the last frame is late

    // True if frames queue in the network, where they also delay datagrams. On a long or lossy route a frame is slow,
    // too, but waits in the local socket, where it delays nothing else.
    bool narrow() const { return jams >= 2; }

private:
    void judge(double tookMs, std::optional<uint32_t> lineTrip);

    Stamps stamps{};
    bool waiting = false;
    size_t frameBytes = 0;
    uint32_t sentAt = 0, begunAt = 0;
    std::optional<uint32_t> quickestTrip;
    double sumBytes = 0, sumMs = 0; // of all frames, each with half the weight of the next
    int jams = 0;                   // frames in a row that had to queue
    double jamSpeed = 0;            // speed of the last one, in bytes per millisecond
};
