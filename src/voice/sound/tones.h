// Makes the interface sounds: short tunes of sine tones. Called by the sound engine once for each sound. Any thread.
#pragma once
#include "voice/sound/format.h"

namespace sound {

struct Tune {
    std::vector<int> notes; // in semitones above the A of 440 Hz
    int stepMs;             // from the start of one note to the next
    int ringMs;             // duration of each note
    float loudness;         // of one note; 1 for full scale
};

Samples synthesise(const Tune& tune);

} // namespace sound
