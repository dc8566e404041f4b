// Draws all icons into one picture, each with its name, in 16, 24 and 48 pixels, light on dark and dark on light.
// Usage: icon_sheet OUT.png [ZOOM [NAME...]]. With names, it draws only these icons; ZOOM enlarges their pixels.
#include <cairo.h>

#include "ui/draw.h"
#include "ui/icons.h"

// A cell has a dark and a light half. The largest icon ends at 62 + 48 = 110, inside the 116 of
// its half.
constexpr int HALF = 116, WIDTH = 2 * HALF, HEIGHT = 72;

// Draws into g_g, which must be set before.
static void drawCell(int id, int left, int top) {
    for (bool light : {false, true}) {
        int x = left + light * HALF;
        Gdiplus::SolidBrush back(argb(255, light ? RGB(255, 255, 255) : RGB(27, 28, 32)));
        COLORREF colour = light ? RGB(59, 66, 76) : RGB(181, 186, 193);
        g_g->FillRectangle(&back, x, top, HALF, HEIGHT);
        // The three offsets put the middle of each size at the same height: 20 + 8, 16 + 12 and 4
        // + 24 are all 28.
        icon(Ic(id), x + 8, top + 20, 16, colour);
        icon(Ic(id), x + 32, top + 16, 24, colour);
        icon(Ic(id), x + 62, top + 4, 48, colour);
    }
    // One medium grey, because a long name runs from the dark half into the light one.
    cairo_set_source_rgb(g_g->cr, 0.51, 0.53, 0.565);
    cairo_set_font_size(g_g->cr, 10);
    cairo_move_to(g_g->cr, left + 8, top + HEIGHT - 6);
    cairo_show_text(g_g->cr, ICON_DATA[id].name);
}

int main(int argc, char** argv) {
    if (argc < 2) {
        fprintf(stderr, "icon_sheet OUT.png [ZOOM [NAME...]]\n");
        return 2;
    }
    // Text that is not a number gives 0, which becomes 1.
    int zoom = argc > 2 ? std::max(1, atoi(argv[2])) : 1;
    std::vector<int> ids;
    // Icons keep the order of their ids, not that of the arguments. Unknown names are ignored.
    for (int id = 1; id < (int)Ic::Count; id++)
        if (argc <= 3 || std::find(argv + 3, argv + argc, std::string(ICON_DATA[id].name)) != argv + argc)
            ids.push_back(id);

    // Keeps an enlarged sheet within about 1500 pixels: ZOOM 2 gives 3 columns, and from 7 on
    // there is one.
    int columns = zoom > 1 ? std::max(1, 1500 / (WIDTH * zoom)) : 6;
    int lines = (int(ids.size()) + columns - 1) / columns;
    Gdiplus::Bitmap sheet(columns * WIDTH, lines * HEIGHT);
    Gdiplus::Graphics drawing(&sheet);
    g_g = &drawing;
    // With 6 columns, i = 7 is drawn at 232, 72.
    for (int i = 0; i < (int)ids.size(); i++) drawCell(ids[i], i % columns * WIDTH, i / columns * HEIGHT);

    Gdiplus::Bitmap enlarged(columns * WIDTH * zoom, lines * HEIGHT * zoom);
    Gdiplus::Graphics copy(&enlarged);
    // Repeats pixels without smoothing, so that single ones can be judged.
    copy.SetInterpolationMode(Gdiplus::InterpolationModeNearestNeighbor);
    copy.DrawImage(&sheet, 0, 0, columns * WIDTH * zoom, lines * HEIGHT * zoom);
    return cairo_surface_write_to_png(enlarged.surface, argv[1]) == CAIRO_STATUS_SUCCESS ? 0 : 1;
}
