// Paints one frame of the main window. Called by the window procedure, once for each WM_PAINT. UI thread only.
// Layers from bottom to top: screen, deferred painters, dialogs, crop dialog, incoming call, fading dialog.
#pragma once
#include "ui/window.h"

void paintAll(HDC dc);
