#include "ui/decoder.h"

#include <pthread.h>

#include "ui/draw.h"
#include "ui/window.h"

namespace {

struct Job {
    int side = 0;
    qv::ShownAt shown;
    std::function<void(Decoded&)> then;
    Decoded picture;
};

struct Workshop {
    ~Workshop() { stopPictures(); }
    std::mutex mx; // guards the next three
    std::deque<Job> waiting, ready;
    bool working = false; // the thread will look at `waiting` again
    std::jthread thread;
} g_workshop;

void decode(Job& job, std::stop_token stop) {
    Decoded& p = job.picture;
    qv::Picture picture = qv::decodeWithinBudget(p.bytes, job.shown, qv::Effort(std::move(stop)));
    p.whole = std::move(picture.bitmap);
    p.size = picture.size;
    bool moves = p.whole && p.whole->GetFrameCount() > 1;
    if (p.whole && job.side && !moves) p.small.reset(screenCopy(p.whole.get(), job.side));
}

void work(const std::stop_token& stop) {
    pthread_setname_np(pthread_self(), "pictures");
    for (;;) {
        Job job;
        {
            std::lock_guard lock(g_workshop.mx);
            g_workshop.working = !g_workshop.waiting.empty();
            if (!g_workshop.working) return;
            job = std::move(g_workshop.waiting.front());
            g_workshop.waiting.pop_front();
        }
        decode(job, stop);
        {
            std::lock_guard lock(g_workshop.mx);
            g_workshop.ready.push_back(std::move(job));
        }
        if (g_hwnd) PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_PICTURES, 0);
    }
}

} // namespace

void decodePicture(std::string bytes, int side, qv::ShownAt shown, std::function<void(Decoded&)> then) {
    Job job;
    job.side = side;
    job.shown = shown;
    job.then = std::move(then);
    job.picture.bytes = std::move(bytes);
    std::lock_guard lock(g_workshop.mx);
    g_workshop.waiting.push_back(std::move(job));
    if (g_workshop.working) return;
    g_workshop.working = true;
    if (g_workshop.thread.joinable()) g_workshop.thread.join(); // it has nothing left but to return
    g_workshop.thread = std::jthread(work);
}

void takePictures() {
    std::deque<Job> ready;
    {
        std::lock_guard lock(g_workshop.mx);
        ready.swap(g_workshop.ready);
    }
    for (Job& job : ready) job.then(job.picture);
}

void stopPictures() {
    {
        std::lock_guard lock(g_workshop.mx);
        g_workshop.waiting.clear();
    }
    g_workshop.thread.request_stop();
    if (g_workshop.thread.joinable()) g_workshop.thread.join();
    g_workshop.ready.clear();
}
