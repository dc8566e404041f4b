// The sound of a voice message: an Ogg file with Opus packets, decoded a little at a time.
// Called by the player of the message view. Any file may come, hostile ones too; what is no sound is left out.
// One thread at a time.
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

    bool decode(double ms); // goes on for about so long; true once everything is done

    std::vector<int16_t> samples; // 48 kHz mono, at most ten minutes

private:
    bool openPage();
    void takeSegment();
    void takePacket();
    void finish();

    const std::string file;
    OpusDecoder* decoder = nullptr;
    size_t sizes = 0, sizesEnd = 0; // the page's table of segment sizes that are still to come
    size_t at = 0;                  // the next segment, or the next page
    std::string packet;             // as much of it as has come
    long long packets = 0;          // complete ones
    size_t preSkip = 0;             // samples that only set the decoder going
    bool ended = false;
};
