// From a key press in a text field until the field has been painted again. Run it with tests/with-display.
#include <benchmark/benchmark.h>

#include "platform/edit_code.h"
#include "platform/internal.h"

// Sends the letter x to a rich edit field again and again and times each one until UpdateWindow
// has painted it. The texts reach from two words to thousands of lines, and one of them is
// coloured word by word. All benchmarks go through typeInto(), which prepares and paints the field
// before the timing begins.
static std::wstring paragraphs(int count, const wchar_t* each) {
    std::wstring out;
    for (int i = 0; i < count; i++) out += each;
    return out;
}

// A run ends before a space or \r, so "if message " gives 0 to 2 with red 60 and 3 to 10 with red
// 210. Text after the last separator gets no run.
static std::vector<EditRun> everyWordColoured(const std::wstring& text) {
    std::vector<EditRun> runs;
    for (size_t from = 0, end; (end = text.find_first_of(L" \r", from)) != text.npos; from = end + 1)
        runs.push_back({int(from), int(end), RGB(int(end - from) * 30, 0, 200), end - from == 4});
    return runs;
}

static void typeInto(benchmark::State& state, const std::wstring& text, DWORD style = 0) {
    HWND window = CreateWindowExW(0, L"", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 1320, 840, nullptr, nullptr,
                                  nullptr, nullptr);
    HWND edit = CreateWindowExW(0, L"RICHEDIT50W", L"", WS_CHILD | WS_VISIBLE | ES_MULTILINE | style, 100, 100, 700,
                                500, window, nullptr, nullptr, nullptr);
    SetWindowTextW(edit, text.c_str());
    SendMessageW(edit, EM_EXLIMITTEXT, 0, 0);
    // Only the coloured benchmark passes this style, so it also decides whether there are runs.
    if (style & ES_AUTOHSCROLL) editSetRuns(edit, everyWordColoured(text));
    SetFocus(edit);
    // Start and end are equal: nothing is selected, and the caret stands in the middle with half
    // of the text behind it.
    SendMessageW(edit, EM_SETSEL, text.size() / 2, LPARAM(text.size() / 2));
    // Paints the whole field once, so that the first letter isn't charged for it.
    UpdateWindow(edit);
    for (auto _ : state) {
        SendMessageW(edit, WM_CHAR, L'x', 1);
        UpdateWindow(edit);
    }
    DestroyWindow(window);
}

static void shortMessage(benchmark::State& state) { typeInto(state, L"Hello there"); }
static void longestMessage(benchmark::State& state) { typeInto(state, paragraphs(660, L"words ")); }
// 2700 lines of 34 characters are 91800 in all, without colours.
static void longestCode(benchmark::State& state) {
    typeInto(state, paragraphs(2700, L"send \"hello there {user}\" to here\r"));
}
static void colouredCode(benchmark::State& state) {
    typeInto(state, paragraphs(1000, L"if message contains \"hello\" and chance 50 { send \"hello {user}\" }\r"),
             ES_AUTOHSCROLL);
}
BENCHMARK(colouredCode)->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK(shortMessage)->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK(longestMessage)->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK(longestCode)->Iterations(200)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    qv_prepare();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
