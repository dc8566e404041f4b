// Decides whether a press of the mouse counts, and what its release does. Called by the window procedures of the main
// window and of the popups. UI thread only.
//
// Why did my click do nothing?
//
// 1. The press was refused, because the user can't have aimed at a control that has only just appeared under the
//    pointer. These rules are checked in this order:
//
//    window came  A link has brought the window in front of another program, for which the press was meant.
//                 For 1.5 s, or until the pointer moves.
//    twice        The user presses again at the same place, and still means what was there at the first press. That one
//                 was refused (for 1 s), has counted for a control that had moved away (0.7 s), or did what must not
//                 happen twice, such as opening a menu or removing a row (0.45 s, or as long as clickOnce says). After
//                 a press that counted in the main window: only if the pointer has stayed within 40 pixels.
//    just came    The finger was already moving towards the control that was there before. For 0.5 s.
//    slid         An answer or other people have moved away the row at which the user was aiming. For 0.4 s.
//    by others    An answer or other people have replaced the control, or the new one has opened by itself, as a call
//                 does: the user may still mean the old one. For 1.5 s, or until the pointer moves. Not for the right
//                 button.
//    next row     A click has removed a row, and the next one shows its buttons only because the pointer rests there.
//                 For 5 s, or until the pointer moves.
//
//    The last four don't refuse what the user's own keys, wheel or click elsewhere have brought, nor a control whose
//    value the user has changed, unless news came at the same time. But two things have "just come", too: what Enter
//    has brought, for 0.6 s, as it may have opened another conversation; and rows that a click elsewhere has moved, for
//    0.5 s, but at most 0.7 s from one press to the next: the second was aimed before.
//    If a row has "just come" or "slid" within 0.25 s (0.4 s for the right button), the press counts for what was there
//    before, wherever that has moved: nobody reacts in less time. It is refused if that has gone or changed, or if
//    there is any doubt. To see which rule it was, start the client with QUOR_TEXTS=FILE. After each frame it lists
//    there, as "deaf", the controls that refuse a press, each with the rule.
//    The second half of a double click doesn't count if the pointer has slipped to another control, by less than 16
//    pixels: for 0.45 s, or up to 0.7 s if clickOnce says so. Nor does a press count that comes less than 0.25 s after a
//    refused one elsewhere: it is meant for what that would have opened. "deaf" doesn't list these.
// 2. Before the release, the pointer had left the control or dragged it, or another program had come to the front.
// 3. The click counted, but the same request is still pending, or was sent less than 0.45 s before. Then it isn't sent
//    again (isRepeated, modals/requests.h).
// 4. A file dialog is open: until it closes, the main window takes no input.
#pragma once
#include "ui/action.h"
#include "ui/frame.h"

extern unsigned g_pressedAt; // tick of the last press that counted, in any window
// Counts what may choose where the next text goes: clicks on controls and text fields, sending a message or an edit,
// and keys other than Enter and Esc. Clicks at the same place count once, until the pointer has been elsewhere.
extern unsigned g_choices;
enum class MousePress {
    COUNTS,
    REFUSED,
    REPEATS, // refused, but the user only means again what the last press has done
};
extern MousePress g_mousePress; // the last one, in any window
// The last click did nothing, but may have been meant for a control; or it has closed the card of a person for whom the
// next text may still be.
extern bool g_clickMissed;

bool movePointer(UiCtx& ctx, HWND wnd, POINT p); // returns true if a repaint is needed
// Returns false if the press is refused. Otherwise ctx.pressed is the control for which it counts, until the release.
bool beginPress(UiCtx& ctx, HWND wnd, POINT p);
void endPress(UiCtx& ctx); // cancels the press: there is no click
// Ends the press and returns the action to run, which is empty if the pointer has left the control.
std::function<void()> clickOf(UiCtx& ctx, POINT p);
int heldMs(); // at the release: for how long the button was down

// For a press on a text field, which beginPress doesn't see: true if it only repeats the last press, as in a double
// click that has brought that field.
bool isSecondHalf();

// The same for the right button.
bool beginSecond(const UiCtx& ctx, POINT p);
std::function<void()> secondOf(const UiCtx& ctx, POINT p);

// Called by an action that a double click must not run twice: it would close the menu again, or remove the next row.
// `ms`: for how long another press at the same place does nothing.
constexpr int DOUBLE_CLICK_MS = 450, SLOW_DOUBLE_MS = 700;
void clickOnce(int ms = DOUBLE_CLICK_MS);

// ---- who changes the screen ----
//
// A new screen or control need not call any of these: the main loop, the dispatcher, modals/stack and ui/overlay do.
// What opens by itself is painted inside an `Unasked` (frame.h).

constexpr POINT ANYWHERE{-30000, -30000}; // for keys and the wheel: the user watches all that they change

// The main loop calls these two with each message, before any window gets it. News is painted before a key, or the next
// frame would show it as if the key had brought it.
void paintNewsBefore(const MSG& m);
void noteInput(const MSG& m);

void changeByUser(POINT pointer = ANYWHERE); // what changes now is the user's doing, with the pointer there
void changeAwaited();                        // the next frame shows what the user has asked for: an answer or a dialog
void changeByOthers();                       // the next frame may show news that the user does not wait for
void windowCame();                           // a link has brought the main window over another program
void noteFrame(UiCtx& ctx);                  // called at the end of each frame
void noteWindows();                          // called when popups have opened, moved or closed

const char* refusalOn(const UiCtx& ctx, const Hit& control); // the rule that refuses a press on it, or null
void passTime(int ms);                                       // for tests: sets the clock forward

// Runs an action with `ctx` as the current context. It is a copy, because many actions replace the regions.
template <class Call, class... Args>
void runIn(UiCtx& ctx, Call action, Args... args) {
    if (!action) return;
    UiCtx* before = std::exchange(g_ctx, &ctx);
    action(args...);
    g_ctx = before;
}
