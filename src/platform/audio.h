// Sound devices, chosen by name. Sound has one channel and 48,000 samples a second, of 16 bits. The caller queues
// buffers; the device fills or plays them, and signals an event for each one that is done.
// Called by the voice engine and the recorder of voice messages. Any thread.
#pragma once
#include <atomic>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

enum : DWORD { WHDR_DONE = 1 };
struct WAVEHDR { // a buffer, which belongs to its device until WHDR_DONE is set
    char* lpData = nullptr;
    DWORD dwBufferLength = 0, dwBytesRecorded = 0, dwFlags = 0;
    DWORD spokenAt = 0; // tick at which the newest sound in the buffer was spoken
};

namespace qv {

// The microphones (`capture`) or loudspeakers that exist now. May take half a second.
std::vector<std::wstring> soundDeviceNames(bool capture);

// Of several devices with the same name the second is "Name (2)". Returns where " (2)" begins; npos if it's not there.
size_t soundDeviceNumber(std::wstring_view name);

// Returns the place of the user's device among the names. -1: it isn't there, or the user chose the default device.
using SoundChoice = std::function<int(const std::vector<std::wstring>& names)>;

// Opens the chosen device, or else the default one; null if there is none. What a microphone hears while no buffer is
// queued is lost. Never opens the sound of a loudspeaker, which servers offer where there is no microphone.
QvWave* openSoundDevice(bool capture, SoundChoice choice, HANDLE event);
bool isChosenSoundDevice(const QvWave* device);
bool isBestSoundDevice(QvWave* device);        // false if another device should be open now; never waits
bool isSoundDeviceMuted(const QvWave* device); // a microphone, in the system; as isBestSoundDevice last saw it
extern std::atomic<bool> soundServerHasRun;    // so one will come back; a test that ends its server resets this
bool soundDevicesMayCome();                    // false if no sound server has run yet: only servers report new devices

bool queueSound(QvWave* device, WAVEHDR* buffer); // returns false if the device was unplugged
void closeSoundDevice(QvWave* device);

// From now on the playback device calls `writeMore`, on a thread of its own, whenever its queue is empty, and plays
// immediately what that queues. Sound that waits in the queue would be heard late.
void playFrom(QvWave* device, std::function<void()> writeMore);

} // namespace qv
