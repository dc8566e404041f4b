// The sound server behind the desktop library: PulseAudio, or another that speaks its language. The library tells
// neither whether it is still there nor which microphone is the default one, and takes a loudspeaker's for that. Called
// by audio.cpp, under its lock.
#pragma once
#include <string>
#include <vector>

namespace qv {

void meetSoundServer(); // begins, and does not wait
bool soundServerStays();

// The place of the default microphone among those that the library names; another one when that is none, -1 without
// any. Waits for the server only when it has just been met.
int defaultMicrophone(const std::vector<std::string>& names);

bool microphoneIsMuted(const std::vector<std::string>& names, const std::string& name); // or turned down to nothing

} // namespace qv
