#include "modals/backdrop.h"

#include "ui/anim.h"

int g_backdropHit = -1;
double g_lastInputAt = 0;
bool g_bgOk = false, g_bgUse = false;
HDC g_bgDC = nullptr;
HBITMAP g_bgBmp = nullptr;
int g_bgW = 0, g_bgH = 0;
int g_bgKind = -1;
unsigned g_bgOpen = 0;
COLORREF g_bgTheme = 0;
double g_bgAt = 0, g_bgDirtyAt = 0;
HDC g_snapDC = nullptr;
HBITMAP g_snapBmp = nullptr;
int g_snapW = 0, g_snapH = 0;
unsigned g_snapAt = 0;

void bgDirty() {
    if (g_bgAt >= g_bgDirtyAt) g_bgDirtyAt = preciseMs();
}

void forgetBackdrops() {
    g_bgOk = false;
    for (HDC* dc : {&g_bgDC, &g_snapDC}) DeleteDC(std::exchange(*dc, nullptr));
    for (HBITMAP* bitmap : {&g_bgBmp, &g_snapBmp}) DeleteObject(std::exchange(*bitmap, nullptr));
}
