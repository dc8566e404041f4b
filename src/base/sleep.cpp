/*
 * Measures the gap between calls of stoodStill() on a clock that goes on during sleep.
 */
#include "base/sleep.h"

#include <ctime>

long long steadyMs() {
    timespec t;
    clock_gettime(CLOCK_BOOTTIME, &t);
    return t.tv_sec * 1000LL + t.tv_nsec / 1'000'000;
}

// Starts with the present time, so that the first check doesn't count from boot.
std::atomic<long long> g_sleepCheckedAt{steadyMs()};
static std::atomic<bool> g_stoodStill{false};

bool stoodStill() {
    constexpr long long LONG_MS = 120'000;
    const long long at = steadyMs();
    if (at - g_sleepCheckedAt > LONG_MS) g_stoodStill = true; // before other threads can see the new time
    g_sleepCheckedAt = at;
    return g_stoodStill;
}

void forgetStandstill() { g_stoodStill = false; }
