#include "base/base64.h"

static const char* const DIGITS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::string toBase64(const std::string& data) {
    std::string out;
    for (size_t i = 0; i < data.size(); i += 3) {
        unsigned bits = 0;
        for (size_t k = 0; k < 3; k++) bits = bits << 8 | (i + k < data.size() ? (unsigned char)data[i + k] : 0);
        // Without byte k - 1, digit k would contain no data.
        for (size_t k = 0; k < 4; k++) out += i + k > data.size() ? '=' : DIGITS[bits >> (18 - 6 * k) & 63];
    }
    return out;
}

std::string fromBase64(const std::string& text) {
    static const auto values = [] {
        std::array<int, 256> t;
        t.fill(-1);
        for (int i = 0; i < 64; i++) t[size_t(DIGITS[i])] = i;
        return t;
    }();
    std::string bytes;
    uint32_t pending = 0;
    int bits = 0;
    for (unsigned char c : text) {
        if (values[c] < 0) continue;
        pending = pending << 6 | uint32_t(values[c]);
        bits += 6;
        if (bits < 8) continue;
        bits -= 8;
        bytes += char(pending >> bits);
    }
    return bytes;
}
