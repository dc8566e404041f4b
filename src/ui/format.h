// Times, durations and sizes as the interface shows them.
// Called from any thread. Times are local to the system's time zone, and days are those of the calendar.
// Message times are milliseconds since the epoch, all others seconds.
#pragma once
#include <string>

// Called by the UI thread once a second. Returns true if the day or the system's time zone has changed.
bool calendarTurned();

std::wstring fmtTime(long long ms, bool relative);        // "09:05", or with the day: "Today at 09:05"
std::wstring fmtHm(long long t);                          // "9:05"
std::wstring fmtDate(long long t);                        // "3 Jan 2025"; empty for 0
std::wstring fmtWhen(long long t);                        // "9:05", "tomorrow 9:05" or with the date
std::wstring fmtLeft(long long secs);                     // "in 2 h 5 min"
std::wstring fmtCountdown(long long secs, bool longForm); // "26h 05m", or in the long form "1d 02h 05m 09s"
std::wstring fmtClock(int ms);                            // "1:05"
std::wstring fmtSize(long long bytes);                    // "1.5 KB"
