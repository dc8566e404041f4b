// Records voice messages. Called by the composer, the main window, sign-out and shutdown. UI thread, except `loop`: it
// runs on its own thread, and reports through the mutex, the atomics and window messages.
#pragma once
#include <atomic>
#include <deque>
#include <mutex>
#include <string>
#include <vector>

#include "voice/soundthread.h"

struct VoiceRec {
    DeviceTurns running;
    std::atomic<bool> failed{false}; // no microphone could be opened
    std::atomic<bool> muted{false};  // the microphone, in the system's settings
    unsigned startTick = 0;
    std::mutex mutex;                 // guards packets and levels
    std::vector<std::string> packets; // Opus, 20 ms each
    std::deque<float> levels;         // loudness from 0 to 1, oldest first, at most 160

    void start();
    void stop(); // keeps the recording until the next start
    void loop(const std::string& chosen, const DeviceTurns::Turn& turn);
};
extern VoiceRec g_vrec;

extern bool g_vrecActive;   // the composer shows the recorder
extern bool g_vrecShown;    // the recorder was painted in this frame
extern long long g_vrecCid; // the channel for which it records

void startVoiceMessage(long long cid);

// Returns true if the message was sent. It is not if it is shorter than half a second, or while offline or uploading.
bool finishVoiceMessage(bool send);

// To be called when the composer disappears: stops the recording and keeps it as a draft. `tells`: with a notice.
void leaveVoiceMessage(bool tells = true);
