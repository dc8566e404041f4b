/*
 * Turns frames of voice into Opus packets and back, and decodes ADPCM as well. Decoder::decode()
 * checks a frame with wellFormed() before it picks the decoder, and decodeAdpcm() relies on that
 * check. Damaged and lost frames end in run(), which falls back to a guess and then to silence.
 * The Opus decoder carries its state from call to call, so frames must be passed in the order in
 * which they are played.
 */
#include "voice/sound/codec.h"

#include <opus/opus.h>

#include <algorithm>

namespace sound {

static const size_t LARGEST_OPUS = 1276;
static const unsigned char* data(const std::string& bytes) { return (const unsigned char*)bytes.data(); }

// ---- IMA ADPCM: start value, step index, an unused byte; then two samples in each byte, the low half first ----

static const size_t ADPCM_HEAD = 4;
static const int STEPS[] = {7,     8,     9,     10,    11,    12,    13,    14,    16,    17,    19,   21,    23,
                            25,    28,    31,    34,    37,    41,    45,    50,    55,    60,    66,   73,    80,
                            88,    97,    107,   118,   130,   143,   157,   173,   190,   209,   230,  253,   279,
                            307,   337,   371,   408,   449,   494,   544,   598,   658,   724,   796,  876,   963,
                            1060,  1166,  1282,  1411,  1552,  1707,  1878,  2066,  2272,  2499,  2749, 3024,  3327,
                            3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845,  8630,  9493, 10442, 11487,
                            12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};
static const int LAST_STEP = int(std::size(STEPS)) - 1;

// Needs a frame that passed wellFormed(): with fewer than 4 bytes `count` would wrap around, and a
// larger start index would read past STEPS.
static Samples decodeAdpcm(const std::string& bytes) {
    const unsigned char* in = data(bytes);
    const size_t count = (bytes.size() - ADPCM_HEAD) * 2;
    int value = int16_t(in[0] | in[1] << 8), index = in[2];
    Samples out;
    for (size_t i = 0; i < count; i++) {
        const int code = in[ADPCM_HEAD + i / 2] >> i % 2 * 4 & 15, step = STEPS[index];
        // Bit 8 of the code is the sign, the others add parts of the step. Example: code 13 at
        // index 8 has step 16, so the change is 2 + 16 + 4 = 22, downwards, and the index rises by
        // 4 to 12. Codes without bit 4 lower the index by 1.
        const int change = step / 8 + (code & 4 ? step : 0) + (code & 2 ? step / 2 : 0) + (code & 1 ? step / 4 : 0);
        value = std::clamp(code & 8 ? value - change : value + change, -32768, 32767);
        index = std::clamp(index + (code & 4 ? 2 * (code & 3) + 2 : -1), 0, LAST_STEP);
        out.insert(out.end(), FRAME / count, int16_t(value)); // from 16 or 24 kHz to 48
    }
    return out;
}

bool Coded::wellFormed() const {
    const size_t size = bytes.size();
    // 160 bytes hold 320 samples, which is 20 ms at 16 kHz; 240 bytes hold 480, for 24 kHz.
    if (!opus) return (size == ADPCM_HEAD + 160 || size == ADPCM_HEAD + 240) && data(bytes)[2] <= LAST_STEP;
    // For a broken packet Opus returns a negative number, which never equals FRAME.
    return size && size <= LARGEST_OPUS && opus_packet_get_nb_samples(data(bytes), opus_int32(size), RATE) == FRAME;
}

// ---- Opus ----

Encoder::Encoder(bool errorCorrection) : opus(opus_encoder_create(RATE, 1, OPUS_APPLICATION_VOIP, nullptr)) {
    if (!opus) return;
    opus_encoder_ctl(opus, OPUS_SET_SIGNAL(OPUS_SIGNAL_VOICE));
    opus_encoder_ctl(opus, OPUS_SET_COMPLEXITY(8));
    opus_encoder_ctl(opus, OPUS_SET_INBAND_FEC(errorCorrection));
    opus_encoder_ctl(opus, OPUS_SET_PACKET_LOSS_PERC(errorCorrection ? 15 : 0)); // at 0 it adds no copies
}

Encoder::~Encoder() { opus_encoder_destroy(opus); }

std::string Encoder::encode(std::span<const int16_t> frame, int kbps) {
    if (!opus) return "";
    // Set again for each frame, so the bit rate can change in the middle of a call.
    opus_encoder_ctl(opus, OPUS_SET_BITRATE(std::clamp(kbps, 6, 256) * 1000));
    unsigned char out[LARGEST_OPUS];
    const int size = opus_encode(opus, frame.data(), int(frame.size()), out, sizeof out);
    // A negative size is an error code, and becomes an empty string.
    return std::string((const char*)out, size_t(std::max(size, 0)));
}

Decoder::Decoder() : opus(opus_decoder_create(RATE, 1, nullptr)) {}
Decoder::~Decoder() { opus_decoder_destroy(opus); }

Samples Decoder::decode(const Coded& frame) {
    if (!frame.wellFormed()) return conceal();
    return frame.opus ? run(frame.bytes, false) : decodeAdpcm(frame.bytes);
}

Samples Decoder::rebuild(const Coded& following) { return following.opus ? run(following.bytes, true) : conceal(); }
Samples Decoder::conceal() { return run("", false); }

// Without bytes, Opus guesses how the sound goes on. `copy`: decodes only the copy of the previous frame.
Samples Decoder::run(const std::string& bytes, bool copy) {
    Samples out(FRAME);
    const unsigned char* in = bytes.empty() ? nullptr : data(bytes);
    if (opus && opus_decode(opus, in, opus_int32(bytes.size()), out.data(), FRAME, copy) == FRAME) return out;
    // Ends after one more call at most, because conceal() passes no bytes and then gets silence
    // here.
    return in ? conceal() : Samples(FRAME);
}

} // namespace sound
