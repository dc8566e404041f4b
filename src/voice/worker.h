// The worker process: a copy of this program that captures and encodes the screen for a share. Only packets may be
// written to its standard output.
// Called at start-up, before the rest of the client exists. The main thread reads commands, a second one the screen.
#pragma once
#include <atomic>
#include <string>
#include <vector>

#include "net/packet.h"
#include "platform/platform.h"
#include "voice/pacing.h"

// Runs the worker or the encoder test and ends the process, if the arguments ask for either. Otherwise returns.
void runWorkerMode(const std::vector<std::string>& args);

// Exit codes of the worker.
enum : unsigned {
    WORKER_NOT_STARTED = 1,
    WORKER_FAILED = 2,
    WORKER_REARRANGED = 100, // the monitors have changed; larger than any signal number
};

// Packets over a pipe, framed as in the session. Return false if the other end is closed or the frame is invalid.
bool pipeRead(HANDLE pipe, std::string& body); // receives a packet for decode()
bool pipeWrite(HANDLE pipe, const Pkt& p);

// Sends "sv" packets to standard output. Ends the process if the screen can't be read or the monitors have changed.
struct Caster {
    void start(RECT area, int layoutMark, int height, int fps); // see ScreenReader

    // Reported by the client.
    std::atomic<bool> keyWanted{false};
    std::atomic<int> kbps{0};
    std::atomic<unsigned long long> backlog{0}; // bytes in its send queue
    std::atomic<int> delayMs{-1};               // how long frames wait; -1 if unknown
    std::atomic<int> sharedKbps{0};             // this and the next as in ShareLine
    std::atomic<Speech> speech{Speech::MUTED};
};
