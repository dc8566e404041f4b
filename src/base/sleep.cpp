#include "base/sleep.h"

#include <ctime>

long long steadyMs() {
    timespec t;
    clock_gettime(CLOCK_BOOTTIME, &t);
    return t.tv_sec * 1000LL + t.tv_nsec / 1'000'000;
}

std::atomic<long long> g_askedAt{steadyMs()};
static std::atomic<bool> g_stoodStill{false};

bool stoodStill() {
    constexpr long long LONG_MS = 120'000;
    const long long at = steadyMs();
    if (at - g_askedAt > LONG_MS) g_stoodStill = true; // first, because other threads also compare with g_askedAt
    g_askedAt = at;
    return g_stoodStill;
}

void goOn() { g_stoodStill = false; }
