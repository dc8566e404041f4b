// Nobody presses what he has not seen: `refusal` has the rules. At once counts what his keys, his wheel or a click
// elsewhere have brought, and what has only got a new value.
#include "ui/press.h"

#include <deque>
#include <optional>
#include <ranges>

#include "ui/anim.h"
#include "ui/overlay.h"
#include "ui/witness.h"

unsigned g_pressedAt = 0;

constexpr int REACTS = 400; // ms in which nobody sees that something else lies there, and stops his finger
constexpr int RESTS = 1500; // ms in which a hand that has not moved may still mean what others have replaced
constexpr int KEPT = 5000;  // ms in which a tool may be another row's, or a press wait while the program stands still

using Spots = std::vector<Spot>; // the last one lies on top

// ---- is it the same control? ----

static Spot spotOf(const Hit& h) {
    const Action& act = h.click ? h.click : h.second;
    return {h.rect, act.line, act.line ? act.thing : h.drag && !h.text, h.click.owner};
}

// A control whose width changes with its text keeps one of its corners.
static bool samePlace(const RECT& a, const RECT& b) {
    auto near = [](int dx, int dy) { return std::max(std::abs(dx), std::abs(dy)) < px(8); };
    return near(a.left - b.left, a.top - b.top) || near(a.right - b.right, a.bottom - b.bottom);
}

static bool sameKind(const Spot& a, const Spot& b) { return a.line == b.line && a.owner == b.owner; }
static bool alike(const Spot& a, const Spot& b) {
    const bool slider = !a.line && a.thing; // it has no name
    return sameKind(a, b) && a.thing == b.thing && (!slider || samePlace(a.rect, b.rect));
}
static bool unmoved(const Spot& a, const Spot& b) { return alike(a, b) && EqualRect(&a.rect, &b.rect); }

static bool has(const Spots& spots, const Spot& wanted) {
    return std::ranges::any_of(spots, [&](const Spot& s) { return alike(s, wanted); });
}

static bool apart(POINT a, POINT b) { return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) >= px(8); }

// ---- what has lain on the screen ----

enum By { HAND, POINTER, OTHERS }; // tools appear beside the pointer; an answer comes when it likes, as others do

// In pixels of the main window's client area.
struct Layout {
    Spots spots;
    unsigned goneAt;
    std::optional<POINT> hand; // of the user, when what has replaced it is what he did or asked for
    By by;                     // who has replaced it just then
};
static Spots g_screen;
static std::deque<Layout> g_past;

static struct {
    POINT hand = ANYWHERE;
    unsigned at = 0;
    unsigned news = 0;     // of others, by then
    bool answered = false; // since, and `at` is when
} g_deed;                  // the last thing that the user did
static unsigned g_news = 1;
static unsigned g_frameAt = 0; // the main window's last one

static struct {
    POINT at = ANYWHERE;
    unsigned since = 0;
} g_rest; // of the pointer

static void noteHand(POINT at, unsigned when) {
    if (apart(g_rest.at, at)) g_rest = {at, when};
}
static POINT cursor() {
    POINT at;
    GetCursorPos(&at);
    ScreenToClient(g_hwnd, &at);
    return at;
}

static POINT originOf(const UiCtx& ctx) {
    POINT origin{};
    for (const Overlay* o : g_overlays)
        if (&o->ctx == &ctx) ScreenToClient(g_hwnd, &(origin = {o->x, o->y}));
    return origin;
}

static POINT onScreen(const UiCtx& ctx, POINT p) {
    const POINT origin = originOf(ctx);
    return {p.x + origin.x, p.y + origin.y};
}

static Spot groundOf(const UiCtx& ctx) { return {{}, &ctx == &g_mainCtx ? nullptr : &ctx}; }
static Spot spotAt(const UiCtx& ctx, POINT p) {
    const int i = hitIndexAt(ctx, p);
    return i < 0 ? groundOf(ctx) : spotOf(ctx.hits[i]);
}

