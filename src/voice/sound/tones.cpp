/*
 * Adds decaying sine waves into one buffer, each note starting a step after the previous one, so
 * notes that ring longer than a step overlap.
 */
#include "voice/sound/tones.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sound {

Samples synthesise(const Tune& tune) {
    constexpr float ATTACK = 8 * MS;
    const size_t step = size_t(tune.stepMs * MS), ring = size_t(tune.ringMs * MS);
    // Needs at least one note. Three notes with a step of 100 ms and a ring of 300 ms take 2 *
    // 4800 + 14400 = 24000 samples.
    Samples out((tune.notes.size() - 1) * step + ring);
    for (size_t n = 0; n < tune.notes.size(); n++) {
        const float turn = 2 * std::numbers::pi_v<float> * 440 * std::exp2(float(tune.notes[n]) / 12) / RATE;
        for (size_t i = 0; i < ring; i++) {
            const float time = float(i), left = 1 - time / float(ring);
            const float envelope = std::min(1.0f, time / ATTACK) * left * left; // soft start, then fades out
            int16_t& sample = out[n * step + i];
            sample = limited(sample + 32767 * tune.loudness * envelope * std::sin(turn * time));
        }
    }
    return out;
}

} // namespace sound
