// Wide text and UTF-8, the small text helpers, rectangles.
#include <cwctype>

#include "platform/internal.h"
#include "platform/reading.h"

// --- Conversions ------------------------------------------------------------------------------------------------

namespace {
// Both directions put this in for what they can't convert, one for each bad element or byte, so
// neither conversion ever fails.
constexpr uint32_t replacement = 0xFFFD;

// Expects c to be 0x80 or more: u8() writes ASCII itself, and a smaller value would get two bytes
// here. For é, 0xE9, the lead is 0xC0 | 3 = 0xC3, and the common last line adds 0x80 | 0x29 =
// 0xA9.
void appendUtf8(std::string& out, uint32_t c) {
    if (c < 0x800) {
        out += char(0xC0 | c >> 6);
    } else if (c < 0x10000) {
        out += char(0xE0 | c >> 12);
        out += char(0x80 | (c >> 6 & 0x3F));
    } else {
        out += char(0xF0 | c >> 18);
        out += char(0x80 | (c >> 12 & 0x3F));
        out += char(0x80 | (c >> 6 & 0x3F));
    }
    out += char(0x80 | (c & 0x3F));
}

// Returns the code point that starts at text[i], perhaps a surrogate pair; i moves to its last element.
uint32_t codePoint(const wchar_t* text, size_t count, size_t& i) {
    const uint32_t c = uint32_t(text[i]);
    if (c < 0xD800 || (c > 0xDFFF && c <= 0x10FFFF)) return c;
    const bool high = c >= 0xD800 && c < 0xDC00;
    // The subtraction is unsigned, so values below 0xDC00 wrap to huge ones and a single
    // comparison checks both ends. The pair D83D DE00 gives 0x10000 + (0x3D << 10) + 0x200 =
    // 0x1F600. A half without its partner falls through to the replacement, and i stays on it.
    if (high && i + 1 < count && uint32_t(text[i + 1]) - 0xDC00 < 0x400)
        return 0x10000 + ((c - 0xD800) << 10) + (uint32_t(text[++i]) - 0xDC00);
    return replacement;
}

// Returns the length of the complete sequence of several bytes that starts here, or 0.
size_t sequenceLength(const char* bytes, size_t count) {
    const uint8_t lead = uint8_t(bytes[0]);
    // Bytes from 0x80 to 0xBF only continue a sequence and can't start one, hence 0 for them as
    // well as for 0xF8 and above.
    const size_t length = lead < 0xC0 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF8 ? 4 : 0;
    if (length > count) return 0;
    for (size_t k = 1; k < length; k++)
        if ((uint8_t(bytes[k]) & 0xC0) != 0x80) return 0;
    return length;
}
} // namespace

std::string qv::u8(const wchar_t* text, size_t count) {
    std::string out;
    out.reserve(count);
    for (size_t i = 0; i < count; i++) {
        if (uint32_t(text[i]) < 0x80) out += char(text[i]);
        else appendUtf8(out, codePoint(text, count, i));
    }
    return out;
}

// After a bad or cut-off sequence only one byte is skipped, so that the text behind it is still
// read.
std::wstring qv::w32(const char* bytes, size_t count) {
    std::wstring out;
    out.reserve(count);
    for (size_t i = 0, length; i < count; i += length) {
        uint32_t c = uint8_t(bytes[i]);
        length = c < 0x80 ? 1 : sequenceLength(bytes + i, count - i);
        if (!length) {
            c = replacement;
            length = 1;
        } else if (length > 1) {
            // Removes the length bits from the lead byte. With two bytes the mask is 0x1F: 0xC3
            // becomes 3, and the next byte, 0xA9, makes it 3 << 6 | 0x29 = 0xE9.
            c &= 0x7F >> length;
            for (size_t k = 1; k < length; k++) c = c << 6 | (uint8_t(bytes[i + k]) & 0x3F);
        }
        out += wchar_t(c);
    }
    return out;
}

