// A simulated connection without network or clock: frames arrive at given times, and listen() returns what is heard.
// Used by the tests and benchmarks of voice, also to compare what was heard with what was said.
// Any thread.
#pragma once
#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

#include "voice/sound/jitter.h"

struct Arrival {
    double ms;
    uint32_t sequence;
    sound::Coded frame;
};

inline sound::Samples listen(std::vector<Arrival> arrivals, int ms) {
    std::ranges::stable_sort(arrivals, {}, &Arrival::ms);
    sound::JitterBuffer buffer;
    sound::Samples heard(size_t(ms) * sound::MS);
    auto next = arrivals.begin();
    for (int now = 0; now + 10 <= ms; now += 10) {
        for (; next != arrivals.end() && next->ms <= now; ++next)
            buffer.put(next->sequence, next->frame, now - next->ms < 4);
        buffer.take(std::span<int16_t, sound::BLOCK>(&heard[size_t(now) * sound::MS], sound::BLOCK));
    }
    return heard;
}

// Each frame is sent as soon as it has been spoken.
inline std::vector<Arrival> spoken(const sound::Samples& speech, bool errorCorrection = true) {
    sound::Encoder encoder(errorCorrection);
    std::vector<Arrival> frames;
    for (uint32_t n = 0; (n + 1) * sound::FRAME <= speech.size(); n++)
        frames.push_back({20.0 * (n + 1), n, {encoder.encode({&speech[n * sound::FRAME], sound::FRAME}, 48)}});
    return frames;
}

// Loses and delays some frames; the same ones in every run.
inline std::vector<Arrival> spoilt(const std::vector<Arrival>& frames, unsigned lossPercent, unsigned jitterMs,
                                   double untilMs = 1e9) {
    std::minstd_rand dice;
    std::vector<Arrival> left;
    for (Arrival frame : frames) {
        const bool bad = frame.ms < untilMs;
        if (bad && dice() % 100 < lossPercent) continue;
        if (bad) frame.ms += double(dice() % (jitterMs + 1));
        left.push_back(frame);
    }
    return left;
}

inline sound::Samples samplesOf(const std::vector<float>& fullScale) {
    sound::Samples samples;
    for (float sample : fullScale) samples.push_back(sound::limited(sample * 32767));
    return samples;
}

// ---- comparing what was heard with what was said ----

struct Match {
    int delayMs = 0;
    double likeness = 0; // correlation of the two loudness curves
};

// Returns the loudness for each millisecond, measured over the next ten.
inline std::vector<double> loudness(const sound::Samples& samples) {
    std::vector<double> energy(samples.size() / sound::MS + 11), curve;
    for (size_t i = 0; i < samples.size(); i++) energy[i / sound::MS + 1] += double(samples[i]) * samples[i];
    for (size_t i = 1; i < energy.size(); i++) energy[i] += energy[i - 1];
    for (size_t i = 0; i + 10 < energy.size(); i++) curve.push_back(std::sqrt(energy[i + 10] - energy[i]));
    return curve;
}

inline double correlation(const double* a, const double* b, int count) {
    double sumA = 0, sumB = 0, aa = 0, bb = 0, ab = 0;
    for (int i = 0; i < count; i++) {
        sumA += a[i];
        sumB += b[i];
        aa += a[i] * a[i];
        bb += b[i] * b[i];
        ab += a[i] * b[i];
    }
    return (ab - sumA * sumB / count) / std::sqrt((aa - sumA * sumA / count + 1) * (bb - sumB * sumB / count + 1));
}

// Compares half a second at a time, since the delay changes. Pieces with hardly any speech are left out.
inline std::vector<Match> compare(const sound::Samples& said, const sound::Samples& heard, int fromMs, int toMs) {
    constexpr int PIECE = 500, LONGEST_DELAY = 300, SPEECH = 20000;
    const std::vector<double> mouth = loudness(said), ear = loudness(heard);
    toMs = std::min({toMs, int(mouth.size()), int(ear.size()) - LONGEST_DELAY});
    std::vector<Match> pieces;
    for (int at = fromMs; at + PIECE <= toMs; at += PIECE) {
        const double* piece = mouth.data() + at;
        if (std::count_if(piece, piece + PIECE, [](double loud) { return loud > SPEECH; }) < PIECE / 4) continue;
        Match& best = pieces.emplace_back();
        for (int delay = 0; delay < LONGEST_DELAY; delay++)
            if (double alike = correlation(piece, ear.data() + at + delay, PIECE); alike > best.likeness)
                best = {delay, alike};
    }
    return pieces;
}

// Returns the median delay and the mean likeness.
inline Match typical(std::vector<Match> pieces) {
    if (pieces.empty()) return {};
    std::ranges::sort(pieces, {}, &Match::delayMs);
    Match all{pieces[pieces.size() / 2].delayMs};
    for (const Match& piece : pieces) all.likeness += piece.likeness / double(pieces.size());
    return all;
}
