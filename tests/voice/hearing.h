// Sound without a sound card: SDL's disk driver reads the microphone from one file and plays into another.
// Used by the tests of the engine and of whole calls. Each speaker hums a note of their own. The test's thread.
#pragma once
#include <cmath>
#include <fstream>
#include <string>

#include "platform/played.h"
#include "voice/sound/format.h"

// Returns a tone as 16-bit samples. `hertz` is a whole number, so that each second is like the first.
inline std::string hum(int hertz, int seconds, int rate = sound::RATE) {
    std::string second, all;
    for (int i = 0; i < rate; i++) {
        const int sample = int(8000 * sin(2 * M_PI * hertz * i / rate));
        second += {char(sample), char(sample >> 8)};
    }
    while (seconds--) all += second;
    return all;
}

// Returns the note's amplitude, measured frame by frame: a busy machine leaves gaps that shift the phase.
inline double noteIn(std::span<const int16_t> samples, int hertz) {
    double sum = 0;
    const size_t frames = samples.size() / sound::FRAME;
    for (size_t frame = 0; frame < frames; frame++) {
        double x = 0, y = 0;
        for (size_t i = 0; i < sound::FRAME; i++) {
            const double angle = 2 * M_PI * hertz * double(i) / sound::RATE, sample = samples[frame * sound::FRAME + i];
            x += sample * cos(angle);
            y += sample * sin(angle);
        }
        sum += 2 * hypot(x, y) / sound::FRAME;
    }
    return frames ? sum / double(frames) : 0;
}

// Returns the last `ms` milliseconds that were played into the file, or less if it is shorter.
inline sound::Samples lastPlayed(const std::string& path, int ms, int channels = channelsPlayed()) {
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    const long there = std::max(0L, long(file.tellg()) / 2 / channels), wanted = std::min(there, long(ms) * sound::MS);
    sound::Samples samples(size_t(wanted * channels), 0);
    file.seekg(2 * channels * (there - wanted));
    file.read((char*)samples.data(), 2 * channels * wanted);
    for (size_t i = 0; i < size_t(wanted); i++) samples[i] = samples[i * size_t(channels)];
    samples.resize(size_t(wanted));
    return samples;
}
