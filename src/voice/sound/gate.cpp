/*
 * Computes the level of a frame from its mean square, either directly or after a high-pass filter,
 * and turns a level or a key into a countdown of frames to send. Filter memory, offset and
 * countdown carry over between calls, so each object needs the frames of one stream in order.
 */
#include "voice/sound/gate.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace sound {

static float levelOf(double squares, size_t samples) {
    // Also catches an empty frame, which would divide 0 by 0.
    if (squares == 0) return SILENCE_DB;
    return std::max(SILENCE_DB, float(20 * std::log10(std::sqrt(squares / double(samples)) / 32768)));
}

float levelOf(std::span<const int16_t> samples) {
    double squares = 0;
    for (int sample : samples) squares += sample * sample;
    return levelOf(squares, samples.size());
}

// The two halves in series form a fourth-order Butterworth filter. For a constant input x - 2 * x1
// + x2 is 0, so an offset dies away.
double Ear::Half::pass(double x) {
    static const double w = std::tan(std::numbers::pi * 100 / RATE); // 100 Hz
    const double scale = 1 / (1 + damping * w + w * w);
    const double y = scale * (x - 2 * x1 + x2 - 2 * (w * w - 1) * y1 - (1 - damping * w + w * w) * y2);
    x2 = std::exchange(x1, x);
    y2 = std::exchange(y1, y);
    return y;
}

float Ear::levelOf(std::span<const int16_t> samples) {
    double squares = 0;
    for (int sample : samples) {
        const double heard = halves[1].pass(halves[0].pass(sample));
        squares += heard * heard;
    }
    for (Half& half : halves) // digital silence would leave denormal numbers, which are slow
        if (std::abs(half.y1) + std::abs(half.y2) < 1e-6) half.y1 = half.y2 = 0;
    return sound::levelOf(squares, samples.size());
}

void Preamp::apply(std::span<int16_t> samples, float volume) {
    constexpr float FOLLOWS = 0.002f; // so that `offset` follows only what is below 15 Hz
    for (int16_t& sample : samples) {
        offset += (sample - offset) * FOLLOWS;
        sample = limited((sample - offset) * volume);
    }
    if (std::abs(offset) < 1e-6f) offset = 0; // as above: denormal numbers are slow
}

bool Gate::byVoice(float level, float threshold) { return open(level >= threshold, 300 * MS / FRAME); }
bool Gate::byKey(bool down) { return open(down, 1); }

bool Gate::open(bool cause, int framesAfter) {
    // By voice, a loud frame sets 16 and quiet ones count down from 15, so 15 more frames (300 ms)
    // pass. With the key up, the clamp cuts such a rest to 1.
    left = cause ? framesAfter + 1 : std::clamp(left - 1, 0, framesAfter);
    return left > 0;
}

} // namespace sound
