// The microphone as a source of frames, open while the object lives.
// Called by the threads that feed a call and record a voice message.
// The thread that made it.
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

    QvWave* handle() const { return device; } // null: there is none
    void start();

    // Waits a moment and hands over the frames that are there, sound::FRAME samples each, with the tick at which each
    // was said; none when the turn is over. False: it was unplugged.
    bool next(const std::function<void(int16_t* frame, DWORD saidAt)>& use);

private:
    static constexpr int BUFFERS = 6;
    const DeviceTurns::Turn turn;
    HANDLE event;
    QvWave* const device;
    WAVEHDR headers[BUFFERS];
    int16_t samples[BUFFERS][sound::FRAME];
    int oldest = 0;
};
