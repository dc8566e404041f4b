// How loud the microphone is, and which of its frames are sent: by voice activity or by push to talk.
// Called by the microphone thread, once for each frame.
// One thread at a time.
#pragma once
#include "voice/sound/format.h"

namespace sound {

constexpr float SILENCE_DB = -90;

float levelOf(std::span<const int16_t> samples); // in dB below full scale, at least SILENCE_DB

// Applies the microphone's volume, and takes out the constant part that cheap inputs add: it would count as speech.
class Preamp {
public:
    void apply(std::span<int16_t> samples, float volume);

private:
    float offset = 0;
};

// How loud a frame is to the ear: most inputs hum with the mains, which nobody hears as speech. Deep voices have enough
// above it.
class Ear {
public:
    float levelOf(std::span<const int16_t> samples); // as above

private:
    struct Half { // of a filter that lets through what is above 100 Hz
        double damping, x1 = 0, x2 = 0, y1 = 0, y2 = 0;
        double pass(double x);
    };
    Half halves[2] = {{1.8478}, {0.7654}};
};

class Gate {
public:
    bool byVoice(float level, float threshold); // stays open over the gaps between words
    bool byKey(bool down);                      // the frame in which the key was let go still holds speech
    void shut() { left = 0; }

private:
    bool open(bool cause, int framesAfter);
    int left = 0;
};

} // namespace sound
