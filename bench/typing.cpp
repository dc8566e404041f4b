// One key press in a text field, until the field is on the screen again. Run it with tests/with-display.
#include <benchmark/benchmark.h>

#include "platform/internal.h"

static std::wstring paragraphs(int count, const wchar_t* each) {
    std::wstring out;
    for (int i = 0; i < count; i++) out += each;
    return out;
}

static void typeInto(benchmark::State& state, const std::wstring& text) {
    HWND window = CreateWindowExW(0, L"", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 1320, 840, nullptr, nullptr,
                                  nullptr, nullptr);
    HWND edit = CreateWindowExW(0, L"RICHEDIT50W", L"", WS_CHILD | WS_VISIBLE | ES_MULTILINE, 100, 100, 700, 500,
                                window, nullptr, nullptr, nullptr);
    SetWindowTextW(edit, text.c_str());
    SendMessageW(edit, EM_EXLIMITTEXT, 0, 0);
    SetFocus(edit);
    SendMessageW(edit, EM_SETSEL, text.size() / 2, LPARAM(text.size() / 2));
    UpdateWindow(edit);
    for (auto _ : state) {
        SendMessageW(edit, WM_CHAR, L'x', 1);
        UpdateWindow(edit);
    }
    DestroyWindow(window);
}

static void shortMessage(benchmark::State& state) { typeInto(state, L"Hello there"); }
static void longestMessage(benchmark::State& state) { typeInto(state, paragraphs(660, L"words ")); }
static void longestCode(benchmark::State& state) {
    typeInto(state, paragraphs(2700, L"send \"hello there {user}\" to here\r"));
}
BENCHMARK(shortMessage)->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK(longestMessage)->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK(longestCode)->Iterations(200)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    qv_prepare(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
