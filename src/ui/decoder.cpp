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

struct Bench {
    const char* name; // of its thread, which ends when no picture is waiting
    double seconds;   // of CPU time for one picture
    std::deque<Job> waiting{};
    bool working = false; // the thread will look at `waiting` again
    std::jthread thread{};
};

// A picture that takes long must not delay the others: `quick` gives it up, and `patient` starts again with it.
struct Workshop {
    ~Workshop() { stopPictures(); }
    std::mutex mx; // guards what waits and what is ready
    Bench quick{"pictures", qv::PICTURE_SECONDS / 20}, patient{"large pictures", qv::PICTURE_SECONDS};
    std::deque<Job> ready;
} g_workshop;

bool decode(Job& job, qv::Effort effort) { // returns false if it needs more time
    Decoded& p = job.picture;
    qv::Picture picture = qv::decodeWithinBudget(p.bytes, job.shown, std::move(effort));
    p.whole = std::move(picture.bitmap);
    p.size = picture.size;
    bool moves = p.whole && p.whole->GetFrameCount() > 1;
    p.small.reset(p.whole && job.side && !moves ? screenCopy(p.whole.get(), job.side) : nullptr);
    return !picture.cutShort;
}

void put(Bench& bench, Job job);

void work(const std::stop_token& stop, Bench& bench) {
    pthread_setname_np(pthread_self(), bench.name);
    for (;;) {
        Job job;
        {
            std::lock_guard lock(g_workshop.mx);
            bench.working = !bench.waiting.empty();
            if (!bench.working) return;
            job = std::move(bench.waiting.front());
            bench.waiting.pop_front();
        }
        const bool whole = decode(job, qv::Effort(stop, bench.seconds));
        if (stop.stop_requested()) continue;
        if (!whole && &bench == &g_workshop.quick) {
            put(g_workshop.patient, std::move(job));
            continue;
        }
        {
            std::lock_guard lock(g_workshop.mx);
            g_workshop.ready.push_back(std::move(job));
        }
        if (g_hwnd) PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_PICTURES, 0);
    }
}

void put(Bench& bench, Job job) {
    std::lock_guard lock(g_workshop.mx);
    bench.waiting.push_back(std::move(job));
    if (bench.working) return;
    bench.working = true;
    if (bench.thread.joinable()) bench.thread.join(); // it is about to end
    bench.thread = std::jthread(work, std::ref(bench));
}

void stop(Bench& bench) {
    {
        std::lock_guard lock(g_workshop.mx);
        bench.waiting.clear();
    }
    bench.thread.request_stop();
    if (bench.thread.joinable()) bench.thread.join();
}

} // namespace

void decodePicture(std::string bytes, int side, qv::ShownAt shown, std::function<void(Decoded&)> then) {
    Job job;
    job.side = side;
    job.shown = shown;
    job.then = std::move(then);
    job.picture.bytes = std::move(bytes);
    put(g_workshop.quick, std::move(job));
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
    stop(g_workshop.quick); // first, because it passes pictures on to the other
    stop(g_workshop.patient);
    g_workshop.ready.clear();
}
