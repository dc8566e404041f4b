// PNG with libpng, row by row, because a file of 10 KB can contain 300 MB of pixels. The library reports an error by
// jumping out of its functions, so no object with a destructor may exist between its calls.
#include "platform/decoding.h"

#include <png.h>

namespace {

constexpr int64_t kMaxPixels = 80'000'000;
constexpr int kMaxSide = 32767;

void readBytes(png_structp png, png_bytep to, size_t count) {
    if (static_cast<QvDecoding*>(png_get_io_ptr(png))->read(to, count) != count) png_error(png, "cut off");
}

void premultiply(png_structp, png_row_infop row, png_bytep pixel) {
    for (png_uint_32 x = 0; x < row->width; x++, pixel += 4) {
        if (pixel[3] == 255) continue;
        for (int channel = 0; channel < 3; channel++)
            pixel[channel] = png_byte((pixel[channel] * pixel[3] + 127) / 255);
    }
}

// Asks for the pixels in the form that a surface has. Returns the number of passes over the rows.
int askForSurfacePixels(png_structp png, png_infop info) {
    png_set_expand(png);
    png_set_strip_16(png);
    png_set_gray_to_rgb(png);
    png_set_bgr(png);
    png_set_filler(png, 0xFF, PNG_FILLER_AFTER);
    png_set_read_user_transform_fn(png, premultiply);
    int passes = png_set_interlace_handling(png);
    png_read_update_info(png, info);
    return passes;
}

bool decode(png_structp png, png_infop info, QvDecoding& work, QvRows& rows) {
    if (setjmp(png_jmpbuf(png))) return false;
    png_set_read_fn(png, &work, readBytes);
    png_set_user_limits(png, kMaxSide, kMaxSide);
    png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1); // compressed texts, too, can be of any size
    png_read_info(png, info);
    const int width = int(png_get_image_width(png, info)), height = int(png_get_image_height(png, info));
    // Deflate packs at most 1032 bytes into one, so a smaller file can't contain the picture.
    if (int64_t(width) * height > kMaxPixels || height * png_get_rowbytes(png, info) / 1032 > work.bytes.size())
        return false;
    work.size = {width, height};
    if (!rows.begin(width, height, work.step())) return false;

    const int passes = askForSurfacePixels(png, info);
    for (int pass = 1; pass <= passes; pass++)
        for (int y = 0; y < height; y++) {
            if (work.effort.spent()) return false;
            png_read_row(png, reinterpret_cast<png_bytep>(rows.row(y)), nullptr);
            // Of an interlaced file, the last pass brings all of the odd rows. They suffice for a smaller picture.
            if (passes == 1 || (pass == passes && y % 2)) rows.written(y);
        }
    png_read_end(png, nullptr);
    return true;
}

} // namespace

bool qv_decodePng(QvDecoding& work) {
    auto leave = [](png_structp png, png_const_charp) { png_longjmp(png, 1); };
    png_structp png =
        png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, leave, [](png_structp, png_const_charp) {});
    png_infop info = png_create_info_struct(png);
    QvRows rows;
    bool ok = info && decode(png, info, work, rows);
    png_destroy_read_struct(&png, &info, nullptr);
    if (ok) work.image->surface = rows.finish();
    return ok;
}
