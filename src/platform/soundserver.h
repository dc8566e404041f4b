// Asks the sound server, PulseAudio or another that speaks its protocol, what SDL does not tell: whether the server
// still runs, which microphone is the default one, and which ones are muted. Called by audio.cpp, under its lock.
#pragma once
#include <string>
#include <vector>

namespace qv {

void connectToSoundServer(); // begins to connect, and doesn't wait
bool soundServerRuns();

// Returns the place of the default microphone among SDL's names. If the default source is no microphone, that of
// another one; -1 if there is none. Waits only for the server's first answer after connectToSoundServer().
int defaultMicrophone(const std::vector<std::string>& names);

bool microphoneIsMuted(const std::vector<std::string>& names, const std::string& name); // or its volume is 0

} // namespace qv
