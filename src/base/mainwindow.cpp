/*
 * Defines the one window handle that repaint() and the disk threads use.
 */
#include "base/mainwindow.h"

HWND g_hwnd = nullptr;
