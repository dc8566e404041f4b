// The message loop: the order of messages, what wakes it, and calls from other threads.
#include "windows.h"

TEST(Loop, ALateTimerDoesNotCatchUp) {
    std::vector<ULONGLONG> fired;
    Window window({.style = 0, .answer = [&](const MSG& m) -> std::optional<LRESULT> {
                       if (m.message == WM_TIMER) fired.push_back(GetTickCount64());
                       return {};
                   }});
    SetTimer(window.w, 5, 20, nullptr);
    // Ten periods of 20 ms pass without the loop running. They must not be made up for: the ticks
    // that follow the late one keep their distance again.
    Sleep(200);
    PostMessageW(window.w, WM_APP, 0, 0);
    ASSERT_TRUE(runUntil([&] { return fired.size() == 3; }));
    // One millisecond less than the period, because the tick count is in whole milliseconds and a
    // difference can come out 1 too small.
    EXPECT_GE(fired[1] - fired[0], 19u);
    EXPECT_GE(fired[2] - fired[1], 19u);
    const auto first = std::find_if(window.heard.begin(), window.heard.end(),
                                    [](const MSG& m) { return m.message == WM_TIMER || m.message == WM_APP; });
    EXPECT_EQ(first->message, WM_APP); // posted messages come before timers
    EXPECT_TRUE(KillTimer(window.w, 5));
    EXPECT_FALSE(KillTimer(window.w, 5));
}

TEST(Loop, TimersFireInOrder) {
    Window window({.style = 0});
    for (UINT_PTR id : {1, 2, 3}) SetTimer(window.w, id, 1, nullptr);
    // Written straight into the loop's list, so that the order doesn't depend on when the three
    // SetTimer calls ran.
    for (QvTimer& t : qvs().timers) t.due = t.id == 3 ? 1 : 2; // 3 first, then 1 and 2 in the order they were set
    std::vector<WPARAM> ids;
    for (MSG msg; ids.size() < 3 && GetMessageW(&msg, nullptr, 0, 0);)
        if (msg.message == WM_TIMER) {
            ids.push_back(msg.wParam);
            // With a period of 1 ms, a timer left running could be reported again before the
            // others had their turn.
            KillTimer(window.w, msg.wParam);
        }
    EXPECT_EQ(ids, (std::vector<WPARAM>{3, 1, 2}));
}

TEST(Loop, QuitsAfterEarlierMessages) {
    Window window({.style = 0});
    PostMessageW(window.w, WM_APP, 1, 0);
    PostMessageW(window.w, WM_APP, 2, 0);
    PostQuitMessage(7);
    MSG msg;
    EXPECT_TRUE(GetMessageW(&msg, nullptr, 0, 0));
    EXPECT_TRUE(GetMessageW(&msg, nullptr, 0, 0));
    EXPECT_EQ(msg.wParam, 2u);
    EXPECT_FALSE(GetMessageW(&msg, nullptr, 0, 0));
    EXPECT_EQ(msg.wParam, 0u);
    // Quitting is not used up by the call that reports it: the next one returns false as well.
    EXPECT_FALSE(GetMessageW(&msg, nullptr, 0, 0));
    qvs().quit = false; // for the tests that follow
}

TEST(Loop, NamesGiveTheSameMessageEverywhere) {
    // Fixed numbers, because a name must give the same message in every process, whatever was
    // registered before. Both lie between 0xC000 and 0xFFFF, the range Windows has for registered
    // messages.
    EXPECT_EQ(RegisterWindowMessageW(L""), 0xE23Fu);
    EXPECT_EQ(RegisterWindowMessageW(L"abc"), 0xD22Cu);
}

// ---- other threads ----

TEST(Threads, SentMessagesAreAnswered) {
#ifdef __SANITIZE_THREAD__
    constexpr int threads = 4, each = 25000;
#else
    constexpr int threads = 4, each = 1000;
#endif
    Window window({.answer = [](const MSG& m) -> std::optional<LRESULT> {
        // The answer depends on both parameters, so a reply that reaches the wrong sender shows: i
        // = 5 gives 17 in thread 2, but 18 in thread 3.
        if (m.message == WM_APP) return LRESULT(m.wParam * 3 + WPARAM(m.lParam));
        return {};
    }});
    std::atomic<int> wrong = 0, running = threads;
    std::vector<std::thread> senders;
    for (int t = 0; t < threads; t++)
        senders.emplace_back([&, t] {
            for (int i = 0; i < each; i++)
                if (SendMessageW(window.w, WM_APP, WPARAM(i), t) != i * 3 + t) wrong++;
            running--;
        });
    // The senders wait for this thread to answer, so it must run the loop until they have
    // finished. Joining them first would block both sides.
    EXPECT_TRUE(runUntil([&] { return running == 0; }, 120000));
    for (std::thread& t : senders) t.join();
    EXPECT_EQ(wrong, 0);
    EXPECT_EQ(window.count(WM_APP), threads * each);
}

