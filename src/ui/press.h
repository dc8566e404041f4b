// Decides whether a press of the mouse counts, and what its release does. Called by the window procedures of the main
// window and of the popups. UI thread only.
//
// Why did my click do nothing?
//
// A user can't mean a control that has only just appeared under the pointer. So a press does nothing at all if one of
// these rules refuses it. They are asked in this order:
//
//   window came  A link has brought the window over another program, for which the press was meant.
//                For 1.5 s, or until the pointer moves.
//   twice        It is the second half of a double click on a control that sends a request (clickOnce). For 0.45 s.
//   just came    The finger was already on its way to what lay there before. For 0.4 s.
//   slid         An answer or other people have moved away the row that the user has aimed at. For 0.4 s.
//   by others    An answer or other people have put the control in the place of another one, or it belongs to a call or
//                a notice: while the pointer rests, the user still means what lay there before.
//                For 1.5 s, or until the pointer moves.
//   next row     A click has removed a row, and the next one shows its tools only because the pointer rests there.
//                For 5 s, or until the pointer moves.
//
// No rule refuses what the user's own keys, wheel or a click elsewhere have brought, or a control that has only got a
// new value. And a press that counts does nothing if the pointer has left the control before the button is released.
//
// Which rule was it? Start the client with QUOR_TEXTS=FILE: after each frame it lists there, as "deaf", the controls
// that refuse a press, each with the name of the rule.
#pragma once
#include "ui/action.h"
#include "ui/frame.h"

extern unsigned g_pressedAt; // tick of the last press that counted, in any window

bool movePointer(UiCtx& ctx, HWND wnd, POINT p); // true if a frame has to show it
// False if the press does not count. Otherwise the control at `p` is ctx.pressed until the release.
bool beginPress(UiCtx& ctx, HWND wnd, POINT p);
void endPress(UiCtx& ctx); // without a click
// Ends the press. Returns the action to run, which is empty if the pointer has left the control.
std::function<void()> clickOf(UiCtx& ctx, POINT p);

// The same for the right button.
bool beginSecond(const UiCtx& ctx, POINT p);
std::function<void()> secondOf(const UiCtx& ctx, POINT p);

// Called by an action that a double click must not run twice although its control stays: it sends a request, say.
void clickOnce();

// ---- who changes the screen ----
//
// A new screen or control need not call any of these: the main loop, the dispatcher, modals/stack and ui/overlay do.
// What opens by itself is painted under an `Unasked` (frame.h).

constexpr POINT ANYWHERE{-30000, -30000}; // for keys and the wheel: the user looks at what they change

void noteInput(const MSG& m);                // called by the main loop with each message, before any window gets it
void changeByUser(POINT pointer = ANYWHERE); // what changes now is the user's doing, with the pointer there
void changeAwaited();                        // the next frame shows what the user has asked for: an answer or a dialog
void changeByOthers();                       // the next frame may show news that the user does not wait for
void windowCame();                           // a link has brought the main window over another program
void noteFrame(UiCtx& ctx);                  // called at the end of each frame
void noteWindows();                          // called when popups have opened, moved or closed

const char* whyDeaf(const UiCtx& ctx, const Hit& control); // the rule that refuses a press somewhere on it, or null
void passTime(int ms);                                     // for tests: sets the clock forward

// Runs an action with the context as the current one. The action is a copy, because many replace the regions.
template <class Call, class... Args>
void runIn(UiCtx& ctx, Call action, Args... args) {
    if (!action) return;
    UiCtx* before = std::exchange(g_ctx, &ctx);
    action(args...);
    g_ctx = before;
}
