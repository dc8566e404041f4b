// The service's time, on computers whose clock is wrong. Each case runs in its own process, because the client
// remembers the times that it has heard.
#include "store/clock.h"

#include <ctime>

#include <gtest/gtest.h>

#include "ui/format.h"

TEST(Clock, MessagesCorrectAWrongClock) {
    const time_t start = time(nullptr);
    const struct {
        const char* what;
        long long ahead; // seconds by which the service's clock is ahead of ours
        bool justNow;
        long long expected;
    } cases[] = {
        {"ours is slow", 3600, true, 3600},
        {"ours is slow, and only old messages are known", 3600, false, 3600},
        {"ours is fast", -3600, true, -3600},
        {"ours is right, and the newest message an hour old", -3600, false, 0},
        {"the message tells no time", -start, true, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto hear = [&] {
            heardTime((start + c.ahead) * 1000, c.justNow);
            heardTime((start + c.ahead - 60) * 1000, c.justNow); // was delayed on its way
            _exit(std::abs(serviceNow() - time(nullptr) - c.expected) > 5);
        };
        EXPECT_EXIT(hear(), testing::ExitedWithCode(0), "");
    }
}

// The day after a Sunday of 23 hours, and the end of a Sunday of 25 hours.
TEST(Clock, YesterdayIsRightWhenDaylightSavingChanges) {
    const std::pair<tm, tm> cases[] = {
        {{.tm_min = 30, .tm_mday = 30, .tm_mon = 2, .tm_year = 137, .tm_isdst = -1},
         {.tm_hour = 12, .tm_mday = 29, .tm_mon = 2, .tm_year = 137, .tm_isdst = -1}},
        {{.tm_min = 30, .tm_hour = 23, .tm_mday = 25, .tm_mon = 9, .tm_year = 137, .tm_isdst = -1},
         {.tm_hour = 12, .tm_mday = 24, .tm_mon = 9, .tm_year = 137, .tm_isdst = -1}}};
    for (auto [now, written] : cases) {
        const auto read = [&] {
            setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
            tzset();
            heardTime(mktime(&now) * 1000LL, true);
            _exit(fmtTime(mktime(&written) * 1000LL, true) != L"Yesterday at 12:00");
        };
        EXPECT_EXIT(read(), testing::ExitedWithCode(0), "");
    }
}
