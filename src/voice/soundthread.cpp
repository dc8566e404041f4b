/*
 * Runs work on detached threads and counts them, so that shutdown can wait for a limited time.
 * Turns are chained: each thread first waits for the future of the previous one, then works only
 * if its number is still current.
 */
#include "voice/soundthread.h"

#include <chrono>

namespace {
struct Threads {
    std::mutex m;
    std::condition_variable ended;
    int running = 0;
};
} // namespace

static Threads& threads() {
    static Threads& only = *new Threads; // never destroyed, because a hanging thread may outlive main()
    return only;
}

std::shared_future<void> runOnSoundThread(std::function<void()> work) {
    std::packaged_task<void()> task(std::move(work));
    std::shared_future<void> done = task.get_future();
    std::unique_lock lock(threads().m);
    // Counted before the thread starts, or shutdown could miss it.
    threads().running++;
    std::thread([task = std::move(task)]() mutable {
        task();
        std::unique_lock lock(threads().m);
        threads().running--;
        // Keeps the mutex locked until the thread has really ended; only then can the waiting side
        // see the lower count.
        std::notify_all_at_thread_exit(threads().ended, std::move(lock));
    }).detach();
    return done;
}

bool soundThreadsEnd() {
    std::unique_lock lock(threads().m);
    return threads().ended.wait_for(lock, std::chrono::milliseconds(700), [] { return !threads().running; });
}

void DeviceTurns::begin(std::function<void(const Turn&)> work) {
    current = ++last;
    previous = runOnSoundThread([turn = Turn(*this, last), previous = previous, work = std::move(work)]() mutable {
        if (previous.valid()) std::exchange(previous, {}).wait(); // released, or each turn would keep all before it
        // A turn that was ended or replaced while waiting never touches the device.
        if (turn) work(turn);
    });
}
