// Events, locks between processes, and the clocks.
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <ctime>

#include "platform/internal.h"

using std::chrono::milliseconds;
using std::chrono::steady_clock;

// --- Clocks -----------------------------------------------------------------------------------------------------

static steady_clock::time_point startTime() {
    // Set by the first call, so initialisers in other files can ask for the time in any order.
    static const steady_clock::time_point start = steady_clock::now();
    return start;
}
// Makes that first call happen during start-up; otherwise the clock would begin whenever somebody
// first asked for the time.
[[maybe_unused]] static const steady_clock::time_point s_beforeMain = startTime();

// All times but the calendar's come from this clock, so that they can be compared.
static std::chrono::nanoseconds now() {
    constexpr auto AHEAD = std::chrono::seconds(100); // keeps "now minus a minute" positive right after the start
    return steady_clock::now() - startTime() + AHEAD;
}

ULONGLONG GetTickCount64() { return ULONGLONG(std::chrono::duration_cast<milliseconds>(now()).count()); }

// Wraps to 0 after 2^32 ms, about 49.7 days. Unsigned differences stay right across that, but
// comparing two values directly does not.
DWORD GetTickCount() { return DWORD(GetTickCount64()); }

int64_t qv::nanoseconds() { return now().count(); }

void Sleep(DWORD ms) {
    if (ms) std::this_thread::sleep_for(milliseconds(ms));
}

void GetLocalTime(SYSTEMTIME* out) {
    timespec now = {};
    // The calendar's clock can be set and may jump, so don't measure durations with it.
    clock_gettime(CLOCK_REALTIME, &now);
    tm t = {};
    localtime_r(&now.tv_sec, &t);
    *out = {WORD(t.tm_year + 1900), WORD(t.tm_mon + 1), WORD(t.tm_wday), WORD(t.tm_mday),
            WORD(t.tm_hour),        WORD(t.tm_min),     WORD(t.tm_sec),  WORD(now.tv_nsec / 1000000)};
}

// --- Events -----------------------------------------------------------------------------------------------------

namespace {
struct QvEvent {
    uint32_t tag = tagEvent;
    std::mutex mx;
    std::condition_variable changed;
    bool signalled = false, manualReset = false;
};

// The lock belongs to the open file, so two handles with the same name exclude each other even
// within one process. The system drops it when the process ends, however that happens, and a file
// left behind blocks nobody.
struct QvMutex {
    uint32_t tag = tagMutex;
    int fd = -1;
    bool owned = false;
};

QvEvent* eventOf(HANDLE h) { return qv_tag(h) == tagEvent ? static_cast<QvEvent*>(h) : nullptr; }

bool tryLock(QvMutex* m) {
    // LOCK_NB makes flock() return at once, so that waitPolling() can keep to its time limit.
    // Ownership belongs to the handle, not to a thread: once it is owned, further waits succeed
    // immediately.
    if (!m->owned) m->owned = m->fd >= 0 && flock(m->fd, LOCK_EX | LOCK_NB) == 0;
    return m->owned;
}

DWORD waitEvent(QvEvent* e, DWORD ms) {
    std::unique_lock lock(e->mx);
    // Checked before sleeping and after each wake-up, so an event that was set earlier is not
    // missed and a wake-up without cause does no harm.
    const auto isSet = [e] { return e->signalled; };
    if (ms == INFINITE) e->changed.wait(lock, isSet);
    else if (!e->changed.wait_until(lock, steady_clock::now() + milliseconds(ms), isSet)) return WAIT_TIMEOUT;
    // Still under the lock: SetEvent() wakes all the waiting threads, but the first one takes the
    // signal and the others go on waiting.
    if (!e->manualReset) e->signalled = false;
    return WAIT_OBJECT_0;
}

// Asks before it looks at the time, so ms = 0 is one try without sleeping. The end may come up to
// about a step late: with 50 ms and steps of 20, it tries at roughly 0, 20, 40 and 60.
template <class Done>
DWORD waitPolling(DWORD ms, DWORD step, Done done) {
    const ULONGLONG start = GetTickCount64();
    while (!done()) {
        if (ms != INFINITE && GetTickCount64() - start >= ms) return WAIT_TIMEOUT;
        Sleep(step);
    }
    return WAIT_OBJECT_0;
}
} // namespace

// The name is ignored: each call makes a separate event, known only in this process.
HANDLE CreateEventW(SECURITY_ATTRIBUTES*, BOOL manualReset, BOOL initialState, const wchar_t*) {
    QvEvent* e = new QvEvent;
    e->manualReset = manualReset;
    e->signalled = initialState;
    return e;
}

BOOL SetEvent(HANDLE h) {
    QvEvent* e = eventOf(h);
    if (!e) return FALSE;
    // Notifies under the lock, because a waiting thread may close the event as soon as it wakes up.
    std::lock_guard lock(e->mx);
    e->signalled = true;
    e->changed.notify_all();
    return TRUE;
}

BOOL ResetEvent(HANDLE h) {
    QvEvent* e = eventOf(h);
    if (!e) return FALSE;
    std::lock_guard lock(e->mx);
    e->signalled = false;
    return TRUE;
}

// --- Locks between processes ------------------------------------------------------------------------------------

HANDLE CreateMutexW(SECURITY_ATTRIBUTES*, BOOL initialOwner, const wchar_t* name) {
    QvMutex* m = new QvMutex;
    std::string file = name ? qv::fileOf(name) : "anon" + std::to_string(uintptr_t(m));
    // A slash in the name would point into another folder.
    std::replace(file.begin(), file.end(), '/', '_');
    std::string folder = qv::runtimeDir();
    if (folder.empty()) folder = "/tmp/quorvel-" + std::to_string(getuid());
    // Fails if the folder exists, which is the usual case; whether it can be used shows when the
    // file is opened.
    mkdir(folder.c_str(), 0700);
    // O_CLOEXEC keeps the lock from living on in programs that we start. O_NOFOLLOW refuses a link
    // in place of the file, as others can write to /tmp.
    m->fd = open((folder + "/" + file + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    t_lastError = 0;
    // The error is set only if the caller wants to own the lock and another handle has it. The new
    // handle is returned even then, and can be waited for.
    if (initialOwner && m->fd >= 0 && !tryLock(m)) t_lastError = ERROR_ALREADY_EXISTS;
    return m;
}

// --- Waiting and closing ----------------------------------------------------------------------------------------

DWORD WaitForSingleObject(HANDLE h, DWORD ms) {
    switch (qv_tag(h)) {
    case tagEvent: return waitEvent(static_cast<QvEvent*>(h), ms);
    case tagMutex: return waitPolling(ms, 20, [m = static_cast<QvMutex*>(h)] { return tryLock(m); });
    case tagProcess: return waitPolling(ms, 10, [h] { return qv_processEnded(h); });
    default: return WAIT_FAILED;
    }
}

BOOL qv_closeSync(HANDLE h) {
    if (qv_tag(h) == tagEvent) {
        delete static_cast<QvEvent*>(h);
    } else if (qv_tag(h) == tagMutex) {
        QvMutex* m = static_cast<QvMutex*>(h);
        // This also releases the lock. The file stays: if it were deleted, one process could hold
        // the old file and another lock a new one of the same name.
        if (m->fd >= 0) close(m->fd);
        delete m;
    } else {
        // Another kind of handle, such as a process: nothing has been freed.
        return FALSE;
    }
    return TRUE;
}
