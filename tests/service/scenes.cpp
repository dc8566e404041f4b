// Pictures that people of the demonstration post: landscapes, a chart, a floor plan, a cat.
#include "canvas.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace standin {

// Paints one of eight pictures on a canvas and returns it encoded, with a tiny version. `scene`
// picks the painter and hands it the canvas and a seeded random generator, so that the same scene
// and size come out the same each time. Painters work from back to front, because later shapes
// cover earlier ones, and give sizes as fractions of the canvas. The landscapes share helpers:
// this one fills a wavy outline, the sum of four sine waves, down to the bottom edge, so anything
// meant to stand before it must be painted afterwards.
static void ridge(Canvas& p, std::mt19937& random, double base, double height, unsigned rgb) {
    auto between = [&](double a, double b) { return std::uniform_real_distribution<double>(a, b)(random); };
    double waves[4][2];
    for (int i = 0; i < 4; i++) {
        // The slowest wave makes 0.75 to 1.5 turns along the longer side, the fastest 3 to 6.
        waves[i][0] = between(1.5, 3) * (i + 1) * M_PI / std::max(p.w, p.h);
        // A little more than a full turn of 2 pi, so a wave can start anywhere.
        waves[i][1] = between(0, 7);
    }
    p.colour(rgb);
    cairo_move_to(p.c, 0, p.h);
    // The last step always lands beyond the right edge, so the outline leaves no gap there: at
    // width 801, x ends at 804.
    for (int x = 0; x <= p.w + 4; x += 4) {
        double y = 0;
        // Faster waves are weaker: 1 + 1/2 + 1/3 + 1/4 is about 2.08, so the outline stays within
        // 2.08 times `height` of the base.
        for (int i = 0; i < 4; i++) y += sin(x * waves[i][0] + waves[i][1]) / (i + 1);
        cairo_line_to(p.c, x, base - y * height);
    }
    cairo_line_to(p.c, p.w, p.h);
    cairo_fill(p.c);
}

static void sun(Canvas& p, double x, double y, double radius, unsigned rgb) {
    // Faint circles from 3.5 down to 1.5 times the radius. They overlap more towards the middle,
    // which makes the glow fade outwards.
    for (int i = 5; i; i--) {
        p.colour(rgb, 0.09);
        p.circle(x, y, radius * (1 + 0.5 * i));
    }
    p.colour(rgb);
    p.circle(x, y, radius);
}

// `y` is the foot of the trunk and the tip is 1.15 times `size` above it. The trunk comes first so
// that the lowest branches cover its upper end.
static void tree(Canvas& p, double x, double y, double size, unsigned rgb) {
    p.colour(0x4A3728);
    cairo_rectangle(p.c, x - size * 0.05, y - size * 0.2, size * 0.1, size * 0.2);
    cairo_fill(p.c);
    p.colour(rgb);
    for (int i = 0; i < 3; i++) {
        // Going down, the triangles get wider, and each starts 0.14 of `size` above the lower edge
        // of the one before, so no gap shows.
        double top = y - size * (1.15 - i * 0.28), half = size * (0.18 + i * 0.07);
        cairo_move_to(p.c, x, top);
        cairo_line_to(p.c, x + half, top + size * 0.42);
        cairo_line_to(p.c, x - half, top + size * 0.42);
        cairo_close_path(p.c);
        cairo_fill(p.c);
    }
}

