// The left button, from its press to its release: for which control it was meant, and whether it still means that one.
// The window procedures of the main window and of the popups come in, and each frame's end. UI thread only.
//
// Nobody presses what he has not seen. So the second half of a double click counts only on the control that its first
// half was for, what has just come under the pointer by itself takes no press for a moment, and neither does a dialog
// or a call that has only just opened. What a release does is what was pressed, whoever lies there by then.
#pragma once
#include "ui/action.h"
#include "ui/frame.h"

extern unsigned g_pressedAt; // when the left button last went down, in any window

// False: the press is nobody's. Else the control under it is ctx.pressed until the release, and its drag has begun.
bool beginPress(UiCtx& ctx, HWND wnd, POINT p);

void endPress(UiCtx& ctx);                             // without a click
bool takesPress(const UiCtx& ctx, const Hit& control); // wherever it is pressed; for tests

// Ends the press. What there is to do, empty when the pointer has left the control.
Action clickOf(UiCtx& ctx, POINT p);

// Said by a click that must not be made twice by a double click, though its control stays: it sends a request, say.
void clickOnce();

void scrolled(UiCtx& ctx);   // by the wheel or a key: the user follows what moves
void noteLayout(UiCtx& ctx); // at the end of a frame

// With the context as the current one. The action is a copy: many replace the regions, and with them what holds it.
template <class Call, class... Args>
void runIn(UiCtx& ctx, Call action, Args... args) {
    if (!action) return;
    UiCtx* before = std::exchange(g_ctx, &ctx);
    action(args...);
    g_ctx = before;
}
