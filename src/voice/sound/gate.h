// Measures how loud the microphone is, and decides which frames are sent: by voice activity or by push to talk.
// Called by the microphone thread for each frame. One thread at a time.
#pragma once
#include "voice/sound/format.h"

namespace sound {

constexpr float SILENCE_DB = -90;

float levelOf(std::span<const int16_t> samples); // in dB below full scale, at least SILENCE_DB

// Applies the microphone's volume, and removes the constant offset of cheap inputs, which would count as speech.
class Preamp {
public:
    void apply(std::span<int16_t> samples, float volume);

private:
    float offset = 0;
};

// Measures only what is above 100 Hz: most inputs hum with the mains. Even deep voices are loud enough above that.
class Ear {
public:
    float levelOf(std::span<const int16_t> samples); // in dB, as above

private:
    struct Half { // of the high-pass filter
        double damping, x1 = 0, x2 = 0, y1 = 0, y2 = 0;
        double pass(double x);
    };
    Half halves[2] = {{1.8478}, {0.7654}};
};

// Tells for each frame whether to send it.
class Gate {
public:
    bool byVoice(float level, float threshold); // stays open in the gaps between words
    bool byKey(bool down);                      // stays open for one more frame, which still holds speech
    void shut() { left = 0; }

private:
    bool open(bool cause, int framesAfter);
    int left = 0; // frames until it closes
};

} // namespace sound
