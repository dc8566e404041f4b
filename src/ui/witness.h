// What the windows show, written to a file for tests that run the whole program and for tools that read the screen.
// The program's entry starts it when the variable QUOR_TEXTS names the file; endFrame renews the file after each frame.
// UI thread only.
#pragma once
#include "platform/types.h"

void startWitness(); // does nothing without the variable

// One line for each text, in the order of drawing, then one for each text field that can be typed into:
//   text LEFT TOP RIGHT BOTTOM the text
//   field LEFT TOP RIGHT BOTTOM its content, a password as dots; "focus" in place of "field" when it has the focus
//   deaf LEFT TOP RIGHT BOTTOM the rule by which a control there takes no press yet
// While something is animated, a line "moving FRAME" with the number of the frame comes first.
// Places are pixels of the main window's client area, for texts in popups too.
void tellFrame();
void tellSoon(); // a popup has gone without a frame

void tellControl(HWND control, const RECT& r); // while painting: an edit control that is none of the fields shows there
