// Reads a WAV file into the client's form of sound.
// Called by the user's own interface sounds. Any bytes may come.
// Any thread.
#pragma once
#include <string_view>

#include "voice/sound/format.h"

namespace sound {

// Uncompressed 16-bit sound of any usual rate and number of channels. Empty for anything else, or when it is longer.
Samples readWav(std::string_view file, int longestSeconds);

} // namespace sound
