// What the microphone's thread and the loudspeakers' thread both do when their device is unplugged.
// Comes in here: capture.cpp and playback.cpp.
// Those two threads.
#pragma once
#include "base/mainwindow.h"
#include "voice/audio.h"

inline void postNotice(unsigned notice, LPARAM detail = 0) {
    if (g_hwnd) PostMessageW(g_hwnd, WM_QV_NOTICE, notice, detail);
}

// Works with a Device until `use` returns true. False from it means unplugged: the default device takes over, and the
// user is told with `notice`. Returns false when there is no device, or only one that fails again at once.
template <class Device, class Use>
bool withDevice(int chosen, unsigned notice, Use use) {
    constexpr DWORD STEADY_MS = 5000;
    for (bool first = true;; first = false) {
        Device device(first ? chosen : -1);
        if (!device.open()) return false;
        if (!first) postNotice(notice, DEVICE_REPLACED);
        const DWORD openedAt = GetTickCount();
        if (use(device)) return true;
        if (!first && GetTickCount() - openedAt < STEADY_MS) return false;
    }
}