TEST(Threads, MayUseWindowsThatAreDestroyedMeanwhile) {
    std::atomic<HWND> current = nullptr;
    std::atomic<bool> stop = false;
    std::thread worker([&] {
        while (!stop) {
            InvalidateRect(nullptr, nullptr, FALSE);
            InvalidateRect(current, nullptr, FALSE);
            PostMessageW(current, WM_APP, 0, 0);
            SendMessageW(current, WM_APP, 0, 0);
        }
    });
    for (int i = 0; i < 30; i++) {
        Window window({.style = WS_POPUP | WS_VISIBLE});
        Window child({.style = WS_CHILD, .parent = window.w});
        // Even rounds aim at the child, odd ones at the popup. Both are destroyed at the end of
        // the round, while the worker keeps using the old handle until the next one is stored.
        current = i % 2 ? window.w : child.w;
        EXPECT_TRUE(runUntil([&] { return window.count(WM_APP) + child.count(WM_APP) > 3; }));
    }
    stop = true;
    std::atomic<bool> joined = false;
    std::thread joiner([&] {
        worker.join();
        joined = true;
    });
    EXPECT_TRUE(runUntil([&] { return joined.load(); })); // its last send may still wait for the loop
    joiner.join();
}

// Animations are driven by a thread that marks the window again and again: every mark must be painted immediately.
TEST(Threads, MarkedWindowsArePaintedImmediately) {
    Window window;
    runFor(100);
    std::atomic<ULONGLONG> marked = 0;
    std::atomic<int> painted = 0;
    std::vector<LONGLONG> delays;
    auto now = [] { return ULONGLONG(qv::nanoseconds()); };
    window.answer = [&](const MSG& m) -> std::optional<LRESULT> {
        // `marked` is the time of a mark that isn't painted yet, or 0. The exchange clears it, so
        // another paint for the second InvalidateRect isn't counted.
        if (m.message == WM_PAINT && marked) {
            delays.push_back(LONGLONG(now() - marked.exchange(0)) / 1000000);
            painted++;
        }
        return {};
    };
    constexpr int rounds = 200;
    std::thread worker([&] {
        for (int i = 0; i < rounds; i++) {
            // Set before the window is marked: a paint that came first would find 0 and go
            // uncounted.
            marked = now();
            InvalidateRect(window.w, nullptr, FALSE);
            InvalidateRect(window.w, nullptr, FALSE); // perhaps while the first is being painted
            for (int wait = 0; painted <= i && wait < 2000; wait++)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            // Pauses from 0 to just under 3 ms (37 µs for i = 1, 34 µs for i = 82) let the marks
            // meet the loop at different moments.
            std::this_thread::sleep_for(std::chrono::microseconds(i * 37 % 3000));
        }
        PostMessageW(window.w, WM_APP, 0, 0);
    });
    for (MSG msg; !window.count(WM_APP) && GetMessageW(&msg, nullptr, 0, 0);) DispatchMessageW(&msg);
    worker.join();
    ASSERT_EQ(painted, rounds);
    std::sort(delays.begin(), delays.end());
    EXPECT_LT(delays[rounds * 9 / 10], 20); // ms; the machine may be busy now and then
    EXPECT_LT(delays.back(), 300);          // but no mark waits for the loop's half second
}

TEST(Threads, MarkingAWindowDoesNotFillTheQueue) {
    Window window;
    runFor(50);
    std::thread([&] {
        for (int i = 0; i < 1000; i++) InvalidateRect(window.w, nullptr, FALSE);
    }).join();
    std::vector<SDL_Event> events(1000);
    const Uint32 wake = qvs().wakeEvent;
    // No message was fetched since the marks were made, so an event for each of them would still
    // be here. Peeking leaves them in the queue.
    EXPECT_LE(SDL_PeepEvents(events.data(), 1000, SDL_PEEKEVENT, wake, wake), 1);
}
