// The program's second life: a copy of itself that captures and encodes the screen for a share.
// Called by start-up before anything else of the client exists; nothing but packets may reach standard output.
// The main thread reads commands; a second one reads the screen and encodes it.
#pragma once
#include <atomic>
#include <string>
#include <vector>

#include "net/packet.h"
#include "platform/platform.h"
#include "voice/pacing.h"

// Runs the worker or the encoder probe and ends the process. Returns when the arguments ask for neither.
void runWorkerMode(const std::vector<std::string>& args);

// How a worker can end, as the client is told.
enum : unsigned {
    WORKER_NOT_STARTED = 1,
    WORKER_FAILED = 2,
    WORKER_REARRANGED = 100, // the monitors were; above the numbers of signals
};

// Packets over a pipe, framed as on the wire. False: the other end is gone, or what came is no frame.
bool pipeRead(HANDLE pipe, std::string& body); // for decode()
bool pipeWrite(HANDLE pipe, const Pkt& p);

// Sends "sv" packets to standard output for as long as the process lives, and ends it when the screen cannot be read
// or its monitors are rearranged.
struct Caster {
    void start(RECT area, int layoutMark, int height, int fps); // as for ScreenReader

    // What the client has said.
    std::atomic<bool> keyWanted{false};
    std::atomic<int> kbps{0};
    std::atomic<unsigned long long> backlog{0}; // bytes that it still has queued for the network
    std::atomic<int> delayMs{-1};               // how long they wait; -1 not reported
    std::atomic<int> sharedKbps{0};             // these two as in ShareLine
    std::atomic<Speech> speech{Speech::MUTED};
};
