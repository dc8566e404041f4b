// What painters need of the main window: its size and scale, and the numbers of its timers.
// Called by painters and callbacks on the UI thread.
// Its handle, and the messages that other threads post to it, are in base/mainwindow.h.
#pragma once
#include <cmath>

#include "base/mainwindow.h"

extern int g_W, g_H; // client size in pixels
extern float g_dpi;  // interface scale: 1 at 96 DPI

inline bool held(int vk) { return GetKeyState(vk) < 0; } // true while the key is down

// Converts a length at scale 1 to pixels. Each length is rounded by itself, so px(a) + px(b) may differ from px(a + b).
inline int px(float length) { return (int)lroundf(length * g_dpi); }

// The timers of g_hwnd. Setting one that is running starts its delay again.
enum : unsigned {
    TIMER_IDLE = 2,   // checks whether the user is away
    TIMER_TYPING = 3, // removes "... is typing"
    TIMER_VOICE = 4,  // repaints who speaks in a call, and the picture of a caller
    TIMER_UPLOAD = 5,
    TIMER_TOOLTIP = 6,
    TIMER_RING = 7,
    TIMER_USERNAME = 8, // asks whether the typed user name is free
    TIMER_DESK = 9,     // desktop notices
    TIMER_GIF = 10,     // requests GIFs for the typed words
    TIMER_SECOND = 11,
    TIMER_CARET = 12, // carets of popups
    TIMER_PLUGIN_CHECK = 13,
    TIMER_PLUGIN_CODE = 14,
    TIMER_TOASTS = 15,
    TIMER_SIGN_OUT = 17,
};
