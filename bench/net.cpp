// The connection to the service: encoding and decoding packets, connecting, and a burst of messages and uploads.
#include "net/session.h"
#include "standin.h"

#include <benchmark/benchmark.h>

#include <csignal>
#include <filesystem>

// The comma operator runs both calls while globals are initialised, before main(). With SIGPIPE
// ignored, writing to a closed socket gives an error instead of ending the process.
static const bool ready = (initTls(), signal(SIGPIPE, SIG_IGN), true);

// Adding 1000000 keeps the id at seven digits for the numbers 0 to 9999, so those packets have
// equal sizes.
static Pkt message(int number) {
    return Pkt{"msg",
               {{{"mid", std::to_string(1000000 + number)},
                 {"cid", "402"},
                 {"uid", "102"},
                 {"ts", "1767225660000"},
                 {"content", "Is the tide in yet, or do we have another hour on the jetty?"}}}};
}

static Pkt serverRecords() { // like "ready": many small records
    Pkt p{"ready", {}};
    for (int i = 0; i < 1000; i++)
        p.records.push_back({{"k", "m"}, {"gid", "201"}, {"uid", std::to_string(5000 + i)}, {"joined", "1767225600"}});
    return p;
}

static Pkt uploadChunk() { return Pkt{"upload_chunk", {{{"fid", "f1"}, {"d", std::string(262144, 'x')}}}}; }

static void encoding(benchmark::State& state, const Pkt& p) {
    for (auto _ : state) benchmark::DoNotOptimize(encode(p));
    // The loop is over here, so encoding once more for the size is not timed.
    state.SetBytesProcessed(int64_t(state.iterations() * encode(p).size()));
}

static void decoding(benchmark::State& state, const Pkt& p) {
    // decode() gets the packet without the first four bytes that encode() writes.
    std::string body = encode(p).substr(4);
    for (auto _ : state) {
        // A new packet for each round, so no records are left from the round before. Creating and
        // destroying it is part of the time.
        Pkt out;
        benchmark::DoNotOptimize(decode(body, out));
    }
    state.SetBytesProcessed(int64_t(state.iterations() * body.size()));
}

BENCHMARK_CAPTURE(encoding, message, message(1));
BENCHMARK_CAPTURE(encoding, records, serverRecords());
BENCHMARK_CAPTURE(encoding, chunk, uploadChunk());
BENCHMARK_CAPTURE(decoding, message, message(1));
BENCHMARK_CAPTURE(decoding, records, serverRecords());
BENCHMARK_CAPTURE(decoding, chunk, uploadChunk());

// ---- through the socket; with the argument 1 on the WebSocket route ----

namespace {
struct Connection {
    explicit Connection(Standin& service, bool web) {
        // The path is worked out once, but the directory is removed for each connection, so
        // nothing stored by an earlier one is found.
        static const std::string home = std::filesystem::temp_directory_path() / "quorvel-bench";
        std::filesystem::remove_all(home);
        setenv("HOME", home.c_str(), 1);
        net.host = "127.0.0.1";
        // The route that is not measured gets port 1, so net can reach the service only by the
        // other one.
        net.port = web ? 1 : service.port();
        net.webPort = web ? service.webPort() : 1;
        net.storeFp(service.fingerprint());
        net.start();
        while (net.state != NET_UP) std::this_thread::yield();
    }
    ~Connection() { net.stop(); }
    Net net;
};
} // namespace

static void connecting(benchmark::State& state) {
    Standin service({.webPort = 0});
    // The temporary is destroyed at the end of the statement, so a round covers clearing the home
    // directory, connecting and stop().
    for (auto _ : state) Connection(service, state.range(0));
}
BENCHMARK(connecting)->Arg(0)->Arg(1)->UseRealTime()->Unit(benchmark::kMillisecond);

static void tenThousandMessages(benchmark::State& state) {
    Standin service({.webPort = 0});
    Connection connection(service, state.range(0));
    std::string burst;
    // Encoded before the loop, so that the time covers only sending and receiving.
    for (int i = 0; i < 10000; i++) burst += encode(message(i));
    for (auto _ : state) {
        service.sendBytes(burst);
        // takeIncoming() may return part of the burst, so the sizes are added up. There is no time
        // limit: the loop goes on until 10,000 packets have been counted.
        for (size_t got = 0; got < 10000; std::this_thread::yield()) got += connection.net.takeIncoming().size();
    }
    state.SetItemsProcessed(state.iterations() * 10000);
}
BENCHMARK(tenThousandMessages)->Arg(0)->Arg(1)->UseRealTime()->Unit(benchmark::kMillisecond);

static void upload(benchmark::State& state) { // 5 MB
    Standin service({.webPort = 0});
    service.ignore("upload_chunk");
    Connection connection(service, state.range(0));
    for (auto _ : state) {
        for (int i = 0; i < 20; i++) connection.net.sendBulk(uploadChunk());
        // One wait for each chunk sent, so a round ends after the twentieth, at 20 * 262144 =
        // 5,242,880 bytes.
        for (int i = 0; i < 20; i++) service.waitFor("upload_chunk");
        service.forget();
    }
    state.SetBytesProcessed(state.iterations() * 20 * 262144);
}
BENCHMARK(upload)->Arg(0)->Arg(1)->UseRealTime()->Unit(benchmark::kMillisecond);

// Processor time of the whole process in ten seconds without traffic.
static void idle(benchmark::State& state) {
    Standin service({.webPort = 0});
    Connection connection(service, state.range(0));
    // Leaves the work that follows connecting out of the measurement.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    for (auto _ : state) {
        clock_t before = clock();
        std::this_thread::sleep_for(std::chrono::seconds(10));
        // clock() counts processor time, so sleeping adds nothing: 0.01 s of work in the ten
        // seconds is reported as 10 ms.
        state.SetIterationTime(double(clock() - before) / CLOCKS_PER_SEC);
    }
}
// One round is fixed because the manual time is close to zero, and the library would otherwise
// repeat the ten seconds to reach its minimum time.
BENCHMARK(idle)->Arg(0)->Arg(1)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
