// An open microphone that delivers frames.
// Called by the threads that record for a call or a voice message. Used only by the thread that created it.
#pragma once
#include <functional>

#include "platform/platform.h"
#include "voice/sound/format.h"
#include "voice/soundthread.h"

class Microphone {
public:
    Microphone(const std::string& chosen, const DeviceTurns::Turn& turn); // see openAudioDevice
    ~Microphone();
    Microphone(const Microphone&) = delete;

    QvWave* handle() const { return device; } // null if there is no microphone
    void start();

    // Waits a moment and passes on the frames that have arrived: sound::FRAME samples each, and the tick at which they
    // were recorded. Passes on nothing when the turn is over. Returns false if the microphone was unplugged.
    bool next(const std::function<void(int16_t* frame, DWORD recordedAt)>& use);

private:
    static constexpr int BUFFERS = 6;
    const DeviceTurns::Turn turn;
    HANDLE event;
    QvWave* const device;
    WAVEHDR headers[BUFFERS];
    int16_t samples[BUFFERS][sound::FRAME];
    int oldest = 0;
};
