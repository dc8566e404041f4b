// Tells when the computer has slept, or the process was stopped. Then a call from before must end: the user may not
// remember that the microphone is open.
// Called before each piece of sound or picture is sent, on any thread, and at least once a second by the UI thread.
#pragma once
#include <atomic>

bool stoodStill();       // for more than two minutes; stays true until forgetStandstill()
void forgetStandstill(); // called by the UI thread when it has ended calls and recordings

long long steadyMs(); // since the computer started, including sleep; nobody can set this clock
extern std::atomic<long long> g_sleepCheckedAt; // steadyMs() of the last stoodStill()
