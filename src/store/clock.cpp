#include "store/clock.h"

#include <ctime>

#include "base/sleep.h"

// The service's time less ours since the start of the computer, which nobody sets. What comes late makes it too small.
static std::atomic<long long> ahead{0};
static std::atomic<bool> known{false}; // before, the service's clock may as well be later

void heardTime(long long ms, bool justNow) {
    constexpr long long NONSENSE = 10'000'000'000'000; // in the year 2286
    if (ms >= NONSENSE) return;
    ahead = std::max(ahead.load(), ms - steadyMs());
    if (justNow) known = true;
}

long long serviceNow() {
    const long long heard = (steadyMs() + ahead) / 1000;
    return known ? heard : std::max<long long>(heard, time(nullptr));
}
