// Creates picture files of every format: ordinary ones, and some that only an attacker would make.
// Used by tests of the decoders, and of code that waits for them.
#pragma once
#include <cstdio> // jpeglib.h needs it
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include <gif_lib.h>
#include <jpeglib.h>
#include <png.h>

inline void put(std::string& s, size_t at, uint32_t v, int bytes = 4) {
    for (int i = 0; i < bytes; i++) s[at + size_t(i)] = char(v >> 8 * i);
}

inline std::string bmp(int w, int h, int bits = 24, int compression = 0) {
    size_t row = size_t(bits * std::abs(w) / 8 + 3) & ~size_t(3);
    std::string s(54 + row * size_t(std::abs(h)), 0);
    s.replace(0, 2, "BM");
    put(s, 10, 54);
    put(s, 18, uint32_t(w));
    put(s, 22, uint32_t(h));
    put(s, 28, uint32_t(bits), 2);
    put(s, 30, uint32_t(compression));
    return s;
}

struct GifFrame {
    int x, y, w, h, colour, delay, disposal;
};
constexpr int CLEAR = 3; // the transparent colour; 0 to 2 are red, green and blue

inline std::string gif(int w, int h, const std::vector<GifFrame>& frames, bool interlaced = false) {
    std::string out;
    GifFileType* f = EGifOpen(
        &out,
        [](GifFileType* g, const GifByteType* data, int n) {
            static_cast<std::string*>(g->UserData)->append(reinterpret_cast<const char*>(data), size_t(n));
            return n;
        },
        nullptr);
    GifColorType colours[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}, {0, 0, 0}};
    ColorMapObject* map = GifMakeMapObject(4, colours);
    EGifSetGifVersion(f, true);
    EGifPutScreenDesc(f, w, h, 8, 0, map);
    for (const GifFrame& one : frames) {
        GraphicsControlBlock control{one.disposal, false, one.delay, CLEAR};
        GifByteType block[4];
        EGifGCBToExtension(&control, block);
        EGifPutExtension(f, GRAPHICS_EXT_FUNC_CODE, 4, block);
        EGifPutImageDesc(f, one.x, one.y, one.w, one.h, interlaced, nullptr);
        std::vector<GifPixelType> line(size_t(one.w), GifPixelType(one.colour));
        for (int y = 0; y < one.h; y++) {
            if (interlaced) std::fill(line.begin(), line.end(), GifPixelType(y < (one.h + 7) / 8 ? 0 : 1));
            EGifPutLine(f, line.data(), one.w);
        }
    }
    EGifCloseFile(f, nullptr);
    GifFreeMapObject(map);
    return out;
}

// Repeats the same frame, with the fewest possible bytes for each.
inline std::string gifOfMany(int count, int w, int h, const GifFrame& frame) {
    constexpr size_t HEAD = 25; // up to the end of the colours
    const std::string one = gif(w, h, {frame}), body = one.substr(HEAD, one.size() - HEAD - 1);
    std::string out = one.substr(0, HEAD);
    for (int i = 0; i < count; i++) out += body;
    return out + ";";
}

// Two colours and few bytes: the upper half is red, the lower one alternates between red and half transparent blue.
inline std::string stripedPng(int side, bool interlaced) {
    std::string out;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    auto write = [](png_structp p, png_bytep data, size_t n) {
        static_cast<std::string*>(png_get_io_ptr(p))->append(reinterpret_cast<char*>(data), n);
    };
    png_set_write_fn(png, &out, write, [](png_structp) {});
    png_set_IHDR(png, info, png_uint_32(side), png_uint_32(side), 1, PNG_COLOR_TYPE_PALETTE, interlaced, 0, 0);
    const png_color colours[] = {{255, 0, 0}, {0, 0, 255}};
    const png_byte alphas[] = {255, 128};
    png_set_PLTE(png, info, colours, 2);
    png_set_tRNS(png, info, alphas, 2, nullptr);
    png_write_info(png, info);
    for (int pass = png_set_interlace_handling(png); pass; pass--)
        for (int y = 0; y < side; y++)
            png_write_row(png, std::vector<png_byte>(size_t(side) / 8 + 1, y < side / 2 ? 0 : 0x55).data());
    png_write_end(png, nullptr);
    png_destroy_write_struct(&png, &info);
    return out;
}

// A white picture. `scans`: 0 for a plain file; otherwise a progressive one, with that many scans more than it needs.
inline std::string whiteJpeg(int side, int scans = 0) {
    jpeg_compress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&info, &bytes, &size);
    info.image_width = info.image_height = JDIMENSION(side);
    info.input_components = 3;
    info.in_color_space = JCS_RGB;
    jpeg_set_defaults(&info);
    if (scans) jpeg_simple_progression(&info);
    jpeg_start_compress(&info, TRUE);
    std::vector<JSAMPLE> white(size_t(side) * 3, 255);
    for (JSAMPROW row = white.data(); info.next_scanline < info.image_height;) jpeg_write_scanlines(&info, &row, 1);
    jpeg_finish_compress(&info);
    std::string out(reinterpret_cast<char*>(bytes), size), more;
    jpeg_destroy_compress(&info);
    free(bytes);
    for (int i = 1; i < scans; i++) more += std::string("\xFF\xDA\0\x08\1\1\0\1\x3F\0", 10); // of the first colour
    return out.insert(out.size() - 2, more);
}

// Each can be made in any size. `top` and `bottom` are its colours there as premultiplied 0xAARRGGBB; both are 0 for a
// file that takes too long to decode.
struct PictureFile {
    const char* name;
    std::string (*make)(int side);
    uint32_t top, bottom;
};

inline const PictureFile PICTURE_FILES[] = {
    {"BMP", [](int side) { return bmp(side, side); }, 0xFF000000, 0xFF000000},
    {"PNG", [](int side) { return stripedPng(side, false); }, 0xFFFF0000, 0xC0AA0055},
    {"interlaced PNG", [](int side) { return stripedPng(side, true); }, 0xFFFF0000, 0xC0AA0055},
    {"JPEG", [](int side) { return whiteJpeg(side); }, 0xFFFFFFFF, 0xFFFFFFFF},
    {"progressive JPEG", [](int side) { return whiteJpeg(side, 1); }, 0xFFFFFFFF, 0xFFFFFFFF},
    {"GIF",
     [](int side) {
         std::vector<GifFrame> frames{{0, 0, side, side / 2, 2, 0, 0}};
         for (int i = 0; i < 6; i++) frames.push_back({i, i, side / 2, side / 2, i % 4, i, i % 4});
         return gif(side, side, frames);
     },
     0xFF0000FF, 0},
    {"interlaced GIF", // every eighth row is red, the others green
     [](int side) {
         return gif(side, side, {{0, 0, side, side, 0, 0, 0}}, true);
     },
     0xFF20DF00, 0xFF20DF00},
    {"JPEG of 10000 scans", [](int side) { return whiteJpeg(side, 10000); }, 0, 0},
    {"GIF whose many frames have no colours",
     [](int side) {
         std::string file = gifOfMany(500, 2, 2, {0, 0, side, side, 0, 1, 0});
         file[10] &= 0x7F; // claims that there are colours
         return file.erase(13, 12);
     },
     0, 0},
};
