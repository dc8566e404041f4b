// For text boxes that the client draws itself, in a popup. They take characters while the focus stays where it was. The
// user's input method (typing.cpp) learns here where they are, to work there as in a text field. UI thread.
#pragma once
#include "platform/types.h"

extern HWND (*qv_drawnBox)(); // returns the window of the box that takes characters now, or null
// Returns true if the client ignores keys now. Then the input method doesn't get them either.
extern bool (*qv_ignoresKey)();
void qv_tellDrawnCaret(const RECT& caret); // where the caret is in that window

// Sent to the focused window, if that is no text field, before a key that writes is handled. The window may give the
// focus to a text field; then the key is typed there.
enum : UINT { QV_WRITES = 0xBF21 };