static Spots allSpots() {
    Spots all = g_mainCtx.spots;
    for (const Overlay* o : g_overlays) {
        if (!IsWindowVisible(o->hwnd) || GetWindowLongPtrW(o->hwnd, GWL_EXSTYLE) & WS_EX_TRANSPARENT) continue;
        const POINT origin = originOf(o->ctx);
        size_t i = all.size();
        all.push_back(groundOf(o->ctx));
        all.back().rect = {0, 0, o->w, o->h};
        all.insert(all.end(), o->ctx.spots.begin(), o->ctx.spots.end());
        for (; i < all.size(); i++) OffsetRect(&all[i].rect, origin.x, origin.y);
    }
    return all;
}

static bool noteScreen(std::optional<POINT> hand, By by) {
    const unsigned now = GetTickCount();
    Spots spots = allSpots();
    if (std::ranges::equal(spots, g_screen, unmoved)) return false;
    g_past.push_back({std::exchange(g_screen, std::move(spots)), now, hand, by});
    while (int(now - g_past.front().goneAt) > KEPT) g_past.pop_front();
    return true;
}

void noteFrame(UiCtx& ctx) {
    const unsigned now = GetTickCount(), before = &ctx == &g_mainCtx ? std::exchange(g_frameAt, now) : now;
    const unsigned seen = std::exchange(ctx.news, g_news); // 0: a popup that has only just come
    const bool quiet = seen && std::max(seen, g_deed.news) == g_news;
    const bool first = int(g_deed.at - before) >= 0; // since the user did something: a slow machine takes its time
    const bool follows = first || int(now - g_deed.at) < REACTS;
    const bool brought = std::exchange(ctx.brought, false) || (quiet && follows);
    const bool entered = std::exchange(ctx.entered, false) && quiet;
    // While one scrolls there is news, too. An answer that comes then has moved the list by itself.
    const bool goesOn = !g_past.empty() && g_past.back().by != OTHERS;
    const unsigned moved = std::max(g_deed.at, goesOn ? g_past.back().goneAt : 0);
    const bool scrolls = !g_deed.answered && g_deed.hand.x == ANYWHERE.x && int(now - moved) < 100;
    const bool ownDoing = seen ? follows && (quiet || scrolls) : brought;
    if (std::ranges::equal(ctx.hits, ctx.spots, unmoved, spotOf)) return; // as in most frames
    ctx.spots.clear();
    for (const Hit& h : ctx.hits) ctx.spots.push_back(spotOf(h));
    const POINT hand = brought ? g_deed.hand : onScreen(ctx, ctx.mouse);
    noteScreen(brought || entered ? std::optional(hand) : std::nullopt, entered ? POINTER : ownDoing ? HAND : OTHERS);
}

void noteWindows() {
    const bool byUser = qv_byUser();
    if (!g_mainCtx.mouseInside) noteHand(cursor(), GetTickCount()); // over other programs it was not heard
    if (noteScreen(byUser ? std::optional(g_deed.hand) : std::nullopt, byUser ? HAND : OTHERS)) tellSoon();
}

void byHand(POINT hand) { g_deed = {hand, unsigned(GetTickCount()), g_news, false}; }
void asAwaited() {
    g_deed.at = GetTickCount();
    g_mainCtx.brought = true;
    if (!qv_byUser()) g_news++, g_deed.answered = true; // an answer comes when it likes
}
void byOthers() { g_news++; }

static unsigned g_cameAt = 0;
void windowCame() {
    g_cameAt = GetTickCount();
    noteHand(cursor(), g_cameAt);
}

// ---- does it count? ----

static struct {
    POINT at = ANYWHERE;
    unsigned when = 0;
    bool once = false;
} g_last; // the press that counted last

void passTime(int ms) {
    for (Layout& old : g_past) old.goneAt -= ms;
    for (unsigned* at : {&g_deed.at, &g_last.when, &g_rest.since, &g_frameAt, &g_cameAt, &g_pressedAt}) *at -= ms;
}

void clickOnce() { g_last.once = true; }

static bool hasMoved(unsigned since, POINT to) { return apart(g_rest.at, to) || int(g_rest.since - since) > 0; }

// `covered`: so many lie above it.
static const Spot& spotIn(const Spots& spots, POINT p, int covered = 0) {
    static const Spot ground;
    for (const Spot& s : spots | std::views::reverse)
        if (PtInRect(&s.rect, p) && !covered--) return s;
    return ground;
}

