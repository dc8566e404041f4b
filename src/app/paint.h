// One frame of the main window: which layers lie on top of each other.
// The window procedure comes in, once for each WM_PAINT. UI thread only.
// Bottom to top: screen, deferred painters, dialog, incoming call, crop dialog, the closing fade.
#pragma once
#include <string>

#include "ui/window.h"

void paintAll(HDC dc);
