#include "ui/toasts.h"

#include <ranges>

#include "platform/touch.h"
#include "store/screen.h"
#include "ui/anim.h"
#include "ui/draw.h"
#include "ui/frame.h"
#include "ui/ink.h"
#include "ui/overlay.h"
#include "ui/scroll.h"
#include "ui/settings_kit.h"
#include "ui/text.h"
#include "ui/theme.h"
#include "ui/widgets.h"

RECT g_tipRect;
static RECT g_tipPendingRect;
bool g_tipInstant = false;
std::wstring g_tipText;
std::deque<Toast> g_toasts;
std::wstring g_tipShown, g_tipPending;

// ---- a notice appears ----

constexpr size_t MOST_TOASTS = 4; // at a time
constexpr unsigned FADE_MS = 220;
constexpr unsigned MS_PER_LETTER = 50; // time to read a text

static void placeToasts(); // positions and fades
static void paintToast(unsigned birth, RECT client);

static unsigned ageOf(const Toast& t) { return ptick() - t.birth; }

static Overlay* popupOf(const Toast& t) {
    auto found = std::find_if(g_overlays.begin(), g_overlays.end(), [&t](Overlay* o) { return o->hwnd == t.hwnd; });
    return t.hwnd && found != g_overlays.end() ? *found : nullptr;
}

static void dropOldest() {
    Overlay* popup = popupOf(g_toasts.front());
    g_toasts.pop_front();
    if (popup) destroyOverlay(popup);
}

// Texts of the service are shown in full, unless they would fill the window. The margins are those of paintToast().
static SIZE sizeOf(const Toast& t) {
    const int w = px(340), most = g_H / 2;
    const int line = lineHeight(F[FONT_BODY_STRONG]);
    if (t.text.empty())
        return {w, px(50) + std::clamp(measureTextH(t.title, F[FONT_BODY_STRONG], w - px(100)) - line, 0, most)};
    return {w, px(34) + px(14) + std::min(measureTextH(t.text, F[FONT_CAPTION], w - px(102)), most)};
}

static void openPopup(Toast& t) {
    constexpr int OFF_SCREEN = -2000; // until it is placed
    auto [w, h] = sizeOf(t);
    Overlay* o = createOverlay(OV_NOTICE, OFF_SCREEN, OFF_SCREEN, w, h,
                               [birth = t.birth](RECT client) { paintToast(birth, client); });
    o->ownerId = t.birth;
    t.hwnd = o->hwnd;
}

void toast(const std::wstring& title, const std::wstring& text, COLORREF colour, Ic icon, unsigned lifeMs,
           std::function<bool()> holds) {
    constexpr unsigned LONGEST_READING_MS = 30000;
    const unsigned readingMs = MS_PER_LETTER * unsigned(title.size() + text.size());
    lifeMs = std::max(lifeMs, std::min(readingMs, LONGEST_READING_MS));
    for (Toast& t : g_toasts) {
        if (ageOf(t) >= t.life || t.title != title || t.text != text) continue;
        t.life = ageOf(t) + lifeMs;
        return;
    }
    while (g_toasts.size() >= MOST_TOASTS) dropOldest();
    Toast t;
    t.title = title;
    t.text = text;
    t.colour = colour;
    t.icon = icon;
    t.birth = ptick();
    t.life = lifeMs;
    t.holds = std::move(holds);
    for (const Toast& other : g_toasts) t.birth += other.birth == t.birth;
    openPopup(t);
    g_toasts.push_back(t);
    SetTimer(g_hwnd, TIMER_TOASTS, 100, nullptr);
    placeToasts();
}

static void dismiss(Toast& t) {
    t.life = std::min(t.life, ageOf(t));
    if (Overlay* popup = popupOf(t)) passMouseThrough(popup);
}

void toastErr(const std::wstring& detail) { toast(L"Something went wrong", detail, RED, Ic::Info, 4500); }

// ---- where notices are ----

// False while another program is in front, because some desktops would show notices above it. A window that has never
// had the focus is only just opening.
static bool mayShow() { return appActive() || (IsWindowVisible(g_hwnd) && !g_hwnd->gotFocusAt); }

// While notices are hidden, their time stands still, so that the user sees them after coming back.
static void holdTimeWhileAway() {
    static unsigned lookedAt = 0;
    static bool away = false;
    const unsigned now = ptick(), since = now - std::exchange(lookedAt, now);
    if (!std::exchange(away, !mayShow()) && !away) return; // neither at the last look nor now
    SetTimer(g_hwnd, TIMER_TOASTS, away ? 1000 : 100, nullptr);
    for (Toast& t : g_toasts) t.life += std::min(since, ageOf(t)); // it may be younger than the last look
}

void layoutToasts() {
    holdTimeWhileAway();
    while (!g_toasts.empty() && ageOf(g_toasts.front()) > g_toasts.front().life + FADE_MS + 20) dropOldest();
    if (g_toasts.empty()) {
        KillTimer(g_hwnd, TIMER_TOASTS);
        return;
    }
    for (Toast& t : g_toasts) {
        if (ageOf(t) < t.life && t.holds && !t.holds()) dismiss(t);
        auto [w, h] = sizeOf(t); // the scale may have changed
        if (Overlay* popup = popupOf(t)) resizeOverlay(popup, w, h);
    }
    placeToasts();
}

