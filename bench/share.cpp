// What it costs to share a screen of 1920 x 1080 at 30 frames per second, and how late the viewer sees a change.
// Run it as: tests/with-display build/release/bench/share
#include <benchmark/benchmark.h>

#include "platform/capture.h"
#include "share/pair.h"
#include "share/worker.h"

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

static double secondsSince(Clock::time_point then) {
    return std::chrono::duration<double>(Clock::now() - then).count();
}

static double processorSeconds(int pid) { // used by all threads of the process
    clockid_t clock;
    timespec used{};
    if (!clock_getcpuclockid(pid, &clock)) clock_gettime(clock, &used);
    return double(used.tv_sec) + double(used.tv_nsec) / 1e9;
}

// A page of text that stands still or scrolls. The frames have the given height.
static void WorkerAtWork(benchmark::State& state) {
    OtherDesk desk;
    desk.showPage(0);
    auto worker = desk.there([&] { return Worker({0, 0, 1920, 1080}, int(state.range(1)), 30); });
    worker.next();
    std::jthread scrolling([&](std::stop_token done) {
        for (int y = 0; state.range(0) && !done.stop_requested(); std::this_thread::sleep_for(12ms))
            desk.showPage(y += 3);
    });
    for (auto _ : state) {
        double before = processorSeconds(worker.process.pid), frames = 0, bytes = 0;
        auto began = Clock::now();
        while (secondsSince(began) < 5)
            if (size_t size = worker.next(100).g("d").size()) frames++, bytes += double(size);
        double seconds = secondsSince(began), busy = processorSeconds(worker.process.pid) - before;
        state.counters["percent_of_a_core"] = 100 * busy / seconds;
        state.counters["frames_a_second"] = frames / seconds;
        state.counters["kB_a_second"] = bytes / 1000 / seconds;
        state.counters["ms_a_frame"] = frames ? 1000 * busy / frames : 0;
    }
}
BENCHMARK(WorkerAtWork)
    ->ArgNames({"moving", "height"})
    ->Args({0, 1080})
    ->Args({1, 1080})
    ->Args({1, 720})
    ->Iterations(1);

// One frame of that page, shown in the given width.
static void Decoding(benchmark::State& state) {
    OtherDesk desk;
    desk.showPage(0);
    std::string jpeg = desk.there([] { return Worker({0, 0, 1920, 1080}, 1080, 30).next().g("d"); });
    for (auto _ : state) benchmark::DoNotOptimize(decodeFrame(jpeg, {int(state.range(0)), 1080}));
}
BENCHMARK(Decoding)->Arg(400)->Arg(900)->Arg(1200)->Arg(1600)->Arg(1920)->Unit(benchmark::kMillisecond);

// From a change of colour on the shared screen to the same colour in the viewer's window.
static void ChangeToWindow(benchmark::State& state) {
    Pair pair("res=1080\nfps=30\n");
    auto sharer = pair.sharer(), viewer = pair.joins(pair.miraHome);
    pair.desk.showPage(0);
    viewer->press("Watch stream");
    uint32_t colour = 0xF08010;
    pair.desk.paintBand(colour);
    int x = 0;
    eventually([&] { return alike(viewer->hand.pixel(x = (x + 23) % viewer->hand.width(), 330), colour); });
    x += alike(viewer->hand.pixel(x + 20, 330), colour) ? 10 : -10; // away from the band's edges
    std::vector<double> times;
    for (auto _ : state) {
        std::this_thread::sleep_for(137ms); // not a multiple of the worker's interval
        pair.desk.paintBand(colour ^= 0xE000E0);
        auto began = Clock::now();
        while (!alike(viewer->hand.pixel(x, 330), colour) && secondsSince(began) < 5) std::this_thread::sleep_for(1ms);
        state.SetIterationTime(times.emplace_back(secondsSince(began)));
    }
    std::sort(times.begin(), times.end());
    state.counters["ms_best"] = 1000 * times.front();
    state.counters["ms_median"] = 1000 * times[times.size() / 2];
    state.counters["ms_worst"] = 1000 * times.back();
}
BENCHMARK(ChangeToWindow)->UseManualTime()->Iterations(40)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
