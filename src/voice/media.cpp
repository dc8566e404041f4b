#include "voice/media.h"

std::string encodeImage(Gdiplus::Image* image, const wchar_t* mimeType, unsigned quality) {
    using namespace Gdiplus;
    UINT count = 0, size = 0;
    if (!image || GetImageEncodersSize(&count, &size) != Ok || !size) return "";
    std::vector<ImageCodecInfo> encoders((size + sizeof(ImageCodecInfo) - 1) / sizeof(ImageCodecInfo));
    GetImageEncoders(count, size, encoders.data());
    for (UINT i = 0; i < count; i++) {
        if (wcscmp(encoders[i].MimeType, mimeType)) continue;
        ULONG value = std::min(quality, 100u);
        EncoderParameters params{1, {{EncoderQuality, 1, EncoderParameterValueTypeLong, &value}}};
        IStream* stream = SHCreateMemStream(nullptr, 0);
        std::string bytes;
        if (image->Save(stream, &encoders[i].Clsid, &params) == Ok) bytes = std::move(stream->data);
        stream->Release();
        return bytes;
    }
    return "";
}

// ---- Ogg (RFC 3533) ----

// The page checksum: CRC-32 with the polynomial 0x04C11DB7, most significant bit first, without inversion.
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
