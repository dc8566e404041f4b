#include "ui/press.h"

#include "ui/anim.h"

unsigned g_pressedAt = 0;

static struct {
    POINT at{};    // on the screen, of the last press
    int since = 0; // from that one to this, in milliseconds
    // What the last press that counted was for
    const UiCtx* ctx = nullptr;
    Spot spot;
    Layout layout;
    bool once = false;
} g_last;

void clickOnce() { g_last.once = true; }

// ---- is it the same control? ----

static Spot spotOf(const Hit& h) { return {h.rect, h.click.line, h.click.owner, h.click.thing, h.second || h.drag}; }

static bool sameKind(const Spot& a, const Spot& b) { return a.line == b.line && a.owner == b.owner; }
static bool alike(const Spot& a, const Spot& b) { return sameKind(a, b) && a.thing == b.thing; }

// A control whose width changes with its text keeps one of its corners.
static bool samePlace(const RECT& a, const RECT& b) {
    auto near = [](POINT one, POINT other) {
        return std::max(std::abs(one.x - other.x), std::abs(one.y - other.y)) < px(8);
    };
    return near({a.left, a.top}, {b.left, b.top}) || near({a.right, a.bottom}, {b.right, b.bottom});
}

// How many of those that the same line made are in the one frame and not in the other.
static long lost(const Layout& from, const Layout& to, const void* line) {
    return std::ranges::count_if(from.spots, [&](const Spot& s) {
        return s.line == line && std::ranges::none_of(to.spots, [&](const Spot& other) { return alike(s, other); });
    });
}

// One control with a new value, such as one of the two of a stepper, and not another row of its list.
static bool newValue(const Spot& then, const Layout& before, const Spot& now, const Layout& after) {
    auto isIn = [](const Layout& layout, const Spot& wanted) {
        return std::ranges::any_of(layout.spots, [&](const Spot& s) { return alike(s, wanted); });
    };
    return sameKind(then, now) && samePlace(then.rect, now.rect) && !isIn(before, now) && !isIn(after, then) &&
           lost(before, after, now.line) <= 2;
}

static bool sameControl(const Spot& then, const Layout& before, const Spot& now, const Layout& after) {
    if (!then.line && !now.line) return samePlace(then.rect, now.rect); // they have no click
    return alike(then, now) || newValue(then, before, now, after);
}

// ---- what lay there before ----

constexpr unsigned SETTLES = 400; // ms in which nobody sees that something else lies there, and stops his finger

void scrolled(UiCtx& ctx) { ctx.scrolledAt = ptick(); }

void noteLayout(UiCtx& ctx) {
    constexpr unsigned GLIDES = 400; // ms, after a turn of the wheel
    const unsigned now = ptick();
    auto same = [](const Spot& a, const Spot& b) { return alike(a, b) && EqualRect(&a.rect, &b.rect); };
    const bool own = std::exchange(ctx.ownChange, false) || now - ctx.scrolledAt < GLIDES;
    const bool awaited = std::exchange(ctx.awaited, false);
    std::erase_if(ctx.before, [now](const Layout& old) { return now - old.goneAt >= SETTLES; });
    if (std::ranges::equal(ctx.hits, ctx.layout.spots, same, spotOf)) return; // as in most frames
    ctx.layout.goneAt = now;
    if (!own) ctx.before.push_back(std::move(ctx.layout));
    for (Layout& old : ctx.before) old.awaited |= awaited;
    ctx.layout = {};
    for (const Hit& h : ctx.hits) ctx.layout.spots.push_back(spotOf(h));
}

// The rest of the window, behind a dialog.
static bool isBackdrop(const Spot& s) {
    return s.owner && s.rect.left <= 0 && s.rect.top <= 0 && s.rect.right >= g_W && s.rect.bottom >= g_H;
}

