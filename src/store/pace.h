// Limits how much of an upload is handed to the connection before the service answers. Voice and messages have to wait
// behind that, so on a slow connection the limit is low. It follows from how long answers take.
// Called by both kinds of uploads, with each answer. UI thread.
#pragma once
#include <cstddef>
#include <cstdint>

class UploadPace {
public:
    static constexpr size_t LEAST_PIECE = 16 << 10, LARGEST_PIECE = 256 << 10, LARGEST_WINDOW = 1 << 20; // in bytes

    size_t piece() const;                         // size of the next packet
    size_t window() const { return allowed; }     // limit for all bytes that are not acknowledged yet
    void answered(size_t bytes, uint32_t tookMs); // `tookMs`: time since the bytes were handed to the connection

private:
    size_t allowed = 4 * LEAST_PIECE;
    uint32_t shortestMs = UINT32_MAX; // shortest answer time, in ms: what exceeds it was spent waiting in a queue
};
extern UploadPace g_uploadPace; // shared by all uploads, since they share the connection