static bool isGround(const Spot& s) {
    return (!s.line && !s.thing) || std::ranges::any_of(g_overlays, [&](auto* o) { return s.line == &o->ctx; });
}

// One control with a new value, such as one of the two of a stepper: all of a kind have one. In a list others stay, or
// it is the tool of the row under the pointer, and that is another row now.
static bool newValue(const Spots& before, const Spot& now, POINT p) {
    const Spot& then = spotIn(before, p);
    auto ofKind = [&](const Spot& s) { return sameKind(s, now); };
    return ofKind(then) && samePlace(then.rect, now.rect) && std::ranges::count_if(before, ofKind) <= 2 &&
           std::ranges::none_of(before, [&](const Spot& s) { return ofKind(s) && has(g_screen, s); }) &&
           alike(spotIn(before, p, 1), spotIn(g_screen, p, 1));
}

// By his keys, his wheel or a click elsewhere; or it is the same with a new value. Whoever presses once more what an
// answer has taken away means that, however far his hand has slipped on it.
static bool isBrought(const Layout& old, const Spot& now, POINT p) {
    const Spot& then = spotIn(old.spots, p);
    const bool again = old.by == OTHERS && !isGround(then) && alike(spotIn(old.spots, *old.hand), then);
    return (apart(*old.hand, p) && !again) || newValue(old.spots, now, p);
}

// A dialog that an answer opens takes his press at once. A row that the answer or others have just moved does not: he
// aimed at another. Its tools follow a frame later, as if the pointer had brought them.
static bool hasSlid(const Spot& now, POINT p, unsigned when) {
    bool tools = false;
    const Spot* next = &now; // what followed in that place
    for (const Layout& old : g_past | std::views::reverse) {
        if (int(when - old.goneAt) >= REACTS) break;
        const Spot& then = spotIn(old.spots, p);
        if (alike(then, *std::exchange(next, &then)) || alike(then, now)) continue; // nothing else came
        if (old.by == HAND) break;                                                  // his own doing
        auto elsewhere = [&then](const Spot& s) { return alike(s, then) && !samePlace(s.rect, then.rect); };
        if (old.by == POINTER) tools = true;
        else if (sameKind(then, now) || (!tools && !isGround(then) && std::ranges::any_of(g_screen, elsewhere)))
            return tools || !newValue(old.spots, now, p);
    }
    return false;
}

// The rule that refuses a press, by its name in docs/architecture.md. Most go by what lay there before: `old`.
constexpr const char* COUNTS = nullptr;
static const char* refusal(const UiCtx& ctx, POINT p, unsigned when) {
    constexpr int DOUBLE_CLICK = 450; // ms
    const POINT at = onScreen(ctx, p);
    if (when - g_cameAt < unsigned(RESTS) && !hasMoved(g_cameAt, at)) return "window came"; // over another program
    if (g_last.once && !apart(g_last.at, at) && int(when - g_last.when) < DOUBLE_CLICK) return "twice"; // see clickOnce
    if (g_past.empty() || int(when - g_past.back().goneAt) >= KEPT) return COUNTS;

    const int i = hitIndexAt(ctx, p);
    const bool unasked = i >= 0 && ctx.hits[i].unread; // whatever he has done just before
    const Spot now = spotAt(ctx, p);
    const auto old = std::find_if(g_past.rbegin(), g_past.rend(), [&](const Layout& before) {
        const Spot& then = spotIn(before.spots, at);
        const bool free = isGround(then) && int(when - before.goneAt) >= REACTS; // there was nothing to press
        return !alike(then, now) && (unasked || !free);
    });
    const int age = old == g_past.rend() ? KEPT : int(when - old->goneAt);
    if (age >= KEPT) return COUNTS;

    const bool his = old->hand && !unasked; // he has done it, or asked for it
    const bool brought = his && isBrought(*old, now, at);
    if (age < REACTS && !brought) return "just came"; // the finger was on its way to what lay there before
    if (hasSlid(now, at, when)) return "slid";
    const bool worksOff = his && sameKind(spotIn(old->spots, at), now); // a list, row by row
    if (brought || worksOff || hasMoved(old->goneAt, at)) return COUNTS;
    if (unasked || old->by == OTHERS) return age < RESTS ? "by others" : COUNTS; // his hand rests
    const Spot& row = spotIn(g_screen, at, 1); // its tools show because the pointer is there, not by a wish
    return isGround(row) || alike(spotIn(old->spots, at, 1), row) ? COUNTS : "next row";
}

