// How soon the client shows its first frame, and how much time and memory it needs while nobody uses it. Run it as:
//   tests/with-display build/release/bench/start
#include <benchmark/benchmark.h>

#include <fstream>

#include "driver/program.h"

static std::chrono::duration<double> since(std::chrono::steady_clock::time_point then) {
    return std::chrono::steady_clock::now() - then;
}

// From the start of the process to its first colours on the screen. The very first start is not counted, because it
// fills caches in the home folder (but not for root, for whom each start takes about 10 ms longer).
static void FirstFrame(benchmark::State& state) {
    Standin service;
    PersonsHome home;
    home.knows(service);
    Program(home, {"--server", service.address()}).status(1000);
    for (auto _ : state) {
        auto began = std::chrono::steady_clock::now();
        Program client(home, {"--server", service.address()});
        Driver screen(client.pid);
        eventually([&] { return screen.pixel(screen.width() / 2, screen.height() / 2) != 0; });
        state.SetIterationTime(since(began).count());
        client.stop();
        client.status();
    }
}
BENCHMARK(FirstFrame)->UseManualTime()->Iterations(15)->Unit(benchmark::kMillisecond);

static double memoryMB(int pid, const std::string& kind) {
    std::ifstream file("/proc/" + std::to_string(pid) + "/smaps_rollup");
    for (std::string line; std::getline(file, line);)
        if (line.starts_with(kind + ":")) return std::stod(line.substr(kind.size() + 1)) / 1024;
    return 0;
}

static double processorMs(int pid) {
    std::ifstream file("/proc/" + std::to_string(pid) + "/schedstat");
    double nanoseconds = 0;
    file >> nanoseconds; // of the first thread, which paints
    return nanoseconds / 1e6;
}

// The argument: 0 for the sign-in screen, 1 for the main window.
static void AtRest(benchmark::State& state) {
    Standin service;
    PersonsHome home;
    home.knows(service);
    if (state.range(0)) {
        Standin::Id me = service.addUser("mira"), harbour = service.addServer("Harbour", me);
        for (int i = 0; i < 50; i++) service.say(service.channel("general", harbour), me, "The wind turns.");
        home.signIn(service, me);
    }
    Program client(home, {"--server", service.address()});
    service.waitFor("hello");
    std::this_thread::sleep_for(std::chrono::seconds(4));
    for (auto _ : state) {
        double before = processorMs(client.pid);
        std::this_thread::sleep_for(std::chrono::seconds(10));
        state.counters["ms_busy_in_10_s"] = processorMs(client.pid) - before;
        state.counters["MB_own"] = memoryMB(client.pid, "Private_Dirty") + memoryMB(client.pid, "Private_Clean");
        state.counters["MB_with_shared"] = memoryMB(client.pid, "Rss");
    }
}
BENCHMARK(AtRest)->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kSecond);

BENCHMARK_MAIN();
