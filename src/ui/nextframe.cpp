#include "ui/nextframe.h"

#include "ui/overlay.h"

// One timer for each window, with a number far above those of window.h. Every frame sets it anew for the first moment
// that somebody asks for: whoever wants a later one asks again in that frame.
void frameIn(unsigned ms) {
    constexpr UINT_PTR TIMER = 0x80000000;
    static double frame = -1; // the one in which somebody asked last
    static unsigned soonest = 0;
    if (std::exchange(frame, g_ctx->frameMsPrecise) == g_ctx->frameMsPrecise && soonest <= ms) return;
    soonest = ms;
    HWND wnd = g_ctx == &g_mainCtx ? g_hwnd : nullptr;
    for (const Overlay* popup : g_overlays)
        if (&popup->ctx == g_ctx) wnd = popup->hwnd;
    if (wnd) SetTimer(wnd, TIMER, ms, nullptr);
}
