// How long a frame and a mention take in a server with 100,000 members.
#include "app/packets/dispatcher.h"
#include "app/shell.h"
#include "messages/view/richtext.h"
#include "people/members.h"
#include "store/records.h"
#include "ui/canvas.h"
#include "ui/ui.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int MEMBERS = 100000;

Rec person(int uid, bool online) {
    const std::string number = std::to_string(uid);
    return {{"k", "u"},
            {"uid", number},
            {"name", "person" + number},
            {"display", "Person " + std::to_string(uid * 7919LL % MEMBERS)},
            {"status", online ? "online" : "offline"}};
}

void fill() {
    // The records are global, and the library calls a benchmark function several times, so the
    // 100,000 members are made only once. Statuses changed by an earlier run therefore stay as
    // they are.
    if (!g_users.empty()) return;
    applyTheme();
    makeFonts();
    applyRec({{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", "1"}});
    for (int uid = 1; uid <= MEMBERS; uid++) {
        applyRec(person(uid, uid % 3 == 0));
        applyRec({{"k", "m"}, {"gid", "7"}, {"uid", std::to_string(uid)}});
    }
}

// The member list beside the chat, after this number of members have come online or gone offline.
void peoplePanel(benchmark::State& state) {
    // The global size is set together with the canvas, because the panel is painted into a
    // rectangle made from it.
    Canvas canvas(g_W = 264, g_H = 900);
    fill();
    int uid = 1;
    for (auto _ : state) {
        for (int i = 0; i < state.range(0); i++) {
            // Jumps through the list instead of taking neighbours: 1, 32, 993, 30784, 54305. The
            // result stays between 1 and MEMBERS, so it is always an existing member.
            uid = uid * 31 % MEMBERS + 1;
            applyRec(person(uid, uid % 2));
        }
        g_scrollAreas.clear();
        beginFrame();
        paintMembers({0, 0, g_W, g_H}, 7);
        endFrame();
    }
}
BENCHMARK(peoplePanel)->ArgName("changes")->Arg(0)->Arg(1)->Arg(50)->Unit(benchmark::kMillisecond);

void mention(benchmark::State& state) {
    fill();
    // The name belongs to a real member, so the lookup has somebody to find among all 100,000.
    // DoNotOptimize() keeps the compiler from dropping the unused layout.
    for (auto _ : state) benchmark::DoNotOptimize(rtLayout(L"Is it yours, @person77777?", 600, false));
}
BENCHMARK(mention)->Unit(benchmark::kMicrosecond);

} // namespace

BENCHMARK_MAIN();
