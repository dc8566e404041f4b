// From a key press to its letter on the screen, in the real client and a large server where others write meanwhile.
// Run it as: tests/with-display build/release/bench/writing
#include <benchmark/benchmark.h>

#include <atomic>

#include "driver/program.h"

namespace {

// Measures how long a typed letter takes to appear in a real client whose server has 1000 people,
// 100 channels and 100 messages. Harbour builds that server and signs one person in; its talk()
// also supplies the messages that arrive during a measurement. letter() starts the client, fills
// the field, then repeatedly presses a key and watches a strip of the screen until it changes. The
// benchmarks at the end differ only in the text already present and in how many messages arrive.
struct Harbour {
    static constexpr int PEOPLE = 1000, CHANNELS = 100, MESSAGES = 100;
    Standin service;
    PersonsHome home;
    Standin::Id mira = service.addUser("mira"), gid = service.addServer("Harbour", mira),
                cid = service.channel("general", gid);
    std::vector<Standin::Id> people;

    Harbour() {
        for (int i = 0; i < PEOPLE; i++) {
            people.push_back(service.addUser("person" + std::to_string(i)));
            service.join(gid, people.back());
        }
        for (int i = 0; i < CHANNELS; i++) service.addChannel(gid, "berth-" + std::to_string(i));
        for (int i = 0; i < MESSAGES; i++) talk(i);
        home.knows(service);
        home.signIn(service, mira);
    }
    void talk(int i) {
        // Spreads the authors: message 30 comes from person 1110 % 1000 = 110. The filling varies
        // too: message 8 ends in 424 % 300 = 124 letters, while every seventh ends in blanks.
        service.say(cid, people[size_t(i * 37 % PEOPLE)],
                    "The **tide** turns at " + std::to_string(i % 12) + " :wave: and `berth-" + std::to_string(i) +
                        "` is free, see https://example.com/tides " +
                        std::string(size_t(i * 53 % 300), i % 7 ? 'o' : ' '));
    }
};

double processorMs(int pid) { // used by the first thread, which paints
    std::ifstream file("/proc/" + std::to_string(pid) + "/schedstat");
    double nanoseconds = 0;
    // The first number is the time spent on the processor. If the file can't be read, the result
    // is 0.
    file >> nanoseconds;
    return nanoseconds / 1e6;
}

// `text` is in the field already; `talk` is the number of messages that arrive per second.
void letter(benchmark::State& state, const std::string& text, int talk) {
    Harbour harbour;
    Program client(harbour.home, {"--server", harbour.service.address()});
    harbour.service.waitFor("history", 60000);
    std::this_thread::sleep_for(std::chrono::seconds(2));
    Driver hand(client.pid);
    const int left = 440, right = hand.width() - 450, bottom = hand.height() - 34; // inside the field
    hand.click(left + 10, bottom - 10);
    hand.type(text);
    // Shows that the text has arrived in the field before anything is measured.
    harbour.service.waitFor("typing", 60000);
    std::this_thread::sleep_for(std::chrono::seconds(1));
    std::atomic<bool> done = false;
    std::thread others([&] {
        // With a `talk` of 0 the loop ends at once, so the division below is never reached. With
        // 10, the pause is 100 ms.
        for (int i = 0; talk && !done; i++) {
            harbour.talk(i);
            std::this_thread::sleep_for(std::chrono::milliseconds(1000 / talk));
        }
    });

    std::vector<double> all;
    double busy = 0;
    for (auto _ : state) {
        // Removes the x of the round before, so the text doesn't grow. The first round takes the
        // last character of the given text instead.
        hand.press("BackSpace");
        std::this_thread::sleep_for(std::chrono::milliseconds(70)); // the pause between two keys of a fast typist
        auto picture = [&] { return hand.look(left, bottom - 36, right - left, 36); };
        // Taken after the pause, so that the removal is already painted and isn't mistaken for the
        // new letter.
        const size_t before = picture();
        const double used = processorMs(client.pid);
        hand.hold("x", true);
        const auto pressed = std::chrono::steady_clock::now();
        // Looks without pausing, so the result is exact to about the duration of one look.
        while (picture() == before) {}
        const std::chrono::duration<double> took = std::chrono::steady_clock::now() - pressed;
        busy += processorMs(client.pid) - used;
        hand.hold("x", false);
        state.SetIterationTime(took.count());
        all.push_back(took.count() * 1000);
    }
    // Must come before join(), as it is what ends the loop of the other thread.
    done = true;
    others.join();
    std::sort(all.begin(), all.end());
    // With 100 letters, these are the sorted values at 50 and 95.
    state.counters["median ms"] = all[all.size() / 2];
    state.counters["95 % ms"] = all[all.size() * 95 / 100];
    state.counters["longest ms"] = all.back();
    state.counters["processor ms"] = busy / double(all.size());
}

void first(benchmark::State& state) { letter(state, "Hello ", 0); }
void whileOthersTalk(benchmark::State& state) { letter(state, "Hello ", 10); }
void inALongText(benchmark::State& state) {
    std::string text;
    while (text.size() < 1900) text += "words and ";
    letter(state, text, 0);
}
// All thousand names begin with this word.
void inAName(benchmark::State& state) { letter(state, "@person", 0); }
// Manual time counts only what SetIterationTime gets, not the BackSpace and the pause.
BENCHMARK(first)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);
BENCHMARK(whileOthersTalk)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);
BENCHMARK(inALongText)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);
BENCHMARK(inAName)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
