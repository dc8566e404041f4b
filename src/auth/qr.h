// The QR encoder: turns the authenticator link of the two-factor set-up into a symbol.
// Called by the packet handler that opens the set-up dialog, and the dialog that draws the modules.
// Any thread; nothing but the standard library.
#pragma once
#include <string>
#include <vector>

namespace qr {

// The modules without a quiet zone: whoever draws them leaves a margin of four.
struct Code {
    int n = 0;                                  // side length, 0: no symbol
    std::vector<std::vector<unsigned char>> m;  // [row][column], 1 dark
    std::vector<std::vector<unsigned char>> fn; // 1: pattern or format area, never masked
};

// Error correction level M, byte mode, versions 1 to 10. Above 213 bytes `code` stays as it was.
void encode(const std::string& text, Code& code);

} // namespace qr
