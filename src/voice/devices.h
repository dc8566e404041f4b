// Which devices the microphone's thread and the loudspeakers' thread work with, and what the user hears of that.
// Called by capture.cpp, playback.cpp and the recorder of voice messages.
// Those threads.
#pragma once
#include <optional>

#include "base/mainwindow.h"
#include "platform/audio.h"
#include "voice/audio.h"

inline void postNotice(unsigned notice, LPARAM detail = 0) {
    if (g_hwnd) PostMessageW(g_hwnd, WM_QV_NOTICE, notice, detail);
}

inline bool standsIn(const QvWave* device, const std::string& chosen) {
    return device && !chosen.empty() && !qv::isChosenSoundDevice(device);
}

// Works with the chosen device whenever it is there, else with the default one, until `use` returns true or the turn
// ends. False from `use`: the device was unplugged, or no longer `holds()`, since a better one is there. The user is
// told of another one in place of the chosen one, and of none. While the work `lasts` one is waited for; the result is
// false when there is nothing to wait for.
template <class Device, class Use>
bool withDevice(bool input, const std::string& chosen, const DeviceTurns::Turn& turn, bool (*lasts)(), Use use) {
    constexpr DWORD BRIEF_MS = 500, REST_MS = 100;
    constexpr int MANY = 5; // a device on its way out, or in, fails a few times
    int told = DEVICE_BACK, failures = 0;
    const auto tell = [&](int trouble) {
        if (std::exchange(told, trouble) != trouble)
            postNotice(input ? NOTICE_NO_MICROPHONE : NOTICE_NO_SPEAKERS, trouble);
    };
    for (bool lost = false; turn;) {
        const DWORD from = GetTickCount();
        std::optional<Device> device(std::in_place, chosen, turn);
        const bool opened = device->handle();
        const auto holds = [&] {
            if (!standsIn(device->handle(), chosen)) tell(DEVICE_BACK);
            else if (lost || lasts()) tell(DEVICE_REPLACED); // not for a message's sound
            return qv::isBestSoundDevice(device->handle());
        };
        if (opened && use(*device, holds)) return true;
        device.reset();
        lost |= opened;
        failures = GetTickCount() - from < BRIEF_MS ? failures + 1 : 0;
        if ((!opened || failures > 1) && !(lasts() && qv::soundDevicesMayCome())) return !turn;
        if (failures >= MANY) tell(DEVICE_MISSING);
        for (int rests = std::min(failures, 10); rests && turn; rests--) Sleep(REST_MS);
    }
    return true;
}
