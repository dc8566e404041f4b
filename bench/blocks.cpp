// Frames of the plugin maker with a plugin at the limit of 600 blocks: while the canvas is panned, while 30 blocks are
// dragged over it, and while each side panel is scrolled; the Test panel has 1,000 steps.
// A frame should take about 2 ms, and never more than 8.3 ms, the time between two frames of a fast screen.
#include "app/shell.h"
#include "plugins/canvas/drag.h"
#include "plugins/canvas/state.h"
#include "plugins/plugins.h"
#include "plugins/program/text/language.h"
#include "ui/canvas.h"
#include "ui/ui.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int W0 = 1440, H0 = 900, EVENTS = 20, GROUPS = 5; // each group has six blocks

void openLargest() {
    std::string code;
    for (int event = 0; event < EVENTS; event++) {
        code += "on command go" + std::to_string(event) + " {\n";
        for (int i = 0; i < GROUPS; i++) {
            std::string n = std::to_string(event * GROUPS + i);
            code += "n" + n + " = random 1 to " + n + "\nif n > 3 and args contains \"word " + n +
                    "\" {\nreply \"You have " + n +
                    " points, {mention}!\"\nrepeat 3 {\nnames.add(user)\n}\n} else {\nadd " + n + " to \"score\"\n}\n";
        }
        code += "}\n";
    }
    plReset();
    std::string error;
    int line = 0;
    if (!plCompile(code, g_ped.settings, g_ped.handlers, error, line)) abort();
    for (int i = 0; i < EVENTS; i++) plSetPlace(g_ped.handlers[i], {i % 2 * 440, i / 2 * 1700}); // they fill the view
    g_ped.open = true;
}

double cpuMs() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return now.tv_sec * 1e3 + now.tv_nsec / 1e6;
}

// `step` is called before each frame, with its number, and moves something.
void paintFrames(benchmark::State& state, const std::function<void(int)>& step) {
    Canvas canvas(W0, H0);
    g_W = W0;
    g_H = H0;
    applyTheme();
    makeFonts();
    g_drag = {};
    double longest = 0;
    int n = 0;
    for (auto _ : state) {
        double began = cpuMs();
        step(n);
        g_scrollAreas.clear();
        g_tab.clear();
        beginFrame();
        paintPluginMaker({0, 0, W0, H0});
        endFrame();
        if (++n > 3) longest = std::max(longest, cpuMs() - began);
    }
    state.counters["longest ms"] = longest;
}

void frame(benchmark::State& state) {
    openLargest();
    paintFrames(state, [drags = state.range(0)](int n) {
        if (drags) plDragBlock({0, 0, 0}, {280, 200}, {300 + n % 200, 220 + n * 3 % 400});
        else g_ped.pan = g_ped.panTo = {0, float(n * 23 % 16000)};
    });
}
BENCHMARK(frame)->ArgName("drags")->Arg(false)->Arg(true)->Iterations(700)->Unit(benchmark::kMicrosecond);

void panel(benchmark::State& state) {
    openLargest();
    g_ped.panel = int(state.range(0));
    if (g_ped.panel == PL_PANEL_EDIT) g_ped.selPath = {0, PL_BODY, 1};
    for (int i = 0; i < 1000; i++)
        g_ped.testSteps.push_back(
            {{"text", "You have " + std::to_string(i) + " points, which takes two lines to say"}});
    paintFrames(state, [](int n) { g_scroll[SCROLL_PANEL] = g_scrollTo[SCROLL_PANEL] = float(n * 23); });
}
BENCHMARK(panel)->DenseRange(PL_PANEL_EDIT, PL_PANEL_VARIABLES)->Iterations(200)->Unit(benchmark::kMicrosecond);

} // namespace

BENCHMARK_MAIN();
