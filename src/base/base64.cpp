/*
 * Encodes with OpenSSL, but decodes with a loop that skips line breaks, padding and other foreign
 * characters, and drops leftover bits at the end.
 */
#include "base/base64.h"

#include <openssl/evp.h>

std::string toBase64(const std::string& data) {
    // EVP_EncodeBlock also writes a zero, which falls on the string's own terminator.
    std::string text((data.size() + 2) / 3 * 4, '\0');
    EVP_EncodeBlock((uint8_t*)text.data(), (const uint8_t*)data.data(), int(data.size()));
    return text;
}

std::string fromBase64(const std::string& text) {
    constexpr std::string_view DIGITS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string bytes;
    uint32_t pending = 0;
    int bits = 0;
    for (const char c : text) {
        const size_t value = DIGITS.find(c);
        if (value == DIGITS.npos) continue;
        pending = pending << 6 | uint32_t(value);
        bits += 6;
        if (bits < 8) continue;
        bits -= 8;
        bytes += char(pending >> bits);
    }
    return bytes;
}
