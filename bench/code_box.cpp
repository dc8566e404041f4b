// How long it takes to type a letter into 1,000 lines of plugin code, until the box and the maker around it are painted
// again, and to compile the code after a pause in typing. Run it with tests/with-display.
#include <benchmark/benchmark.h>

#include "app/shell.h"
#include "platform/internal.h"
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/codetext.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/canvas/state.h"
#include "plugins/plugins.h"
#include "plugins/program/json/form.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/ui.h"

static std::string thousandLines() {
    std::string code;
    for (int event = 0; event < 20; event++) {
        code += "on command hello" + std::to_string(event) + " \"Says hello\" {\n";
        for (int i = 0; i < 16; i++)
            code += "    if args contains \"hello\" and chance 50% {\n        send \"Hello there, {user}!\"\n    }\n";
        code += "}\n";
    }
    return code;
}

static void openMaker() {
    WNDCLASSEXW cls;
    cls.lpfnWndProc = WndProc;
    cls.lpszClassName = L"Bench";
    RegisterClassExW(&cls);
    applyTheme();
    g_reducedMotion = g_prefs.dev = true;
    g_scr = Scr::Main;
    ShowWindow(CreateWindowExW(0, L"Bench", L"", WS_POPUP, 0, 0, 1320, 840, nullptr, nullptr, nullptr, nullptr),
               SW_SHOW);
    openPluginMaker();
    plOpenDraft({.code = plCodeJsonOf({}, {})});
    g_ped.codeMode = true; // not with plSetMode(), because that saves the preferences
    RedrawWindow(g_hwnd, nullptr, nullptr, RDW_UPDATENOW);
    plCodeAppend(thousandLines());
    const std::wstring text = plCodeGet();
    const int middle = int(text.find(L"there", text.size() / 2));
    plCodeSelect(middle, middle);
    RedrawWindow(g_hwnd, nullptr, nullptr, RDW_UPDATENOW);
}

static void typeOrErase(int turn) { SendMessageW(g_plCodeWnd, WM_CHAR, turn / 20 % 2 ? L'\b' : L'x', 1); }

static void letter(benchmark::State& state) {
    int turn = 0;
    for (auto _ : state) {
        typeOrErase(turn++);
        UpdateWindow(g_hwnd);
    }
}

static void compileAfterPause(benchmark::State& state) {
    int turn = 0;
    for (auto _ : state) {
        typeOrErase(turn++);
        plCodeChanged();
    }
    if (!g_ped.codeErr.empty()) state.SkipWithError(g_ped.codeErr.c_str());
}

BENCHMARK(letter)->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK(compileAfterPause)->Iterations(200)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    qv_prepare();
    benchmark::Initialize(&argc, argv);
    openMaker();
    benchmark::RunSpecifiedBenchmarks();
    _exit(0); // closing the window would save the state of a client that has never started
}
