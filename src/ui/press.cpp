// Remembers for half a second what was on the screen, because that is what a press is meant for.
#include "ui/press.h"

#include <optional>
#include <ranges>

#include "ui/overlay.h"
#include "ui/writing.h"

unsigned g_presses = 0, g_pressedAt = 0;

constexpr int RECENT_MS = 500; // nobody notices a change and stops the finger in less time

// ---- what is on the screen, in pixels of the main window's client area ----

namespace {

// A control, or an area that does nothing: then `line` is null, or the popup with which it moves.
struct Spot {
    RECT rect{};
    const UiCtx* window = &g_mainCtx;
    int hit = -1;               // index in the window's hits of that frame
    const void* line = nullptr; // these three are copied from the control's action
    size_t thing = 0;
    unsigned owner = 0;
};
using Screen = std::vector<Spot>; // in the order of painting: the last one is on top

struct Look {
    unsigned at; // tick
    Screen screen;
};

} // namespace

static POINT onScreen(const UiCtx& window, POINT p) {
    const POINT corner = cornerOf(window);
    return {p.x + corner.x, p.y + corner.y};
}

static void addSpots(Screen& screen, const UiCtx& window) {
    const POINT corner = cornerOf(window);
    const void* popup = &window == &g_mainCtx ? nullptr : &window;
    for (int i = 0; i < int(window.hits.size()); i++) {
        const Hit& h = window.hits[size_t(i)];
        const Action& act = h.click ? h.click : h.second;
        screen.push_back({h.rect, &window, i, act.line ? act.line : popup, act.thing, h.click.owner});
        OffsetRect(&screen.back().rect, corner.x, corner.y);
    }
}

static Screen screenNow() {
    Screen screen;
    addSpots(screen, g_mainCtx);
    const RECT all{0, 0, g_W, g_H};
    const auto dialog =
        std::ranges::find_if(screen | std::views::reverse, [&all](const Spot& s) { return EqualRect(&s.rect, &all); });
    if (dialog != screen.rend()) screen.erase(screen.begin(), dialog.base() - 1); // what lies below takes no press
    for (const Overlay* o : g_overlays) {
        if (!IsWindowVisible(o->hwnd) || GetWindowLongPtrW(o->hwnd, GWL_EXSTYLE) & WS_EX_TRANSPARENT) continue;
        const POINT corner = cornerOf(o->ctx);
        screen.push_back({{corner.x, corner.y, corner.x + o->w, corner.y + o->h}, &o->ctx, -1, &o->ctx});
        addSpots(screen, o->ctx);
    }
    return screen;
}

static Spot spotAt(const Screen& screen, POINT p) {
    const auto inReach = [p](const Spot& s) { return PtInRect(&s.rect, p); };
    const auto top = std::ranges::find_if(screen | std::views::reverse, inReach);
    return top == screen.rend() ? Spot{} : *top;
}

static auto identity(const Spot& s) { return std::tuple(s.line, s.thing, s.owner, s.window); }

// Returns null if the control has gone. An author's name may be there several times: the nearest one.
static const Spot* find(const Screen& screen, const Spot& control) {
    const auto distance = [&control](const Spot& s) {
        return std::abs(s.rect.left - control.rect.left) + std::abs(s.rect.top - control.rect.top);
    };
    const Spot* nearest = nullptr;
    for (const Spot& s : screen)
        if (identity(s) == identity(control) && (!nearest || distance(s) < distance(*nearest))) nearest = &s;
    return nearest;
}

// Returns what a press at `p` counts for if the user has seen `then` there, or nothing if that has gone or is covered.
// A button that has appeared on a row or an empty place gets the press: usually the pointer has brought it.
static std::optional<Spot> whereverItIsNow(const Spot& then, POINT p) {
    const Screen now = screenNow();
    if (then.line) {
        const Spot* moved = find(now, then);
        if (!moved) return {};
        p = {p.x + moved->rect.left - then.rect.left, p.y + moved->rect.top - then.rect.top};
        if (!PtInRect(&moved->rect, p)) return {};
    }
    const Spot there = spotAt(now, p);
    const bool covered = there.window != then.window || there.owner != then.owner; // by a notice or a dialog
    return covered ? std::nullopt : std::optional(there);
}

// ---- what was on the screen ----

static std::vector<Look> g_looks; // of the last half second, the newest last; none from before the user's last change
static unsigned g_changedAt = 0;  // tick at which the user last changed the screen

static bool isRecent(unsigned at) { return int(GetTickCount() - at) < RECENT_MS; }

// Takes presses at once for what the user has brought.
static void userChangesScreen() {
    g_looks.clear();
    g_changedAt = GetTickCount();
}

static void rememberScreen() {
    constexpr int EFFECT_MS = 300, OFTEN_MS = 50;
    const unsigned now = GetTickCount();
    if (int(now - g_changedAt) < EFFECT_MS) return; // still an effect of that change: a list glides, or an answer comes
    std::erase_if(g_looks, [](const Look& look) { return !isRecent(look.at); });
    if (g_looks.empty() || int(now - g_looks.back().at) >= OFTEN_MS) g_looks.push_back({now, screenNow()});
}

static Spot halfASecondAgo(POINT p) {
    const auto first = std::ranges::find_if(g_looks, isRecent, &Look::at);
    return spotAt(first == g_looks.end() ? screenNow() : first->screen, p);
}

static void countPress() {
    g_presses++;
    g_pressedAt = GetTickCount();
    heedTyping();
}

