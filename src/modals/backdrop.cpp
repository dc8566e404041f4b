#include "modals/backdrop.h"

#include "modals/stack.h"
#include "ui/ui.h"
#include "ui/writing.h"

Backdrop g_backdrop;

// Pictures of the whole window.
static struct {
    HDC dc = nullptr;
    HBITMAP bitmap = nullptr;
    int w = 0, h = 0;

    void take(HDC from, int width, int height) {
        if (!bitmap || w != width || h != height) {
            forget();
            dc = CreateCompatibleDC(nullptr);
            SelectObject(dc, bitmap = CreateCompatibleBitmap(nullptr, w = width, h = height));
        }
        BitBlt(dc, 0, 0, w, h, from, 0, 0, SRCCOPY);
    }
    void forget() {
        DeleteDC(std::exchange(dc, nullptr));
        DeleteObject(std::exchange(bitmap, nullptr));
    }
    bool fits() const { return bitmap && w == g_W && h == g_H; }
} g_screen, g_closing;

// Renews the picture only while the user neither types nor drags: messages behind a dialog must not make it stutter.
bool showBackdrop() {
    const Backdrop& b = g_backdrop;
    const double now = preciseMs();
    const bool renew = b.isOld() && now - b.at > 1500 && now - g_lastInputAt > 400 && !g_mainCtx.mouseDown;
    g_backdrop.shown = g_screen.fits() && b.dialog == g_mo.id && b.theme == C.panel && !renew;
    if (b.shown) restoreBackdrop();
    return b.shown;
}

void keepBackdrop() {
    g_g->Flush();
    g_screen.take(g_dc, g_W, g_H);
    g_backdrop.dialog = g_mo.id;
    g_backdrop.theme = C.panel;
    g_backdrop.at = preciseMs();
}

void restoreBackdrop() {
    g_g->Flush();
    BitBlt(g_dc, 0, 0, g_W, g_H, g_screen.dc, 0, 0, SRCCOPY);
}

void backdropChanged() {
    if (!g_backdrop.isOld()) g_backdrop.changedAt = preciseMs();
}

void keepClosing() {
    if (g_reducedMotion || g_mo.kind == Mo::None || !IsWindowVisible(g_hwnd) || IsIconic(g_hwnd)) return;
    HDC shown = GetDC(g_hwnd);
    g_closing.take(shown, g_W, g_H);
    ReleaseDC(g_hwnd, shown);
    g_backdrop.closedAt = std::max(1u, unsigned(GetTickCount()));
    startAnim();
}

void paintClosing(HDC dc) {
    constexpr unsigned LENGTH = 170;
    const unsigned t = GetTickCount() - g_backdrop.closedAt;
    if (t >= LENGTH || !g_closing.fits()) g_backdrop.closedAt = 0;
    if (!g_backdrop.closedAt) return;
    const float rest = 1 - float(t) / LENGTH;
    AlphaBlend(dc, 0, 0, g_W, g_H, g_closing.dc, 0, 0, g_W, g_H, BYTE(rest * rest * rest * rest * 255));
    g_animating = true;
}

void forgetBackdrops() {
    for (auto* picture : {&g_screen, &g_closing}) picture->forget();
}
