// Encodes and decodes frames of voice: Opus with error correction, and the ADPCM that older clients send. A decoder
// accepts any bytes, and always returns a whole frame.
// Called by the microphone thread and by each speaker's jitter buffer. One thread at a time for each object.
#pragma once
#include <string>

#include "voice/sound/format.h"

struct OpusEncoder;
struct OpusDecoder;

namespace sound {

struct Coded {
    std::string bytes;
    bool opus = true; // else ADPCM

    bool wellFormed() const; // has a valid size, and holds 20 ms
};

class Encoder {
public:
    explicit Encoder(bool errorCorrection = true); // adds a rough copy of the previous frame to each one
    ~Encoder();
    Encoder(const Encoder&) = delete;

    std::string encode(std::span<const int16_t> frame, int kbps); // empty on failure

private:
    OpusEncoder* opus;
};

class Decoder {
public:
    Decoder();
    ~Decoder();
    Decoder(const Decoder&) = delete;

    Samples decode(const Coded& frame);
    Samples rebuild(const Coded& following); // restores a lost frame from the copy in the next one
    Samples conceal();                       // guesses how the sound goes on

private:
    Samples run(const std::string& bytes, bool copy);
    OpusDecoder* opus;
};

} // namespace sound
