// The refresh rate of a monitor, and windows with round corners. UI thread only.
#pragma once
#include "platform/types.h"

namespace qv {
int refreshRate(HWND w);           // in Hz, of the monitor with the window's middle; 60 if unknown
void roundOff(HWND w, int radius); // gives a top-level window round corners until its size changes
} // namespace qv
