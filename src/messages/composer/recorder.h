// The recorder of voice messages.
// Called by the composer's buttons, the window procedure with the recorder's notices, shutdown and sign-out.
// UI thread; `loop` runs on a thread of its own and hands over through the mutex, the atomics and notices.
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
    std::deque<float> levels;         // loudness 0 to 1, oldest first, at most 160

    void start();
    void stop(); // nothing is added from then on; the recording stays until the next start
    void loop(const std::string& chosen, const DeviceTurns::Turn& turn);
};
extern VoiceRec g_vrec;

extern bool g_vrecActive;   // the composer shows the recording
extern bool g_vrecShown;    // its bar was painted in this frame
extern long long g_vrecCid; // the channel it is meant for

void startVoiceMessage(long long cid);

// True when the recording went out: shorter than half a second, or with no way to send, it does not.
bool finishVoiceMessage(bool send);

// Called whenever the composer goes: the recording ends and is kept for the composer that it was made in.
void leaveVoiceMessage(bool tells = true);
