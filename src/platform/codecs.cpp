// Finds the decoder for a picture, decodes BMP, and saves PNG. Sizes are checked first: a few bytes can claim any.
#include "platform/decoding.h"

namespace {

// At four bytes a pixel in memory, this many take 160 MB in full size.
constexpr int64_t kMaxBmpPixels = 40'000'000;

const uint8_t* raw(const std::string& s) { return reinterpret_cast<const uint8_t*>(s.data()); }
// Reads byte by byte, so `p` needs no alignment. The casts come before the shifts because a byte
// of 128 or more, shifted by 24, would not fit an int.
uint32_t little32(const uint8_t* p) { return p[0] | uint32_t(p[1]) << 8 | uint32_t(p[2]) << 16 | uint32_t(p[3]) << 24; }

bool decodeBmp(QvDecoding& work) {
    const std::string& bytes = work.bytes;
    if (bytes.size() < 54) return false; // the header
    const uint8_t* p = raw(bytes);
    int64_t offset = little32(p + 10), width = int32_t(little32(p + 18)), height = int32_t(little32(p + 22));
    int bits = p[28] | p[29] << 8;
    constexpr uint32_t PLAIN = 0, BIT_FIELDS = 3;
    const uint32_t compression = little32(p + 30);
    // With 24 bits, a row 5 pixels wide has 15 bytes: 15 + 3 = 18, rounded down to 16.
    int64_t rows = std::abs(height), rowSize = (bits * width / 8 + 3) & ~int64_t(3); // a multiple of 4 bytes
    if (width <= 0 || !rows || (bits != 24 && bits != 32) || (compression != PLAIN && compression != BIT_FIELDS))
        return false;
    // Also keeps both sides within an int for the casts below: a height of -2^31 gives 2^31 rows,
    // one too many.
    if (width > kMaxBmpPixels || rows > kMaxBmpPixels || width * rows > kMaxBmpPixels) return false;
    // Proves that each row lies within the file, so the loop reads without further checks.
    if (offset + rowSize * rows > int64_t(bytes.size())) return false;
    // Must precede step(), which computes the divisor from this size.
    work.size = {int(width), int(rows)};
    QvRows picture;
    if (!picture.begin(int(width), int(rows), work.step())) return false;
    for (int y = 0; y < rows; y++) {
        if (work.effort.spent()) return false;
        // The last row comes first, unless the height is negative.
        const uint8_t* from = p + offset + (height > 0 ? rows - 1 - y : y) * rowSize;
        uint32_t* to = picture.row(y);
        // The file stores blue, green, red. A fourth byte is skipped and alpha set to 255, so the
        // colours need no premultiplying.
        for (int64_t x = 0; x < width; x++, from += bits / 8)
            to[x] = 0xFF000000u | uint32_t(from[2]) << 16 | uint32_t(from[1]) << 8 | from[0];
        picture.written(y);
    }
    work.image->surface = picture.finish();
    work.image->opaque = 1;
    return true;
}

bool decode(QvDecoding& work) {
    if (work.bytes.size() < 8) return false;
    if (work.bytes.starts_with("BM")) return decodeBmp(work);
    if (work.bytes.starts_with("GIF")) return qv_decodeGif(work);
    if (work.bytes.starts_with("\x89PNG")) return qv_decodePng(work);
    if (work.bytes.starts_with("\xFF\xD8")) return qv_decodeJpeg(work);
    return false;
}

// Cairo hands over the PNG in pieces, in order; each is appended.
cairo_status_t writePng(void* closure, const unsigned char* from, unsigned count) {
    static_cast<std::string*>(closure)->append(reinterpret_cast<const char*>(from), count);
    return CAIRO_STATUS_SUCCESS;
}

} // namespace

// Without a ShownAt, step() is 1 and the picture keeps its full size.
bool decodeInto(Gdiplus::Image* image, const std::string& bytes) {
    QvDecoding work{image, bytes};
    return decode(work);
}

qv::Picture qv::decodeWithinBudget(const std::string& bytes, ShownAt shown, Effort effort) {
    auto bitmap = std::make_unique<Gdiplus::Bitmap>(1, 1);
    // decodeBmp() overwrites the pointer without releasing what it held.
    cairo_surface_destroy(std::exchange(bitmap->surface, nullptr)); // the decoder makes the real one
    QvDecoding work{bitmap.get(), bytes, shown, std::move(effort)};
    if (!decode(work)) bitmap.reset();
    // After a failure the bitmap is null, but the size, if already read, still reaches the caller.
    return {std::move(bitmap), work.size, work.effort.wasSpent()};
}

// --- Saving -----------------------------------------------------------------------------------------------------

std::string qv::encodePng(const Gdiplus::Image& picture) {
    std::string bytes;
    // A failure midway leaves part of a file in `bytes`, hence the clearing: empty means failed.
    if (cairo_surface_write_to_png_stream(picture.surface, writePng, &bytes) != CAIRO_STATUS_SUCCESS) bytes.clear();
    return bytes;
}
