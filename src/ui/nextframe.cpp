#include "ui/nextframe.h"

#include "ui/overlay.h"

// Each window has one timer, with a number far above those of window.h. A frame sets it to the earliest time that its
// painters request; those that need a later one request it again in the next frame.
void frameIn(unsigned ms) {
    constexpr UINT_PTR TIMER = 0x80000000;
    static double frame = -1; // the frame of the last request
    static unsigned soonest = 0;
    if (std::exchange(frame, g_ctx->frameMsPrecise) == g_ctx->frameMsPrecise && soonest <= ms) return;
    soonest = ms;
    HWND wnd = g_ctx == &g_mainCtx ? g_hwnd : nullptr;
    for (const Overlay* popup : g_overlays)
        if (&popup->ctx == g_ctx) wnd = popup->hwnd;
    if (wnd) SetTimer(wnd, TIMER, ms, nullptr);
}
