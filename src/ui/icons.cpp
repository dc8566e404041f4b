/*
 * Draws line icons from path texts, and the small signs that change with the tick count. icon()
 * has a path parsed when it is first needed, keeps it in units of the grid, and lets the transform
 * of g_g bring it to its place and size.
 */
#include "ui/icons.h"

#include "platform/caret.h"
#include "ui/draw.h"
#include "ui/ink.h"
#include "ui/moving.h"
#include "ui/text.h"
#include "ui/window.h"

using Gdiplus::GraphicsPath;

void (*g_signTap)(const RECT&, COLORREF) = nullptr;

constexpr float GRID = 24, PEN = 2.6f, THINNEST_PEN = 1.6f; // the last one in pixels, the others in units of the paths

static GraphicsPath parsePath(const char* p) {
    GraphicsPath path;
    Gdiplus::PointF at;
    // Reads one number and moves p past it and a comma that follows. It shares p with the loop
    // below, which so finds the next command.
    auto number = [&p] {
        char* end = nullptr;
        float value = strtof(p, &end);
        p = *end == ',' ? end + 1 : end;
        return value;
    };
    auto point = [&number] {
        // Read in a statement of its own, because the order in which arguments are evaluated isn't
        // fixed.
        float x = number();
        return Gdiplus::PointF(x, number());
    };
    while (*p) {
        switch (*p++) {
        case 'M':
            path.StartFigure(); // else a line would connect this figure with the last one
            at = point();
            break;
        case 'L': {
            auto to = point();
            path.AddLine(at.X, at.Y, to.X, to.Y);
            at = to;
            break;
        }
        case 'C': {
            auto a = point(), b = point(), to = point();
            path.AddBezier(at.X, at.Y, a.X, a.Y, b.X, b.Y, to.X, to.Y);
            at = to;
            break;
        }
        case 'Z': path.CloseFigure(); break;
        }
    }
    return path;
}

void icon(Ic id, float x, float y, float size, COLORREF colour) {
    // Keeps the index within ICON_DATA.
    if (id <= Ic::None || id >= Ic::Count) return;
    if (g_signTap) g_signTap({int(x), int(y), int(x + size), int(y + size)}, colour);
    static std::map<Ic, GraphicsPath> paths;
    auto it = paths.find(id);
    if (it == paths.end()) it = paths.emplace(id, parsePath(ICON_DATA[(int)id].path)).first;

    float scale = size / GRID;
    // The transform scales the pen, too, so its width is divided by the scale. At size 12 the
    // scale is 0.5: 1.3 pixels are raised to 1.6, which are 3.2 units.
    Gdiplus::Pen pen(argb(255, colour), std::max(THINNEST_PEN, PEN * scale) / scale);
    pen.SetLineCap(Gdiplus::LineCapRound);
    pen.SetLineJoin(Gdiplus::LineJoinRound);
    // Without saving and restoring, later drawing would be shifted and scaled as well.
    auto state = g_g->Save();
    g_g->SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
    g_g->TranslateTransform(x, y);
    g_g->ScaleTransform(scale, scale);
    g_g->DrawPath(&pen, &it->second);
    g_g->Restore(state);
}

Gdiplus::Bitmap* appLogo() {
    // Loaded at the first call only; a null result is kept, too.
    static Gdiplus::Bitmap* const logo = bitmapFromBytes(qv::installedFile("applogo.png"));
    return logo;
}

void typingDots(int x, int y, COLORREF colour) {
    constexpr float CYCLE_MS = 1100, DELAY = 0.35f, PI = 3.14159265f;
    float phase = float(GetTickCount() % int(CYCLE_MS)) / CYCLE_MS * 3; // each dot jumps during a third of the cycle
    for (int i = 0; i < 3; i++) {
        // Each dot starts 0.35 after the one before it; adding 3 keeps the dividend positive. At
        // phase 0.85 the second dot has t = 0.5, the top of its jump.
        float t = fmodf(phase - DELAY * i + 3, 3);
        float height = t < 1 ? sinf(PI * t) : 0;
        fillCircle(x + (3 + 7 * i) * g_dpi, y - 3 * g_dpi * height, 2.5f * g_dpi, colour);
    }
    // Holds the dots at every height: they reach from 0.5 to 19.5 across and from -5.5 to 2.5
    // down, before scaling.
    moveIn({x - px(1), y - px(7), x + px(21), y + px(4)});
}

void searchCaret(RECT box, int x) {
    constexpr unsigned BLINK_MS = 530; // popups are repainted at this pace
    x += box.left + 1;
    int top = (box.top + box.bottom) / 2 - px(9);
    const RECT caret{x, top, x + std::max(1, px(1.5f)), top + px(18)};
    // Told before the blink is checked, so the place is also known while the caret is dark.
    qv_tellDrawnCaret(caret);
    if (GetTickCount() / BLINK_MS % 2 == 0) fillRect(caret, C.text);
}
