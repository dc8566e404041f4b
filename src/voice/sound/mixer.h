// Adds up what there is to hear in a call: the voices of others, each through its jitter buffer, and interface sounds.
// Called by the sound engine. Whatever is put in, and by however many, memory and work stay bounded.
// One thread at a time.
#pragma once
#include <array>
#include <functional>
#include <memory>
#include <optional>

#include "voice/sound/jitter.h"

namespace sound {

using Sum = std::array<int, BLOCK>; // not yet limited to 16 bits

class Mixer {
public:
    static constexpr size_t MOST_SPEAKERS = 64, MOST_SOUNDS = 8;

    // For `barely` see JitterBuffer::put. A frame that is none is dropped.
    void hear(long long uid, std::optional<uint32_t> sequence, Coded frame, bool barely = false);
    bool speaking(long long uid) const; // a frame came within the last quarter second
    void forgetSpeakers() { speakers.clear(); }

    void play(std::shared_ptr<const Samples> samples, float volume); // a sound that is playing begins again
    void forgetSounds() { sounds.clear(); }

    void addTo(Sum& sum, const std::function<float(long long uid)>& volumeOf); // the next block
    bool silent() const;

private:
    struct Playing {
        std::shared_ptr<const Samples> samples;
        float volume;
        size_t at = 0;
    };
    bool makeRoom();
    std::map<long long, JitterBuffer> speakers;
    std::vector<Playing> sounds;
};

// Adds the samples from `at` on, as many as there are and fit, and moves `at` past them.
void add(Sum& sum, std::span<const int16_t> samples, size_t& at, float volume);

} // namespace sound
