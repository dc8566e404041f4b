// Turns what a finger does into what a hand does with the mouse: a tap is a click, a move up or down turns the wheel, a
// move sideways or after a rest drags, and a rest without a move opens the context menu. SDL would press the mouse
// button immediately, so that a swipe over a list drags a row away; and it would hold the button for ever when the X
// server doesn't report the end of a touch.
#include "platform/touch.h"

#include "platform/internal.h"

static struct {
    enum { AWAY, WAITS, TURNS, DRAGS } state = AWAY; // WAITS: has hardly moved yet. TURNS: the wheel
    SDL_FingerID id = 0;
    Uint32 window = 0;          // 0 once the user points with the mouse
    DWORD since = 0, until = 0; // the touch began and ended, or has last been heard of
    SDL_Point from = {}, at = {};
    int turned = 0; // by how much the wheel was turned, in 120ths of a notch
    int taps = 0;   // number of taps in a row
} g_finger;

static void tell(Uint32 type, Uint8 button = SDL_BUTTON_LEFT) {
    const auto& f = g_finger;
    const Uint32 held = f.state == f.DRAGS ? SDL_BUTTON_LMASK : 0;
    SDL_Event e = {};
    const Uint32 at = type == SDL_MOUSEBUTTONDOWN ? f.since : f.until;
    if (type == SDL_MOUSEMOTION) e.motion = {type, 0, f.window, SDL_TOUCH_MOUSEID, held, f.at.x, f.at.y};
    else e.button = {type, at, f.window, SDL_TOUCH_MOUSEID, button, 0, Uint8(f.taps), 0, f.at.x, f.at.y};
    qv_pushEvent(e);
}

static void press() {
    tell(SDL_MOUSEMOTION); // no frame is painted between the two, so nothing new appears under the pointer
    tell(SDL_MOUSEBUTTONDOWN);
    g_finger.state = g_finger.DRAGS;
}

static void letGo() {
    if (std::exchange(g_finger.state, g_finger.AWAY) == g_finger.DRAGS) tell(SDL_MOUSEBUTTONUP);
}

static bool inPopup() { return SDL_GetWindowFlags(SDL_GetWindowFromID(g_finger.window)) & SDL_WINDOW_BORDERLESS; }

static void turnWheel(int way) {
    // How far the client scrolls for a notch, in a popup (ui/overlay_window) and in its window (app/input).
    const float notch = (inPopup() ? 40 : 90) * qvs().uiScale / qvs().pixelsPerPoint;
    const int all = qv_nearest(way * 120 / notch), more = all - std::exchange(g_finger.turned, all);
    SDL_Event e = {};
    e.wheel = {.type = SDL_MOUSEWHEEL, .windowID = g_finger.window, .which = SDL_TOUCH_MOUSEID};
    e.wheel.preciseY = more / 120.f;
    e.wheel.mouseX = g_finger.from.x;
    e.wheel.mouseY = g_finger.from.y;
    qv_pushEvent(e);
}

constexpr float TREMBLES = 10, ARC = 24; // pixels at scale 1. A thumb that moves up begins with an arc sideways
static bool isFar(SDL_Point a, SDL_Point b, float most = TREMBLES) {
    return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) * qvs().pixelsPerPoint > most * qvs().uiScale;
}

// Handles a move of the finger. `rested`: it has touched the screen for more than half a second.
static void follow(SDL_Point to, bool rested) {
    auto& f = g_finger;
    const int dx = std::abs(to.x - f.from.x), dy = std::abs(to.y - f.from.y);
    if (f.state == f.WAITS) {
        const bool sideways = dx > 2 * dy;
        if (!isFar(f.from, to, sideways && !rested ? ARC : TREMBLES)) return;
        if (sideways || rested) {
            press();
        } else {
            tell(SDL_MOUSEMOTION); // closes what was open at the pointer's old place, such as a tooltip
            f.state = f.TURNS;
        }
    }
    f.at = to;
    if (f.state == f.DRAGS) tell(SDL_MOUSEMOTION);
    else turnWheel(to.y - f.from.y);
}

// Handles the end of a touch. If the finger has not moved, this is a tap or, if it has rested, a click with the right
// button, which opens the context menu.
static void lifts(bool rested) {
    if (g_finger.state == g_finger.WAITS && rested && !inPopup()) { // popups have no context menus
        tell(SDL_MOUSEMOTION);
        tell(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_RIGHT);
        tell(SDL_MOUSEBUTTONUP, SDL_BUTTON_RIGHT);
    } else if (g_finger.state == g_finger.WAITS) {
        press(); // letGo() releases the button
    }
    letGo();
}

static void touches(const SDL_TouchFingerEvent& e, SDL_Point at) {
    constexpr DWORD DOUBLE_TAP_MS = 500;
    const auto& f = g_finger;
    const bool again =
        e.timestamp - f.since < DOUBLE_TAP_MS && f.window == e.windowID && !f.turned && !isFar(f.from, at);
    g_finger = {f.WAITS, e.fingerId, e.windowID, e.timestamp, e.timestamp, at, at, 0, again ? f.taps + 1 : 1};
}

bool qv_followFinger(const SDL_Event& e) {
    const bool hides = e.type == SDL_WINDOWEVENT && e.window.event == SDL_WINDOWEVENT_HIDDEN;
    if ((hides && e.window.windowID == g_finger.window) || e.type == SDL_MOUSEBUTTONDOWN || e.type == SDL_FINGERDOWN)
        letGo(); // its end may never be reported, and of two fingers the later one counts
    if (e.type == SDL_MOUSEBUTTONDOWN) g_finger.window = 0; // now the user points with the mouse
    if (e.type < SDL_FINGERDOWN || e.type > SDL_FINGERMOTION) return false;

    int width = 1, height = 1;
    SDL_GetWindowSize(SDL_GetWindowFromID(e.tfinger.windowID), &width, &height);
    const SDL_Point at = {qv_nearest(e.tfinger.x * float(width - 1)), qv_nearest(e.tfinger.y * float(height - 1))};
    if (e.type == SDL_FINGERDOWN) {
        touches(e.tfinger, at);
    } else if (g_finger.state != g_finger.AWAY && e.tfinger.fingerId == g_finger.id) {
        constexpr int REST_MS = 500;
        g_finger.until = e.tfinger.timestamp;
        const bool rested = int(e.tfinger.timestamp - g_finger.since) > REST_MS;
        if (e.type == SDL_FINGERMOTION) follow(at, rested);
        else lifts(rested);
    }
    return true;
}

bool qv_byFinger() {
    SDL_Window* const touched = SDL_GetWindowFromID(g_finger.window);
    if (!touched) return false;
    SDL_Point at = {};
    POINT pointer;
    SDL_GetWindowPosition(touched, &at.x, &at.y);
    GetCursorPos(&pointer);
    const auto onScreen = [](LONG pixels) { return qv_nearest(pixels / qvs().pixelsPerPoint); };
    return !isFar({at.x + g_finger.at.x, at.y + g_finger.at.y}, {onScreen(pointer.x), onScreen(pointer.y)});
}
