#include "base/diskwork.h"

#include <pthread.h>

#include <chrono>
#include <deque>

#include "base/mainwindow.h"

namespace {

struct Desk {
    std::mutex m;
    std::condition_variable news;
    std::deque<std::packaged_task<bool()>> work; // the first one is being done
    std::deque<std::function<void()>> done;
    Desk() { std::thread(&Desk::run, this).detach(); }

    void run() {
        pthread_setname_np(pthread_self(), "disk");
        for (std::unique_lock lock(m);;) {
            news.wait(lock, [this] { return !work.empty(); });
            std::packaged_task<bool()>& first = work.front(); // more at the end does not move it
            lock.unlock();
            first();
            lock.lock();
            work.pop_front();
            news.notify_all();
        }
    }
};

Desk& desk() {
    static Desk& only = *new Desk; // outlives the exit, as its thread does
    return only;
}

} // namespace

std::future<bool> onDisk(std::function<bool()> work) {
    std::lock_guard lock(desk().m);
    std::future<bool> result = desk().work.emplace_back(std::move(work)).get_future();
    desk().news.notify_all();
    return result;
}

void onDisk(std::function<bool()> work, std::function<void(bool)> then) {
    onDisk([work = std::move(work), then = std::move(then)] {
        const bool good = work();
        {
            std::lock_guard lock(desk().m);
            desk().done.push_back([=] { then(good); });
        }
        if (g_hwnd) PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_DISK, 0);
        return good;
    });
}

void endDiskWork() {
    std::unique_lock lock(desk().m);
    const auto done = std::exchange(desk().done, {});
    lock.unlock();
    for (const auto& then : done) then();
}

bool finishDiskWork() {
    constexpr std::chrono::seconds PATIENCE(5); // a slow disk needs them; what was written before is whole in any case
    std::unique_lock lock(desk().m);
    return desk().news.wait_for(lock, PATIENCE, [] { return desk().work.empty(); });
}
