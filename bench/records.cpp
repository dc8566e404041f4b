// Filling the records: with a burst of messages from the service, and with an account that is in two hundred large
// servers.
#include "app/packets/dispatcher.h"
#include "app/shell.h"
#include "net/session.h"
#include "standin.h"
#include "store/records.h"

#include <benchmark/benchmark.h>

#include <csignal>
#include <filesystem>
#include <malloc.h>

// Runs before main(). Without ignoring SIGPIPE, a write to a closed socket would end the process.
static const bool ready = (initTls(), signal(SIGPIPE, SIG_IGN), true);

static std::string text(long long number) { return std::to_string(number); }
// Counts what malloc has handed out and not got back. Large blocks that it maps separately are not
// in this number.
static double megabytes() { return double(mallinfo2().uordblks) / 1e6; }

// g_me is cleared as well and then given its id, so that no state of an earlier benchmark remains.
static void setStore(long long me) {
    resetData();
    g_me = {};
    g_me.id = me;
    g_me.status = "dnd"; // no sounds and no notices
}

// ---- 10,000 messages for ten channels, through the socket and the dispatcher ----

static std::string burst(long long firstMid) {
    const char* const says[] = {"Is the tide in yet, or do we have another hour on the jetty?",
                                "**Nine** sharp, says ~~the harbour master~~ https://example.test/tides", "ok",
                                "@tovi bring the long rope :anchor:, the other one is in `shed 2`"};
    std::string frames;
    // Ids and times rise by one from message to message, while channels 400 to 409 and seven
    // authors take turns. The last message, i = 9999, goes to channel 409.
    for (int i = 0; i < 10000; i++)
        frames += encode({"msg",
                          {{{"mid", text(firstMid + i)},
                            {"cid", text(400 + i % 10)},
                            {"uid", text(102 + i % 7)},
                            {"ts", text(1767225660000 + i)},
                            {"content", says[i % 4]}}}});
    return frames;
}

// `longest`: the longest time for which a key press may have had to wait.
static void messages(benchmark::State& state) {
    std::string home = std::filesystem::temp_directory_path() / "quorvel-bench-records";
    std::filesystem::remove_all(home);
    setenv("HOME", home.c_str(), 1);
    Standin service;
    g_net.host = "127.0.0.1";
    g_net.port = service.port();
    g_net.storeFp(service.fingerprint());
    g_net.start();
    while (g_net.state != NET_UP) std::this_thread::yield();

    // The store is emptied once the connection is up, and then gets the ten channels that burst()
    // writes to.
    setStore(101);
    for (int i = 0; i < 10; i++) applyRec({{"k", "c"}, {"cid", text(400 + i)}, {"gid", "201"}, {"type", "text"}});
    double before = megabytes(), longest = 0;
    long long mid = 1000;
    for (auto _ : state) {
        // Building the frames is not timed, only sending and handling them.
        state.PauseTiming();
        std::string frames = burst(mid);
        state.ResumeTiming();
        service.sendBytes(frames);
        // The last message of a burst has the id mid - 1 and belongs to channel 409: the first
        // burst starts at 1000, mid becomes 11000, and the loop ends when that channel has 10999.
        // Frames arrive in order, so the others have been handled by then.
        for (mid += 10000; channelOf(409).last < mid - 1;) {
            auto began = std::chrono::steady_clock::now();
            onPackets();
            std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - began;
            // A call to onPackets() blocks its thread until it returns, so its longest run is the
            // longest wait.
            longest = std::max(longest, took.count());
        }
    }
    state.SetItemsProcessed(state.iterations() * 10000);
    state.counters["longest ms"] = longest;
    // The messages of earlier rounds stay in the store, so the growth is divided by the number of
    // rounds to get the cost of 10,000 messages.
    state.counters["MB each"] = (megabytes() - before) / double(state.iterations());
    // Must come before the service is destroyed at the end of the function.
    g_net.stop();
}
BENCHMARK(messages)->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);

// ---- 200 servers with 50 channels and 1,000 members each; every user is in ten of them ----

static std::vector<Pkt> largeAccount() {
    std::vector<Pkt> packets;
    auto add = [&](Rec rec) {
        // Starts a new packet after 1,000 records. The 20,000 users and 200 * 1,052 other records
        // make 230,400, so there are 231 packets, the last with 400.
        if (packets.empty() || packets.back().records.size() == 1000) packets.push_back({"sync", {}});
        packets.back().records.push_back(std::move(rec));
    };
    for (int uid = 1; uid <= 20000; uid++)
        add({{"k", "u"},
             {"uid", text(uid)},
             {"name", "person" + text(uid)},
             {"display", "Person " + text(uid)},
             {"status", uid % 3 ? "offline" : "online"},
             {"avatar", uid % 2 ? "f" + text(uid) : ""}});
    for (int gid = 1; gid <= 200; gid++) {
        add({{"k", "g"}, {"gid", text(gid)}, {"name", "Server " + text(gid)}, {"owner", "1"}});
        add({{"k", "r"}, {"rid", text(gid)}, {"gid", text(gid)}, {"perms", "3996801"}, {"def", "1"}});
        for (int i = 0; i < 50; i++)
            add({{"k", "c"},
                 {"cid", text(gid * 100 + i)},
                 {"gid", text(gid)},
                 {"type", "text"},
                 {"name", "channel-" + text(i)},
                 {"pos", text(i)},
                 {"perms", "3996801"}});
        // Each server takes 1,000 users in a row and starts 100 after the one before, which puts
        // every user in ten. Server 1 has users 101 to 1100, server 2 has 201 to 1200, and server
        // 200 wraps around to 1 to 1000.
        for (int i = 0; i < 1000; i++)
            add({{"k", "m"},
                 {"gid", text(gid)},
                 {"uid", text(1 + (gid * 100 + i) % 20000)},
                 {"roles", i % 5 ? "" : text(gid)},
                 {"joined", "1767225600"}});
    }
    return packets;
}

static void manyServers(benchmark::State& state) {
    std::vector<Pkt> packets = largeAccount();
    double before = 0, after = 0;
    for (auto _ : state) {
        // Emptying the store is not timed, and each round fills it from nothing. The counter shows
        // the memory of the last round.
        state.PauseTiming();
        setStore(1);
        before = megabytes();
        state.ResumeTiming();
        for (Pkt& p : packets) onPacket(p);
        after = megabytes();
    }
    state.counters["MB"] = after - before;
    setStore(1);
}
BENCHMARK(manyServers)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