static void sea(Canvas& p, std::mt19937& random) {
    // `u` is the shorter side. Shapes measured in it keep their proportions on wide and tall
    // canvases alike; `line` is the horizon.
    double h = p.h, w = p.w, u = std::min(w, h), line = h * 0.56;
    p.slope(0, line, 0xF9C784, 0xF7EDE2);
    sun(p, w * 0.7, line - u * 0.1, u * 0.09, 0xFFF3C4);
    ridge(p, random, line - u * 0.02, u * 0.03, 0x9DB4C0);
    // Has to follow the ridge, which fills everything down to the bottom: the water covers all of
    // it below the horizon.
    p.slope(line, h, 0x5C9EAD, 0x1D3F5E);
    std::uniform_real_distribution<double> any(0, 1);
    for (int i = 0; i < 160; i++) {
        // Squaring crowds the glints towards the horizon: half of them fall in the upper quarter
        // of the water. With y = 0.5 the depth is 0.25 and the width 0.055 of `u`, against 0.16 at
        // the bottom, which looks like distance.
        double y = any(random), depth = y * y;
        p.colour(0xFFFFFF, 0.08 + 0.2 * any(random));
        p.oval(any(random) * w, line + depth * (h - line), u * (0.02 + 0.14 * depth), u * (0.003 + 0.008 * depth));
    }
    double x = w * 0.34, y = line + u * 0.1, s = u * 0.2;
    p.colour(0xFFFFFF);
    // Two sails, the left one wider, with a narrow gap between them for a mast.
    for (int side : {-1, 1}) {
        cairo_move_to(p.c, x + side * s * 0.03, y - s);
        cairo_line_to(p.c, x + side * s * (side > 0 ? 0.42 : 0.6), y - s * 0.12);
        cairo_line_to(p.c, x + side * s * 0.03, y - s * 0.12);
        cairo_close_path(p.c);
        cairo_fill(p.c);
    }
    p.colour(0x8D3B33);
    p.oval(x, y, s * 1.1, s * 0.24);
}

static void mountains(Canvas& p, std::mt19937& random) {
    double h = p.h, u = std::min(p.w, p.h);
    p.slope(0, h, 0x7FB7E0, 0xFBE6D4);
    sun(p, p.w * 0.25, h * 0.24, u * 0.06, 0xFFFBE8);
    const unsigned layers[] = {0xA9BCD6, 0x7E97BC, 0x58749E, 0x37557A, 0x213A52};
    // Far ridges first. The bases go from 46 to 94 percent of the height while the waves shrink
    // from 0.1 to 0.052 of `u`.
    for (int i = 0; i < 5; i++) ridge(p, random, h * (0.46 + i * 0.12), u * (0.1 - i * 0.012), layers[i]);
    // The count assumes steps of 0.05 but the trees stand 0.055 apart, so the row runs past the
    // right edge: with a width of 2 `u`, the last of 40 is near 2.145 `u`. Sines vary place and
    // size without using the generator.
    for (int i = 0; i < p.w / (u * 0.05); i++)
        tree(p, i * u * 0.055 + u * 0.02 * sin(i * 9.0), h * 1.01, u * (0.1 + 0.05 * fabs(sin(i * 5.0))), 0x14291F);
}

static void forest(Canvas& p, std::mt19937& random) {
    double h = p.h, u = std::min(p.w, p.h);
    p.slope(0, h, 0xEAF4D3, 0x8FBF8F);
    sun(p, p.w * 0.6, h * 0.2, u * 0.08, 0xFFFFF0);
    const unsigned greens[] = {0x9CC5A1, 0x6FA57A, 0x417B5A, 0x245A3F, 0x12382A};
    std::uniform_real_distribution<double> any(0, 1);
    for (int layer = 0; layer < 5; layer++) {
        double size = u * (0.2 + layer * 0.11), y = h * (0.52 + layer * 0.13);
        // Starts up to one tree's size left of the canvas and ends as far beyond it, so that trees
        // are cut by the edges and the forest seems to go on.
        for (double x = -size * any(random); x < p.w + size; x += size * (0.3 + 0.25 * any(random)))
            tree(p, x, y + size * 0.1 * any(random), size * (0.8 + 0.4 * any(random)), greens[layer]);
        p.colour(greens[layer]);
        // Ground in the layer's own colour hides the feet of its trees and the layers behind. It
        // may reach below the canvas.
        cairo_rectangle(p.c, 0, y - size * 0.12, p.w, h);
        cairo_fill(p.c);
    }
}

