// The delay of voice between two real clients, from the microphone to the loudspeaker, through a sound server of their
// own. Needs espeak-ng and takes a few minutes. Run it as: tests/with-display build/release/bench/voice_delay
// Both ends use the same null sink, so a single recording has both on the same clock: on the left what is said into
// the microphones, on the right what the loudspeakers play.
#include <benchmark/benchmark.h>

#include "share/pair.h"
#include "share/slowline.h"
#include "voice/speech.h"

namespace {

class Process {
public:
    explicit Process(std::vector<std::string> words) {
        std::vector<char*> arguments;
        for (std::string& word : words) arguments.push_back(word.data());
        arguments.push_back(nullptr);
        if (posix_spawnp(&pid, arguments[0], nullptr, nullptr, arguments.data(), environ))
            perror(arguments[0]), exit(1);
    }
    ~Process() {
        kill(pid, SIGTERM);
        waitpid(pid, nullptr, 0);
    }

    pid_t pid = 0;
};

class SoundServer {
public:
    SoundServer() {
        setenv("PULSE_SERVER", ("unix:" + socket).c_str(), 1);
        setenv("PULSE_SINK", "ear", 1);
        setenv("PULSE_SOURCE", "mouth", 1);
        setenv("SDL_AUDIODRIVER", "pulseaudio", 1);
        if (!eventually([&] { return std::filesystem::exists(socket); }, 10000)) exit(1);
    }

    // Plays the speech, and calls `meanwhile` each second. Returns the recordings of the left and the right side.
    std::pair<sound::Samples, sound::Samples> say(const sound::Samples& speech, std::function<void(int)> meanwhile) {
        folder.write("said", std::string((const char*)speech.data(), 2 * speech.size()));
        {
            auto stream = [&](const char* mode, const char* device, const char* channels, const char* file) {
                return Process({"pacat", mode, device, channels, "--raw", "--format=s16le", "--rate=48000",
                                "--no-remix", "--latency-msec=200", folder.file(file)});
            };
            Process recorder = stream("--record", "--device=desk.monitor", "--channels=2", "both");
            Process player = stream("--playback", "--device=lips", "--channels=1", "said");
            for (int second = 0; second <= int(speech.size()) / sound::RATE; second++) meanwhile(second), sleep(1);
        }
        const std::string both = folder.read("both");
        sound::Samples sides[2];
        for (size_t i = 0; i < both.size() / 2; i++) sides[i % 2].push_back(((const int16_t*)both.data())[i]);
        return {sides[0], sides[1]};
    }

    int pid() const { return server.pid; }

private:
    PersonsHome folder;
    const std::string socket = folder.path + "/pulse";
    Process server{
        {"pulseaudio", "-n", "--exit-idle-time=-1", "--log-level=0", "--use-pid-file=no", "-L",
         "module-null-sink sink_name=desk rate=48000 channels=2 norewinds=1", "-L",
         "module-remap-sink sink_name=lips master=desk remix=no channel_map=mono master_channel_map=left", "-L",
         "module-remap-sink sink_name=ear master=desk remix=no channel_map=mono master_channel_map=right", "-L",
         "module-remap-source source_name=mouth master=desk.monitor remix=no channel_map=mono "
         "master_channel_map=left",
         "-L", "module-native-protocol-unix auth-anonymous=1 socket=" + socket}};
};

struct Call {
    explicit Call(bool udp) : service({.udp = udp}) {
        const Standin::Id people[] = {service.addUser("mira"), service.addUser("jonas")};
        const Standin::Id harbour = service.addServer("Harbour", people[0]);
        service.addChannel(harbour, "Jetty", "voice");
        service.join(harbour, people[1]);
        for (int i : {0, 1}) {
            homes[i].knows(service);
            homes[i].signIn(service, people[i]);
            homes[i].write("settings.ini", "sounds=0\nmute=" + std::to_string(i) + "\n"); // the second one only listens
            clients.emplace_back(homes[i], std::vector<std::string>{"--server", service.address()});
            clients.back().press("Jetty");
            clients.back().sees("Voice connected");
        }
    }

    SoundServer desk;
    Standin service;
    PersonsHome homes[2];
    std::list<Person> clients;
};

void count(benchmark::State& state, const std::string& name, const std::vector<Match>& pieces) {
    if (pieces.empty()) return state.SkipWithError("nothing was said");
    state.counters[name + "_ms"] = typical(pieces).delayMs;
    state.counters[name + "_worst_ms"] = std::ranges::max(pieces, {}, &Match::delayMs).delayMs;
    state.counters[name + "_likeness"] = typical(pieces).likeness;
}

} // namespace