static void hide(const Overlay* popup) {
    if (IsWindowVisible(popup->hwnd)) ShowWindow(popup->hwnd, SW_HIDE);
}

// Places a notice above `bottom`, and returns the `bottom` of the next one.
static int place(Toast& t, Overlay* popup, int right, int bottom) {
    constexpr float SLIDE_MS = 320;
    unsigned age = ageOf(t);
    float in = g_reducedMotion ? 1 : 1 - powf(1 - std::min(1.0f, age / SLIDE_MS), 4);
    float out = age > t.life ? std::min(1.0f, (age - t.life) / (float)FADE_MS) : 0;
    if (out >= 1) { // it is removed after older ones, but must take no clicks meanwhile
        hide(popup);
        return bottom;
    }
    int x = right - popup->w - px(20) + (int)(px(40) * (1 - powf(1 - out, 4)) + px(24) * (1 - in));
    int y = bottom - popup->h;
    if (x != popup->x || y != popup->y || !IsWindowVisible(t.hwnd)) {
        SetWindowPos(t.hwnd, nullptr, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_SHOWWINDOW);
        popup->x = x;
        popup->y = y;
    }
    int alpha = (int)((1 - out) * 255);
    if (out > 0 && alpha != t.alpha) SetLayeredWindowAttributes(t.hwnd, 0, (BYTE)(t.alpha = alpha), LWA_ALPHA);
    return y - px(10);
}

// Desktop notices may be in the same corner: returns the `bottom` for those of the window, above them.
static int aboveOthers(int right, int bottom) {
    auto inWay = [&](const Overlay* o) { // it leaves less than the height of a notice, 50, and its distance, 10
        const bool ours = std::ranges::count(g_toasts, o->hwnd, &Toast::hwnd);
        return o->kind & OV_NOTICE && !ours && o->x < right && o->y < bottom && o->y + o->h > bottom - px(60);
    };
    for (const Overlay* o : g_overlays | std::views::reverse) // the newest is the lowest
        if (inWay(o)) bottom = o->y - px(10);
    return bottom;
}

RECT areaBelowToasts() {
    int top = g_H - px(g_scr == Scr::Main ? 96 : 24);
    for (const ScrollArea& area : g_scrollAreas) // a long text or files make the composer higher
        if (area.id == SCROLL_MESSAGES) top = std::min(top, std::max<int>(area.rect.bottom, g_H / 2));
    return toScreen({0, std::min(top, unsavedBarTop() - px(10)), g_W, g_H}); // also above the bar with Save and Discard
}

static void placeToasts() {
    if (g_toasts.empty()) return;
    bool visible = mayShow();
    const RECT below = areaBelowToasts();
    int bottom = aboveOthers(below.right, below.top);
    for (size_t i = g_toasts.size(); i-- > 0;) { // the newest is the lowest
        Toast& t = g_toasts[i];
        Overlay* popup = popupOf(t);
        if (!popup) continue;
        if (visible) bottom = place(t, popup, below.right, bottom);
        else hide(popup);
    }
}

// ---- how they look ----

static void dismiss(unsigned birth) {
    auto found = std::ranges::find(g_toasts, birth, &Toast::birth);
    if (found != g_toasts.end()) dismiss(*found);
}

static void paintToast(unsigned birth, RECT client) {
    auto found = std::find_if(g_toasts.begin(), g_toasts.end(), [=](const Toast& t) { return t.birth == birth; });
    if (found == g_toasts.end()) return;
    const Toast& t = *found;
    int w = client.right, h = client.bottom;
    bool plain = t.text.empty();                                    // without text: vertically centred
    const int top = (px(47) - lineHeight(F[FONT_BODY_STRONG])) / 2; // puts a single line beside the icon

    float cx = px(31), cy = plain ? h / 2 - px(1) : px(31);
    const COLORREF ground = soft(C.raised, t.colour, 0.2f);
    fillCircle(cx, cy, 17 * g_dpi, ground);
    icon(t.icon, cx - 9 * g_dpi, cy - 9 * g_dpi, 18 * g_dpi, ink(t.colour, ground));
    RECT title{px(58), plain ? top : px(12), w - px(42), plain ? h - px(6) : px(32)};
    txt(t.title, title, F[FONT_BODY_STRONG], C.text, plain ? DT_WORDBREAK | DT_END_ELLIPSIS : TEXT_LEFT);
    txt(t.text, {px(58), px(32), w - px(44), h - px(12)}, F[FONT_CAPTION], C.textDim,
        DT_WORDBREAK | DT_EDITCONTROL | DT_END_ELLIPSIS);

    float left = 1 - std::min(1.0f, ageOf(t) / (float)std::max(t.life, 1u));
    fillRF(px(14), h - px(5), (w - px(28)) * left, px(2), g_dpi, t.colour);
    g_animating = true;

    hit(client, [birth] { dismiss(birth); });
    int size = px(26), x = w - px(34), y = plain ? (h - size) / 2 - px(1) : px(8);
    iconButton(
        {x, y, x + size, y + size}, Ic::X, [birth] { dismiss(birth); }, false, 0, L"", 13);
    placeToasts(); // they move and fade a little with each frame
}