static void night(Canvas& p, std::mt19937& random) {
    double h = p.h, w = p.w, u = std::min(w, h);
    p.slope(0, h, 0x0B1030, 0x41306B);
    std::uniform_real_distribution<double> any(0, 1);
    for (int i = 0; i < 220; i++) {
        p.colour(0xFFFFFF, 0.3 + 0.7 * any(random));
        p.circle(any(random) * w, any(random) * h * 0.7, u * 0.0028 * (0.4 + any(random)));
    }
    sun(p, w * 0.76, h * 0.2, u * 0.07, 0xFFF4D6);
    for (int row = 0; row < 2; row++)
        for (double x = 0; x < w;) { // a town; some windows are lit
            // The back row is 0.208 to 0.494 of `u` high and the front row 0.128 to 0.304, so the
            // back one shows above it.
            double wide = u * (0.08 + 0.09 * any(random)), high = u * (0.16 + 0.22 * any(random)) * (row ? 0.8 : 1.3);
            p.colour(row ? 0x0A0C1C : 0x1C1D3D);
            // One pixel wider than the step, so no sky shines through between neighbours.
            cairo_rectangle(p.c, x, h - high, wide + 1, high);
            cairo_fill(p.c);
            // Testing `row` here leaves the back row without windows. Houses in front get three
            // columns, at 0.15, 0.4 and 0.65 of their width.
            for (double y = h - high + u * 0.02; row && y < h; y += u * 0.035)
                for (double at = x + wide * 0.15; at < x + wide * 0.8; at += wide * 0.25) {
                    p.colour(any(random) < 0.35 ? 0xFFD27A : 0x1A1D33);
                    cairo_rectangle(p.c, at, y, wide * 0.13, u * 0.018);
                    cairo_fill(p.c);
                }
            x += wide;
        }
}

static void desert(Canvas& p, std::mt19937& random) {
    double h = p.h, u = std::min(p.w, p.h);
    // Can stop at 70 percent: the first ridge never dips below 56 percent of the height plus 0.104
    // of `u`, and covers the rest.
    p.slope(0, h * 0.7, 0xF28482, 0xFFE5B4);
    sun(p, p.w * 0.5, h * 0.42, u * 0.13, 0xFFF1D0);
    const unsigned sand[] = {0xE5A36F, 0xCF8250, 0xA95E38, 0x7A3F28};
    for (int i = 0; i < 4; i++) ridge(p, random, h * (0.56 + i * 0.13), u * 0.05, sand[i]);
}

static void chart(Canvas& p, std::mt19937&) {
    double w = p.w, h = p.h;
    p.fill(0xFFFFFF);
    p.colour(0x1F2A44);
    p.text(w / 2, h * 0.08, h * 0.05, "Start-up time, milliseconds", true);
    const char* const names[] = {"May", "June", "July", "August", "Sept.", "Oct."};
    const int values[] = {930, 870, 610, 420, 280, 190};
    // The lines divide the bars' full height of 0.64 into four, so with 1000 at the top, one step
    // is 250.
    for (int i = 0; i < 5; i++) {
        p.colour(0xD8DFEA);
        cairo_rectangle(p.c, w * 0.08, h * (0.2 + i * 0.16), w * 0.86, 2);
        cairo_fill(p.c);
    }
    for (int i = 0; i < 6; i++) {
        // May's 930 gives 0.64 * 0.93, about 0.595 of the height. Larger values than 1000 would
        // rise past the top line.
        double x = w * (0.11 + i * 0.14), high = h * 0.64 * values[i] / 1000;
        p.colour(i == 5 ? 0x2FB67C : 0x3D8BFF);
        p.round(x, h * 0.84 - high, w * 0.09, high, w * 0.008);
        p.colour(0x4A5568);
        p.text(x + w * 0.045, h * 0.9, h * 0.036, names[i]);
        p.text(x + w * 0.045, h * 0.81 - high, h * 0.036, std::to_string(values[i]), true);
    }
}

