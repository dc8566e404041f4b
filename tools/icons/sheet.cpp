// Draws all icons into one picture, each with its name, at 16, 24 and 48 pixels, light on dark and dark on light.
// icon_sheet OUT.png [ZOOM [NAME...]]: only the named icons, their pixels enlarged ZOOM times.
#include <cairo.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "ui/icons.h"

static void trace(cairo_t* cr, const char* p) {
    auto number = [&p] {
        char* end = nullptr;
        double v = strtod(p, &end);
        p = *end == ',' ? end + 1 : end;
        return v;
    };
    while (*p) {
        char command = *p++;
        if (command == 'Z') {
            cairo_close_path(cr);
            continue;
        }
        double v[6];
        for (int i = 0; i < (command == 'C' ? 6 : 2); i++)
            v[i] = number();
        if (command == 'M')
            cairo_move_to(cr, v[0], v[1]);
        else if (command == 'L')
            cairo_line_to(cr, v[0], v[1]);
        else
            cairo_curve_to(cr, v[0], v[1], v[2], v[3], v[4], v[5]);
    }
}

// The same pen as icon() in the toolkit.
static void drawIcon(cairo_t* cr, const char* path, double x, double y, double size) {
    double scale = size / 24;
    cairo_save(cr);
    cairo_translate(cr, x, y);
    cairo_scale(cr, scale, scale);
    cairo_new_path(cr);
    trace(cr, path);
    cairo_set_line_width(cr, std::max(1.6, 2.6 * scale) / scale);
    cairo_set_line_cap(cr, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(cr, CAIRO_LINE_JOIN_ROUND);
    cairo_stroke(cr);
    cairo_restore(cr);
}

int main(int argc, char** argv) {
    if (argc < 2) {
        fprintf(stderr, "icon_sheet OUT.png [ZOOM [NAME...]]\n");
        return 2;
    }
    int zoom = argc > 2 ? std::max(1, atoi(argv[2])) : 1;
    std::vector<const IconRow*> rows;
    for (const IconRow& row : ICON_DATA)
        if (argc > 3 ? std::any_of(argv + 3, argv + argc, [&](char* name) { return std::string(name) == row.name; })
                     : *row.path != 0)
            rows.push_back(&row);

    const int half = 116, cellW = 2 * half, cellH = 72;
    int columns = zoom > 1 ? std::max(1, 1500 / (cellW * zoom)) : 6;
    int lines = (int(rows.size()) + columns - 1) / columns;
    cairo_surface_t* sheet = cairo_image_surface_create(CAIRO_FORMAT_RGB24, columns * cellW, lines * cellH);
    cairo_t* cr = cairo_create(sheet);
    for (size_t i = 0; i < rows.size(); i++) {
        double left = double(i % columns) * cellW, top = double(i / columns) * cellH;
        for (int light = 0; light < 2; light++) {
            double x = left + light * half;
            light ? cairo_set_source_rgb(cr, 1, 1, 1) : cairo_set_source_rgb(cr, 0.106, 0.11, 0.125);
            cairo_rectangle(cr, x, top, half, cellH);
            cairo_fill(cr);
            light ? cairo_set_source_rgb(cr, 0.231, 0.259, 0.298) : cairo_set_source_rgb(cr, 0.71, 0.73, 0.757);
            drawIcon(cr, rows[i]->path, x + 8, top + 20, 16);
            drawIcon(cr, rows[i]->path, x + 32, top + 16, 24);
            drawIcon(cr, rows[i]->path, x + 62, top + 4, 48);
        }
        cairo_set_source_rgb(cr, 0.51, 0.53, 0.565);
        cairo_set_font_size(cr, 10);
        cairo_move_to(cr, left + 8, top + cellH - 6);
        cairo_show_text(cr, rows[i]->name);
    }
    cairo_surface_t* out = sheet;
    if (zoom > 1) {
        out = cairo_image_surface_create(CAIRO_FORMAT_RGB24, columns * cellW * zoom, lines * cellH * zoom);
        cairo_t* big = cairo_create(out);
        cairo_scale(big, zoom, zoom);
        cairo_set_source_surface(big, sheet, 0, 0);
        cairo_pattern_set_filter(cairo_get_source(big), CAIRO_FILTER_NEAREST);
        cairo_paint(big);
        cairo_destroy(big);
    }
    cairo_destroy(cr);
    return cairo_surface_write_to_png(out, argv[1]) == CAIRO_STATUS_SUCCESS ? 0 : 1;
}
