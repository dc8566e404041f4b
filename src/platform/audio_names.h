// Sound devices by their whole names, and which of them to use now. The wave calls cut the names, and the outputs of
// one card often differ only at the end. The audio engine comes in. Any thread.
#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/audio.h"

namespace qv {

// By the numbers that the wave calls take, as the sound server has them now. Asking takes up to a tenth of a second.
std::vector<std::wstring> soundDeviceNames(bool capture);

// Of several devices of one name the second is "Name (2)". Where that number begins; npos for a name without one.
size_t soundDeviceNumber(std::wstring_view name);

// Finds the user's device among those that are there; -1 when it is not, or when the default one was chosen.
using SoundChoice = std::function<int(const std::vector<std::wstring>& names)>;

// Opens the chosen device, or in its place the default one, for the other wave calls. A microphone is never the sound
// of a loudspeaker, which servers take for the default one where there is no other. Null without any.
QvWave* openSoundDevice(bool capture, SoundChoice choice, const WAVEFORMATEX& format, HANDLE event);
bool isChosenSoundDevice(const QvWave* device);
bool isBestSoundDevice(QvWave* device);        // false: opened anew it would be another one. Cheap, and never waits
bool isSoundDeviceMuted(const QvWave* device); // a microphone, by the system; that function finds out
bool soundDevicesMayCome();                    // false: there has never been a server that would tell of them

} // namespace qv
