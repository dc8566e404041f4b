// Events, locks between processes, clocks.
#include "support.h"

#include "platform/internal.h"

TEST(Event, AutoResetWakesOneThread) {
    HANDLE e = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    EXPECT_EQ(WaitForSingleObject(e, 0), WAIT_TIMEOUT);
    std::atomic<int> through = 0;
    // Both threads wait for one signal. The event resets itself when the first gets through, so
    // the other must run into its 300 ms. It doesn't matter if SetEvent comes before they wait,
    // since the event stays set until then.
    const auto waiter = [&] {
        if (WaitForSingleObject(e, 300) == WAIT_OBJECT_0) through++;
    };
    std::thread a(waiter), b(waiter);
    SetEvent(e);
    a.join();
    b.join();
    EXPECT_EQ(through, 1);
    CloseHandle(e);
}

TEST(Event, ManualResetKeepsTheEventSet) {
    HANDLE e = CreateEventW(nullptr, TRUE, TRUE, nullptr);
    EXPECT_EQ(WaitForSingleObject(e, INFINITE), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(e, 0), WAIT_OBJECT_0);
    ResetEvent(e);
    EXPECT_EQ(WaitForSingleObject(e, 0), WAIT_TIMEOUT);
    CloseHandle(e);
}

// The waiting thread closes the event as soon as it wakes, while SetEvent may not have returned yet.
TEST(Event, MayBeClosedByTheThreadThatItWoke) {
    // One round would seldom hit the short moment between the wake-up and the return of SetEvent,
    // hence the many repetitions.
    for (int i = 0; i < 500; i++) {
        HANDLE e = CreateEventW(nullptr, FALSE, FALSE, nullptr);
        std::thread waiter([e] {
            WaitForSingleObject(e, INFINITE);
            CloseHandle(e);
        });
        SetEvent(e);
        waiter.join();
    }
}

TEST(Wait, FailsOnOtherHandles) {
    HANDLE in, out;
    ASSERT_TRUE(CreatePipe(&in, &out, nullptr, 0));
    // An end of a pipe is a valid handle of the wrong kind. It must be refused at once, just like
    // null and the invalid handle.
    for (HANDLE h : {in, HANDLE(), INVALID_HANDLE_VALUE}) {
        EXPECT_EQ(WaitForSingleObject(h, 0), WAIT_FAILED);
        EXPECT_FALSE(SetEvent(h));
    }
    CloseHandle(in);
    CloseHandle(out);
}

TEST(NamedLock, SecondHolderWaitsForTheFirst) {
    Folder folder;
    Variable runtime("XDG_RUNTIME_DIR", folder.path.c_str());
    // The slash can't be part of a file name, so the lock "a/b" is the file a_b.lock.
    HANDLE first = CreateMutexW(nullptr, TRUE, L"a/b");
    EXPECT_EQ(GetLastError(), 0u);
    EXPECT_EQ(modeOf(folder / "a_b.lock"), 0600);
    // This handle doesn't ask for ownership and so gets no error, although the lock is held. The
    // next one asks for it and learns that it came too late.
    HANDLE asking = CreateMutexW(nullptr, FALSE, L"a/b");
    EXPECT_EQ(GetLastError(), 0u);
    HANDLE second = CreateMutexW(nullptr, TRUE, L"a/b");
    EXPECT_EQ(GetLastError(), DWORD(ERROR_ALREADY_EXISTS));
    EXPECT_EQ(WaitForSingleObject(second, 0), WAIT_TIMEOUT);
    // Waiting again for a lock that this handle already holds succeeds at once.
    EXPECT_EQ(WaitForSingleObject(first, 0), WAIT_OBJECT_0);
    CloseHandle(first);
    // Closing the first handle has released the lock. Now the second one holds it, which is why
    // the third still times out.
    EXPECT_EQ(WaitForSingleObject(second, 1000), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(asking, 30), WAIT_TIMEOUT);
    CloseHandle(second);
    CloseHandle(asking);
}

TEST(Clock, TicksAndNanosecondsAgree) {
    const ULONGLONG start = GetTickCount64();
    EXPECT_GE(start, 100000u);
    const int64_t from = qv::nanoseconds();
    // Nanoseconds divided by a million are ms. The clocks must share their starting point, not
    // just their speed, and 30 ms are allowed for the time between the two calls.
    EXPECT_NEAR(double(from) / 1e6, double(start), 30) << "the client compares the two clocks";
    Sleep(50);
    const int64_t to = qv::nanoseconds();
    const ULONGLONG ms = GetTickCount64() - start;
    EXPECT_GE(ms, 49u);
    EXPECT_NEAR(double(to - from) / 1e6, double(ms), 30);

    SYSTEMTIME local;
    GetLocalTime(&local);
    const time_t now = time(nullptr);
    char text[40], expected[40];
    // wDayOfWeek counts from Sunday as 0, and so does %w.
    snprintf(text, sizeof text, "%04d-%02d-%02d %d", local.wYear, local.wMonth, local.wDay, local.wDayOfWeek);
    strftime(expected, sizeof expected, "%Y-%m-%d %w", localtime(&now));
    EXPECT_STREQ(text, expected);
}
