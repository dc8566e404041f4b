// How long it takes to paint a settings page with headings, explanations and sixty widgets at 1320 x 840.
#include <benchmark/benchmark.h>

#include "app/shell.h"
#include "ui/canvas.h"
#include "ui/ui.h"

// Paints one full settings page per iteration, between beginFrame() and endFrame(), onto a canvas
// of the same size. The page has 8 + 48 + 4 = 60 widgets, whose callbacks do nothing, since only
// the painting matters here.
static void settingsPage() {
    auto nothing = [] {};
    auto choose = [](int) {};
    fillRect({0, 0, 1320, 840}, C.panel);
    int selected = 2;
    // Static, like the labels below, so that only the first frame pays for building it.
    static const std::vector<std::pair<const wchar_t*, Ic>> pages = {
        {L"Overview", Ic::Info}, {L"Roles", Ic::Shield},  {L"Members", Ic::Users}, {L"Invites", Ic::Link},
        {L"Bans", Ic::Ban},      {L"Welcome", Ic::Smile}, {L"Plugins", Ic::Zap},   {L"Audit log", Ic::List}};
    settingsNav({0, 0, 1320, 840}, 236, pages, selected, choose, L"The Garden"); // 8 widgets
    txt(L"Notifications", {280, 24, 900, 60}, F[FONT_BRAND], C.text);
    for (int i = 0; i < 16; i++) { // 48: a switch, a slider and a button in each row
        // The rows start at 70 to 700 and the last one ends at 736, above the boxes at 760.
        int y = 70 + i * 42;
        static const std::wstring labels[] = {L"Message sounds", L"Calls and rings", L"Joining and leaving",
                                              L"Mentions only"};
        txt(labels[i % 4], {280, y, 560, y + 20}, F[FONT_BODY], C.text);
        txt(L"What you hear when something happens here", {280, y + 19, 560, y + 36}, F[FONT_CAPTION], C.textMuted);
        // The values differ from row to row: switches alternate, sliders go from 0 to 15/16, and
        // every third button has the accent colour.
        toggle({580, y, 640, y + 36}, i % 2, nothing);
        slider({680, y, 960, y + 36}, i / 16.0f, [](float) {});
        button({1000, y, 1110, y + 34}, L"Test", i % 3 ? BtnKind::Neutral : BtnKind::Accent, nothing, Ic::Play);
    }
    for (int i = 0; i < 2; i++) { // 4
        selectBox({280 + i * 220, 760, 480 + i * 220, 800}, L"System default", nothing);
        segmented({740 + i * 280, 760, 1000 + i * 280, 800}, {L"All", L"Some", L"None"}, i, choose);
    }
    scrollArea({236, 0, 1320, 840}, SCROLL_SETTINGS, 600);
    drawScrollbars(true);
}

static void page(benchmark::State& state) {
    Canvas canvas(1320, 840);
    // Done once before the loop, so that the theme and the fonts aren't part of the measured time.
    applyTheme();
    makeFonts();
    for (auto _ : state) {
        // Without this, the areas of earlier frames could remain in the list.
        g_scrollAreas.clear();
        beginFrame();
        settingsPage();
        endFrame();
    }
}
BENCHMARK(page)->Unit(benchmark::kMicrosecond);

BENCHMARK_MAIN();
