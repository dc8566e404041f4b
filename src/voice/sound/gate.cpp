#include "voice/sound/gate.h"

#include <algorithm>
#include <cmath>

namespace sound {

float levelOf(std::span<const int16_t> samples) {
    double sum = 0;
    for (int sample : samples) sum += sample * sample;
    if (sum == 0) return SILENCE_DB;
    return std::max(SILENCE_DB, float(20 * std::log10(std::sqrt(sum / double(samples.size())) / 32768)));
}

void Preamp::apply(std::span<int16_t> samples, float volume) {
    constexpr float FOLLOWS = 0.002f; // what is slower than 15 Hz
    for (int16_t& sample : samples) {
        offset += (sample - offset) * FOLLOWS;
        sample = limited((sample - offset) * volume);
    }
    if (std::abs(offset) < 1e-6f) offset = 0; // in digital silence it would sink to numbers that are slow to work with
}

bool Gate::byVoice(float level, float threshold) { return open(level >= threshold, 300 * MS / FRAME); }
bool Gate::byKey(bool down) { return open(down, 1); }

bool Gate::open(bool cause, int framesAfter) {
    left = cause ? framesAfter + 1 : std::clamp(left - 1, 0, framesAfter);
    return left > 0;
}

} // namespace sound