static void plan(Canvas& p, std::mt19937&) {
    double w = p.w, h = p.h;
    p.fill(0x1E3A5F);
    for (int i = 1; i < 40; i++) {
        p.colour(0xFFFFFF, i % 5 ? 0.06 : 0.14);
        cairo_rectangle(p.c, i * w / 40, 0, 1, h);
        // Uses the width here too, which makes the squares of the grid square whatever the height
        // is.
        cairo_rectangle(p.c, 0, i * w / 40, w, 1);
        cairo_fill(p.c);
    }
    p.colour(0xFFFFFF, 0.95);
    cairo_set_line_width(p.c, std::max(3.0, w / 200));
    cairo_rectangle(p.c, w * 0.12, h * 0.14, w * 0.76, h * 0.7);
    // Start and end of the inner walls as fractions of width and height. Openings remain from 0.42
    // to 0.54 in the upright wall and from 0.7 to 0.8 in the level one.
    const double walls[][4] = {
        {0.45, 0.14, 0.45, 0.42}, {0.45, 0.54, 0.45, 0.84}, {0.45, 0.5, 0.7, 0.5}, {0.8, 0.5, 0.88, 0.5}};
    for (auto& [x, y, x2, y2] : walls) {
        cairo_move_to(p.c, w * x, h * y);
        cairo_line_to(p.c, w * x2, h * y2);
    }
    // Outer and inner walls form one path and are stroked together, so the slightly transparent
    // white doesn't get denser where they meet.
    cairo_stroke(p.c);
    p.text(w * 0.285, h * 0.48, w * 0.032, "Workshop");
    p.text(w * 0.665, h * 0.32, w * 0.032, "Kitchen");
    p.text(w * 0.665, h * 0.67, w * 0.032, "Office");
    p.text(w * 0.5, h * 0.92, w * 0.024, "Boat house, ground floor, 1:50");
}

static void cat(Canvas& p, std::mt19937&) {
    double w = p.w, h = p.h, u = std::min(w, h);
    p.slope(0, h, 0xF2E3D0, 0xD9B99B);
    p.colour(0x9C6B4F);
    cairo_rectangle(p.c, 0, h * 0.78, w, h);
    cairo_fill(p.c);
    double x = w / 2, y = h * 0.78;
    // This colour stays set for body, ears, head and tail, so they merge into one shape.
    p.colour(0x3B3A40);
    p.oval(x, y - u * 0.17, u * 0.44, u * 0.42);
    for (int side : {-1, 1}) {
        cairo_move_to(p.c, x + side * u * 0.17, y - u * 0.5);
        cairo_line_to(p.c, x + side * u * 0.17, y - u * 0.69);
        cairo_line_to(p.c, x + side * u * 0.02, y - u * 0.58);
        // Filling closes the triangle by itself. The head is painted next and covers the base of
        // the ears.
        cairo_fill(p.c);
    }
    p.oval(x, y - u * 0.46, u * 0.36, u * 0.3);
    p.oval(x + u * 0.28, y - u * 0.06, u * 0.3, u * 0.09, -0.4);
    // Mirrors eye, pupil and paw around the middle; the pupil must follow the eye that it lies on.
    for (int side : {-1, 1}) {
        p.colour(0xF6D860);
        p.oval(x + side * u * 0.08, y - u * 0.48, u * 0.075, u * 0.085);
        p.colour(0x16161A);
        p.oval(x + side * u * 0.08, y - u * 0.48, u * 0.024, u * 0.08);
        p.colour(0xFFFFFF);
        p.oval(x + side * u * 0.09, y - u * 0.02, u * 0.1, u * 0.06);
    }
    p.colour(0xE8A0A0);
    p.oval(x, y - u * 0.415, u * 0.03, u * 0.02);
}

Drawn scene(Scene what, int w, int h, const std::string& name) {
    // `what` is used as an index, unchecked, so this order must match that of the values of Scene,
    // and a new value needs a painter in the same place.
    static void (*const all[])(Canvas&, std::mt19937&) = {sea, mountains, forest, night, desert, chart, plan, cat};
    Canvas p(w, h);
    // Scene and width make the seed: index 1 at width 800 gives 831. The height isn't part of it.
    std::mt19937 random(unsigned(what) * 31 + unsigned(w));
    all[what](p, random);
    // Matches ".jpg" and ".jpeg" in small letters, anywhere in the name. All other names get a
    // PNG.
    bool jpeg = name.find(".jp") != std::string::npos;
    return {name, jpeg ? p.jpeg(86) : p.png(), p.tiny(), w, h};
}

} // namespace standin
