// Sound devices by their names: 48,000 samples a second, of 16 bits, one channel. Buffers are queued; a device fills or
// plays them and signals an event for each.
// Called by the audio engine. Any thread.
#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

enum : DWORD { WHDR_DONE = 1 };
struct WAVEHDR { // a buffer, which belongs to its device until WHDR_DONE is set
    char* lpData = nullptr;
    DWORD dwBufferLength = 0, dwBytesRecorded = 0, dwFlags = 0;
    DWORD spokenAt = 0; // when the newest of what was recorded came, by GetTickCount
};

namespace qv {

// As the sound server has them now. Asking takes up to a tenth of a second.
std::vector<std::wstring> soundDeviceNames(bool capture);

// Of several devices of one name the second is "Name (2)". Where that number begins; npos for a name without one.
size_t soundDeviceNumber(std::wstring_view name);

// Finds the user's device among those that are there; -1 when it is not, or when the default one was chosen.
using SoundChoice = std::function<int(const std::vector<std::wstring>& names)>;

// Opens the chosen device, or in its place the default one. A microphone waits for startRecording, and is never the
// sound of a loudspeaker, which servers take for the default one where there is no other. Null without any.
QvWave* openSoundDevice(bool capture, SoundChoice choice, HANDLE event);
bool isChosenSoundDevice(const QvWave* device);
bool isBestSoundDevice(QvWave* device);        // false: opened anew it would be another one. Cheap, and never waits
bool isSoundDeviceMuted(const QvWave* device); // a microphone, by the system; that function finds out
bool soundDevicesMayCome();                    // false: there has never been a server that would tell of them

bool queueSound(QvWave* device, WAVEHDR* buffer); // false: the device was unplugged
void startRecording(QvWave* device);
void stopRecording(QvWave* device); // hands every queued buffer back, empty
void closeSoundDevice(QvWave* device);

// Whenever the playback device has nothing left to play, it calls `writeMore` on a thread of its own, and plays at once
// what that queues: what waits in a queue is heard late. Until the device is closed.
void playFrom(QvWave* device, std::function<void()> writeMore);

} // namespace qv
