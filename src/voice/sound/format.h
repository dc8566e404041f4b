// The format of all sound in the client: 48 kHz, mono, 16 bits.
// Used by everything that records, encodes, mixes or plays. Any thread.
#pragma once
#include <cstdint>
#include <span>
#include <vector>

namespace sound {

constexpr int RATE = 48000;
constexpr int MS = RATE / 1000; // samples
constexpr int FRAME = 20 * MS;  // encoded and sent as one
constexpr int BLOCK = 10 * MS;  // mixed and played as one

using Samples = std::vector<int16_t>;

inline int16_t limited(float sample) { return int16_t(sample < -32768 ? -32768 : sample > 32767 ? 32767 : sample); }

} // namespace sound
