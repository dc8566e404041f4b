/*
 * Sums one block at a time from the jitter buffers of all speakers and from the sounds being
 * played. Frames enter by speaker, and a buffer is created with the first well-formed one. Taking
 * blocks is also what moves the speakers' clocks, so `speaking` and the choice of whom to remove
 * depend on regular calls of `addTo`.
 */
#include "voice/sound/mixer.h"

#include <algorithm>

namespace sound {

void add(Sum& sum, std::span<const int16_t> samples, size_t& at, float volume) {
    for (size_t i = 0; i < sum.size() && at < samples.size(); i++) sum[i] += int(samples[at++] * volume);
}

void Mixer::addVoiceFrame(long long uid, std::optional<uint32_t> sequence, Coded frame, bool barely) {
    // Checked before speakers[uid], which would create an entry: a malformed frame neither adds a
    // speaker nor removes one.
    if (!frame.wellFormed() || (!speakers.count(uid) && !makeRoom())) return;
    JitterBuffer& speaker = speakers[uid];
    speaker.put(sequence.value_or(speaker.nextSequence()), std::move(frame), barely);
}

// Makes room for a new speaker by removing the one who has been silent longest. Returns false if nobody is silent.
bool Mixer::makeRoom() {
    if (speakers.size() < MOST_SPEAKERS) return true;
    auto longest =
        std::ranges::max_element(speakers, {}, [](auto& speaker) { return speaker.second.sinceLastFrame(); });
    if (!longest->second.idle()) return false;
    speakers.erase(longest);
    return true;
}

bool Mixer::speaking(long long uid) const {
    auto speaker = speakers.find(uid);
    return speaker != speakers.end() && speaker->second.sinceLastFrame() <= 250 * MS;
}

void Mixer::play(std::shared_ptr<const Samples> samples, float volume) {
    // Comes before the limit is checked, so restarting one of 8 sounds doesn't push out the
    // oldest.
    std::erase_if(sounds, [&](const Playing& playing) { return playing.samples == samples; });
    if (sounds.size() == MOST_SOUNDS) sounds.erase(sounds.begin());
    sounds.push_back({std::move(samples), volume});
}

void Mixer::addTo(Sum& sum, const std::function<float(long long)>& volumeOf) {
    for (auto& [uid, speaker] : speakers) {
        int16_t block[BLOCK];
        size_t at = 0;
        // Takes the block before asking for the volume: a muted speaker's buffer must advance,
        // too.
        if (speaker.take(block)) add(sum, block, at, volumeOf(uid));
    }
    for (Playing& playing : sounds) add(sum, *playing.samples, playing.at, playing.volume);
    // An empty sound ends here as well, since 0 equals its size.
    std::erase_if(sounds, [](const Playing& playing) { return playing.at == playing.samples->size(); });
}

bool Mixer::silent() const {
    return sounds.empty() && std::ranges::all_of(speakers, [](auto& speaker) { return speaker.second.idle(); });
}

} // namespace sound