const char* whyDeaf(const UiCtx& ctx, const Hit& h) {
    constexpr int PARTS = 8;
    const unsigned now = GetTickCount();
    const RECT& r = h.rect;
    const char* why = PtInRect(&r, ctx.mouse) ? refusal(ctx, ctx.mouse, now) : COUNTS; // a hand that rests there
    for (int x = 1; x < PARTS && !why; x++)
        for (int y = 1; y < PARTS && !why; y += 3)
            why = refusal(ctx, {r.left + (r.right - r.left) * x / PARTS, r.top + (r.bottom - r.top) * y / PARTS}, now);
    return why;
}

// ---- press and release ----

bool movePointer(UiCtx& ctx, HWND wnd, POINT p) {
    noteHand(&ctx == &g_mainCtx ? p : cursor(), GetTickCount() - qv_late()); // a popup may be on the move itself
    bool shows = crossesZone(ctx, p);
    ctx.mouse = p;
    if (!std::exchange(ctx.mouseInside, true)) {
        TRACKMOUSEEVENT leave{sizeof leave, TME_LEAVE, wnd, 0};
        TrackMouseEvent(&leave);
    }
    const bool drags = ctx.mouseDown && ctx.drag;
    if (drags) {
        byHand();
        runIn(ctx, ctx.drag, int(p.x), int(p.y));
    }
    const int i = hitIndexAt(ctx, p);
    shows |= std::exchange(ctx.hover, i) != i;
    ctx.entered |= shows; // tools appear beside it
    return shows || drags;
}

bool beginPress(UiCtx& ctx, HWND wnd, POINT p) {
    const unsigned now = GetTickCount(), when = now - qv_late();
    if (refusal(ctx, p, when)) return false;
    const int i = hitIndexAt(ctx, p);
    ctx.pressed = i < 0 ? Hit{} : ctx.hits[i];
    ctx.mouseDown = true;
    ctx.drag = ctx.pressed.drag;
    g_pressedAt = now;
    g_last = {onScreen(ctx, p), when};
    byHand(g_last.at);
    SetCapture(wnd);
    return true;
}

void endPress(UiCtx& ctx) {
    ctx.mouseDown = false;
    ctx.drag = nullptr;
    ctx.pressed = {};
    ReleaseCapture();
}

// What was pressed does it, wherever it lies by now. One that has gone does it while another of its kind lies there.
static std::function<void()> release(const UiCtx& ctx, const Hit& pressed, const Action& act, POINT p) {
    if (!act) return {};
    const Spot then = spotOf(pressed), now = spotAt(ctx, p);
    std::optional<RECT> place; // the nearest: an author has a name above each of his messages
    auto away = [&](const RECT& r) { return std::abs(r.left - then.rect.left) + std::abs(r.top - then.rect.top); };
    for (const Hit& h : ctx.hits)
        if (alike(spotOf(h), then) && (!place || away(h.rect) < away(*place))) place = h.rect;
    const bool still = place ? now.owner == then.owner && (PtInRect(&then.rect, p) || PtInRect(&*place, p))
                             : sameKind(then, now) && samePlace(then.rect, now.rect);
    if (!still) return {};
    byHand(onScreen(ctx, p));
    return [run = act.run, place = place.value_or(pressed.rect)] { run(place); };
}

std::function<void()> clickOf(UiCtx& ctx, POINT p) {
    const Hit pressed = std::move(ctx.pressed);
    endPress(ctx);
    return release(ctx, pressed, pressed.click, p);
}

static Hit g_second;

bool beginSecond(const UiCtx& ctx, POINT p) {
    const int i = hitIndexAt(ctx, p);
    const bool aimed = !refusal(ctx, p, GetTickCount() - qv_late());
    if (aimed) byHand(onScreen(ctx, p));
    g_second = aimed && i >= 0 ? ctx.hits[i] : Hit{};
    return aimed;
}

std::function<void()> secondOf(const UiCtx& ctx, POINT p) {
    const Hit pressed = std::exchange(g_second, {});
    return release(ctx, pressed, pressed.second, p);
}
