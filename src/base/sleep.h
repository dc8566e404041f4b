// Whether the program has stood still: the computer slept, or somebody had halted it. What was begun before, such as a
// call, must not go on behind the back of whoever comes back to it.
// Any thread. Those that send sound or pictures ask for each piece, and the UI thread once a second at least.
#pragma once
#include <atomic>

bool stoodStill(); // for more than two minutes; true for everybody until the UI thread has seen to it
void goOn();       // it has

long long steadyMs();                    // since the computer started; goes on in a sleep, and nobody sets it
extern std::atomic<long long> g_askedAt; // when somebody asked last
