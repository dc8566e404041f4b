// Decides which control a press of the mouse counts for, and what its release does: see "When a click and a key count"
// in docs/architecture.md. Called by the window procedures of the main window and of the popups. UI thread only.
// To see which controls would miss a press, start the client with QUOR_TEXTS=FILE: it lists them as "deaf".
#pragma once
#include "ui/action.h"
#include "ui/frame.h"

// How many presses have counted so far, in any window, and the tick of the last one. A double click is one.
extern unsigned g_presses, g_pressedAt;

bool movePointer(UiCtx& ctx, HWND wnd, POINT p); // returns true if a repaint is needed
// Returns false if the press does nothing. Otherwise ctx.pressed is the control for which it counts, until the release.
bool beginPress(UiCtx& ctx, HWND wnd, POINT p);
void endPress(UiCtx& ctx); // cancels the press: there is no click
// Ends the press and returns the action to run, which is empty if the pointer has left the control.
std::function<void()> clickOf(UiCtx& ctx, POINT p);

// The same for the right button.
bool beginSecond(const UiCtx& ctx, POINT p);
std::function<void()> secondOf(const UiCtx& ctx, POINT p);

// Called by an action that a double click must neither repeat nor undo, and when a request was refused, because the
// second press would clear the reason. Then the second press does nothing.
void clickOnce();

void noteMessage(const MSG& m); // the main loop calls it with each message, before any window gets that
void windowCame();              // a link has brought the main window over another program

bool missesPress(const UiCtx& ctx, const Hit& control); // true if a press on it would not count for it now
void passTime(int ms);                                  // for tests: sets the clock forward

// Runs an action with `ctx` as the current context. It is a copy, because many actions replace the regions.
template <class Call, class... Args>
void runIn(UiCtx& ctx, Call action, Args... args) {
    if (!action) return;
    UiCtx* before = std::exchange(g_ctx, &ctx);
    action(args...);
    g_ctx = before;
}
