// Decodes a voice message, an Ogg file with Opus packets, a little at a time. Accepts any file, even a malicious one,
// and skips what it can't decode.
// Called by the player of voice messages. One thread at a time.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

struct OpusDecoder;

class OggOpus {
public:
    explicit OggOpus(std::string file);
    ~OggOpus();
    OggOpus(const OggOpus&) = delete;
    OggOpus& operator=(const OggOpus&) = delete;

    bool decode(double ms); // decodes for about this long; returns true at the end of the file

    std::vector<int16_t> samples; // 48 kHz mono, at most ten minutes

private:
    bool openPage();
    void takeSegment();
    void takePacket();
    void finish();

    const std::string file;
    OpusDecoder* decoder = nullptr;
    size_t sizes = 0, sizesEnd = 0; // what is left of the page's table of segment sizes
    size_t at = 0;                  // position of the next segment or page
    std::string packet;             // the part that has been read
    long long packets = 0;          // number of complete packets
    size_t preSkip = 0;             // samples to drop at the start, where the decoder needs to settle
    bool ended = false;
};
