// Encodes text as a QR code, for the link that sets up an authenticator app.
// Called by the packet handler that opens the set-up dialog, and by the dialog, which draws the code.
// Any thread. Needs only the standard library.
#pragma once
#include <string>
#include <vector>

namespace qr {

// A QR code without its margin: the caller leaves four modules free on each side.
struct Code {
    int n = 0;                                  // modules on each side; 0 if there is no code
    std::vector<std::vector<unsigned char>> m;  // [row][column], 1 for dark modules
    std::vector<std::vector<unsigned char>> fn; // 1 for modules that are never masked: patterns, format information
};

// Uses error correction level M, byte mode, versions 1 to 10. If the text has over 213 bytes, `code` is not changed.
void encode(const std::string& text, Code& code);

} // namespace qr
