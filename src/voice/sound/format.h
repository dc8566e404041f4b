// The one form of sound in the client: 48 kHz, mono, 16 bits; and the two lengths in which it moves.
// Called by everything that records, codes, mixes or plays.
// Any thread.
#pragma once
#include <cstdint>
#include <span>
#include <vector>

namespace sound {

constexpr int RATE = 48000;
constexpr int MS = RATE / 1000; // samples
constexpr int FRAME = 20 * MS;  // what is coded and sent at a time
constexpr int BLOCK = 10 * MS;  // what is mixed and played at a time

using Samples = std::vector<int16_t>;

inline int16_t limited(float sample) { return int16_t(sample < -32768 ? -32768 : sample > 32767 ? 32767 : sample); }

} // namespace sound
