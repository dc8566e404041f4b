#include "voice/media.h"

#include "voice/sound/format.h"

// The checksum of a page: CRC-32 with the polynomial 0x04C11DB7, most significant bit first, without inversion.
static uint32_t oggCrc(const std::string& data, size_t from) {
    static const auto table = [] {
        std::array<uint32_t, 256> t;
        for (uint32_t i = 0; i < 256; i++) {
            t[i] = i << 24;
            for (int bit = 0; bit < 8; bit++) t[i] = t[i] << 1 ^ (t[i] >> 31 ? 0x04C11DB7 : 0);
        }
        return t;
    }();
    uint32_t crc = 0;
    for (size_t i = from; i < data.size(); i++) crc = crc << 8 ^ table[crc >> 24 ^ (unsigned char)data[i]];
    return crc;
}

void oggPage(std::string& out, const std::vector<std::string>& packets, uint8_t headerType, int64_t granule,
             uint32_t serial, uint32_t sequence) {
    size_t start = out.size();
    auto little = [&](uint64_t value, int bytes) {
        for (int i = 0; i < bytes; i++) out += (char)(value >> 8 * i);
    };
    std::string lacing;
    for (const std::string& packet : packets) {
        lacing.append(packet.size() / 255, (char)255);
        lacing += (char)(packet.size() % 255);
    }
    out += "OggS";
    little(0, 1); // version
    little(headerType, 1);
    little((uint64_t)granule, 8);
    little(serial, 4);
    little(sequence, 4);
    size_t crcAt = out.size();
    little(0, 4);
    little(lacing.size(), 1);
    out += lacing;
    for (const std::string& packet : packets) out += packet;
    uint32_t crc = oggCrc(out, start);
    for (int i = 0; i < 4; i++) out[crcAt + i] = (char)(crc >> 8 * i);
}

std::string oggOpus(const std::vector<std::string>& frames) {
    constexpr size_t IN_PAGE = 42; // a page has room for 255 lengths, and the longest frame needs 6
    constexpr int LOOKAHEAD = 312; // delay of the encoder in samples
    // Version, channels, LOOKAHEAD, 48 kHz, no gain. Then the name of the program, and no other tags.
    const std::string head("OpusHead\1\1\x38\1\x80\xBB\0\0\0\0", 19), tags("OpusTags\7\0\0\0Quorvel\0\0\0", 23);
    const uint32_t serial = GetTickCount() ^ 0x51554F52; // any number
    uint32_t sequence = 0;
    std::string out;
    oggPage(out, {head}, 2, 0, serial, sequence++); // 2 marks the first page, 4 the last one
    oggPage(out, {tags}, 0, 0, serial, sequence++);
    for (size_t from = 0, to; from < frames.size(); from = to) {
        to = std::min(from + IN_PAGE, frames.size());
        const std::vector<std::string> page(frames.begin() + long(from), frames.begin() + long(to));
        oggPage(out, page, to == frames.size() ? 4 : 0, LOOKAHEAD + int64_t(to) * sound::FRAME, serial, sequence++);
    }
    return out;
}
