#include "base/diskwork.h"

#include <pthread.h>

#include <chrono>
#include <deque>

#include "base/mainwindow.h"

namespace {

struct DiskThread {
    std::mutex m;
    std::condition_variable news;                // work was added or is done
    std::deque<std::packaged_task<bool()>> work; // the first one is being done
    std::deque<std::function<void()>> done;      // what the UI thread shall call; those of all threads are in ownDisk()
    DiskThread() { std::thread(&DiskThread::run, this).detach(); }

    void run() {
        pthread_setname_np(pthread_self(), "disk");
        for (std::unique_lock lock(m);;) {
            news.wait(lock, [this] { return !work.empty(); });
            std::packaged_task<bool()>& first = work.front(); // adding more at the end does not move it
            lock.unlock();
            first();
            lock.lock();
            work.pop_front();
            news.notify_all();
        }
    }
};

// Never destroyed, because their threads may outlive main().
DiskThread& ownDisk() {
    static DiskThread& ours = *new DiskThread;
    return ours;
}
DiskThread& usersDisk() {
    static DiskThread& theirs = *new DiskThread;
    return theirs;
}

std::future<bool> enqueue(DiskThread& to, std::function<bool()> work) {
    std::lock_guard lock(to.m);
    std::future<bool> result = to.work.emplace_back(std::move(work)).get_future();
    to.news.notify_all();
    return result;
}

// Returns the work with a second step: it lets the UI thread call `then` with the result.
std::function<bool()> reporting(std::function<bool()> work, std::function<void(bool)> then) {
    return [work = std::move(work), then = std::move(then)] {
        const bool good = work();
        {
            std::lock_guard lock(ownDisk().m);
            ownDisk().done.push_back([=] { then(good); });
        }
        if (g_hwnd) PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_DISK, 0);
        return good;
    };
}

} // namespace

std::future<bool> onDisk(std::function<bool()> work) { return enqueue(ownDisk(), std::move(work)); }
void onDisk(std::function<bool()> work, std::function<void(bool)> then) {
    enqueue(ownDisk(), reporting(std::move(work), std::move(then)));
}
void onUsersDisk(std::function<bool()> work, std::function<void(bool)> then) {
    enqueue(usersDisk(), reporting(std::move(work), std::move(then)));
}
void onFarDisk(std::function<bool()> work, std::function<void(bool)> then) {
    std::thread(reporting(std::move(work), std::move(then))).detach();
}

void deliverDiskWork() {
    std::unique_lock lock(ownDisk().m);
    const auto done = std::exchange(ownDisk().done, {});
    lock.unlock();
    for (const auto& then : done) then();
}

bool finishDiskWork() {
    constexpr std::chrono::seconds PATIENCE(5); // for a slow disk; files are never half-written
    const auto deadline = std::chrono::steady_clock::now() + PATIENCE;
    bool finished = true;
    for (DiskThread* each : {&ownDisk(), &usersDisk()}) {
        std::unique_lock lock(each->m);
        finished &= each->news.wait_until(lock, deadline, [each] { return each->work.empty(); });
    }
    return finished;
}
