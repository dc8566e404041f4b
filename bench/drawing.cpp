// How long the drawing functions of the platform layer take. A busy frame should take two milliseconds.
// A frame has 1320 x 840 pixels, like the main window when it opens for the first time.
#include <benchmark/benchmark.h>

#include "platform/platform.h"

namespace {

constexpr int W = 1320, H = 840;

// A memory device context with a bitmap of the window's size selected in it, so drawing goes to
// the bitmap and not to the screen. The constructor makes both handles and the destructor deletes
// them, so pass a Canvas by reference: a copy would delete the same handles again.
struct Canvas {
    Canvas() {
        dc = CreateCompatibleDC(nullptr);
        bitmap = CreateCompatibleBitmap(nullptr, W, H);
        SelectObject(dc, bitmap);
        SetBkMode(dc, TRANSPARENT);
        SetTextColor(dc, RGB(225, 227, 230));
        RECT all{0, 0, W, H}; // otherwise cairo would do almost nothing: it skips surfaces that were never drawn on
        FillRect(dc, &all, GetStockObject(DC_BRUSH));
    }
    ~Canvas() {
        // The context goes first, because GDI doesn't delete a bitmap that is still selected in a
        // context.
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    HDC dc;
    HBITMAP bitmap;
};

HFONT font(int size, int weight) { return CreateFontW(-size, weight, L"Segoe UI"); }

// Names, times and labels, as in lists.
const std::vector<std::wstring>& shortTexts() {
    // Built on the first call and then kept, so the strings aren't made again in each round that
    // is timed.
    static const std::vector<std::wstring> texts = [] {
        const wchar_t* words[] = {L"general", L"Ada Lovelace", L"12:45", L"Voice connected", L"3 online", L"Settings"};
        std::vector<std::wstring> t;
        // The number makes all 300 texts different, so no two can share a layout: text 7 is
        // words[1] with 7, "Ada Lovelace7".
        for (int i = 0; i < 300; i++) t.push_back(words[i % 6] + std::to_wstring(i));
        return t;
    }();
    return texts;
}

void drawTexts(HDC dc, HFONT f) {
    SelectObject(dc, f);
    int i = 0;
    for (const std::wstring& t : shortTexts()) {
        // Six columns, 215 pixels apart, and 50 rows, 16 pixels apart. The last text, 299, is in
        // column 5 and row 49, from x = 1085 to 1290 and y = 790 to 808, so all of them lie inside
        // the canvas.
        RECT r{10 + i % 6 * 215, 6 + i / 6 * 16, 215 + i % 6 * 215, 24 + i / 6 * 16};
        DrawTextW(dc, t.c_str(), int(t.size()), &r, DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | DT_NOPREFIX);
        i++;
    }
}

void roundedFills(Gdiplus::Graphics& g, int count) {
    Gdiplus::SolidBrush brush(Gdiplus::Color(255, 60, 64, 72));
    for (int i = 0; i < count; i++) {
        // Five columns and, for 100 fills, 20 rows: the last one ends at x = 1290 and y = 804,
        // still inside the canvas. `d` is the diameter of a corner, so the radius is 8.
        float x = float(10 + i % 5 * 260), y = float(10 + i / 5 * 40), w = 240, h = 34, d = 16;
        Gdiplus::GraphicsPath p;
        // The arcs go clockwise from the top left corner. GDI+ joins each arc to the one before
        // with a straight line, which makes the top, right and bottom edges; CloseFigure() adds
        // the left one.
        p.AddArc(x, y, d, d, 180, 90);
        p.AddArc(x + w - d, y, d, d, 270, 90);
        p.AddArc(x + w - d, y + h - d, d, d, 0, 90);
        p.AddArc(x, y + h - d, d, d, 90, 90);
        p.CloseFigure();
        g.FillPath(&brush, &p);
    }
}

void texts300LaidOutEachTime(benchmark::State& state) {
    Canvas c;
    HFONT f = font(13, 500);
    for (auto _ : state) {
        // This is the only difference from texts300Kept, so subtracting the two results gives the
        // price of laying out 300 texts.
        qv_forgetFont(static_cast<qv::Font*>(f));
        drawTexts(c.dc, f);
    }
    DeleteObject(f);
}

void texts300Kept(benchmark::State& state) {
    Canvas c;
    HFONT f = font(13, 500);
    // The first round still has to lay out the texts. The library repeats the loop until it has
    // run long enough, so that round hardly shows in the mean.
    for (auto _ : state) drawTexts(c.dc, f);
    DeleteObject(f);
}

void measure300(benchmark::State& state) {
    Canvas c;
    HFONT f = font(13, 500);
    SelectObject(c.dc, f);
    SIZE size;
    for (auto _ : state) {
        // The argument 0 forgets the font before each round, and 1 keeps what earlier rounds have
        // measured.
        if (state.range(0) == 0) qv_forgetFont(static_cast<qv::Font*>(f));
        for (const std::wstring& t : shortTexts()) GetTextExtentPoint32W(c.dc, t.c_str(), int(t.size()), &size);
    }
    state.SetLabel(state.range(0) ? "kept" : "laid out each time");
    DeleteObject(f);
}

void roundedFills100(benchmark::State& state) {
    Canvas c;
    Gdiplus::Graphics g(c.dc);
    g.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
    for (auto _ : state) roundedFills(g, 100);
}

void plainFills100(benchmark::State& state) {
    Canvas c;
    HBRUSH brush = CreateSolidBrush(RGB(60, 64, 72));
    for (auto _ : state)
        for (int i = 0; i < 100; i++) {
            // The same places and sizes as in roundedFills(), 240 x 34 pixels, so the two
            // benchmarks differ by the price of paths and smooth edges.
            RECT r{10 + i % 5 * 260, 10 + i / 5 * 40, 250 + i % 5 * 260, 44 + i / 5 * 40};
            FillRect(c.dc, &r, brush);
        }
    DeleteObject(brush);
}

void fillWindow(benchmark::State& state) {
    Canvas c;
    HBRUSH brush = CreateSolidBrush(RGB(30, 32, 36));
    RECT all{0, 0, W, H};
    for (auto _ : state) FillRect(c.dc, &all, brush);
    DeleteObject(brush);
}

void copyWindow(benchmark::State& state) {
    Canvas from, to;
    for (auto _ : state) BitBlt(to.dc, 0, 0, W, H, from.dc, 0, 0, SRCCOPY);
}

// Pictures of 128 x 128 pixels, drawn as circles of 40 x 40.
void avatars30(benchmark::State& state) {
    Canvas c;
    Gdiplus::Bitmap picture(128, 128, Gdiplus::PixelFormat32bppRGB);
    Gdiplus::Graphics g(c.dc);
    g.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
    for (auto _ : state)
        for (int i = 0; i < 30; i++) {
            int x = 10 + i % 10 * 60, y = 10 + i / 10 * 60;
            Gdiplus::GraphicsPath circle;
            circle.AddEllipse(float(x), float(y), 40, 40);
            // A clip stays in force until it is replaced or restored, so each circle is undone
            // before the next one starts from an unclipped state.
            UINT before = g.Save();
            g.SetClip(&circle);
            g.DrawImage(&picture, x, y, 40, 40);
            g.Restore(before);
        }
}

// Four columns, 100 cards, 300 texts, 30 separators, and the copy to the window.
void busyFrame(benchmark::State& state) {
    Canvas frame, window;
    HFONT f = font(13, 500);
    HBRUSH dark = CreateSolidBrush(RGB(30, 32, 36)), line = CreateSolidBrush(RGB(50, 52, 56));
    for (auto _ : state) {
        // The columns are 72, 240, 768 and 240 pixels wide, together W. They cover the whole
        // canvas, so nothing of the previous frame remains below the new one.
        RECT columns[] = {{0, 0, 72, H}, {72, 0, 312, H}, {312, 0, 1080, H}, {1080, 0, W, H}};
        for (RECT& r : columns) FillRect(frame.dc, &r, dark);
        {
            // The Graphics lives only in this block. GDI+ may hold back drawing until it is
            // flushed or destroyed, and the separators and texts below are drawn with GDI on the
            // same context and must come out on top.
            Gdiplus::Graphics g(frame.dc);
            g.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
            roundedFills(g, 100);
        }
        for (int i = 0; i < 30; i++) {
            // Separators go only into the third column. The last one is at y = 812.
            RECT r{312, i * 28, 1080, i * 28 + 1};
            FillRect(frame.dc, &r, line);
        }
        drawTexts(frame.dc, f);
        BitBlt(window.dc, 0, 0, W, H, frame.dc, 0, 0, SRCCOPY);
    }
    for (HGDIOBJ o : {f, dark, line}) DeleteObject(o);
}

BENCHMARK(texts300LaidOutEachTime)->Unit(benchmark::kMicrosecond);
BENCHMARK(texts300Kept)->Unit(benchmark::kMicrosecond);
BENCHMARK(measure300)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(roundedFills100)->Unit(benchmark::kMicrosecond);
BENCHMARK(plainFills100)->Unit(benchmark::kMicrosecond);
BENCHMARK(fillWindow)->Unit(benchmark::kMicrosecond);
BENCHMARK(copyWindow)->Unit(benchmark::kMicrosecond);
BENCHMARK(avatars30)->Unit(benchmark::kMicrosecond);
BENCHMARK(busyFrame)->Unit(benchmark::kMicrosecond);

} // namespace

BENCHMARK_MAIN();
