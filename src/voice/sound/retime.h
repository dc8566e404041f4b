// Makes a frame of speech shorter or longer without changing its pitch: one period of it is left out or played twice.
// Called by the jitter buffer, when it holds more or less than it should.
// Any thread.
#pragma once
#include "voice/sound/format.h"

namespace sound {

constexpr int SHORTEST_PERIOD = RATE / 400, LONGEST_PERIOD = FRAME / 2;

// The period, at most `longest` samples, after which the frame is most like itself; `likeness` is 1 for the same.
struct Period {
    int samples = 0;
    float likeness = -1;
};
Period periodOf(const Samples& frame, int longest);

void shorten(Samples& frame, int period);
void lengthen(Samples& frame, int period);

} // namespace sound
