// ISO/IEC 18004, Model 2: byte mode, error correction level M, versions 1 to 10.
#include "base/qr.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

namespace qr {

namespace {

using Bytes = std::vector<unsigned char>;

const int MAX_VERSION = 10;

// Indexed by version; the first entry is unused.
const int DATA_M[] = {0, 16, 28, 44, 64, 86, 108, 124, 154, 182, 216}; // data codewords
const int BLK_M[] = {0, 1, 1, 1, 2, 2, 4, 4, 4, 5, 5};                 // blocks
const int ECC_M[] = {0, 10, 16, 26, 18, 24, 16, 18, 22, 22, 26};       // error correction codewords of each block
const std::vector<int> ALIGN[] = {{},      {},          {6, 18},     {6, 22},     {6, 26},    {6, 30},
                                  {6, 34}, {6, 22, 38}, {6, 24, 42}, {6, 26, 46}, {6, 28, 50}};

int countBits(int version) { return version < 10 ? 8 : 16; }

// Returns the smallest version that can hold the text with its header, or 0 if none can.
int versionFor(size_t length) {
    for (int v = 1; v <= MAX_VERSION; v++)
        if (4 + countBits(v) + 8 * length <= size_t(8 * DATA_M[v])) return v;
    return 0;
}

Bytes dataCodewords(const std::string& text, int version) {
    std::vector<bool> bits;
    auto put = [&](unsigned value, int count) {
        while (count--) bits.push_back(value >> count & 1);
    };
    put(4, 4); // byte mode
    put(unsigned(text.size()), countBits(version));
    for (unsigned char c : text) put(c, 8);

    // Up to four zero bits end the text, and more fill the last byte. 0xEC and 0x11 in turn fill the capacity.
    size_t capacity = 8 * DATA_M[version];
    for (int i = 0; i < 4 && bits.size() < capacity; i++) bits.push_back(false);
    while (bits.size() % 8) bits.push_back(false);

    Bytes data(bits.size() / 8);
    for (size_t i = 0; i < bits.size(); i++) data[i / 8] = (unsigned char)(data[i / 8] << 1 | bits[i]);
    for (unsigned char pad = 0xEC; data.size() < capacity / 8; pad ^= 0xEC ^ 0x11) data.push_back(pad);
    return data;
}

// ---- Reed-Solomon over GF(256) with x^8 + x^4 + x^3 + x^2 + 1 ----

unsigned char multiply(unsigned a, unsigned b) {
    unsigned product = 0;
    for (; b; b >>= 1) {
        if (b & 1) product ^= a;
        a = a << 1 ^ (a & 0x80 ? 0x11D : 0);
    }
    return (unsigned char)product;
}

// Returns the polynomial with the roots 2^0 to 2^(degree-1): highest power first, without its leading 1.
Bytes generator(int degree) {
    Bytes g(degree, 0);
    g.back() = 1;
    unsigned char root = 1;
    for (int i = 0; i < degree; i++) {
        for (int j = 0; j < degree; j++) g[j] = (unsigned char)(multiply(g[j], root) ^ (j + 1 < degree ? g[j + 1] : 0));
        root = multiply(root, 2);
    }
    return g;
}

// Returns the error correction codewords: the remainder when the block, as a polynomial, is divided by the generator.
Bytes correction(const Bytes& block, const Bytes& gen) {
    Bytes remainder(gen.size(), 0);
    for (unsigned char byte : block) {
        unsigned char factor = byte ^ remainder[0];
        remainder.erase(remainder.begin());
        remainder.push_back(0);
        for (size_t i = 0; i < gen.size(); i++) remainder[i] ^= multiply(gen[i], factor);
    }
    return remainder;
}

// Splits the data into blocks, computes their correction codewords, and interleaves both. If the data can't be divided
// evenly, the last blocks are longer by one byte.
Bytes codewords(const Bytes& data, int version) {
    const int count = BLK_M[version];
    const Bytes gen = generator(ECC_M[version]);
    std::vector<Bytes> blocks, corrections;
    size_t from = 0;
    for (int b = 0; b < count; b++) {
        size_t length = data.size() / count + (b >= count - int(data.size()) % count);
        blocks.emplace_back(data.begin() + from, data.begin() + from + length);
        corrections.push_back(correction(blocks.back(), gen));
        from += length;
    }
    Bytes all;
    for (const auto& part : {blocks, corrections})
        for (size_t i = 0; i < part.back().size(); i++)
            for (const Bytes& block : part)
                if (i < block.size()) all.push_back(block[i]);
    return all;
}

// ---- the matrix ----

void setFixed(Code& c, int row, int col, bool dark) {
    c.m[row][col] = dark;
    c.fn[row][col] = 1;
}

// Draws both copies of the format information (level and mask, 0 to 7), each with 10 bits that correct errors.
void drawFormat(Code& code, int mask) {
    int remainder = mask; // level M is 00
    for (int i = 0; i < 10; i++) remainder = remainder << 1 ^ (remainder >> 9) * 0x537;
    int bits = (mask << 10 | remainder) ^ 0x5412; // never all light
    for (int i = 0; i < 15; i++) {
        bool dark = bits >> i & 1;
        // One copy surrounds the top left finder pattern, without the timing patterns; the others share the second one.
        if (i < 8) setFixed(code, i < 6 ? i : i + 1, 8, dark);
        else setFixed(code, 8, i == 8 ? 7 : 14 - i, dark);
        if (i < 8) setFixed(code, 8, code.n - 1 - i, dark);
        else setFixed(code, code.n - 15 + i, 8, dark);
    }
    setFixed(code, code.n - 8, 8, true); // in every code
}

// Draws a square of rings around a dark centre. The rings `lightRing` and 4 are light.
void drawRings(Code& c, int row, int col, int radius, int lightRing) {
    for (int dr = -radius; dr <= radius; dr++)
        for (int dc = -radius; dc <= radius; dc++) {
            int r = row + dr, k = col + dc, ring = std::max(std::abs(dr), std::abs(dc));
            if (r >= 0 && k >= 0 && r < c.n && k < c.n) setFixed(c, r, k, ring != lightRing && ring != 4);
        }
}

// Draws both copies of the version, each with 12 bits that correct errors.
void drawVersion(Code& c, int version) {
    int remainder = version;
    for (int i = 0; i < 12; i++) remainder = remainder << 1 ^ (remainder >> 11) * 0x1F25;
    int bits = version << 12 | remainder;
    for (int i = 0; i < 18; i++) {
        bool dark = bits >> i & 1;
        int far = c.n - 11 + i % 3;
        setFixed(c, far, i / 3, dark);
        setFixed(c, i / 3, far, dark);
    }
}

void drawFunctionPatterns(Code& c, int version) {
    // The timing patterns: a row and a column of alternating modules.
    for (int i = 0; i < c.n; i++) {
        setFixed(c, 6, i, i % 2 == 0);
        setFixed(c, i, 6, i % 2 == 0);
    }
    // The finder patterns, each with its light border (ring 4).
    drawRings(c, 3, 3, 4, 2);
    drawRings(c, 3, c.n - 4, 4, 2);
    drawRings(c, c.n - 4, 3, 4, 2);

    // The alignment patterns, except where a finder pattern is.
    const std::vector<int>& at = ALIGN[version];
    for (int row : at)
        for (int col : at)
            if (!(row == 6 && col == 6) && !(row == 6 && col == at.back()) && !(row == at.back() && col == 6))
                drawRings(c, row, col, 2, 1);
    drawFormat(c, 0); // keeps its place free of data; applyMask draws the final one
    if (version >= 7) drawVersion(c, version);
}

// Fills the free modules: two columns at a time, from the right, upwards and downwards in turn.
void drawData(Code& c, const Bytes& words) {
    size_t bit = 0;
    bool up = true;
    for (int right = c.n - 1; right > 0; right -= 2, up = !up) {
        if (right == 6) right = 5; // skip the column of the timing pattern
        for (int i = 0; i < c.n; i++)
            for (int col : {right, right - 1}) {
                int row = up ? c.n - 1 - i : i;
                if (c.fn[row][col] || bit >= words.size() * 8) continue;
                c.m[row][col] = words[bit / 8] >> (7 - bit % 8) & 1;
                bit++;
            }
    }
}

// True if the mask inverts this module.
bool inMask(int mask, int r, int c) {
    switch (mask) {
    case 0: return (r + c) % 2 == 0;
    case 1: return r % 2 == 0;
    case 2: return c % 3 == 0;
    case 3: return (r + c) % 3 == 0;
    case 4: return (r / 2 + c / 3) % 2 == 0;
    case 5: return r * c % 2 + r * c % 3 == 0;
    case 6: return (r * c % 2 + r * c % 3) % 2 == 0;
    default: return ((r + c) % 2 + r * c % 3) % 2 == 0;
    }
}

void applyMask(Code& c, int mask) {
    for (int row = 0; row < c.n; row++)
        for (int col = 0; col < c.n; col++)
            if (!c.fn[row][col] && inMask(mask, row, col)) c.m[row][col] ^= 1;
    drawFormat(c, mask);
}

// Rates how hard the code is to read: long runs and squares of one colour and an uneven balance are bad.
int penalty(const Code& c) {
    int sum = 0, dark = 0;
    for (int i = 0; i < c.n; i++)
        for (bool byRow : {true, false}) {
            int run = 0, last = -1;
            for (int j = 0; j < c.n; j++) {
                int module = byRow ? c.m[i][j] : c.m[j][i];
                run = module == last ? run + 1 : 1;
                last = module;
                if (run >= 5) sum += run == 5 ? 3 : 1;
                if (byRow) dark += module;
            }
        }
    for (int r = 1; r < c.n; r++)
        for (int k = 1; k < c.n; k++) {
            int four = c.m[r][k] + c.m[r - 1][k] + c.m[r][k - 1] + c.m[r - 1][k - 1];
            if (four == 0 || four == 4) sum += 3;
        }
    int total = c.n * c.n;
    // 10 points for each 5 % by which the share of dark modules differs from one half.
    return sum + 10 * ((std::abs(20 * dark - 10 * total) + total - 1) / total - 1);
}

} // namespace

void encode(const std::string& text, Code& code) {
    int version = versionFor(text.size());
    if (!version) return;

    Code plain;
    plain.n = 4 * version + 17;
    plain.m.assign(plain.n, Bytes(plain.n, 0));
    plain.fn = plain.m;
    drawFunctionPatterns(plain, version);
    drawData(plain, codewords(dataCodewords(text, version), version));

    int best = INT_MAX;
    for (int mask = 0; mask < 8; mask++) {
        Code masked = plain;
        applyMask(masked, mask);
        int p = penalty(masked);
        if (p >= best) continue;
        best = p;
        code = std::move(masked);
    }
}

} // namespace qr
