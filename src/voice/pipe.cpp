// Packets between the client and the worker process of a screen share.
#include "voice/worker.h"

// A pipe may deliver fewer bytes than asked for, so this reads on until `size` bytes have arrived.
// A size of 0 succeeds without reading.
static bool readAll(HANDLE pipe, char* data, size_t size) {
    while (size) {
        DWORD got = 0;
        if (!ReadFile(pipe, data, (DWORD)size, &got, nullptr) || !got) return false;
        data += got;
        size -= got;
    }
    return true;
}

bool pipeRead(HANDLE pipe, std::string& body) {
    constexpr uint32_t MOST = 64 << 20;
    unsigned char head[4];
    if (!readAll(pipe, (char*)head, 4)) return false;
    // Most significant byte first: 0, 0, 1, 4 means 260 bytes.
    uint32_t size = (uint32_t)head[0] << 24 | head[1] << 16 | head[2] << 8 | head[3];
    // Checked before resize(), or a damaged header could demand almost 4 GB.
    if (size > MOST) return false;
    body.resize(size);
    return readAll(pipe, body.data(), size);
}

bool pipeWrite(HANDLE pipe, const Pkt& p) {
    std::string frame = encode(p);
    for (size_t sent = 0; sent < frame.size();) {
        DWORD n = 0;
        if (!WriteFile(pipe, frame.data() + sent, (DWORD)(frame.size() - sent), &n, nullptr) || !n) return false;
        sent += n;
    }
    return true;
}
