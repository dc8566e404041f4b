// Writes what the windows show to a file, for tests that run the whole program and for tools that read the screen.
// Started by main() if the environment variable QUOR_TEXTS names the file; endFrame() writes it again after each frame.
// UI thread only.
#pragma once
#include "platform/types.h"

void startWitness(); // does nothing without QUOR_TEXTS

// One line for each text, in the order of drawing, then one for each text field that can be typed into:
//   text LEFT TOP RIGHT BOTTOM the text
//   field LEFT TOP RIGHT BOTTOM its content, a password as dots; "focus" in place of "field" when it has the focus
//   deaf LEFT TOP RIGHT BOTTOM for a control: a press there would not count for it, see press.h
// While something is animated, a line "moving FRAME" with the number of the frame comes first.
// Places are in client coordinates of the main window, also for texts in popups.
void tellFrame();
void tellSoon(); // requests a frame, as after a popup has closed

void tellControl(HWND control, const RECT& r); // adds an edit control that is not one of the fields; inside a frame
