// Icons, cards and circles return frame after frame. Turning a path into pixels is the costly part, so the resulting
// mask is kept, and filled with the present colour. Its key is the path's form and its place within a pixel.
#include "platform/internal.h"
#include "platform/kept.h"

#include <cmath>

using namespace Gdiplus;

namespace {

struct Mask {
    cairo_surface_t* surface = nullptr; // null if the shape was drawn only once so far, or is too large to keep
    int x = 0, y = 0;
    size_t bytes = 0;
    bool tried = false;
    ~Mask() { cairo_surface_destroy(surface); }
};
struct Masks : QvKept<std::unordered_map<std::string, Mask>> {
    Masks() : QvKept(4000, 8 << 20) {}
};
constexpr double kMaxPixels = 1 << 16;

// Where the path's own pixel (0, 0) lies on the surface, and the transform relative to it.
struct Place {
    int x, y;
    cairo_matrix_t m;
};

class Key {
public:
    explicit Key(std::string& to) : to_(to) { to_.clear(); }
    template <typename T>
    void add(const T& v) {
        to_.append(reinterpret_cast<const char*>(&v), sizeof v);
    }
    void addFraction(double v) { add(int32_t(std::lround(v * 256))); } // cairo isn't more exact
private:
    std::string& to_;
};

int pointsOf(const GraphicsPath::Op& op) {          // how many values move with the path; sizes and angles follow them
    constexpr int values[] = {2, 2, 6, 0, 2, 2, 2}; // by OpType, see path.cpp
    return values[op.type];
}

// Writes the shape's key. Returns false if a coordinate is outside any surface, or not a number: hence `!(... < ...)`.
bool describe(const GraphicsPath& path, const Pen* pen, Place& at, Key key) {
    const cairo_matrix_t& m = at.m;
    if (!(std::abs(m.x0) < 1e5 && std::abs(m.y0) < 1e5)) return false;
    at.x = int(std::floor(m.x0));
    at.y = int(std::floor(m.y0));
    bool moves = m.xx == 1 && m.yy == 1 && m.xy == 0 && m.yx == 0; // then the key is the same elsewhere on the surface
    if (moves) {
        const REAL* first = path.ops[0].v;
        if (!(std::abs(first[0]) < 1e5f && std::abs(first[1]) < 1e5f)) return false;
        at.x += int(std::floor(first[0]));
        at.y += int(std::floor(first[1]));
    } else {
        for (double v : {m.xx, m.yx, m.xy, m.yy}) key.add(v);
    }
    at.m.x0 -= at.x;
    at.m.y0 -= at.y;
    key.addFraction(moves ? 0 : at.m.x0);
    key.addFraction(moves ? 0 : at.m.y0);
    key.add(uint8_t(path.fillMode));
    for (const GraphicsPath::Op& op : path.ops) {
        key.add(uint8_t(op.type));
        if (op.type == 3) continue; // Close has no values
        int points = moves ? pointsOf(op) : 0;
        for (int i = 0; i < points; i++) {
            if (!(std::abs(op.v[i]) < 1e5f)) return false;
            key.addFraction(op.v[i] + (i % 2 ? at.m.y0 : at.m.x0));
        }
        for (int i = points; i < 7; i++) key.add(op.v[i]);
    }
    if (!pen) return true;
    key.add(pen->width);
    for (int v : {int(pen->lineJoin), int(pen->lineCap), int(pen->dashCap), int(pen->dashStyle)}) key.add(uint8_t(v));
    return true;
}

void trace(cairo_t* cr, const GraphicsPath& path, const Pen* pen) {
    if (pen) pen->apply(cr);
    path.replay(cr);
}

// Makes the mask, unless it would be too large, or its size is not a number. Cairo gives the extents in the path's own
// units, and the transform may turn the path: so all four corners are converted.
void make(Mask& mask, const GraphicsPath& path, const Pen* pen, const cairo_matrix_t& m) {
    cairo_surface_t* probe = cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1);
    cairo_t* cr = cairo_create(probe);
    cairo_set_matrix(cr, &m);
    trace(cr, path, pen);
    double x[2], y[2], l = 1e9, t = 1e9, r = -1e9, b = -1e9;
    (pen ? cairo_stroke_extents : cairo_fill_extents)(cr, &x[0], &y[0], &x[1], &y[1]);
    for (int corner = 0; corner < 4; corner++) {
        double cx = x[corner & 1], cy = y[corner >> 1];
        cairo_user_to_device(cr, &cx, &cy);
        l = std::min(l, cx);
        t = std::min(t, cy);
        r = std::max(r, cx);
        b = std::max(b, cy);
    }
    cairo_destroy(cr);
    cairo_surface_destroy(probe);
    if (!((r - l + 2) * (b - t + 2) <= kMaxPixels)) return;

    mask.x = int(std::floor(l)) - 1;
    mask.y = int(std::floor(t)) - 1;
    mask.surface =
        cairo_image_surface_create(CAIRO_FORMAT_A8, int(std::ceil(r)) + 1 - mask.x, int(std::ceil(b)) + 1 - mask.y);
    cr = cairo_create(mask.surface);
    cairo_translate(cr, -mask.x, -mask.y);
    cairo_transform(cr, &m);
    cairo_set_antialias(cr, CAIRO_ANTIALIAS_GOOD);
    trace(cr, path, pen);
    cairo_set_source_rgb(cr, 0, 0, 0);
    if (pen) cairo_stroke(cr);
    else cairo_fill(cr);
    cairo_destroy(cr);
}

} // namespace

bool qv_drawShape(cairo_t* cr, const GraphicsPath& path, const Brush* brush, const Pen* pen) {
    if (path.ops.empty() || cairo_get_antialias(cr) != CAIRO_ANTIALIAS_GOOD) return false;
    if (!pen && path.ops.size() == 1 && path.ops[0].type == 5) return false; // cairo draws rectangles quickly
    Place at;
    cairo_get_matrix(cr, &at.m);
    thread_local std::string key;
    if (!describe(path, pen, at, Key(key))) return false;
    Masks& masks = qv_perThread<Masks>();
    Mask* mask = masks.find(key);
    if (!mask) { // kept from the second time on: shapes that move or grow never return
        masks.add(key);
        return false;
    }
    if (!mask->tried) {
        mask->tried = true;
        make(*mask, path, pen, at.m);
        if (mask->surface)
            masks.grew(*mask, size_t(cairo_image_surface_get_stride(mask->surface)) *
                                  size_t(cairo_image_surface_get_height(mask->surface)));
    }
    if (!mask->surface) return false;
    if (pen) pen->apply(cr);
    else brush->apply(cr);
    cairo_identity_matrix(cr);
    cairo_mask_surface(cr, mask->surface, at.x + mask->x, at.y + mask->y);
    return true;
}
