#include "ui/nextframe.h"

#include "ui/overlay.h"

// Each moment has a timer of its own, whose number is far above those of window.h. Asked for again it stays one.
void frameIn(unsigned ms) {
    HWND wnd = g_ctx == &g_mainCtx ? g_hwnd : nullptr;
    for (const Overlay* popup : g_overlays)
        if (&popup->ctx == g_ctx) wnd = popup->hwnd;
    if (wnd) SetTimer(wnd, 0x80000000 | (GetTickCount() + ms), ms, nullptr);
}
