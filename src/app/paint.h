// One frame of the main window: which layers lie on top of each other.
// Called by the window procedure, once for each WM_PAINT. UI thread only.
// Bottom to top: screen, deferred painters, dialog, incoming call, crop dialog, the closing fade.
#pragma once
#include <string>

#include "ui/window.h"

void paintAll(HDC dc);
