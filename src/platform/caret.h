// Where characters go that no text field takes.
//
// Text boxes that the client draws itself, in a popup: they take the characters while the focus stays where it was.
// Whoever draws them says so here, so that the user's input method writes there as in any text field.
// Interface thread only.
#pragma once
#include "platform/types.h"

extern HWND (*qv_drawnBox)();              // the window of the box that takes the characters now, or null
void qv_tellDrawnCaret(const RECT& caret); // where it stands in that window

// To the window that has the keyboard without a text field, before a key that writes: it may still give a field the
// focus, and the input method reads the key there.
enum : UINT { QV_WRITES = 0xBF21 };
