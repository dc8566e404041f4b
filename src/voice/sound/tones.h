// Short tunes of sine tones: what the interface sounds are made of.
// Called by the sound engine, once for each sound.
// Any thread.
#pragma once
#include "voice/sound/format.h"

namespace sound {

struct Tune {
    std::vector<int> notes; // in semitones above the A of 440 Hz
    int stepMs;             // from one note to the next
    int ringMs;             // how long each one sounds
    float loudness;         // of one note, 1 for full scale
};

Samples synthesise(const Tune& tune);

} // namespace sound
