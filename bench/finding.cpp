// How long it takes to find people by name in a server with 10,000 members: for "@" in the composer, and in the Members
// tab. Every third name isn't ASCII. Run it with tests/with-display.
#include "app/shell.h"
#include "base/text.h"
#include "messages/composer/complete.h"
#include "messages/navigation.h"
#include "modals/stack.h"
#include "platform/internal.h"
#include "settings/settings.h"
#include "store/people.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/longlist.h"
#include "ui/overlay.h"
#include "ui/stage.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int MEMBERS = 10000;
constexpr long long SERVER = 7, CHANNEL = 5;

struct Harbour {
    Stage stage{1400, 900, WS_OVERLAPPEDWINDOW};
    Harbour() {
        applyTheme();
        g_me.id = 1;
        g_me.name = "moss";
        g_guilds[SERVER] = {.name = "Harbour", .owner = 1};
        g_channels[CHANNEL].gid = SERVER;
        g_selChan = CHANNEL;
        for (int uid = 1; uid <= MEMBERS; uid++) {
            const std::string number = std::to_string(uid * 7919 % MEMBERS);
            const char* const words[] = {"Person ", "Zoë Müller ", "Night Owl "};
            g_users[uid] = {.name = "person" + number, .display = words[uid % 3] + number};
            g_users[uid].status = uid % 4 ? "offline" : "online";
            g_members[SERVER][uid] = {};
        }
        peopleChanged();
    }
};

// Types "@person1" letter by letter. `changes`: somebody has come online before each letter; -1: everybody is new.
void mention(benchmark::State& state) {
    Harbour harbour;
    const HWND composer = g_f[FIELD_COMPOSER].hwnd;
    ShowWindow(composer, SW_SHOW);
    SetFocus(composer);
    const std::wstring typed = L"@person1";
    size_t letters = 0;
    for (auto _ : state) {
        letters = letters % typed.size() + 1;
        SetWindowTextW(composer, typed.substr(0, letters).c_str());
        SendMessageW(composer, EM_SETSEL, letters, LPARAM(letters));
        if (state.range(0) < 0) peopleChanged();
        if (state.range(0) > 0) personChanged(1 + long(letters));
        acCompute();
    }
    if (g_ac.rows.empty()) state.SkipWithError("nobody was found");
}
BENCHMARK(mention)->ArgName("changes")->Arg(0)->Arg(1)->Arg(-1)->Iterations(200)->Unit(benchmark::kMicrosecond);

void membersTab(benchmark::State& state) {
    Harbour harbour;
    g_mo.kind = Mo::ServerSettings;
    g_mo.target = SERVER;
    g_mo.tab = SERVER_PAGE_MEMBERS;
    const std::wstring typed = L"person1";
    size_t letters = 0;
    for (auto _ : state) {
        letters = letters % typed.size() + 1;
        fset(FIELD_SETTINGS_SEARCH, typed.substr(0, letters));
        harbour.stage.frame([] { paintServerSettings({0, 0, g_W, g_H}); });
    }
}
BENCHMARK(membersTab)->Iterations(100)->Unit(benchmark::kMicrosecond);

// Types the first letter into a list of everybody, as for a privacy setting, and draws what is found.
void longList(benchmark::State& state) {
    Harbour harbour;
    const auto item = [](int i) {
        const User& u = g_users[1 + i % MEMBERS];
        return DdItem{W(u.display), L"@" + W(u.name)};
    };
    for (auto _ : state) {
        state.PauseTiming();
        closeOverlays(OV_PICKER);
        g_closedAnchor = {};
        openLongList(100000, item, {100, 100, 300, 130}, 300, true, -1);
        state.ResumeTiming();
        overlayChar(L'z');
        overlayKey(VK_DOWN);
    }
}
BENCHMARK(longList)->Iterations(10)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv) {
    qv_prepare();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