// ---- tooltips ----

void tip(const RECT& r, const std::wstring& text) {
    if (g_ctx != &g_mainCtx || !hovered(r)) return;
    g_tipText = text;
    g_tipRect = r;
}

void tipNow(const RECT& r, const std::wstring& text) {
    if (!hovered(r)) return;
    bool main = g_ctx == &g_mainCtx;
    (main ? g_tipText : g_inlineTip) = text;
    (main ? g_tipRect : g_inlineTipRect) = r;
    if (main) g_tipInstant = true;
}

void updateTooltip() {
    constexpr unsigned DELAY_MS = 450;
    std::wstring wanted = std::exchange(g_tipText, {});
    bool instant = std::exchange(g_tipInstant, false);
    if (!wanted.empty() && wanted == g_tipPending) return; // it is visible, or will be after the delay
    if (wanted != g_tipShown) {
        closeOverlays(OV_TIP);
        g_tipShown.clear();
    }
    g_tipPending = wanted;
    g_tipPendingRect = g_tipRect;
    if (wanted.empty() || wanted == g_tipShown) return;
    if (instant) PostMessageW(g_hwnd, WM_TIMER, TIMER_TOOLTIP, 0);
    else SetTimer(g_hwnd, TIMER_TOOLTIP, DELAY_MS, nullptr);
}

// A tooltip may show a long text that is cut elsewhere: then it becomes a paragraph.
static int tooltipRoom() { return std::min(px(480), g_W - px(40)); }
static bool tooltipWraps(const std::wstring& text) { return textSize(F[FONT_LABEL], text) > tooltipRoom(); }

static SIZE tooltipSize(const std::wstring& text) {
    if (!tooltipWraps(text)) return {px(20) + textSize(F[FONT_LABEL], text), px(30)};
    return {px(20) + tooltipRoom(), std::min(px(12) + textHeight(text, F[FONT_LABEL], tooltipRoom()), g_H - px(8))};
}

static void paintTooltip(RECT r, const std::wstring& text, bool wraps) {
    if (!C.light) strokeR(r, 0, C.border); // else invisible on a dark background
    if (wraps) InflateRect(&r, -px(10), -px(6));
    txt(text, r, F[FONT_LABEL], C.light ? WHITE : C.text, wraps ? DT_WORDBREAK : TEXT_CENTRE);
}

static RECT tooltipPlace(const std::wstring& text) {
    constexpr int EDGE = 2, SIDE = 4; // physical pixels to the edges of the window
    RECT a = g_tipPendingRect, c{0, 0, g_W, g_H};
    POINT origin;
    ClientToScreen(g_hwnd, &origin);
    OffsetRect(&a, origin.x, origin.y);
    OffsetRect(&c, origin.x, origin.y);
    SIZE size = tooltipSize(text);
    int w = size.cx, h = size.cy, gap = px(6);
    int above = a.top - h - gap, y = above;
    if (y < c.top + EDGE) y = a.bottom + gap;
    if (y + h > c.bottom - EDGE) y = std::max<int>(c.top + EDGE, above);
    int x = (a.left + a.right) / 2 - w / 2;
    x = std::max<int>(c.left + SIDE, std::min<int>(x, c.right - w - SIDE));
    return {x, y, x + w, y + h};
}

// If the pointer quickly moves from here to a Wayland program, no event tells us: it seems to rest on the control. So
// under Wayland, a tooltip closes when the user has had time to read it.
static DWORD g_tipReadAt = 0; // tick; 0: it stays open

void showTooltip() {
    KillTimer(g_hwnd, TIMER_TOOLTIP);
    if (g_tipPending.empty() || qv_byFinger()) return;
    if (g_tipPending == g_tipShown) {
        if (g_tipReadAt && int(GetTickCount() - g_tipReadAt) >= 0) closeOverlays(OV_TIP);
        return;
    }
    for (const Overlay* o : g_overlays)
        if (o->kind & OV_ANCHORED) return; // it would cover what the user has just opened
    closeOverlays(OV_TIP);
    g_tipShown = g_tipPending;
    RECT r = tooltipPlace(g_tipShown);
    createOverlay(
        OV_TIP, r.left, r.top, r.right - r.left, r.bottom - r.top,
        [text = g_tipShown, wraps = tooltipWraps(g_tipShown)](RECT client) { paintTooltip(client, text, wraps); });
    const unsigned readingMs = 3000 + MS_PER_LETTER * unsigned(g_tipShown.size());
    g_tipReadAt = getenv("WAYLAND_DISPLAY") ? GetTickCount() + readingMs : 0;
    if (g_tipReadAt) SetTimer(g_hwnd, TIMER_TOOLTIP, readingMs + 20, nullptr);
}
