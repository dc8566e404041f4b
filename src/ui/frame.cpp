/*
 * Keeps what a window remembers from one frame to the next. beginFrame() empties the lists of
 * regions and zones, painters fill them again through hit() and hovered(), and the mouse is then
 * looked up in them. These functions work on g_ctx unless they are given a context, so it has to
 * point to the right window first.
 */
#include "ui/frame.h"

#include "ui/anim.h"
#include "ui/moving.h"
#include "ui/witness.h"

UiCtx g_mainCtx;
UiCtx* g_ctx = &g_mainCtx;
std::vector<std::function<void()>> g_late;
float g_frameDt = 16;
unsigned g_paintAt = 1;
bool g_hoverBlocked = false;

void beginFrame() {
    // The first frame of a window, and the first one after a pause, count as 16 ms.
    constexpr double PAUSE_MS = 120;
    double now = preciseMs(), gap = now - g_ctx->frameMsPrecise;
    bool running = g_ctx->frameMsPrecise > 0 && (gap < PAUSE_MS || g_ctx->moves); // while it moves, this is no pause
    // A gap of 300 ms counts as 50 while something moves, otherwise as 16.
    g_frameDt = running ? std::clamp((float)gap, 1.0f, 50.0f) : 16.0f;
    g_ctx->frameMsPrecise = now;
    g_ctx->hits.clear();
    g_ctx->zones.clear();
    g_ctx->animUsed.clear();
    beginMotion();
}

void endFrame() {
    std::erase_if(g_ctx->anim, [](const auto& value) { return !g_ctx->animUsed.count(value.first); });
    endMotion();
    g_ctx->moves = g_animating;
    tellFrame();
}

Hit* hit(const RECT& r, Action click, Action second) {
    g_ctx->hits.push_back({r, std::move(click), std::move(second)});
    return &g_ctx->hits.back();
}

int hitIndexAt(const UiCtx& ctx, POINT p) {
    // Searches from the end, because later regions lie above earlier ones.
    int i = (int)ctx.hits.size() - 1;
    while (i >= 0 && !PtInRect(&ctx.hits[i].rect, p)) i--;
    return i;
}

int hitIndexAt(POINT p) { return hitIndexAt(*g_ctx, p); }

void clipHits(size_t from, const RECT& area) {
    for (size_t i = from; i < g_ctx->hits.size(); i++) {
        RECT whole = g_ctx->hits[i].rect;
        // A region wholly outside becomes empty and can't be hit, but keeps its place, so indexes
        // stay valid.
        IntersectRect(&g_ctx->hits[i].rect, &whole, &area);
    }
}

bool hovered(const RECT& r) {
    if (g_hoverBlocked) return false;
    g_ctx->zones.push_back(r);
    return g_ctx->mouseInside && PtInRect(&r, g_ctx->mouse);
}

bool crossesZone(const UiCtx& ctx, POINT to) {
    // The negations turn both results into plain bools, so that they can be compared.
    return std::any_of(ctx.zones.begin(), ctx.zones.end(),
                       [&](const RECT& r) { return !PtInRect(&r, ctx.mouse) != !PtInRect(&r, to); });
}

float hovT(const RECT& r) {
    RECT place = r; // some grow a little
    InflateRect(&place, px(3), px(3));
    return animIn(place, rectKey(r), hovered(r) ? 1 : 0, 140);
}
