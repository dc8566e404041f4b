// How long it takes to draw a shape of the toolkit. A busy frame has 8 ms, and draws a few hundred of them.
#include <benchmark/benchmark.h>

#include "ui/canvas.h"
#include "ui/theme.h"

template <class Draw>
static void run(benchmark::State& state, Draw draw) {
    Canvas canvas(1320, 840);
    for (auto _ : state) draw();
}

static void button(benchmark::State& state) {
    run(state, [] {
        fillR({10, 10, 130, 46}, 9, GREEN);
        strokeR({10, 10, 130, 46}, 9, RED);
    });
}
BENCHMARK(button);

static void panel(benchmark::State& state) {
    run(state, [] { fillR({10, 10, 910, 710}, 12, GREEN); });
}
BENCHMARK(panel);

static void dialogShadow(benchmark::State& state) {
    run(state, [] { shadow({300, 200, 760, 600}, 18, 30, 140); });
}
BENCHMARK(dialogShadow);

static void avatarPicture(benchmark::State& state) {
    Gdiplus::Bitmap picture(256, 256);
    run(state, [&] { drawImageShape(&picture, 10, 10, 40, -1); });
}
BENCHMARK(avatarPicture);

// 300 widgets that ask whether the pointer is over them and register a region, without drawing.
static void regions(benchmark::State& state) {
    run(state, [] {
        beginFrame();
        for (int i = 0; i < 300; i++) {
            RECT r{i, i, i + 20, i + 20};
            hovT(r);
            hit(r, [i] {
                int captured = i;
                benchmark::DoNotOptimize(captured);
            });
        }
        endFrame();
    });
}
BENCHMARK(regions);

BENCHMARK_MAIN();