// Letters and Enter are no changes by the user: nobody looks at the lists that they move.
void noteMessage(const MSG& m) {
    const bool press = m.message == WM_LBUTTONDOWN || m.message == WM_LBUTTONDBLCLK || m.message == WM_RBUTTONDOWN;
    const bool inTextField = press && GetWindowLongPtrW(m.hwnd, GWL_STYLE) & WS_CHILD; // beginPress doesn't see it
    const bool wheel = m.message == WM_MOUSEWHEEL || m.message == WM_MOUSEHWHEEL;
    const bool shortcut = m.message == WM_KEYDOWN && (m.wParam == VK_ESCAPE || held(VK_CONTROL));
    if (inTextField) countPress();
    if (inTextField || wheel || shortcut || m.message == WM_SIZE) userChangesScreen();
    else rememberScreen();
}

void windowCame() {
    const Spot otherProgram{{-0x7FFF, -0x7FFF, 0x7FFF, 0x7FFF}, nullptr, -1, &g_looks}; // matches no control
    g_looks = {{unsigned(GetTickCount()), {otherProgram}}};
}

// ---- press and release ----

static struct {
    POINT place;
    unsigned at = 0;
    std::optional<Spot> control; // for which it counted
    bool second = false;         // of a double click
} g_press;                       // the last one

void clickOnce() { g_press.control.reset(); }

static bool farApart(POINT a, POINT b) { return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) >= px(8); }

static bool isSecondPress(POINT p) { return isRecent(g_press.at) && !farApart(g_press.place, p); }

static std::optional<Hit> pressedAt(const UiCtx& ctx, POINT p) {
    const POINT at = onScreen(ctx, p);
    const bool second = isSecondPress(at);
    const std::optional<Spot> meant = second ? g_press.control : halfASecondAgo(at);
    const std::optional<Spot> control = meant ? whereverItIsNow(*meant, at) : std::nullopt;
    if (second && (!control || identity(*control) != identity(*meant))) return {};
    g_press = {at, GetTickCount(), control, second};
    userChangesScreen();
    if (!control) {
        ignoreTyping(); // the next text may be for what the click should have opened
        return {};
    }
    if (!second) countPress();
    Hit pressed = control->hit < 0 ? Hit{} : control->window->hits[size_t(control->hit)];
    if (!PtInRect(&control->rect, at)) pressed.drag = nullptr; // it would begin beside the control
    return pressed;
}

// Returns the action if the control is still there, and the pointer on it or where it was.
static std::function<void()> release(const UiCtx& ctx, const Action& act, POINT p, bool drags = false) {
    userChangesScreen();
    if (!act || !g_press.control) return {};
    const POINT at = onScreen(ctx, p);
    const Screen now = screenNow();
    const Spot* control = find(now, *g_press.control);
    const bool slipped = control && farApart(g_press.place, at) && !PtInRect(&control->rect, at);
    // After a double click, the next text is for what its first press has opened.
    if (!g_press.second && (!control || (slipped && !drags))) ignoreTyping();
    if (!control || slipped) return {};
    const POINT corner = cornerOf(*control->window);
    RECT place = control->rect;
    OffsetRect(&place, -corner.x, -corner.y);
    return [run = act.run, place] { run(place); };
}

bool movePointer(UiCtx& ctx, HWND wnd, POINT p) {
    bool shows = crossesZone(ctx, p);
    ctx.mouse = p;
    if (!std::exchange(ctx.mouseInside, true)) {
        TRACKMOUSEEVENT leave{sizeof leave, TME_LEAVE, wnd, 0};
        TrackMouseEvent(&leave);
    }
    const bool drags = ctx.mouseDown && ctx.drag;
    if (drags) runIn(ctx, ctx.drag, int(p.x), int(p.y));
    const int i = hitIndexAt(ctx, p);
    shows |= std::exchange(ctx.hover, i) != i;
    return shows || drags;
}

bool beginPress(UiCtx& ctx, HWND wnd, POINT p) {
    const std::optional<Hit> pressed = pressedAt(ctx, p);
    if (!pressed) return false;
    ctx.pressed = *pressed;
    ctx.mouseDown = true;
    ctx.drag = ctx.pressed.drag;
    SetCapture(wnd);
    return true;
}

void endPress(UiCtx& ctx) {
    ctx.mouseDown = false;
    ctx.drag = nullptr;
    ctx.pressed = {};
    ReleaseCapture();
}

std::function<void()> clickOf(UiCtx& ctx, POINT p) {
    const Hit pressed = std::move(ctx.pressed);
    endPress(ctx);
    return release(ctx, pressed.click, p, bool(pressed.drag));
}

static Action g_second; // of the control on which the right button is down

bool beginSecond(const UiCtx& ctx, POINT p) {
    const std::optional<Hit> pressed = pressedAt(ctx, p);
    g_second = pressed ? pressed->second : Action{};
    return pressed.has_value();
}

std::function<void()> secondOf(const UiCtx& ctx, POINT p) { return release(ctx, std::exchange(g_second, {}), p); }

// ---- for tests and tools ----

bool missesPress(const UiCtx& ctx, const Hit& h) {
    const POINT middle = onScreen(ctx, {(h.rect.left + h.rect.right) / 2, (h.rect.top + h.rect.bottom) / 2});
    const std::optional<Spot> control = whereverItIsNow(halfASecondAgo(middle), middle);
    return !control || !PtInRect(&control->rect, middle);
}

void passTime(int ms) {
    for (Look& look : g_looks) look.at -= ms;
    for (unsigned* at : {&g_press.at, &g_changedAt, &g_pressedAt}) *at -= ms;
}
