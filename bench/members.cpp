// Frames of the Members tab in the server settings, with 5,000 members: while scrolling, also while records change.
// A frame should take about 2 ms while scrolling.
#include "app/shell.h"
#include "modals/stack.h"
#include "settings/settings.h"
#include "store/records.h"
#include "ui/canvas.h"
#include "ui/ui.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int MEMBERS = 5000;
constexpr long long SERVER = 7;

void fill() {
    g_me.id = 1;
    g_me.display = "Moss";
    g_guilds[SERVER] = {.name = "The Garden", .owner = 1};
    for (int i = 0; i < 12; i++)
        g_roles[50 + i] = {.gid = SERVER, .name = "Role " + std::to_string(i), .color = 0x40A0C0, .pos = i, .def = !i};
    for (int uid = 1; uid <= MEMBERS; uid++) {
        // 7919 and 5,000 have no common factor, so all displayed names differ, and they are not in
        // the order of the ids: member 1 is "Person 2919".
        g_users[uid] = {.name = "person", .display = "Person " + std::to_string(uid * 7919 % MEMBERS)};
        // The first role is one of 51 to 55 and the second one of 56 to 61, so nobody has a role
        // twice or is given the default role, 50. Member 7 has 53 and 57.
        g_members[SERVER][uid] = {.roles = {51 + uid % 5, 56 + uid % 6}, .joined = 1600000000 + uid * 9000LL};
    }
    g_mo.kind = Mo::ServerSettings;
    g_mo.target = SERVER;
    g_mo.tab = SERVER_PAGE_MEMBERS;
}

void frame(benchmark::State& state) {
    Canvas canvas(g_W = 1400, g_H = 900);
    applyTheme();
    makeFonts();
    fill();
    int n = 0;
    for (auto _ : state) {
        // Position and target are set together, so no scroll animation runs. The list moves 53
        // pixels a frame and starts again near the top after 285,000.
        g_scroll[SCROLL_SETTINGS] = g_scrollTo[SCROLL_SETTINGS] = float(n++ * 53 % (MEMBERS * 57));
        // With 1, each frame finds a new revision, so nothing kept for the previous one still
        // counts as current.
        g_recordsRev += unsigned(state.range(0));
        g_scrollAreas.clear();
        g_tab.clear();
        beginFrame();
        fillRect({0, 0, g_W, g_H}, C.panel);
        paintServerSettings({0, 0, g_W, g_H});
        endFrame();
    }
}
BENCHMARK(frame)->ArgName("records change")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

} // namespace

BENCHMARK_MAIN();
