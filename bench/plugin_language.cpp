// Compiling and writing a plugin at the service's limit of 600 blocks. The maker compiles while the user types, which
// should take less than 3 ms, and writes the JSON form after every edit.
#include "plugins/program/documents.h"

#include <benchmark/benchmark.h>

// The commands are numbered so that their names differ. Both settings come first, since every
// command uses log and teams. Fifty commands of twelve blocks reach the 600.
static std::string largestPlugin() {
    std::string text = "setting channel log \"Log\"\nsetting roles teams \"Teams\"\n";
    for (int i = 0; i < 50; i++) // each with twelve blocks
        text += "on command score" + std::to_string(i) + R"( "Counts a point for your team" {
    # Nobody scores twice in a minute.
    if has role teams and cooldown 1 minute and (arg1 is number or arg1 in "one, two, three") {
        add 1 to "score-{user.id}" into total
        names = split(args, ",")
        for each name in names {
            short = sub(name, 1, 12)
            best = max(best, total)
        }
        send to log "{mention} has {var.total} points now, the best so far is {var.best}."
    } else if message contains "please" {
        role toggle teams named arg2
        winner = names.get(last)
    }
}
)";
    return text;
}

// An error skips the benchmark with its message. The other three do not look at err, so this is
// the one that shows when the text above no longer compiles.
static void Compile600Blocks(benchmark::State& state) {
    std::string text = largestPlugin();
    // The document lives only for the if statement, so destroying it is part of the time.
    for (auto _ : state)
        if (Document d = Document::compiled(text); !d.err.empty()) state.SkipWithError(d.err.c_str());
}

static void Print600Blocks(benchmark::State& state) {
    // Compiled before the loop, so that only the writing is timed.
    Document d = Document::compiled(largestPlugin());
    for (auto _ : state) benchmark::DoNotOptimize(d.text());
}

static void WriteJsonOf600Blocks(benchmark::State& state) {
    Document d = Document::compiled(largestPlugin());
    for (auto _ : state) benchmark::DoNotOptimize(d.json());
}

static void ReadJsonOf600Blocks(benchmark::State& state) {
    // The JSON comes from the compiler and not from a fixed text, so it follows changes to the
    // form that json() writes.
    std::string json = Document::compiled(largestPlugin()).json();
    for (auto _ : state) benchmark::DoNotOptimize(Document::read(json));
}

BENCHMARK(Compile600Blocks)->Unit(benchmark::kMillisecond);
BENCHMARK(Print600Blocks)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteJsonOf600Blocks)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadJsonOf600Blocks)->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
