// Voice without a sound card: what encoding and mixing cost, and how speech sounds over a bad connection. Needs
// espeak-ng. The counter "core_percent" is the share of a processor core that is needed in real time.
#include <benchmark/benchmark.h>

#include "voice/sound/datagram.h"
#include "voice/sound/mixer.h"
#include "voice/speech.h"

using namespace sound;

static const Samples& speech() {
    static const Samples samples = spokenText(30);
    return samples;
}

static void countShare(benchmark::State& state, double secondsEach) {
    using benchmark::Counter;
    state.counters["core_percent"] = Counter(secondsEach / 100, Counter::kIsIterationInvariantRate | Counter::kInvert);
}

static void speaking(benchmark::State& state) {
    Encoder encoder;
    UdpRoute route(*Credentials::fromHex("0123456789abcdef", std::string(64, 'a')));
    size_t at = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(route.voice(0, encoder.encode({&speech()[at], FRAME}, 48)));
        at = (at + FRAME) % speech().size();
    }
    countShare(state, 0.02);
}
BENCHMARK(speaking);

// Decrypting the datagrams, jitter buffers, decoding and mixing.
static void listeningTo(benchmark::State& state) {
    const Credentials credentials = *Credentials::fromHex("0123456789abcdef", std::string(64, 'a'));
    Seal service(credentials, Seal::SERVICE), client(credentials, Seal::CLIENT);
    const std::vector<Arrival> frames = spoken(speech());
    Mixer mixer;
    uint32_t sequence = 0;
    for (auto _ : state) {
        for (long long uid = 0; uid < state.range(); uid++) {
            const std::string& frame = frames[(sequence + size_t(uid) * 77) % frames.size()].frame.bytes;
            mixer.addVoiceFrame(uid, sequence, {*client.open(service.close(frame))});
        }
        sequence++;
        Sum sum{};
        for (int i = 0; i < FRAME / BLOCK; i++) mixer.addTo(sum, [](long long) { return 1.0f; });
        benchmark::DoNotOptimize(sum);
    }
    countShare(state, 0.02);
}
BENCHMARK(listeningTo)->Arg(1)->Arg(8)->Arg(Mixer::MOST_SPEAKERS);

// The delay is caused by encoding and the jitter buffer; for that of the devices see voice_delay.cpp.
static void overAConnection(benchmark::State& state, unsigned lossPercent, unsigned jitterMs, bool errorCorrection) {
    const std::vector<Arrival> frames = spoilt(spoken(speech(), errorCorrection), lossPercent, jitterMs);
    Samples heard;
    for (auto _ : state) heard = listen(frames, 30500);
    const Match match = typical(compare(speech(), heard, 0, 30000));
    state.counters["likeness"] = match.likeness;
    state.counters["delay_ms"] = match.delayMs;
}
BENCHMARK_CAPTURE(overAConnection, clean, 0, 0, true)->Iterations(1);
BENCHMARK_CAPTURE(overAConnection, badWithCorrection, 10, 60, true)->Iterations(1);
BENCHMARK_CAPTURE(overAConnection, badConcealedOnly, 10, 60, false)->Iterations(1);

// The speaker's clock is wrong by this number of millionths.
static void afterTenMinutes(benchmark::State& state) {
    const std::vector<Arrival> round = spoken(speech());
    const double pace = 1 + double(state.range()) / 1e6;
    std::vector<Arrival> frames;
    for (uint32_t n = 0; n < 21 * round.size(); n++)
        frames.push_back({20 * (n + 1) * pace, n, round[n % round.size()].frame});
    Samples heard;
    for (auto _ : state) heard = listen(frames, 610000);
    for (auto [name, ms] : {std::pair{"first_delay_ms", 0}, {"last_delay_ms", 600000}}) {
        const auto from = heard.begin() + long(ms * pace) * MS;
        state.counters[name] = typical(compare(speech(), {from, from + 6 * RATE}, 0, 5000)).delayMs;
    }
}
BENCHMARK(afterTenMinutes)->Arg(-200)->Arg(200)->Iterations(1);

BENCHMARK_MAIN();
