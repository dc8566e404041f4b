// How often a screen shows a new picture. UI thread only.
#pragma once
#include "platform/types.h"

namespace qv {
int refreshRate(HWND w); // of the display that has most of the window, in a second; the usual one when it does not say
} // namespace qv