static void goodConnection(benchmark::State& state, bool udp) {
    Call call(udp);
    for (auto _ : state) {
        auto [said, heard] = call.desk.say(spokenText(20), [](int) {});
        count(state, "clean", compare(said, heard, 0, 20000));
    }
}
BENCHMARK_CAPTURE(goodConnection, udp, true)->Iterations(1);
BENCHMARK_CAPTURE(goodConnection, session, false)->Iterations(1);

// 10 % loss and 60 ms of jitter for twenty seconds; "after" is measured six to ten seconds later.
static void badConnection(benchmark::State& state) {
    Call call(true);
    for (auto _ : state) {
        auto spoil = [&](int second) { second < 20 ? call.service.spoilUdp(10, 60) : call.service.spoilUdp(0); };
        auto [said, heard] = call.desk.say(spokenText(31), spoil);
        count(state, "bad", compare(said, heard, 1000, 19500));
        count(state, "after", compare(said, heard, 26000, 30000));
    }
}
BENCHMARK(badConnection)->Iterations(1);

// One of the processes stands still for ten seconds. One second later, the voice should be on time again.
static void afterAHalt(benchmark::State& state, const char* who) {
    constexpr int AT = 4, UNTIL = 14, END = 24;
    Call call(true);
    const std::string whom = who;
    const int pid = whom == "server" ? call.desk.pid()
                                     : (whom == "speaker" ? call.clients.front() : call.clients.back()).client.pid;
    for (auto _ : state) {
        auto halt = [&](int second) {
            if (second == AT || second == UNTIL) kill(pid, second == AT ? SIGSTOP : SIGCONT);
        };
        auto [said, heard] = call.desk.say(spokenText(END), halt);
        const int end = int(said.size()) / sound::MS; // a sound server that stands still records nothing
        count(state, "before", compare(said, heard, 0, AT * 1000 - 500));
        count(state, "after", compare(said, heard, end - (END - UNTIL - 1) * 1000, end - 1000));
    }
}
BENCHMARK_CAPTURE(afterAHalt, of_the_speaker, "speaker")->Iterations(1);
BENCHMARK_CAPTURE(afterAHalt, of_the_listener, "listener")->Iterations(1);
BENCHMARK_CAPTURE(afterAHalt, of_the_sound_server, "server")->Iterations(1);

// Voice inside the session beside a screen share of 720p. The argument is the speed of the connection in kbit/s. The
// shared page scrolls, or turns every 3 s.
static void besideAShare(benchmark::State& state, bool scrolls) {
    constexpr int SECONDS = 20;
    SoundServer sound;
    Pair pair("sounds=0\nres=720\nfps=30\n", {.udp = false});
    SlowLine line(pair.service, int(state.range(0)));
    line.isKnownAt(pair.inesHome);
    pair.miraHome.write("settings.ini", "sounds=0\nmute=1\n");
    auto listener = pair.joins(pair.miraHome), speaker = pair.sharer(line.address());
    std::jthread reader([&](std::stop_token stop) {
        for (int turn = 0; !stop.stop_requested(); turn++, usleep(33000))
            pair.desk.showPage(scrolls ? turn * 7 : turn / 90 * 300);
    });
    for (auto _ : state) {
        pair.service.forget();
        auto [said, heard] = sound.say(spokenText(SECONDS), [](int) {});
        count(state, "voice", compare(said, heard, 0, SECONDS * 1000));
    }
    std::vector<int> heights;
    for (auto& frame : pair.service.heard("sv")) heights.push_back(stoi(frame.packet.g("h")));
    if (heights.empty()) return state.SkipWithError("nothing was shown");
    std::ranges::sort(heights);
    state.counters["fps"] = double(heights.size()) / (SECONDS + 1);
    state.counters["height"] = heights[heights.size() / 2];
    state.counters["best_height"] = heights.back();
}
BENCHMARK_CAPTURE(besideAShare, scrolling, true)->Arg(1000)->Arg(5000)->Arg(200000)->Iterations(1);
BENCHMARK_CAPTURE(besideAShare, turning, false)->Arg(1000)->Arg(5000)->Iterations(1);

BENCHMARK_MAIN();
