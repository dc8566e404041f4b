#include "store/clock.h"

#include <ctime>

#include "base/sleep.h"

// The service's time minus steadyMs(), which nobody can change. Messages that arrive late make it too small, so the
// largest value is the best.
static std::atomic<long long> ahead{0};
static std::atomic<bool> known{false}; // a message has arrived right after it was written, so `ahead` is right

void heardTime(long long ms, bool justNow) {
    constexpr long long NONSENSE = 10'000'000'000'000; // the year 2286
    if (ms >= NONSENSE) return;
    ahead = std::max(ahead.load(), ms - steadyMs());
    if (justNow) known = true;
}

long long serviceNow() {
    const long long heard = (steadyMs() + ahead) / 1000;
    return known ? heard : std::max<long long>(heard, time(nullptr));
}
