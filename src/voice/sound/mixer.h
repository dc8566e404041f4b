// Mixes the voices of others, each with a jitter buffer, and interface sounds. Uses limited memory and time.
// Called by the sound engine. One thread at a time.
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

    // For `barely` see JitterBuffer::put. Drops malformed frames.
    void addVoiceFrame(long long uid, std::optional<uint32_t> sequence, Coded frame, bool barely = false);
    bool speaking(long long uid) const; // a frame has arrived within the last quarter second
    void forgetSpeakers() { speakers.clear(); }

    void play(std::shared_ptr<const Samples> samples, float volume); // starts it again if it is playing already
    void forgetSounds() { sounds.clear(); }

    void addTo(Sum& sum, const std::function<float(long long uid)>& volumeOf); // adds the next block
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

// Adds as many samples from position `at` on as fit, and moves `at` to the end of them.
void add(Sum& sum, std::span<const int16_t> samples, size_t& at, float volume);

} // namespace sound
