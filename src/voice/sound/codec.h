// Frames of voice to bytes and back: Opus with error correction, and the ADPCM that older clients send.
// Called by the microphone thread with the encoder, each speaker's jitter buffer with a decoder.
// One thread at a time for each object. Any bytes may come; a decoder always gives one whole frame.
#pragma once
#include <string>

#include "voice/sound/format.h"

struct OpusEncoder;
struct OpusDecoder;

namespace sound {

struct Coded {
    std::string bytes;
    bool opus = true; // else ADPCM

    bool wellFormed() const; // of a size that a frame can have, and 20 ms long
};

class Encoder {
public:
    explicit Encoder(bool errorCorrection = true); // each frame then carries a rough copy of the one before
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
    Samples rebuild(const Coded& following); // a lost frame, from the copy in the next one
    Samples conceal();                       // a guess at how the sound goes on

private:
    Samples run(const std::string& bytes, bool copy);
    OpusDecoder* opus;
};

} // namespace sound
