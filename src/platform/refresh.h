// How often a screen shows a new picture, and windows with round corners. UI thread only.
#pragma once
#include "platform/types.h"

namespace qv {
int refreshRate(HWND w); // of the display that has most of the window, in a second; the usual one when it does not say
void roundOff(HWND w, int radius); // a top-level window, until its size changes
} // namespace qv
