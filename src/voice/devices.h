// Chooses the device for recording or playback, and tells the user if it is not the one in the settings.
// Called by the threads of capture.cpp, playback.cpp and the recorder of voice messages.
#pragma once
#include <optional>

#include "base/mainwindow.h"
#include "platform/audio.h"
#include "voice/audio.h"

inline void postNotice(unsigned notice, LPARAM detail = 0) {
    if (g_hwnd) PostMessageW(g_hwnd, WM_QV_NOTICE, notice, detail);
}

// True if `device` was opened because the chosen one is missing.
inline bool replacesChosenDevice(const QvWave* device, const std::string& chosen) {
    return device && !chosen.empty() && !qv::isChosenSoundDevice(device);
}

// Opens the chosen device, or the default one while the chosen one is missing, and calls `use` with it. `use` returns
// true when its work is done, and false to get another device: this one was unplugged, or is no longer the best one.
// While `mayWait()` is true, waits for a device if there is none. The user is told when another device replaces the
// chosen one, and when there is none. Returns false if there is no device, and none to wait for.
template <class Device, class Use>
bool withDevice(bool input, const std::string& chosen, const DeviceTurns::Turn& turn, bool (*mayWait)(), Use use) {
    constexpr DWORD BRIEF_MS = 500, REST_MS = 100;
    constexpr int MANY_FAILURES = 5; // a device that is being plugged in or out may fail a few times
    int reported = DEVICE_BACK, failures = 0;
    const auto report = [&](int trouble) {
        if (std::exchange(reported, trouble) != trouble)
            postNotice(input ? NOTICE_NO_MICROPHONE : NOTICE_NO_SPEAKERS, trouble);
    };
    for (bool hadDevice = false; turn;) {
        const DWORD from = GetTickCount();
        std::optional<Device> device(std::in_place, chosen, turn);
        const bool opened = device->handle();
        const auto isStillBest = [&] {
            if (!replacesChosenDevice(device->handle(), chosen)) report(DEVICE_BACK);
            else if (hadDevice || mayWait()) report(DEVICE_REPLACED); // a short sound is not worth a notice
            return qv::isBestSoundDevice(device->handle());
        };
        if (opened && use(*device, isStillBest)) return true;
        device.reset();
        hadDevice |= opened;
        failures = GetTickCount() - from < BRIEF_MS ? failures + 1 : 0;
        if ((!opened || failures > 1) && !(mayWait() && qv::soundDevicesMayCome())) return !turn;
        if (failures >= MANY_FAILURES) report(DEVICE_MISSING);
        for (int rests = std::min(failures, 10); rests && turn; rests--) Sleep(REST_MS);
    }
    return true;
}
