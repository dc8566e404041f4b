// Reads a WAV file and converts it to the client's sound format. Accepts any bytes.
// Called by customsounds.cpp. Any thread.
#pragma once
#include <string_view>

#include "voice/sound/format.h"

namespace sound {

// Reads uncompressed 16-bit sound with any usual rate and channels. Returns nothing for other or longer sounds.
Samples readWav(std::string_view file, int longestSeconds);

} // namespace sound