// out[i] is where text[i] begins in the bytes of u8(), and out[count] is their total. Each half of
// a surrogate pair counts as 3 here, though u8() writes 4 bytes for both, so callers must limit
// the offset as GetTextExtentExPointW does.
std::vector<int> qv::byteOffsets(const wchar_t* text, size_t count) {
    std::vector<int> out(count + 1);
    for (size_t i = 0; i < count; i++) {
        const uint32_t c = uint32_t(text[i]);
        out[i + 1] = out[i] + (c < 0x80 ? 1 : c < 0x800 ? 2 : c >= 0x10000 && c <= 0x10FFFF ? 4 : 3);
    }
    return out;
}

void qv::copyText(wchar_t* dst, size_t capacity, const std::wstring& text) {
    // copy() returns how many characters it wrote, which is where the final zero belongs; longer
    // text is cut. Without the check, a capacity of 0 would wrap around to a huge one.
    if (capacity) dst[text.copy(dst, capacity - 1)] = 0;
}

// --- Wide-text helpers ------------------------------------------------------------------------------------------

DWORD CharUpperBuffW(wchar_t* text, DWORD count) { // in Turkish, the capital i has a dot
    // The locale is passed on because qv_prepare() sets the program's own to C.UTF-8, which has no
    // Turkish rules. One character gives one character, so the length stays the same.
    const locale_t language = qv::userLanguage();
    for (DWORD i = 0; i < count; i++) text[i] = wchar_t(towupper_l(wint_t(text[i]), language));
    return count;
}

int _wcsnicmp(const wchar_t* a, const wchar_t* b, size_t n) {
    for (size_t i = 0; i < n; i++) {
        const int32_t x = int32_t(towlower(wint_t(a[i]))), y = int32_t(towlower(wint_t(b[i])));
        if (x != y) return x < y ? -1 : 1;
        // Both texts end here, since x equals y. The callers that pass SIZE_MAX rely on this, and
        // need texts that end with a zero.
        if (!x) break;
    }
    return 0;
}

int _wcsicmp(const wchar_t* a, const wchar_t* b) { return _wcsnicmp(a, b, SIZE_MAX); }
int lstrcmpiW(const wchar_t* a, const wchar_t* b) { return _wcsnicmp(a, b, SIZE_MAX); }

// --- Rectangles -------------------------------------------------------------------------------------------------

BOOL PtInRect(const RECT* r, POINT p) { return p.x >= r->left && p.x < r->right && p.y >= r->top && p.y < r->bottom; }

BOOL EqualRect(const RECT* a, const RECT* b) {
    return a->left == b->left && a->top == b->top && a->right == b->right && a->bottom == b->bottom;
}

// Negative distances shrink the rectangle, perhaps until IsRectEmpty() is true.
BOOL InflateRect(RECT* r, int dx, int dy) {
    return SetRect(r, r->left - dx, r->top - dy, r->right + dx, r->bottom + dy);
}
BOOL OffsetRect(RECT* r, int dx, int dy) {
    return SetRect(r, r->left + dx, r->top + dy, r->right + dx, r->bottom + dy);
}
BOOL IsRectEmpty(const RECT* r) { return r->left >= r->right || r->top >= r->bottom; }

BOOL SetRect(RECT* r, int left, int top, int right, int bottom) {
    *r = {left, top, right, bottom};
    return TRUE;
}

BOOL IntersectRect(RECT* out, const RECT* a, const RECT* b) {
    // Computed completely before *out is written, because out may be one of the inputs, as in
    // fillBackground(). Rectangles that only touch, such as 0 to 10 and 10 to 20, share nothing,
    // as right and bottom lie outside.
    const RECT both = {std::max(a->left, b->left), std::max(a->top, b->top), std::min(a->right, b->right),
                       std::min(a->bottom, b->bottom)};
    *out = IsRectEmpty(&both) ? RECT{} : both;
    return !IsRectEmpty(out);
}
