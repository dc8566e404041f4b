/*
 * Draws shapes, gradients and centred text with cairo and turns the result into PNG, JPEG or a
 * tiny base64 preview. The shapes use whatever source was set last, so colour comes before them.
 * Both JPEG outputs read the surface through pixels(), and tiny() first paints the picture onto a
 * smaller canvas, which it then encodes with jpeg(). Encoding leaves the drawing as it is, so one
 * canvas can be saved in several formats.
 */
#include "canvas.h"

#include <openssl/evp.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <jpeglib.h>

namespace standin {

static cairo_surface_t* sheet(int w, int h) { return cairo_image_surface_create(CAIRO_FORMAT_RGB24, w, h); }

// The context takes its own reference to the surface, and the one from sheet() stays with the
// canvas, so the destructor releases both. surface is read from c and must be declared after it.
Canvas::Canvas(int w, int h) : w(w), h(h), c(cairo_create(sheet(w, h))), surface(cairo_get_target(c)) {}

Canvas::~Canvas() {
    cairo_destroy(c);
    cairo_surface_destroy(surface);
}

void Canvas::colour(unsigned rgb, double alpha) {
    // Cairo wants parts from 0 to 1: 0xFF8000 gives 1, 128 / 255 and 0.
    cairo_set_source_rgba(c, (rgb >> 16 & 255) / 255.0, (rgb >> 8 & 255) / 255.0, (rgb & 255) / 255.0, alpha);
}

void Canvas::fill(unsigned rgb) {
    colour(rgb);
    cairo_paint(c);
}

void Canvas::slope(double top, double bottom, unsigned from, unsigned to) {
    cairo_pattern_t* pattern = cairo_pattern_create_linear(0, top, 0, bottom);
    for (auto [at, rgb] : {std::pair{0.0, from}, std::pair{1.0, to}})
        cairo_pattern_add_color_stop_rgb(pattern, at, (rgb >> 16 & 255) / 255.0, (rgb >> 8 & 255) / 255.0,
                                         (rgb & 255) / 255.0);
    cairo_set_source(c, pattern);
    cairo_rectangle(c, 0, top, w, bottom - top);
    cairo_fill(c);
    // The context holds its own reference, so the gradient remains the source until colour is
    // called again.
    cairo_pattern_destroy(pattern);
}

void Canvas::circle(double x, double y, double radius) {
    // Without a new sub-path, cairo would draw a line from the last point to the start of the arc.
    cairo_new_sub_path(c);
    cairo_arc(c, x, y, radius, 0, 2 * M_PI);
    cairo_fill(c);
}

void Canvas::oval(double x, double y, double width, double height, double turn) {
    cairo_save(c);
    // Points are scaled first, then turned, then moved, the reverse of the order of these calls.
    // The circle of radius 1 thus gets half the width and height on its axes; `turn` is in
    // radians. The path keeps its transformed shape after cairo_restore.
    cairo_translate(c, x, y);
    cairo_rotate(c, turn);
    cairo_scale(c, width / 2, height / 2);
    cairo_new_sub_path(c);
    cairo_arc(c, 0, 0, 1, 0, 2 * M_PI);
    cairo_restore(c);
    cairo_fill(c);
}

void Canvas::round(double x, double y, double width, double height, double radius) {
    cairo_new_sub_path(c);
    // Four quarter circles, clockwise from the top right; cairo joins them with the straight
    // sides. The radius should be at most half the shorter side, or the corners overlap.
    cairo_arc(c, x + width - radius, y + radius, radius, -M_PI / 2, 0);
    cairo_arc(c, x + width - radius, y + height - radius, radius, 0, M_PI / 2);
    cairo_arc(c, x + radius, y + height - radius, radius, M_PI / 2, M_PI);
    cairo_arc(c, x + radius, y + radius, radius, M_PI, 3 * M_PI / 2);
    cairo_close_path(c);
    cairo_fill(c);
}

void Canvas::text(double x, double y, double size, const std::string& text, bool bold) {
    cairo_select_font_face(c, "DejaVu Sans", CAIRO_FONT_SLANT_NORMAL,
                           bold ? CAIRO_FONT_WEIGHT_BOLD : CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(c, size);
    cairo_text_extents_t extents;
    cairo_text_extents(c, text.c_str(), &extents);
    // Centres the ink and not the advance: with x 100, a bearing of 2 and a width of 40, the text
    // starts at 78 and its ink covers 80 to 120.
    cairo_move_to(c, x - extents.x_bearing - extents.width / 2, y + size * 0.36); // puts all words on the same baseline
    cairo_show_text(c, text.c_str());
}

// ---- file formats ----

std::string Canvas::png() {
    std::string out;
    // Cairo may deliver the file in several pieces. The lambda has to become a plain function
    // pointer, so it can't capture and gets the string through `to`.
    auto append = [](void* to, const unsigned char* bytes, unsigned size) {
        static_cast<std::string*>(to)->append((const char*)bytes, size);
        return CAIRO_STATUS_SUCCESS;
    };
    cairo_surface_write_to_png_stream(surface, append, &out);
    return out;
}

std::vector<unsigned> Canvas::pixels() {
    // Cairo may hold back drawing, so it must be flushed before the memory is read directly.
    cairo_surface_flush(surface);
    std::vector<unsigned> all;
    all.reserve(size_t(w) * size_t(h));
    const unsigned char* rows = cairo_image_surface_get_data(surface);
    for (int y = 0; y < h; y++) {
        // Rows start a stride apart, which may be more than w pixels. The top byte of a pixel is
        // unused in this format and is masked off.
        const unsigned* row = (const unsigned*)(rows + y * cairo_image_surface_get_stride(surface));
        for (int x = 0; x < w; x++) all.push_back(row[x] & 0xFFFFFF);
    }
    return all;
}

std::string Canvas::jpeg(int quality) {
    jpeg_compress_struct jpeg;
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&jpeg, &bytes, &size);
    jpeg.image_width = unsigned(w);
    jpeg.image_height = unsigned(h);
    jpeg.input_components = 3;
    jpeg.in_color_space = JCS_RGB;
    // The defaults depend on the input colour space, so that is set before; they also reset the
    // quality, so that is set after.
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, quality, TRUE);
    jpeg_start_compress(&jpeg, TRUE);
    std::vector<unsigned> all = pixels();
    std::vector<unsigned char> row(size_t(w) * 3);
    for (int y = 0; y < h; y++) {
        // Splits each pixel into red, green and blue: 0x123456 becomes 0x12, 0x34, 0x56.
        for (int x = 0; x < w; x++)
            for (int i = 0; i < 3; i++) row[x * 3 + i] = (unsigned char)(all[size_t(y) * w + x] >> (16 - 8 * i));
        unsigned char* rows[] = {row.data()};
        jpeg_write_scanlines(&jpeg, rows, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    // The library allocated the buffer, and its address and size are final only after
    // jpeg_finish_compress. It is copied before being freed.
    std::string out((const char*)bytes, size);
    free(bytes);
    return out;
}

std::string Canvas::tiny() {
    // The longer side becomes 24: 768 by 384 is scaled by 0.03125 to 24 by 12. A very narrow
    // picture keeps at least one pixel, and one smaller than 24 is enlarged.
    double scale = 24.0 / std::max(w, h);
    Canvas small(std::max(1, int(w * scale)), std::max(1, int(h * scale)));
    // The scale must be set before the source, which is placed by the transformation in force at
    // that time. The filter belongs to that source and so comes after it.
    cairo_scale(small.c, scale, scale);
    cairo_set_source_surface(small.c, surface, 0, 0);
    cairo_pattern_set_filter(cairo_get_source(small.c), CAIRO_FILTER_GOOD);
    cairo_paint(small.c);
    // Base64 turns each started group of three bytes into four characters, and EVP_EncodeBlock
    // adds a zero byte: 100 bytes need 34 * 4 + 1 = 137. The resize to the returned 136 drops that
    // zero.
    std::string data = small.jpeg(50), text((data.size() + 2) / 3 * 4 + 1, 0);
    text.resize(EVP_EncodeBlock((unsigned char*)text.data(), (const unsigned char*)data.data(), int(data.size())));
    return text;
}

} // namespace standin
