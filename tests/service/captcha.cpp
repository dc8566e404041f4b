// Draws the characters that a person must read to sign in.
#include "service.h"

#include <cairo.h>

#include <random>

namespace standin {

static cairo_status_t append(void* to, const unsigned char* bytes, unsigned size) {
    static_cast<std::string*>(to)->append((const char*)bytes, size);
    return CAIRO_STATUS_SUCCESS;
}

std::string captchaPicture(const std::string& answer) {
    const int w = 440, h = 152; // twice the size at which the client shows it
    static std::mt19937 random(7);
    auto between = [](double a, double b) { return std::uniform_real_distribution<double>(a, b)(random); };
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, w, h);
    cairo_t* c = cairo_create(surface);
    cairo_set_source_rgb(c, 0.93, 0.95, 0.98);
    cairo_paint(c);
    auto curve = [&](double width, double alpha) {
        cairo_set_source_rgba(c, between(0.2, 0.6), between(0.3, 0.6), between(0.5, 0.9), alpha);
        cairo_set_line_width(c, width);
        cairo_move_to(c, 0, between(0, h));
        cairo_curve_to(c, w / 3.0, between(-h, 2 * h), 2 * w / 3.0, between(-h, 2 * h), w, between(0, h));
        cairo_stroke(c);
    };
    for (int i = 0; i < 6; i++) curve(between(4, 14), 0.25);
    cairo_select_font_face(c, "DejaVu Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_BOLD);
    double step = (w - 60.0) / double(answer.size());
    for (size_t i = 0; i < answer.size(); i++) {
        char letter[2] = {answer[i], 0};
        cairo_save(c);
        cairo_set_font_size(c, between(78, 96));
        cairo_text_extents_t size;
        cairo_text_extents(c, letter, &size);
        cairo_translate(c, 30 + step * (double(i) + 0.5), h / 2.0 + between(-12, 12));
        cairo_rotate(c, between(-0.3, 0.3));
        cairo_move_to(c, -size.x_bearing - size.width / 2, -size.y_bearing - size.height / 2);
        cairo_set_source_rgb(c, between(0, 0.3), between(0.1, 0.3), between(0.3, 0.5));
        cairo_show_text(c, letter);
        cairo_restore(c);
    }
    for (int i = 0; i < 3; i++) curve(between(2, 4), 0.6);
    std::string png;
    cairo_surface_write_to_png_stream(surface, append, &png);
    cairo_destroy(c);
    cairo_surface_destroy(surface);
    return png;
}

} // namespace standin
