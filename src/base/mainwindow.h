// What lower layers and other threads need of the main window: its handle, and the messages that they post to it.
// repaint() is for the UI thread; other threads only post one of the messages below.
// A worker first puts its result into a queue of its own, then posts; the window procedure fetches it.
#pragma once
#include "platform/platform.h"

extern HWND g_hwnd; // null until the window exists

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
    NOTICE_PICTURES = 11, // decoded pictures are ready, see deliverPictures()
    NOTICE_RECORDER_NO_MICROPHONE = 31,
    NOTICE_RECORDER_LIMIT = 32,
    NOTICE_SHARE_WORKER = 33, // lParam 1: could not be started; anything else: the exit code with which it ended
};
