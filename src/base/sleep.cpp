#include "base/sleep.h"

#include <ctime>

long long steadyMs() {
    timespec t;
    clock_gettime(CLOCK_BOOTTIME, &t);
    return t.tv_sec * 1000LL + t.tv_nsec / 1'000'000;
}

std::atomic<long long> g_askedAt{steadyMs()};
static std::atomic<bool> stood{false};

bool stoodStill() {
    constexpr long long LONG_MS = 120'000;
    const long long at = steadyMs();
    if (at - g_askedAt > LONG_MS) stood = true; // before g_askedAt: another thread must not see only the new time
    g_askedAt = at;
    return stood;
}

void goOn() { stood = false; }
