// The sidebar and the member list of a server with 300 channels and 2,000 members: standing still, scrolling, and while
// people come and go. The whole frame of the window has 16 ms.
#include "app/packets/dispatcher.h"
#include "app/shell.h"
#include "messages/navigation.h"
#include "people/members.h"
#include "servers/sidebar.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/canvas.h"
#include "ui/ui.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int W0 = 1600, H0 = 1000, CHANNELS = 300, MEMBERS = 2000;
constexpr long long SERVER = 7;

std::string text(long long number) { return std::to_string(number); }

// As 7919 and 2000 have no common factor, all 2,000 display names differ and are out of step with
// the ids: user 1 is "Person 1919".
Rec person(int uid, const char* status) {
    return {{"k", "u"},
            {"uid", text(uid)},
            {"name", "person" + text(uid)},
            {"display", "Person " + text(uid * 7919 % MEMBERS)},
            {"custom", uid % 4 ? "" : "At the harbour until nine"},
            {"status", status}};
}

// Puts everything into one packet, with users, server, roles and channels ahead of the memberships
// and voice records that refer to them.
void fill() {
    resetData();
    g_me = {};
    g_me.id = 1;
    g_me.name = g_me.display = "moss";
    Pkt p{"sync", {}};
    auto add = [&](Rec rec) { p.records.push_back(std::move(rec)); };
    for (int uid = 1; uid <= MEMBERS; uid++) add(person(uid, uid % 3 ? "online" : "offline"));
    add({{"k", "g"}, {"gid", text(SERVER)}, {"name", "The Garden"}, {"owner", "1"}});
    for (int i = 0; i < 12; i++)
        add({{"k", "r"},
             {"rid", text(50 + i)},
             {"gid", text(SERVER)},
             {"name", "Role " + text(i)},
             {"pos", text(i)},
             {"hoist", text(i % 2)},
             {"color", text(0x40A0C0 + i * 9000)},
             {"perms", "3996801"},
             {"def", i ? "0" : "1"}});
    // Each group of 15 is a category, twelve text channels and two voice channels. The integer
    // division finds the parent: channel 37 belongs to 37 / 15 * 15 = 30, so to id 1030.
    for (int i = 0; i < CHANNELS; i++) {
        bool category = i % 15 == 0;
        add({{"k", "c"},
             {"cid", text(1000 + i)},
             {"gid", text(SERVER)},
             {"perms", "3996801"},
             {"pos", text(i)},
             {"type", category      ? "category"
                      : i % 15 > 12 ? "voice"
                                    : "text"},
             {"name", "channel-" + text(i)},
             {"parent", category ? "0" : text(1000 + i / 15 * 15)}});
    }
    // Every fifth member gets a role from 51 to 61, so not 50, the default one. Member 25 gets 51
    // + 3 = 54.
    for (int uid = 1; uid <= MEMBERS; uid++)
        add({{"k", "m"}, {"gid", text(SERVER)}, {"uid", text(uid)}, {"roles", uid % 5 ? "" : text(51 + uid % 11)}});
    // Fifty people are spread over the first voice channel of five categories, ten in each. The 13
    // must match the place of the voice channels in a group.
    for (int uid = 10; uid < 60; uid++) // are in voice channels
        add({{"k", "v"}, {"uid", text(uid)}, {"cid", text(1000 + uid % 5 * 15 + 13)}});
    onPacket(p);
    g_selGuild = SERVER;
    // The first text channel, as 1000 is a category.
    g_selChan = 1001;
}

enum Moves { STILL, SCROLLING, PEOPLE_COME_AND_GO };

void frame(benchmark::State& state) {
    Canvas canvas(W0, H0);
    g_W = W0;
    g_H = H0;
    applyTheme();
    makeFonts();
    fill();
    double longest = 0;
    int n = 0;
    for (auto _ : state) {
        auto began = std::chrono::steady_clock::now();
        if (state.range(0) == SCROLLING) {
            // Position and target are set to the same value, so no gliding is left over. Each
            // frame moves on by 37 and starts again near the top: frame 243 is at 8991, frame 244
            // at 28.
            g_scroll[SCROLL_SIDEBAR] = g_scrollTo[SCROLL_SIDEBAR] = float(n * 37 % 9000);
            g_scroll[SCROLL_MEMBERS] = g_scrollTo[SCROLL_MEMBERS] = float(n * 53 % 80000);
        }
        // Changes one person per frame, from 500 to 1399. The first 900 frames set them to idle
        // and the next 900 to online, so a status keeps changing. Applying the record counts
        // towards the frame's time.
        if (state.range(0) == PEOPLE_COME_AND_GO) applyRec(person(500 + n % 900, n / 900 % 2 ? "online" : "idle"));
        n++;
        g_scrollAreas.clear();
        beginFrame();
        paintSidebar(72, 0);
        paintMembers({W0 - 260, 0, W0, H0}, SERVER);
        endFrame();
        std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - began;
        // n has already been raised, so the first three frames, which may still fill caches, do
        // not count as the longest. They remain in the average.
        if (n > 3) longest = std::max(longest, took.count());
    }
    state.counters["longest ms"] = longest;
}
BENCHMARK(frame)->ArgName("moves")->Arg(STILL)->Arg(SCROLLING)->Arg(PEOPLE_COME_AND_GO)->Unit(benchmark::kMicrosecond);

} // namespace

BENCHMARK_MAIN();
