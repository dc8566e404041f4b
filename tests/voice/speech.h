// Real words for measurements of voice, spoken by espeak-ng.
// Used by the benchmarks.
// Any thread.
#pragma once
#include <cstdio>
#include <cstdlib>

#include "voice/sound/line.h"
#include "voice/sound/wav.h"

// Repeats the spoken text until the given time is filled. Ends the program if there is no speech
// to repeat.
inline sound::Samples spokenText(int seconds) {
    // The text is in single quotes for the shell, so it must not contain an apostrophe.
    FILE* pipe = popen("espeak-ng --stdout 'The ferry leaves at a quarter past six, so we should meet at the jetty a "
                       "little before that. Could you bring the blue kettle and two cups? I have packed bread, cheese "
                       "and apples. If the wind picks up, we will take the long way round the island.'",
                       "r");
    std::string file;
    // The byte must be an int: as a char, 0xFF could not be told from EOF.
    for (int byte; pipe && (byte = fgetc(pipe)) != EOF;) file += char(byte);
    if (pipe) pclose(pipe);
    const sound::Samples once = sound::readWav(file, 60);
    if (once.empty()) {
        fputs("This needs espeak-ng.\n", stderr);
        exit(1);
    }
    sound::Samples speech(size_t(seconds) * sound::RATE);
    // Needs the check above, since an empty recording would mean a division by zero.
    for (size_t i = 0; i < speech.size(); i++) speech[i] = once[i % once.size()];
    return speech;
}
