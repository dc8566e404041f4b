// Voice messages of the demonstration: wordless syllables, packed as Ogg Opus.
#include "canvas.h"

#include <opus/opus.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

namespace standin {

// Appends the low `bytes` bytes of `value`, lowest first, as Ogg and Opus headers need them: 48000
// (0xBB80) in 4 bytes becomes 80 BB 00 00. Higher bytes are dropped.
static void number(std::string& out, uint64_t value, int bytes) {
    while (bytes--) {
        out += char(value);
        value >>= 8;
    }
}

// Ogg's CRC-32 works from the top bit down, starts at 0 and has no final inversion, so zlib's
// crc32 would give a different sum.
static uint32_t checksum(const std::string& page) {
    uint32_t sum = 0;
    for (unsigned char byte : page) {
        sum ^= uint32_t(byte) << 24;
        for (int i = 0; i < 8; i++) sum = sum << 1 ^ (sum >> 31 ? 0x04C11DB7 : 0);
    }
    return sum;
}

static std::string page(const std::vector<std::string>& packets, int type, int64_t granule, uint32_t sequence) {
    std::string out = "OggS", sizes, data;
    for (const std::string& p : packets) {
        // A packet's length is written as 255s and one smaller value that marks its end: 600 gives
        // 255, 255, 90, and 510 gives 255, 255, 0. Their count gets a single byte below, so a page
        // has room for at most 255 of them.
        sizes.append(p.size() / 255, char(255));
        sizes += char(p.size() % 255);
        data += p;
    }
    number(out, 0, 1);
    number(out, uint64_t(type), 1);
    number(out, uint64_t(granule), 8);
    number(out, 0x53544E44, 4); // the stream's serial number
    number(out, sequence, 4);
    number(out, 0, 4);
    number(out, sizes.size(), 1);
    out += sizes + data;
    std::string sum;
    number(sum, checksum(out), 4);
    // The sum is taken while its own field is still zero, then put there, after 4 + 1 + 1 + 8 + 4
    // + 4 = 22 bytes.
    return out.replace(22, 4, sum);
}

// Two formants over a buzzing pitch, four syllables a second, with a pause after every phrase.
std::vector<float> murmur(double seconds, int voice) {
    std::vector<float> sound(size_t(seconds * 48000));
    double phase = 0;
    for (size_t i = 0; i < sound.size(); i++) {
        double t = double(i) / 48000, syllable = floor(t * 4.2), within = t * 4.2 - syllable;
        double pitch = (voice % 2 ? 190 : 118) * (1 + 0.14 * sin(t * 2.1 + voice) + 0.05 * sin(syllable * 7));
        // Adding up the phase keeps the wave continuous while the pitch moves; pitch times `t`
        // would jump.
        phase += pitch / 48000;
        // Loudness falls to zero at both ends of a syllable, and the last 0.5 s of every 2.6 s are
        // silent.
        double open = pow(sin(M_PI * within), 0.7) * (0.55 + 0.45 * sin(syllable * 3.7 + voice)) * (fmod(t, 2.6) < 2.1);
        double first = 400 + 300 * (0.5 + 0.5 * sin(syllable * 5.1)),
               second = 1100 + 700 * (0.5 + 0.5 * sin(syllable * 2.3));
        double value = 0;
        for (int k = 1; k < 24; k++) {
            double f = pitch * k;
            double gain = exp(-pow((f - first) / 180, 2)) + 0.5 * exp(-pow((f - second) / 240, 2)) + 0.02;
            value += gain * sin(2 * M_PI * phase * k);
        }
        sound[i] = float(0.22 * open * value);
    }
    return sound;
}

std::vector<std::string> voiceFrames(double seconds, int voice, int* skip) {
    int error = 0;
    OpusEncoder* encoder = opus_encoder_create(48000, 1, OPUS_APPLICATION_VOIP, &error);
    opus_int32 lookahead = 0;
    opus_encoder_ctl(encoder, OPUS_GET_LOOKAHEAD(&lookahead));
    if (skip) *skip = lookahead;
    std::vector<float> sound = murmur(seconds, voice);
    std::vector<std::string> frames;
    // 960 samples are 20 ms at 48 kHz. A shorter rest at the end is dropped.
    for (size_t at = 0; at + 960 <= sound.size(); at += 960) {
        unsigned char bytes[1500];
        int size = opus_encode_float(encoder, &sound[at], 960, bytes, sizeof bytes);
        if (size > 0) frames.emplace_back((const char*)bytes, size_t(size));
    }
    opus_encoder_destroy(encoder);
    return frames;
}

std::string voiceMessage(double seconds, int voice) {
    int skip = 0;
    std::vector<std::string> frames = voiceFrames(seconds, voice, &skip);
    std::string head = "OpusHead", tags = "OpusTags";
    number(head, 1 | 1 << 8, 2); // version, channels
    number(head, uint64_t(skip), 2);
    number(head, 48000, 4);
    number(head, 0, 3);
    number(tags, 7, 4);
    tags += "Quorvel";
    number(tags, 0, 4);
    std::string out = page({head}, 2, 0, 0) + page({tags}, 0, 0, 1);
    uint32_t sequence = 2;
    // A page takes up to 50 frames, one second: 120 frames give pages of 50, 50 and 20, and only
    // the last has type 4, the end of the stream.
    for (size_t at = 0; at < frames.size(); at += 50) {
        size_t end = std::min(frames.size(), at + 50);
        out += page({frames.begin() + long(at), frames.begin() + long(end)}, end == frames.size() ? 4 : 0,
                    skip + int64_t(end) * 960, sequence++);
    }
    return out;
}

} // namespace standin
