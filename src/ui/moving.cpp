/*
 * Collects one rectangle around what moves during a main window frame, then keeps it as the area
 * that the pacing thread invalidates next. An empty rectangle stands for the whole window, so one
 * painter that sets g_animating itself overrides all rectangles of that frame.
 */
#include "ui/moving.h"

#include <mutex>

#include "ui/anim.h"
#include "ui/frame.h"

static RECT g_place{}; // around all that moves in this frame
static std::mutex g_nextM;
static RECT g_next{}; // what the next frames draw; empty: everything

void moveIn(const RECT& place) {
    RECT& g = g_place;
    if (g_ctx != &g_mainCtx) g_animating = true;
    else if (IsRectEmpty(&g)) g = place;
    else
        g = {std::min(g.left, place.left), std::min(g.top, place.top), std::max(g.right, place.right),
             std::max(g.bottom, place.bottom)};
}

float animIn(const RECT& place, unsigned long long key, float target, float rate) {
    const bool others = std::exchange(g_animating, false); // animTo() sets it if the value still moves
    const float v = animTo(key, target, rate);
    // The earlier flag is restored before moveIn() runs, because in a popup moveIn() sets
    // g_animating itself.
    if (std::exchange(g_animating, others)) moveIn(place);
    return v;
}

void beginMotion() {
    if (g_ctx == &g_mainCtx) g_place = {};
}

void endMotion() {
    if (g_ctx != &g_mainCtx) return;
    if (g_animating) g_place = {};
    else g_animating = !IsRectEmpty(&g_place);
}

void followMotion() {
    startAnim();
    std::lock_guard lock(g_nextM);
    // Must come after startAnim(), which makes the next frames draw everything.
    g_next = g_place;
}

void drawAll() {
    std::lock_guard lock(g_nextM);
    g_next = {};
}

void invalidateMoving() {
    std::lock_guard lock(g_nextM);
    if (IsRectEmpty(&g_next)) repaint();
    else if (g_hwnd) InvalidateRect(g_hwnd, &g_next, FALSE);
}
