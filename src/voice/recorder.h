// Records a voice message. Called by the composer, by joinVoice and at shutdown. UI thread, except `loop`: it runs on
// its own thread, and reports through the mutex, the atomics and window messages.
#pragma once
#include <atomic>
#include <deque>
#include <mutex>
#include <string>
#include <vector>

#include "voice/soundthread.h"

struct VoiceRec {
    DeviceTurns running;
    std::atomic<bool> muted{false}; // the microphone, in the system's settings
    bool ended = false;             // by end()
    unsigned startTick = 0;
    std::mutex mutex;                 // guards packets and levels
    std::vector<std::string> packets; // Opus, 20 ms each
    std::deque<float> levels;         // loudness from 0 to 1, oldest first, at most 160

    void start();
    void stop(); // keeps the recording until the next start
    void end();  // the same, because a call begins: reviewLive then makes it a draft
    void loop(const std::string& chosen, const DeviceTurns::Turn& turn);
};
extern VoiceRec g_vrec;
