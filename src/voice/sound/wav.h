// Reads a WAV file and converts it to the client's sound format. Accepts any bytes.
// Called by customsounds.cpp. Any thread.
#pragma once
#include <string_view>

#include "voice/sound/format.h"

namespace sound {

// Reads uncompressed 16-bit sound of any usual rate and number of channels. Returns nothing for other files, and if the
// sound is too long.
Samples readWav(std::string_view file, int longestSeconds);

} // namespace sound
