// What SDL's disk driver plays into a file, for tests that listen to it.
#pragma once
#include <SDL_version.h>

#include <string>

// True if SDL 2 is a layer over SDL 3. Patch levels of that layer begin with 50.
inline bool isLayer() {
    SDL_version library;
    SDL_GetVersion(&library);
    return library.patch >= 50;
}

inline int channelsPlayed() { return isLayer() ? 2 : 1; }

// Returns one channel of the 16-bit samples.
inline std::string asMono(const std::string& played) {
    std::string mono;
    for (size_t i = 0; i + 2 <= played.size(); i += 2 * size_t(channelsPlayed())) mono.append(played, i, 2);
    return mono;
}
