/*
 * Builds short texts for times, durations and byte counts. Points in time pass through local(),
 * which applies the system's time zone, and daysTo() compares calendar days to choose between
 * words such as "tomorrow" and a full date. A time without a calendar date gives an empty text.
 * Durations and sizes need no calendar: they are divided into units directly.
 */
#include "ui/format.h"

#include <charconv>
#include <cstdarg>
#include <cwchar>
#include <ctime>

#include "base/sleep.h"
#include "store/clock.h"

namespace {

// Returns false if the time is so far away that the calendar has no date for it.
bool local(long long t, tm& out) {
    time_t time = (time_t)t;
    return localtime_r(&time, &out) != nullptr;
}

// The number of the day in the calendar. Not seconds / 86400, because some days have 23 or 25 hours.
long long dayOf(const tm& t) {
    // With only the date copied, timegm gives midnight in UTC, so the division leaves no
    // remainder: 3 Jan 1970 gives 172800 / 86400 = 2.
    tm date{};
    date.tm_year = t.tm_year;
    date.tm_mon = t.tm_mon;
    date.tm_mday = t.tm_mday;
    return timegm(&date) / 86400;
}

// Negative for past days. From 23:59 to 00:01 is already 1, as the time of day doesn't count.
long long daysTo(const tm& t) {
    tm now{};
    local(serviceNow(), now);
    return dayOf(t) - dayOf(now);
}

std::wstring format(const wchar_t* pattern, ...) {
    wchar_t text[100];
    va_list args;
    va_start(args, pattern);
    // A negative result means that the text doesn't fit into 100 characters; then it comes out
    // empty, not cut off.
    int n = vswprintf(text, 100, pattern, args);
    va_end(args);
    return n > 0 ? std::wstring(text, n) : L"";
}

// `digits`: how many the hour has at least.
std::wstring timeOfDay(const tm& t, int digits) { return format(L"%0*d:%02d", digits, t.tm_hour, t.tm_min); }

} // namespace

bool calendarTurned() {
    constexpr long long MINUTE_MS = 60'000;
    static long long lookedAt = steadyMs();
    if (steadyMs() - lookedAt > MINUTE_MS) {
        lookedAt = steadyMs();
        tzset(); // otherwise localtime_r never learns that the time zone has changed
    }
    tm now{};
    local(serviceNow(), now);
    // The offset is compared as well, because a new time zone or daylight saving can change the
    // times shown while the day stays the same.
    const std::pair today(dayOf(now), now.tm_gmtoff);
    static std::pair shown = today;
    // Storing the new pair while comparing the old one reports each change once. The first call
    // compares the pair with itself and returns false.
    return std::exchange(shown, today) != today;
}

std::wstring fmtTime(long long ms, bool relative) {
    tm t;
    if (!local(ms / 1000, t)) return L"";
    const std::wstring time = timeOfDay(t, 2);
    if (!relative) return time;
    // Only today and yesterday have words here; later days get the date, too.
    const long long days = daysTo(t);
    if (days == 0) return L"Today at " + time;
    if (days == -1) return L"Yesterday at " + time;
    return format(L"%d.%d.%d ", t.tm_mday, t.tm_mon + 1, t.tm_year + 1900) + time;
}

std::wstring fmtHm(long long t) {
    tm at;
    return local(t, at) ? timeOfDay(at, 1) : L"";
}

std::wstring fmtDate(long long t) {
    static const wchar_t* const MONTHS[] = {L"Jan", L"Feb", L"Mar", L"Apr", L"May", L"Jun",
                                            L"Jul", L"Aug", L"Sep", L"Oct", L"Nov", L"Dec"};
    tm at;
    if (!t || !local(t, at)) return L"";
    return format(L"%d %ls %d", at.tm_mday, MONTHS[at.tm_mon], at.tm_year + 1900);
}

std::wstring fmtWhen(long long t) {
    tm at;
    if (!local(t, at)) return L"";
    const long long days = daysTo(at);
    if (days == 0) return fmtHm(t);
    if (days == 1) return L"tomorrow " + fmtHm(t);
    return fmtDate(t) + L", " + fmtHm(t);
}

// Rounds up to whole minutes.
std::wstring fmtLeft(long long secs) {
    if (secs < 60) return L"in less than a minute";
    // 7500 s are 125 min, which become "in 2 h 5 min" below.
    long long minutes = secs / 60 + (secs % 60 != 0);
    if (secs < 3600) return format(L"in %lld min", minutes);
    if (minutes < 2 * 1440) {
        std::wstring text = format(L"in %lld h", minutes / 60);
        return minutes % 60 ? text + format(L" %lld min", minutes % 60) : text;
    }
    // From here on it is at least two days, so the plural fits. A rest of less than an hour is
    // dropped.
    std::wstring text = format(L"in %lld days", minutes / 1440);
    return minutes % 1440 >= 60 ? text + format(L" %lld h", minutes % 1440 / 60) : text;
}

std::wstring fmtCountdown(long long secs, bool longForm) {
    long long s = secs > 0 ? secs : 0;
    // Hours aren't limited to 23 here, as this form has no days: 93900 s give "26h 05m".
    if (!longForm) return format(L"%lldh %02lldm", s / 3600, s % 3600 / 60);
    return format(L"%lldd %02lldh %02lldm %02llds", s / 86400, s % 86400 / 3600, s % 3600 / 60, s % 60);
}

std::wstring fmtClock(int ms) {
    int m = ms > 0 ? ms : 0;
    // Rounds down, and minutes go on past 59: 65900 ms give "1:05", an hour "60:00".
    return format(L"%d:%02d", m / 60000, m / 1000 % 60);
}

std::wstring fmtSize(long long bytes) {
    if (bytes < 1024) return format(L"%lld B", bytes);
    bool kb = bytes < 1024 * 1024;
    char text[40]; // to_chars: printf would write the decimal point of the system's language
    // Even the largest long long has only 13 digits before the point in MB, so 40 characters are
    // enough.
    char* end = std::to_chars(text, text + 40, bytes / (kb ? 1024.0 : 1024.0 * 1024), std::chars_format::fixed, 1).ptr;
    return std::wstring(text, end) + (kb ? L" KB" : L" MB");
}
