#include "store/clock.h"

#include <ctime>

#include "base/sleep.h"

// The service's time minus steadyMs(), which nobody can change. Late messages make it too small: the largest is best.
static std::atomic<long long> aheadMs{0};
static std::atomic<bool> isExact{false}; // a message has arrived right after it was written, so `aheadMs` is right

void heardTime(long long ms, bool justNow) {
    constexpr long long NONSENSE = 10'000'000'000'000; // the year 2286
    if (ms <= 0 || ms >= NONSENSE) return;
    aheadMs = std::max(aheadMs.load(), ms - steadyMs());
    if (justNow) isExact = true;
}

void forgetTime() {
    aheadMs = 0;
    isExact = false;
}

long long serviceNow() {
    const long long heard = (steadyMs() + aheadMs) / 1000; // too early if only old messages have arrived so far
    return isExact ? heard : std::max<long long>(heard, time(nullptr));
}
