// The user's own sounds in place of the interface sounds, kept in the folder "sounds" of the data folder.
// The settings choose and reset them, the sound engine plays them. A sound is a Chime of audio.h.
// Any thread. Each is read from disk when it is first asked for.
#pragma once
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "voice/sound/format.h"

class CustomSfx {
public:
    enum Result {
        TAKEN,
        UNREADABLE, // no uncompressed 16-bit WAV file of at most ten seconds
        NOT_SAVED,
    };
    Result choose(int sound, const std::wstring& path); // unless it is taken, the sound stays what it was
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
