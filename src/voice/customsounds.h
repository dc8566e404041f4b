// The user's own interface sounds, kept in the folder "sounds" of the data folder. `sound` is a Chime of audio.h.
// Called by the settings and the sound engine. Any thread. Files are read when first needed.
#pragma once
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "voice/sound/format.h"

class CustomSfx {
public:
    enum Result {
        SAVED,
        UNREADABLE, // not an uncompressed 16-bit WAV file of at most ten seconds
        NOT_SAVED,
    };
    Result choose(int sound, const std::wstring& path); // changes nothing unless the result is SAVED
    void reset(int sound);

    std::wstring name(int sound);                             // of the chosen file; empty for the built-in sound
    std::shared_ptr<const sound::Samples> samples(int sound); // null for the built-in sound

private:
    struct Own {
        std::shared_ptr<const sound::Samples> samples;
        std::wstring name;
    };
    const Own& loaded(int sound);
    std::mutex m;
    std::map<int, Own> sounds;
};
extern CustomSfx g_csfx;
