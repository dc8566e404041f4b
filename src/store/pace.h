// How much of an upload may be on its way to the service. Voice and messages overtake what still waits here, but not
// what has left: on a slow line that must be little. It goes by how long the service takes to answer.
// Called by both kinds of uploads, with each answer. UI thread.
#pragma once
#include <cstddef>
#include <cstdint>

class UploadPace {
public:
    static constexpr size_t LEAST_PIECE = 16 << 10, LARGEST_PIECE = 256 << 10, MOST = 1 << 20; // bytes

    size_t piece() const;                         // for one packet
    size_t window() const { return allowed; }     // for all that are not answered yet
    void answered(size_t bytes, uint32_t tookMs); // since they were handed over

private:
    size_t allowed = 4 * LEAST_PIECE;
    uint32_t quickest = UINT32_MAX; // the way itself, however long, is no queue
};
extern UploadPace g_uploadPace; // one for all: it is the line that it knows
