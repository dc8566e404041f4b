#include "app/paint.h"

#include "app/screen.h"
#include "auth/screens.h"
#include "ui/ui.h"

void paintAll(HDC dc) {
    Gdiplus::Graphics graphics(dc);
    graphics.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
    g_dc = dc;
    g_g = &graphics;
    g_ctx = &g_mainCtx;
    g_animating = false;
    g_tab.clear();
    g_scrollAreas.clear();
    for (EditSlot& f : g_f) f.placed = false;
    beginFrame();
    fillRect({0, 0, g_W, g_H}, C.bg);
    if (g_scr != Scr::Main) paintAuth();
    endFrame();
    g_g = nullptr;
    g_dc = nullptr;
}

void bgDirty() {}
