// Whether a press of the mouse counts, and what its release does. Called by the window procedures of the main window
// and of the popups, each frame's end, and whoever opens, moves or closes a popup. UI thread only.
// The rules stand in `refusal`, press.cpp. A press that does not count changes nothing.
#pragma once
#include "ui/action.h"
#include "ui/frame.h"

extern unsigned g_pressedAt; // when a press last counted, in any window

bool movePointer(UiCtx& ctx, HWND wnd, POINT p); // true: a frame has to show it
// False: the press does not count. Else the control under it is ctx.pressed until the release.
bool beginPress(UiCtx& ctx, HWND wnd, POINT p);
void endPress(UiCtx& ctx); // without a click
// Ends the press. What there is to do, empty when the pointer has left the control.
std::function<void()> clickOf(UiCtx& ctx, POINT p);

// The same for the right button.
bool beginSecond(const UiCtx& ctx, POINT p);
std::function<void()> secondOf(const UiCtx& ctx, POINT p);

// Said by a click that must not be made twice by a double click, though its control stays: it sends a request, say.
void clickOnce();

// ---- who changes the screen ----

constexpr POINT ANYWHERE{-30000, -30000}; // the eye follows what a key or the wheel moves
void byHand(POINT hand = ANYWHERE);       // the user does something, and what changes now is his doing
void asAwaited();                         // so is what comes now: he has asked for it, and waits
void byOthers();                          // news that nobody waits for may change the next frame
void windowCame();                        // over another program, unasked
void noteFrame(UiCtx& ctx);               // at its end
void noteWindows();                       // popups have come, moved or gone

const char* whyDeaf(const UiCtx& ctx, const Hit& control); // the rule that refuses a press somewhere on it; for tests
void passTime(int ms);                                     // as if it were later; for tests

// With the context as the current one. The action is a copy: many replace the regions, and with them what holds it.
template <class Call, class... Args>
void runIn(UiCtx& ctx, Call action, Args... args) {
    if (!action) return;
    UiCtx* before = std::exchange(g_ctx, &ctx);
    action(args...);
    g_ctx = before;
}
