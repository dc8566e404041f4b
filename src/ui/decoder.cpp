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

struct Worker {
    const char* name; // of its thread, which ends when no picture is waiting
    double seconds;   // of CPU time for one picture
    std::deque<Job> waiting{};
    bool working = false; // the thread will look at `waiting` again
    std::jthread thread{};
};

// A picture that takes long must not delay the others: `quick` gives it up, and `patient` starts again with it.
struct Decoder {
    ~Decoder() { stopPictures(); }
    std::mutex mx; // guards what waits and what is ready
    Worker quick{"pictures", qv::PICTURE_SECONDS / 20}, patient{"large pictures", qv::PICTURE_SECONDS};
    std::deque<Job> ready;
} g_decoder;

bool decode(Job& job, qv::Effort effort) { // returns false if it needs more time
    Decoded& p = job.picture;
    qv::Picture picture = qv::decodeWithinBudget(p.bytes, job.shown, std::move(effort));
    p.whole = std::move(picture.bitmap);
    p.size = picture.size;
    bool moves = p.whole && p.whole->GetFrameCount() > 1;
    p.small.reset(p.whole && job.side && !moves ? screenCopy(p.whole.get(), job.side) : nullptr);
    return !picture.cutShort;
}

void enqueue(Worker& worker, Job job);

void work(const std::stop_token& stop, Worker& worker) {
    pthread_setname_np(pthread_self(), worker.name);
    for (;;) {
        Job job;
        {
            std::lock_guard lock(g_decoder.mx);
            worker.working = !worker.waiting.empty();
            if (!worker.working) return;
            job = std::move(worker.waiting.front());
            worker.waiting.pop_front();
        }
        const bool finished = decode(job, qv::Effort(stop, worker.seconds));
        if (stop.stop_requested()) continue; // nothing is waiting any more, so the thread ends
        if (!finished && &worker == &g_decoder.quick) {
            enqueue(g_decoder.patient, std::move(job));
            continue;
        }
        {
            std::lock_guard lock(g_decoder.mx);
            g_decoder.ready.push_back(std::move(job));
        }
        if (g_hwnd) PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_PICTURES, 0);
    }
}

void enqueue(Worker& worker, Job job) {
    std::lock_guard lock(g_decoder.mx);
    worker.waiting.push_back(std::move(job));
    if (worker.working) return;
    worker.working = true;
    if (worker.thread.joinable()) worker.thread.join(); // it is about to end
    worker.thread = std::jthread(work, std::ref(worker));
}

void stop(Worker& worker) {
    {
        std::lock_guard lock(g_decoder.mx);
        worker.waiting.clear();
    }
    worker.thread.request_stop();
    if (worker.thread.joinable()) worker.thread.join();
}

} // namespace

void decodePicture(std::string bytes, int side, qv::ShownAt shown, std::function<void(Decoded&)> then) {
    Job job;
    job.side = side;
    job.shown = shown;
    job.then = std::move(then);
    job.picture.bytes = std::move(bytes);
    enqueue(g_decoder.quick, std::move(job));
}

void deliverPictures() {
    std::deque<Job> ready;
    {
        std::lock_guard lock(g_decoder.mx);
        ready.swap(g_decoder.ready);
    }
    for (Job& job : ready) job.then(job.picture);
}

void stopPictures() {
    stop(g_decoder.quick); // first, because it passes pictures on to the other
    stop(g_decoder.patient);
    g_decoder.ready.clear();
}