// By itself, and in the place of something else that the mouse may have been meant for. A value may follow a click
// late, as a switch that shows what the service says. Whoever has waited for a dialog to open or to go does something
// else at once, but an impatient hand still presses where its buttons were.
static bool justCameHere(const UiCtx& ctx, const Spot& now, POINT p, bool movedOn) {
    constexpr int FOLLOWS = 2000; // ms
    const bool mine = g_last.ctx == &ctx && g_last.since < FOLLOWS && sameKind(g_last.spot, now) &&
                      samePlace(g_last.spot.rect, now.rect);
    return std::ranges::any_of(ctx.before, [&](const Layout& old) {
        if (ptick() - old.goneAt >= SETTLES) return false;
        auto then = std::find_if(old.spots.rbegin(), old.spots.rend(), [p](auto& s) { return PtInRect(&s.rect, p); });
        if (then == old.spots.rend() || !(then->line || then->used || then->owner != now.owner)) return false;
        if (old.awaited && movedOn && (!then->owner || isBackdrop(*then))) return false;
        return !(alike(*then, now) || (mine && newValue(*then, old, now, ctx.layout)));
    });
}

bool takesPress(const UiCtx& ctx, const Hit& h) {
    constexpr int PARTS = 8;
    const RECT& r = h.rect;
    bool all = !h.unread;
    for (int x = 1; x < PARTS && all; x++)
        for (int y = 1; y < PARTS && all; y += 3) {
            const POINT p{r.left + (r.right - r.left) * x / PARTS, r.top + (r.bottom - r.top) * y / PARTS};
            all = !justCameHere(ctx, spotOf(h), p, false);
        }
    return all;
}

// ---- press and release ----

static bool counts(const UiCtx& ctx, POINT p, bool second, bool movedOn) {
    const int i = hitIndexAt(ctx, p);
    const Spot now = i < 0 ? Spot{} : spotOf(ctx.hits[i]);
    if (second && (g_last.once || g_last.ctx != &ctx || !sameControl(g_last.spot, g_last.layout, now, ctx.layout)))
        return false;
    return i < 0 || !(ctx.hits[i].unread || (now.line && justCameHere(ctx, now, p, movedOn)));
}

bool beginPress(UiCtx& ctx, HWND wnd, POINT p) {
    constexpr int DOUBLE_CLICK = 450; // ms
    POINT at = p;
    ClientToScreen(wnd, &at);
    const int away = std::max(std::abs(at.x - g_last.at.x), std::abs(at.y - g_last.at.y));
    const bool movedOn = away >= px(8);
    static unsigned lateBefore = 0;
    const unsigned now = GetTickCount(), late = qv_late();
    g_last.since = int(now - std::exchange(g_pressedAt, now) + std::exchange(lateBefore, late) - late);
    // Each press of an impatient hand is the second half of the one before.
    const bool second = g_last.since < DOUBLE_CLICK && !movedOn;
    g_last.at = at;
    if (!counts(ctx, p, second, movedOn)) return false;

    const int i = hitIndexAt(ctx, p);
    ctx.pressed = i < 0 ? Hit{} : ctx.hits[i];
    ctx.mouseDown = true;
    ctx.drag = ctx.pressed.drag;
    g_last = {at, g_last.since, &ctx, spotOf(ctx.pressed), ctx.layout, false};
    SetCapture(wnd);
    return true;
}

void endPress(UiCtx& ctx) {
    ctx.mouseDown = false;
    ctx.drag = nullptr;
    ctx.pressed = {};
    ReleaseCapture();
}

Action clickOf(UiCtx& ctx, POINT p) {
    const Hit pressed = std::move(ctx.pressed);
    endPress(ctx);
    const int i = hitIndexAt(ctx, p);
    if (i < 0 || !pressed.click) return {};
    const Spot then = spotOf(pressed), now = spotOf(ctx.hits[i]);
    // Another row may lie there by now: the one that was aimed at counts.
    const bool still = sameKind(then, now) && (then.thing == now.thing || samePlace(then.rect, now.rect));
    if (still) ctx.before.clear(); // he looks at what comes of it
    ctx.ownChange = still;
    return still ? pressed.click : Action();
}
