// Profile pictures of people and icons of servers.
#include "canvas.h"

#include <cmath>

namespace standin {

// Draws square pictures in code and returns them as PNG data. portrait takes a row of the face
// table and paints it from back to front: background, hair behind, body, head, hair in front, then
// the features. emblem calls one of five small painters instead. A kind beyond the choices wraps
// around, and the same kind gives the same picture. The helpers share one Canvas with its current
// colour, path and clip, so the order of calls decides what covers what.
static const int SIDE = 256;

// ---- faces of people and a few animals, made of a few shapes ----

struct Face {
    // For animals skin is the fur, hair the muzzle and shirt the body; the bear has a fixed muzzle
    // colour instead.
    unsigned back, back2, skin, hair, shirt;
    int head; // 0 short hair, 1 long, 2 bun, 3 curls, 4 bald with a beard, 5 cat, 6 bear, 7 fox, 8 hood
    bool glasses;
};

// The remainder of kind picks the row, so 13 uses row 1. Inserting a row changes the pictures of
// existing kinds, and even one at the end shifts kinds from 12 up.
static const Face FACES[] = {
    {0xFFB37A, 0xF2708A, 0xF6C9A2, 0x6B3A2E, 0x2F4B7C, 1, false},
    {0x7AD0C8, 0x2A7F9E, 0xE3A77C, 0x2B2430, 0xF2C14E, 0, true},
    {0xC9B6FF, 0x7A5BD0, 0xFBDCC4, 0xE2B25B, 0x3E8E7E, 2, false},
    {0x9AD0FF, 0x3F6FD8, 0x9C6644, 0x1F1A1C, 0xE76F51, 3, false},
    {0xFFE08A, 0xF29E4C, 0xF2A65A, 0xFFFFFF, 0x5B4B49, 5, false},
    {0xB8E0A8, 0x4E9F6B, 0xEFC09A, 0xA34A28, 0x6D597A, 4, true},
    {0xF7C6D9, 0xC8557E, 0x8D6B55, 0x4A3328, 0x8D6B55, 6, false},
    {0x5D6D9E, 0x252B48, 0xF3D0B5, 0x3C4F76, 0x3C4F76, 8, false},
    {0xBFE3F5, 0x5AA9C8, 0xE8763A, 0xFFF4E8, 0xE8763A, 7, false},
    {0xE6D3B3, 0xB08B57, 0x6B4430, 0x17110F, 0x2A9D8F, 2, true},
    {0xD9F0E8, 0x72B8A8, 0xF7D7BE, 0xB5502F, 0x264653, 3, true},
    {0xFAD4C0, 0xE07A5F, 0xC68A63, 0x33251F, 0x81B29A, 1, true},
};

static void ears(Canvas& p, const Face& f, bool pointed) {
    for (int side : {-1, 1}) {
        double x = 128 + side * 52;
        p.colour(f.skin);
        if (!pointed) {
            p.circle(x + side * 8, 76, 27);
            p.colour(0xE9B7A0);
            p.circle(x + side * 8, 76, 15);
            continue;
        }
        // The first pass paints the large triangle in fur, the second a smaller pink one on top.
        // The colour changes at the end of a pass and is set back for the other ear.
        for (double size : {1.0, 0.55}) {
            cairo_move_to(p.c, x - 30 * size, 100);
            cairo_line_to(p.c, x + side * 14, 100 - 66 * size);
            cairo_line_to(p.c, x + 30 * size, 104);
            cairo_close_path(p.c);
            cairo_fill(p.c);
            p.colour(0xF5B7B1);
        }
    }
}

static void hairBehind(Canvas& p, const Face& f) {
    p.colour(f.hair);
    if (f.head == 1) p.round(58, 52, 140, 150, 66);
    if (f.head == 2) p.circle(128, 38, 26);
    // Eleven circles along an upper half oval, as y grows downwards: from (58, 108) over (128, 44)
    // to (198, 108).
    if (f.head == 3)
        for (int i = 0; i < 11; i++)
            p.circle(128 + 70 * cos(M_PI + i * M_PI / 10), 108 + 64 * sin(M_PI + i * M_PI / 10), 25);
    if (f.head == 8) p.round(50, 36, 156, 210, 78);
}

static void hairInFront(Canvas& p, const Face& f) {
    p.colour(f.hair);
    if (f.head <= 3 || f.head == 8) { // a fringe, clipped to the circle of the head
        cairo_save(p.c);
        cairo_new_sub_path(p.c);
        cairo_arc(p.c, 128, 116, 64, 0, 2 * M_PI);
        cairo_clip(p.c);
        p.oval(f.head == 0 ? 110 : 96, 62, 150, 62, f.head == 0 ? 0.12 : -0.3);
        if (f.head != 0) p.oval(172, 66, 90, 70, 0.5);
        cairo_restore(p.c);
    }
    if (f.head != 4) return;
    // The beard is a circle in hair colour, clipped to y from 130 down, with skin then painted
    // over its upper part. It reaches y 183, five below the chin.
    cairo_save(p.c);
    cairo_rectangle(p.c, 0, 130, SIDE, 100);
    cairo_clip(p.c);
    p.circle(128, 120, 63);
    cairo_restore(p.c);
    p.colour(f.skin);
    p.oval(128, 126, 96, 40);
}

std::string portrait(int kind) {
    const Face& f = FACES[unsigned(kind) % (sizeof FACES / sizeof *FACES)];
    bool animal = f.head >= 5 && f.head <= 7;
    Canvas p(SIDE, SIDE);
    p.slope(0, SIDE, f.back, f.back2);
    p.colour(0xFFFFFF, 0.14);
    p.circle(200, 46, 70);
    if (!animal) hairBehind(p, f);
    p.colour(f.shirt);
    p.oval(128, 262, 210, 150);
    if (!animal) {
        p.colour(f.skin);
        p.round(106, 150, 44, 56, 20);
        p.colour(0x000000, 0.1);
        p.oval(128, 176, 44, 22);
    }
    if (animal) ears(p, f, f.head != 6);
    p.colour(f.skin);
    if (animal) p.oval(128, 128, 148, 126);
    else p.circle(128, 116, 62);
    if (animal) {
        p.colour(f.head == 6 ? 0xE9C9B1 : f.hair);
        p.oval(128, 158, 78, 56);
        p.colour(0x33272A);
        p.oval(128, 144, 22, 15);
    }
    // Comes after the head, which the fringe lies on, and before the eyes, which it must not
    // cover.
    hairInFront(p, f);
    p.colour(0x2B2327);
    for (int side : {-1, 1}) p.oval(128 + side * (animal ? 32 : 23), animal ? 120 : 120, 12, 15);
    p.colour(0xFFFFFF);
    for (int side : {-1, 1}) p.circle(130 + side * (animal ? 32 : 23), 117, 2.6);
    p.colour(0xE8837E, 0.45);
    for (int side : {-1, 1}) p.oval(128 + side * 38, 138, 19, 11);
    p.colour(0x7A3B3B);
    cairo_set_line_width(p.c, 4.5);
    cairo_set_line_cap(p.c, CAIRO_LINE_CAP_ROUND);
    // With y growing downwards, angles between 0 and pi run below the centre and make a smile.
    cairo_arc(p.c, 128, animal ? 154 : 136, 13, 0.35, M_PI - 0.35);
    cairo_stroke(p.c);
    if (f.glasses) {
        p.colour(0x2B2D42);
        cairo_set_line_width(p.c, 4);
        for (int side : {-1, 1}) {
            // Keeps cairo_arc from joining the two lenses with a line. Their inner edges are at x
            // 122 and 134, where the bridge starts and ends.
            cairo_new_sub_path(p.c);
            cairo_arc(p.c, 128 + side * 23, 120, 17, 0, 2 * M_PI);
        }
        cairo_move_to(p.c, 122, 118);
        cairo_line_to(p.c, 134, 118);
        cairo_stroke(p.c);
    }
    return p.png();
}

// ---- emblems ----

static void triangle(Canvas& p, double x1, double y1, double x2, double y2, double x3, double y3) {
    cairo_move_to(p.c, x1, y1);
    cairo_line_to(p.c, x2, y2);
    cairo_line_to(p.c, x3, y3);
    cairo_close_path(p.c);
    cairo_fill(p.c);
}

static void boat(Canvas& p) {
    p.slope(0, SIDE, 0x8FD8F0, 0x2C7DA0);
    p.colour(0xFFFFFF);
    triangle(p, 122, 44, 122, 160, 54, 160);
    p.colour(0xFFD166);
    triangle(p, 136, 66, 136, 160, 192, 160);
    p.colour(0xD1495B);
    triangle(p, 42, 172, 214, 172, 128, 250);
    p.colour(0x14506B);
    // Six waves, 64 apart with centres from -34 to 286, run past both edges. Painted last, they
    // cover the tip of the hull.
    for (int i = -1; i < 5; i++) p.oval(i * 64 + 30, 236, 84, 56);
}

static void moon(Canvas& p) {
    p.slope(0, SIDE, 0x1B1F4B, 0x5B3F8C);
    p.colour(0xFFE9A8);
    p.circle(122, 128, 70);
    cairo_arc(p.c, 154, 106, 60, 0, 2 * M_PI); // paints the sky over a part, which leaves a crescent
    cairo_save(p.c);
    cairo_clip(p.c);
    // Repeats the background slope exactly, so the cut doesn't show. The stars come later because
    // the first one lies inside the cut and would be painted over.
    p.slope(0, SIDE, 0x1B1F4B, 0x5B3F8C);
    cairo_restore(p.c);
    p.colour(0xFFFFFF);
    const double stars[][3] = {{184, 70, 6}, {212, 130, 4}, {172, 178, 5}, {60, 50, 4}, {222, 206, 4}};
    for (auto& [x, y, radius] : stars) p.circle(x, y, radius);
}

static void pot(Canvas& p) {
    p.slope(0, SIDE, 0xFFD6A5, 0xF28482);
    p.colour(0xFFFFFF, 0.7);
    for (int x : {96, 128, 160}) p.oval(x, 62, 14, 52, 0.2);
    p.colour(0x3D405B);
    p.round(50, 120, 156, 92, 30);
    p.round(34, 130, 188, 22, 10);
    p.colour(0xF2CC8F);
    p.oval(128, 118, 150, 26);
    p.colour(0x81B29A);
    for (int x : {92, 126, 160}) p.circle(x, 114, 8);
}

static void brackets(Canvas& p) {
    p.slope(0, SIDE, 0x2B2D42, 0x11131F);
    p.colour(0x6EE7B7);
    p.text(128, 126, 116, "{ }", true);
    p.colour(0xFFFFFF, 0.85);
    p.round(92, 196, 72, 10, 5);
}

static void leaf(Canvas& p) {
    p.slope(0, SIDE, 0xE9F5DB, 0xA7C957);
    p.colour(0x386641);
    p.oval(104, 112, 62, 128, -0.7);
    p.oval(158, 128, 54, 112, 0.7);
    p.colour(0xBC6C25);
    p.round(66, 176, 124, 54, 14);
}

std::string emblem(int kind) {
    Canvas p(SIDE, SIDE);
    static void (*const all[])(Canvas&) = {boat, moon, pot, brackets, leaf};
    // The 5 must match the length of the array, whose order decides which kind gets which picture:
    // 7 gives pot.
    all[unsigned(kind) % 5](p);
    return p.png();
}

} // namespace standin
