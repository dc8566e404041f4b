// Draws the logo, assets/applogo.png: a speech bubble in the shape of a Q. Usage: applogo OUT.png
// Everything important is inside the circle that remains when the logo is shown as an avatar.
#include <cairo.h>

#include <cmath>
#include <cstdio>

constexpr double SIZE = 256, CORNER = 60, PI = 3.14159265358979;

static void background(cairo_t* cr) {
    cairo_pattern_t* colours = cairo_pattern_create_linear(24, 0, 232, SIZE);
    cairo_pattern_add_color_stop_rgb(colours, 0, 0.188, 0.494, 1.0);
    cairo_pattern_add_color_stop_rgb(colours, 1, 0.055, 0.651, 0.753);
    for (int side = 0; side < 4; side++) {
        double x = side == 0 || side == 3 ? SIZE - CORNER : CORNER, y = side < 2 ? SIZE - CORNER : CORNER;
        cairo_arc(cr, x, y, CORNER, side * PI / 2, (side + 1) * PI / 2);
    }
    cairo_close_path(cr);
    cairo_set_source(cr, colours);
    cairo_fill(cr);
    cairo_pattern_destroy(colours);
}

// Drawn with the tail to the right, and then turned: this makes both sides of the tail equal.
static void bubble(cairo_t* cr) {
    constexpr double outer = 78, inner = 42, leave = 33 * PI / 180, tip = 118, blunt = 10;
    double x = outer * std::cos(leave), y = outer * std::sin(leave);
    double along = std::sin(leave), across = std::cos(leave); // direction of the circle where the tail begins
    cairo_translate(cr, 121, 120);
    cairo_rotate(cr, PI / 4);
    cairo_arc(cr, 0, 0, outer, leave, 2 * PI - leave);
    cairo_curve_to(cr, x + 12 * along, -y + 12 * across, tip - 30, -blunt - 8, tip - blunt + 4, -blunt + 1);
    cairo_curve_to(cr, tip + 2, -blunt + 5, tip + 2, blunt - 5, tip - blunt + 4, blunt - 1);
    cairo_curve_to(cr, tip - 30, blunt + 8, x + 12 * along, y - 12 * across, x, y);
    cairo_close_path(cr);
    cairo_new_sub_path(cr);
    cairo_arc_negative(cr, 0, 0, inner, 2 * PI, 0);
    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_fill(cr);
}

int main(int argc, char** argv) {
    if (argc != 2) {
        fprintf(stderr, "usage: applogo OUT.png\n");
        return 2;
    }
    cairo_surface_t* picture = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, int(SIZE), int(SIZE));
    cairo_t* cr = cairo_create(picture);
    background(cr);
    bubble(cr);
    cairo_destroy(cr);
    bool written = cairo_surface_write_to_png(picture, argv[1]) == CAIRO_STATUS_SUCCESS;
    cairo_surface_destroy(picture);
    return written ? 0 : 1;
}
