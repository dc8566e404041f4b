// The main window as everybody knows it: handle, size, scale, and the numbers of its messages and timers.
// Painters and callbacks come in on the UI thread; any other thread only posts one of the messages below.
// A worker first puts its result into a queue of its own, then posts; the window procedure fetches it.
#pragma once
#include <cmath>

#include "platform/platform.h"

extern HWND g_hwnd;  // null until the window exists
extern int g_W, g_H; // client size in pixels
extern float g_dpi;  // interface scale: 1 at 96 DPI

// Lengths are written at scale 1. Each one is scaled and rounded by itself; sums of rounded lengths are not re-rounded.
inline int px(float length) { return (int)lroundf(length * g_dpi); }

inline void repaint() {
    if (g_hwnd) InvalidateRect(g_hwnd, nullptr, FALSE);
}

// Posted to g_hwnd with PostMessageW, never sent.
enum : unsigned {
    WM_QV_PACKETS = 0x8001,    // packets wait in g_net's incoming queue
    WM_QV_CONNECTION = 0x8002, // the state of the connection changed
    WM_QV_VERIFY = 0x8003,     // a server's certificate is not pinned yet: ask the user
    WM_QV_TRAY = 0x8004,       // lParam: the mouse message over the tray icon
    WM_QV_NOTICE = 0x8006,     // wParam: one of the notices below
};

// wParam of WM_QV_NOTICE
enum : unsigned {
    NOTICE_NO_MICROPHONE = 1,
    NOTICE_NO_SPEAKERS = 2,
    NOTICE_REPAINT = 10,
    NOTICE_PICTURES = 11, // decoded ones can be taken
    NOTICE_RECORDER_NO_MICROPHONE = 31,
    NOTICE_RECORDER_LIMIT = 32,
    NOTICE_SHARE_WORKER = 33, // lParam 1: could not be started; anything else: the exit code with which it ended
};

// Timers of g_hwnd share one id space. Arming a running one starts its delay again.
enum : unsigned {
    TIMER_IDLE = 2,
    TIMER_TYPING = 3,
    TIMER_VOICE = 4,
    TIMER_UPLOAD = 5,
    TIMER_TOOLTIP = 6,
    TIMER_RING = 7,
    TIMER_USERNAME = 8,
    TIMER_DESK = 9,
    TIMER_GIF = 10,
    TIMER_SECOND = 11,
    TIMER_CARET = 12,
    TIMER_PLUGIN_CHECK = 13,
    TIMER_PLUGIN_CODE = 14,
    TIMER_TOASTS = 15,
    TIMER_SHIFT = 16,
};
