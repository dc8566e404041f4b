// Makes a frame of speech shorter or longer without changing its pitch: one period of it is left out or played twice.
// Called by the jitter buffer when its delay is too long or too short. Any thread.
#pragma once
#include "voice/sound/format.h"

namespace sound {

constexpr int SHORTEST_PERIOD = RATE / 400, LONGEST_PERIOD = FRAME / 2;

// The time after which the frame repeats itself best. `likeness` is 1 for an exact repetition.
struct Period {
    int samples = 0;
    float likeness = -1;
};
Period periodOf(const Samples& frame, int longest);

void shorten(Samples& frame, int period);
void lengthen(Samples& frame, int period);

} // namespace sound
