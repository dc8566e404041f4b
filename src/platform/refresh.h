// How often a screen shows a new picture, and windows with round corners. UI thread only.
#pragma once
#include "platform/types.h"

namespace qv {
int refreshRate(HWND w); // of the monitor with the window's middle, in a second; 60 until one has told
void roundOff(HWND w, int radius); // a top-level window, until its size changes
} // namespace qv
