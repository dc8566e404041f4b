// How long it takes to bring a finished frame to the screen, to wake the message loop, and to move a menu.
// Run it as: tests/with-display build/release/bench/window
#include <benchmark/benchmark.h>

#include "platform/internal.h"

namespace {

// Measures the window layer alone, with windows that merely fill themselves with a brush. The four
// benchmarks share one main window, and two of them add a child or a menu for their own duration.
// They time presenting, repainting a small part, moving a translucent popup, and messages sent
// from another thread.
constexpr int W = 1320, H = 840;

// WM_APP is answered at once with 1, so sending it costs little more than the way between the
// threads.
LRESULT proc(HWND w, UINT msg, WPARAM wParam, LPARAM lParam) {
    if (msg == WM_PAINT) {
        PAINTSTRUCT ps;
        // BeginPaint also marks the area as painted; otherwise WM_PAINT would come again and
        // again.
        HDC dc = BeginPaint(w, &ps);
        FillRect(dc, &ps.rcPaint, GetStockObject(DC_BRUSH));
        EndPaint(w, &ps);
        return 0;
    }
    return msg == WM_APP ? 1 : DefWindowProcW(w, msg, wParam, lParam);
}

HWND window(DWORD style, HWND parent, int w, int h) {
    WNDCLASSEXW cls;
    cls.lpfnWndProc = proc;
    cls.lpszClassName = L"Bench";
    RegisterClassExW(&cls);
    return CreateWindowExW(0, L"Bench", L"", style | WS_VISIBLE, 50, 50, w, h, parent, nullptr, nullptr, nullptr);
}

HWND mainWindow() {
    // Created by the first benchmark that runs and kept for the others. The update afterwards
    // leaves no painting for the timed loops.
    static HWND w = window(WS_OVERLAPPEDWINDOW, nullptr, W, H);
    UpdateWindow(w);
    return w;
}

void presentFrame(benchmark::State& state) { // the copy, and the X server's part
    HWND w = mainWindow();
    for (auto _ : state) qv_present(w);
}

void presentWithChild(benchmark::State& state) { // as for a blinking caret: only the child is painted
    HWND w = mainWindow(), child = window(WS_CHILD, w, 300, 40);
    for (auto _ : state) {
        InvalidateRect(child, nullptr, FALSE);
        UpdateWindow(w);
    }
    // The main window is shared, so the child must not stay in it for the next benchmark.
    DestroyWindow(child);
}

void slideMenu(benchmark::State& state) {
    HWND w = mainWindow(), menu = window(WS_POPUP, w, 260, 400);
    int step = 0;
    for (auto _ : state) {
        // Goes round from 0 to 19, so the top moves between 300 and 319 and the opacity between
        // 100 and 119.
        step = (step + 1) % 20;
        SetWindowPos(menu, nullptr, 300, 300 + step, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        SetLayeredWindowAttributes(menu, 0, BYTE(100 + step), LWA_ALPHA);
        InvalidateRect(menu, nullptr, FALSE);
        UpdateWindow(menu);
    }
    DestroyWindow(menu);
}

void thousandSendsFromAThread(benchmark::State& state) {
    HWND w = mainWindow();
    for (auto _ : state) {
        std::thread worker([&] {
            // Each send waits until the main thread has answered, which happens while that thread
            // is inside GetMessageW.
            for (int i = 0; i < 1000; i++) SendMessageW(w, WM_APP, 0, 0);
            // Posted after the last send has returned, so the loop below can't end while sends are
            // still open.
            PostMessageW(w, WM_APP + 1, 0, 0);
        });
        MSG msg;
        do {
            GetMessageW(&msg, nullptr, 0, 0);
            DispatchMessageW(&msg);
        } while (msg.message != WM_APP + 1);
        worker.join();
    }
}

} // namespace

BENCHMARK(presentFrame)->Unit(benchmark::kMicrosecond);
BENCHMARK(presentWithChild)->Unit(benchmark::kMicrosecond);
BENCHMARK(slideMenu)->Unit(benchmark::kMicrosecond);
// Real time, because the main thread's processor time would leave out the worker and the waiting.
BENCHMARK(thousandSendsFromAThread)->Unit(benchmark::kMicrosecond)->UseRealTime();

int main(int argc, char** argv) {
    qv_prepare();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
