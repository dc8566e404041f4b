// JPEG through libjpeg. It reports an error by jumping out of its functions, so that no object with a destructor may
// stand between its calls: they are in two functions of plain values, and what they need is made around them.
#include "platform/internal.h"

#include <csetjmp>
#include <jpeglib.h>
#include <jerror.h>

namespace {

constexpr int64_t kMaxPixels = 80'000'000;

struct Errors {
    jpeg_error_mgr manager;
    jmp_buf back;
    bool ended = false, cutOff = false; // a file may lack its end mark, but nothing of the picture
};

void leave(j_common_ptr info) { longjmp(reinterpret_cast<Errors*>(info->err)->back, 1); }

void notice(j_common_ptr info, int) {
    auto* e = reinterpret_cast<Errors*>(info->err);
    if (e->manager.msg_code == JWRN_JPEG_EOF) e->ended = true;
    if (e->manager.msg_code == JWRN_HIT_MARKER && e->ended) e->cutOff = true;
}

jpeg_error_mgr* prepare(Errors& e) {
    jpeg_std_error(&e.manager);
    e.manager.error_exit = leave;
    e.manager.emit_message = notice;
    return &e.manager;
}

struct Output {
    jpeg_destination_mgr manager;
    std::string* bytes;
    uint8_t block[16384];
};

void nextBlock(Output* o) {
    o->manager.next_output_byte = o->block;
    o->manager.free_in_buffer = sizeof o->block;
}

void writeTo(Output& o, std::string* bytes) {
    o.bytes = bytes;
    o.manager.init_destination = [](j_compress_ptr info) { nextBlock(reinterpret_cast<Output*>(info->dest)); };
    o.manager.empty_output_buffer = [](j_compress_ptr info) -> boolean {
        auto* o = reinterpret_cast<Output*>(info->dest);
        o->bytes->append(reinterpret_cast<char*>(o->block), sizeof o->block);
        nextBlock(o);
        return TRUE;
    };
    o.manager.term_destination = [](j_compress_ptr info) {
        auto* o = reinterpret_cast<Output*>(info->dest);
        o->bytes->append(reinterpret_cast<char*>(o->block), sizeof o->block - o->manager.free_in_buffer);
    };
}

bool decode(jpeg_decompress_struct& info, Errors& e, const uint8_t* data, size_t size, cairo_surface_t** picture) {
    if (setjmp(e.back)) return false;
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, data, size);
    jpeg_read_header(&info, TRUE);
    // Each block of 64 samples takes a bit at least; with less the memory would be taken for a file that is cut off.
    int64_t pixels = int64_t(info.image_width) * info.image_height;
    if (pixels > kMaxPixels || pixels / 512 > int64_t(size)) return false;
    info.out_color_space = JCS_EXT_BGRA; // the surface's own order, opaque
    jpeg_start_decompress(&info);
    *picture = qv_newPicture(int(info.output_width), int(info.output_height));
    if (!*picture) return false;
    uint8_t* to = cairo_image_surface_get_data(*picture);
    int stride = cairo_image_surface_get_stride(*picture);
    while (info.output_scanline < info.output_height) {
        JSAMPROW row = to + ptrdiff_t(info.output_scanline) * stride;
        jpeg_read_scanlines(&info, &row, 1);
    }
    jpeg_finish_decompress(&info);
    cairo_surface_mark_dirty(*picture);
    return !e.cutOff;
}

bool encode(jpeg_compress_struct& info, Errors& e, cairo_surface_t* picture, int quality, uint8_t* row, Output& out) {
    if (setjmp(e.back)) return false;
    jpeg_create_compress(&info);
    info.dest = &out.manager;
    info.image_width = JDIMENSION(cairo_image_surface_get_width(picture));
    info.image_height = JDIMENSION(cairo_image_surface_get_height(picture));
    info.input_components = 3;
    info.in_color_space = JCS_RGB;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, quality, TRUE);
    jpeg_start_compress(&info, TRUE);
    const uint8_t* data = cairo_image_surface_get_data(picture);
    int stride = cairo_image_surface_get_stride(picture);
    while (info.next_scanline < info.image_height) {
        auto* from = reinterpret_cast<const uint32_t*>(data + ptrdiff_t(info.next_scanline) * stride);
        for (JDIMENSION x = 0; x < info.image_width; x++) {
            uint32_t p = from[x], white = 255 - (p >> 24); // premultiplied: what is missing is the white behind
            for (int c = 0; c < 3; c++) row[x * 3 + c] = uint8_t(std::min(255u, (p >> (16 - 8 * c) & 255) + white));
        }
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    return true;
}

} // namespace

bool qv_decodeJpeg(Gdiplus::Image* image, const std::string& bytes) {
    Errors e;
    jpeg_decompress_struct info{};
    info.err = prepare(e);
    cairo_surface_t* picture = nullptr;
    bool ok = decode(info, e, reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size(), &picture);
    jpeg_destroy_decompress(&info);
    if (!ok) {
        cairo_surface_destroy(picture);
        return false;
    }
    image->surface = picture;
    image->opaque = 1;
    return true;
}

std::string qv_encodeJpeg(cairo_surface_t* picture, int quality) {
    Errors e;
    jpeg_compress_struct info{};
    info.err = prepare(e);
    cairo_surface_flush(picture);
    std::vector<uint8_t> row(size_t(cairo_image_surface_get_width(picture)) * 3);
    std::string bytes;
    Output out;
    writeTo(out, &bytes);
    if (!encode(info, e, picture, quality, row.data(), out)) bytes.clear();
    jpeg_destroy_compress(&info);
    return bytes;
}
