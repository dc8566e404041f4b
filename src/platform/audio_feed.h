// Sound that is made only when it is needed. The wave calls queue it, and what waits in a queue is heard late.
// Comes in here: the audio engine, with the voices of a call.
#pragma once
#include <functional>

#include "platform/audio.h"

namespace qv {

// Whenever the playback device has nothing left to play, it calls `writeMore` on a thread of its own, and plays at once
// what that gives to waveOutWrite. Until waveOutClose.
void playFrom(HWAVEOUT d, std::function<void()> writeMore);

} // namespace qv
