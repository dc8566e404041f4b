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
    WmPackets = 0x8001,    // packets wait in g_net's incoming queue
    WmConnection = 0x8002, // the state of the connection changed
    WmVerify = 0x8003,     // a server's certificate is not pinned yet: ask the user
    WmTray = 0x8004,       // lParam: the mouse message over the tray icon
    WmNotice = 0x8006,     // wParam: one of the notices below
    WmPaintNow = 0x8007,   // paint at once while frames are wanted
    WmClipDecoded = 0x8008,
};

// wParam of WmNotice
enum : unsigned {
    NoticeNoMicrophone = 1,
    NoticeNoSpeakers = 2,
    NoticeRepaint = 10,
    NoticeRecorderNoMicrophone = 31,
    NoticeRecorderLimit = 32,
    NoticeShareWorker = 33, // lParam 1: could not be started; anything else: the exit code with which it ended
};

// Timers of g_hwnd share one id space. Arming a running one starts its delay again.
enum : unsigned {
    TimerIdle = 2,
    TimerTyping = 3,
    TimerVoice = 4,
    TimerUpload = 5,
    TimerTooltip = 6,
    TimerRing = 7,
    TimerUsername = 8,
    TimerDesk = 9,
    TimerGif = 10,
    TimerSecond = 11,
    TimerCaret = 12,
    TimerPluginCheck = 13,
    TimerPluginCode = 14,
    TimerToasts = 15,
    TimerShift = 16,
};
