// How much of a processor core the client needs while others write, come and go in the server that it shows.
// Run it as: QV_SCREEN=1920x1080x24 tests/with-display build/release/bench/lively
#include <benchmark/benchmark.h>

#include <atomic>
#include <ctime>

#include "driver/program.h"

namespace {

double processorSeconds(int pid) { // used by all threads of the process
    // clock_getcpuclockid() returns 0 when it succeeds, hence the negation. If there is no such
    // process, `used` stays zero and so does the result.
    clockid_t clock;
    timespec used{};
    if (!clock_getcpuclockid(pid, &clock)) clock_gettime(clock, &used);
    return double(used.tv_sec) + double(used.tv_nsec) / 1e9;
}

struct Harbour {
    // The order of the members matters: the ids below are made by calls to `service`, and `gid`
    // and `cid` also need the ids before them.
    Standin service;
    PersonsHome home;
    Standin::Id mira = service.addUser("mira"), tovi = service.addUser("tovi"),
                gid = service.addServer("Harbour", mira), cid = service.channel("general", gid);

    Harbour() {
        service.join(gid, tovi);
        // These messages exist before a client starts, so it has a history to load.
        for (int i = 0; i < 50; i++) talk(i);
        home.knows(service);
        // The client runs as mira while tovi writes, so what arrives during the measurement comes
        // from somebody else.
        home.signIn(service, mira);
    }
    void talk(int i) { service.say(cid, tovi, "The tide turns at " + std::to_string(i % 12) + ", bring the rope."); }
};

// Calls `act` `often` times a second for QV_SECONDS, and reports which share of a core the client needs meanwhile.
void busy(benchmark::State& state, const Program& client, int often, const std::function<void(int)>& act) {
    // QV_SECONDS must be a positive number, because the result is divided by it.
    const int seconds = getenv("QV_SECONDS") ? atoi(getenv("QV_SECONDS")) : 20;
    for (auto _ : state) {
        const double before = processorSeconds(client.pid);
        auto next = std::chrono::steady_clock::now();
        for (int i = 0; i < seconds * often; i++) {
            act(i);
            // Each deadline is counted from the one before, not from the end of `act`, so the time
            // that `act` takes doesn't add up. With 3 calls a second they are 333,333 microseconds
            // apart. After a late call, the next ones catch up without sleeping.
            std::this_thread::sleep_until(next += std::chrono::microseconds(1000000 / often));
        }
        // One second of processor time within 20 seconds gives 5.
        state.counters["% of a core"] = (processorSeconds(client.pid) - before) / seconds * 100;
    }
}

void messages(benchmark::State& state) {
    Harbour harbour;
    Program client(harbour.home, {"--server", harbour.service.address()});
    harbour.service.waitFor("history");
    Driver hand(client.pid);
    hand.resize(int(state.range(1)), int(state.range(2)));
    // Lets the work of starting and resizing end before busy() reads the clock, or it would count
    // as the price of messages.
    std::this_thread::sleep_for(std::chrono::seconds(3));
    busy(state, client, int(state.range(0)), [&](int i) { harbour.talk(i); });
}
// One iteration is enough, since busy() itself goes on for QV_SECONDS in each.
BENCHMARK(messages)
    ->ArgNames({"a second", "width", "height"})
    ->Args({1, 1320, 840})
    ->Args({3, 1320, 840})
    ->Args({1, 1920, 1080})
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

// The same `i` gives the same names each time, so sending a person again can change only the
// status. The displayed numbers don't follow the ids: person 127 is "Person 5710", because 127 *
// 7919 is 1,005,713.
Rec person(int i, bool online) {
    const std::string number = std::to_string(i);
    return {{"k", "u"},
            {"uid", std::to_string(1000000 + i)},
            {"name", "person" + number},
            {"display", "Person " + std::to_string(i * 7919LL % 1000003)},
            {"status", online ? "online" : "offline"}};
}

void fill(Harbour& harbour, int members) {
    harbour.service.waitFor("history");
    // Only the inner loop advances `i`. Each packet holds up to 500 people with two records each,
    // so 10,000 members take 20 packets.
    for (int i = 0; i < members;) {
        Pkt sync{"sync", {}};
        for (const int end = std::min(i + 500, members); i < end; i++) {
            sync.records.push_back(person(i, i % 3 == 0));
            sync.records.push_back({{"k", "m"},
                                    {"gid", std::to_string(harbour.gid)},
                                    {"uid", std::to_string(1000000 + i)},
                                    {"joined", "1767225600"}});
        }
        harbour.service.send(sync);
    }
    // Time for the client to work through the packets, so that this isn't measured as well.
    std::this_thread::sleep_for(std::chrono::seconds(5));
}

void presences(benchmark::State& state) {
    const int members = int(state.range(0));
    Harbour harbour;
    Program client(harbour.home, {"--server", harbour.service.address()});
    fill(harbour, members);
    busy(state, client, 50, [&](int i) {
        // 104729 has no factor in common with 10,000 or 100,000, so everybody has a turn before
        // anybody has a second one. With 10,000 members the first are 0, 4729 and 9458. The
        // product is a long long because an int would overflow in a run of several minutes.
        harbour.service.send(Pkt{"sync", {person(int(i * 104729LL % members), i % 2 == 0)}});
    });
}
BENCHMARK(presences)->ArgName("members")->Arg(10000)->Arg(100000)->Iterations(1)->Unit(benchmark::kSecond);

// The user types a mention, and the client suggests matching members.
void lettersOfAName(benchmark::State& state) {
    Harbour harbour;
    Program client(harbour.home, {"--server", harbour.service.address()});
    fill(harbour, int(state.range(0)));
    Driver hand(client.pid);
    // The click comes before the typing, because keys go to the field that has the focus.
    hand.click(hand.width() / 2, hand.height() - 44);
    hand.type("@person1");
    std::this_thread::sleep_for(std::chrono::seconds(2));
    constexpr int LETTERS = 20;
    for (auto _ : state) {
        const double before = processorSeconds(client.pid);
        for (int i = 0; i < LETTERS; i++) {
            // Typing and erasing in turn switches between "@person17" and "@person1", so the text
            // never grows and both have matching members.
            i % 2 ? hand.press("BackSpace") : hand.type("7");
            std::this_thread::sleep_for(std::chrono::milliseconds(250));
        }
        // The pauses cost nothing here unless the client works in them, since only processor time
        // is counted.
        state.counters["ms each"] = (processorSeconds(client.pid) - before) * 1000 / LETTERS;
    }
}
BENCHMARK(lettersOfAName)->ArgName("members")->Arg(100000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

BENCHMARK_MAIN();
