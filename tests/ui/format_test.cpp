/*
 * Compares the texts made from times, durations and sizes with the expected wide strings. Fixed
 * inputs lie on both sides of the points where a unit or the rounding changes, while texts that
 * depend on the current day get inputs made from the present local date. fmtTime and fmtClock are
 * given milliseconds, the other time functions seconds.
 */
#include <gtest/gtest.h>

#include <ctime>

#include "ui/format.h"

// Seconds are rounded up to whole minutes before they are split: 172741 s make 2880 min, hence 2
// days. Hours only begin at 3600 s, so 3599 s still read 60 min.
TEST(Format, TimeLeftIsRoundedUp) {
    const struct {
        long long secs;
        const wchar_t* text;
    } cases[] = {{0, L"in less than a minute"},
                 {-5, L"in less than a minute"},
                 {60, L"in 1 min"},
                 {61, L"in 2 min"},
                 {3599, L"in 60 min"},
                 {3600, L"in 1 h"},
                 {3601, L"in 1 h 1 min"},
                 {7199, L"in 2 h"},
                 {172740, L"in 47 h 59 min"},
                 {172741, L"in 2 days"},
                 {176341, L"in 2 days 1 h"}};
    for (auto& c : cases) EXPECT_EQ(fmtLeft(c.secs), c.text) << c.secs;
}

TEST(Format, DurationsAndSizesHaveTheirUnits) {
    EXPECT_EQ(fmtCountdown(90061, true), L"1d 01h 01m 01s");
    EXPECT_EQ(fmtCountdown(90061, false), L"25h 01m");
    EXPECT_EQ(fmtCountdown(-7, true), L"0d 00h 00m 00s");
    EXPECT_EQ(fmtClock(65000), L"1:05");
    EXPECT_EQ(fmtClock(-5), L"0:00");
    EXPECT_EQ(fmtSize(1023), L"1023 B");
    EXPECT_EQ(fmtSize(1536), L"1.5 KB");
    EXPECT_EQ(fmtSize(1048576), L"1.0 MB");
    EXPECT_EQ(fmtSize(5368709120), L"5120.0 MB");
}

// Relative to the present moment, so each expectation is computed from the calendar and not from a fixed date.
TEST(Format, DaysFollowTheCalendarNotTheClock) {
    time_t now = time(nullptr);
    tm t = *localtime(&now);
    t.tm_hour = 9;
    t.tm_min = 5;
    t.tm_sec = 0;
    // With -1, mktime finds out itself whether daylight saving time holds on the shifted day; a
    // copied flag could move 9:05 by an hour.
    t.tm_isdst = -1;
    auto shifted = [&](int years, int days) {
        tm other = t;
        other.tm_year += years;
        // The day may become 0 or 32 here, which mktime turns into a date of the neighbouring
        // month.
        other.tm_mday += days;
        return (long long)mktime(&other);
    };
    long long today = shifted(0, 0), tomorrow = shifted(0, 1), yesterday = shifted(0, -1), lastYear = shifted(-1, 0);
    EXPECT_EQ(fmtTime(today * 1000, true), L"Today at 09:05");
    EXPECT_EQ(fmtTime(yesterday * 1000, true), L"Yesterday at 09:05");
    EXPECT_EQ(fmtTime(lastYear * 1000, true).find(L"Today"), std::wstring::npos);
    EXPECT_TRUE(fmtTime(lastYear * 1000, true).ends_with(std::to_wstring(t.tm_year + 1899) + L" 09:05"));
    EXPECT_EQ(fmtTime(lastYear * 1000, false), L"09:05");
    EXPECT_EQ(fmtWhen(today), L"9:05");
    EXPECT_EQ(fmtWhen(tomorrow), L"tomorrow 9:05");
    EXPECT_EQ(fmtWhen(yesterday), fmtDate(yesterday) + L", 9:05");
}

TEST(Format, TimesWithoutADateAreNotShown) {
    EXPECT_EQ(fmtDate(0), L"");
    for (long long far : {INT64_MAX, INT64_MIN}) {
        EXPECT_EQ(fmtDate(far), L"");
        EXPECT_EQ(fmtHm(far), L"");
        EXPECT_EQ(fmtWhen(far), L"");
    }
    EXPECT_NE(fmtTime(INT64_MAX, true), L""); // milliseconds still have a date
}
