// Turns laid-out text into pixels. Glyphs are placed to a quarter of a pixel; cairo's own text drawing would put each
// on a whole one. Each thread keeps the glyphs that it has drawn.
#include "platform/internal.h"

#include <cmath>
#include <fontconfig/fontconfig.h>
#include <pango/pangofc-font.h>

namespace {

// Must stay a power of two, because addRun() takes the phase with the mask kPhases - 1.
constexpr int kPhases = 4; // a glyph is kept for each quarter of a pixel at which it is placed
// Checked only when make() starts, so a single text may push the store beyond it.
constexpr size_t kMaxGlyphBytes = 8 << 20;

// A glyph without visible pixels keeps w at 0. It is stored all the same, so that its outline is
// not traced again.
struct Glyph {
    int left = 0, top = 0, w = 0, h = 0; // left, top: from its origin on the baseline
    int stride = 0;
    std::vector<uint8_t> pixels;
};

struct Face {
    bool shapes = true;                         // scalable outlines without colours of their own
    std::unordered_map<uint32_t, Glyph> glyphs; // by number and quarter of a pixel
};

struct GlyphStore {
    // The key is the font's address. The reference keeps that address from being reused for
    // another font while its glyphs are still here.
    std::unordered_map<PangoFont*, Face> faces; // each holds a reference
    size_t bytes = 0;
    // Every Glyph pointer taken from the store dangles after this, so it must not run while a
    // Placer is in use.
    void clear() {
        for (auto& [font, face] : faces) g_object_unref(font);
        faces.clear();
        bytes = 0;
    }
    ~GlyphStore() { clear(); }
};

// Finds the font's entry or makes it. The result stays valid while other fonts are added, because
// an unordered_map does not move its elements.
Face& faceOf(GlyphStore& store, PangoFont* font) {
    auto [it, isNew] = store.faces.try_emplace(font);
    if (isNew) {
        g_object_ref(font);
        FcPattern* p = pango_fc_font_get_pattern(PANGO_FC_FONT(font));
        // FcPatternGetBool() leaves the value alone if the pattern lacks the property, so such a
        // font counts as having outlines and no colours.
        FcBool colour = FcFalse, outline = FcTrue;
        FcPatternGetBool(p, FC_COLOR, 0, &colour);
        FcPatternGetBool(p, FC_OUTLINE, 0, &outline);
        it->second.shapes = outline && !colour;
    }
    return it->second;
}

// Fills the outline with cairo. Freetype can't be asked directly: all threads share its font files, under cairo's lock.
Glyph rasterise(cairo_scaled_font_t* font, uint32_t number, int phase) {
    Glyph g;
    auto trace = [&](cairo_surface_t* on) { // first to measure the outline, then to fill it
        cairo_t* cr = cairo_create(on);
        // On the first call left and top are still 0, so the extents are measured from the glyph's
        // origin. On the second they move the outline so that its box begins at the bitmap's
        // corner.
        cairo_glyph_t at{number, phase / double(kPhases) - g.left, double(-g.top)};
        cairo_set_scaled_font(cr, font);
        cairo_glyph_path(cr, &at, 1);
        // The context holds its own reference, so the surface lives until cairo_destroy(cr).
        cairo_surface_destroy(on);
        return cr;
    };
    cairo_t* cr = trace(cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1));
    double l, t, r, b;
    cairo_path_extents(cr, &l, &t, &r, &b);
    cairo_destroy(cr);
    if (!(l < r && t < b && r - l < 4096 && b - t < 4096)) return g; // a blank, or far too large
    // Rounded outwards, so that partly covered pixels at the edges are kept: an outline from -0.3
    // to 5.2 gives left -1 and w 7.
    g.left = int(std::floor(l));
    g.top = int(std::floor(t));
    g.w = int(std::ceil(r)) - g.left;
    g.h = int(std::ceil(b)) - g.top;
    g.stride = cairo_format_stride_for_width(CAIRO_FORMAT_A8, g.w);
    g.pixels.resize(size_t(g.stride) * size_t(g.h));
    // Cairo draws straight into the vector, which must not be resized before the context is
    // destroyed. resize() has filled it with zeros, which means no coverage.
    cr = trace(cairo_image_surface_create_for_data(g.pixels.data(), CAIRO_FORMAT_A8, g.w, g.h, g.stride));
    cairo_fill(cr);
    cairo_destroy(cr);
    return g;
}

// One glyph at its place: x and y are the bitmap's top left corner in pixels, counted from the
// layout's origin. The glyph belongs to the store.
struct Placed {
    const Glyph* glyph;
    int x, y;
};
struct Special { // a run that pango draws: emoji, fonts without outlines, missing characters
    PangoGlyphItem* run;
    double x, y;
    bool colours;
    RECT r;
};

// Widens `all` to include r. Empty rectangles are skipped, and an empty `all` is replaced rather
// than joined, since otherwise the point 0,0 would always be part of the result.
void add(RECT& all, const RECT& r) {
    if (r.left >= r.right || r.top >= r.bottom) return;
    if (all.left >= all.right) all = r;
    else
        all = {std::min(all.left, r.left), std::min(all.top, r.top), std::max(all.right, r.right),
               std::max(all.bottom, r.bottom)};
}

// Collects everything that a layout shows before a pixel is drawn, because the size of the picture
// is known only after the last line.
struct Placer {
    GlyphStore& store;
    std::vector<Placed> glyphs;
    std::vector<Special> specials;
    std::vector<RECT> lines; // underlines
    RECT all;

    void addRun(PangoGlyphItem* run, int x, int baseline) { // in pango units
        PangoFont* font = run->item->analysis.font;
        if (!font) return;
        Face& face = faceOf(store, font);
        PangoGlyphString* gs = run->glyphs;
        bool plain = face.shapes; // and no character is missing
        // One missing character is enough to hand the whole run to pango.
        for (int i = 0; i < gs->num_glyphs && plain; i++)
            plain = !(gs->glyphs[i].glyph & PANGO_GLYPH_UNKNOWN_FLAG) || gs->glyphs[i].glyph == PANGO_GLYPH_EMPTY;
        if (!plain) return addSpecial(run, x, baseline, !face.shapes);

        cairo_scaled_font_t* scaled = pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(font));
        for (int i = 0; i < gs->num_glyphs; i++) {
            const PangoGlyphInfo& info = gs->glyphs[i];
            if (info.glyph != PANGO_GLYPH_EMPTY) {
                double at = double(x + info.geometry.x_offset) / PANGO_SCALE;
                // Rounds to the nearest quarter: 10.3 gives 41 quarters, so phase 1 and pixel 10,
                // which is 10.25. The mask also works left of the origin: -0.3 gives -1 quarter,
                // so phase 3 and pixel -1, which is -0.25.
                int quarters = int(std::floor(at * kPhases + 0.5)), phase = quarters & (kPhases - 1);
                // Later insertions do not move the glyph, so its address can go into `glyphs`.
                auto [it, isNew] = face.glyphs.try_emplace(info.glyph * kPhases + phase);
                Glyph& g = it->second;
                if (isNew) {
                    g = rasterise(scaled, info.glyph, phase);
                    store.bytes += g.pixels.size() + sizeof(Glyph);
                }
                int gx = (quarters - phase) / kPhases + g.left;
                // Only the horizontal place has quarters; vertically a glyph goes to the nearest
                // whole pixel.
                int gy = int(std::lround(double(baseline + info.geometry.y_offset) / PANGO_SCALE)) + g.top;
                if (g.w) glyphs.push_back({&g, gx, gy});
                add(all, {gx, gy, gx + g.w, gy + g.h});
            }
            // Added up in pango units, so that the rounding of one glyph does not shift those
            // after it.
            x += info.geometry.width;
        }
    }

    // Only notes the run and the area it needs; make() draws it once the surfaces exist. Its
    // origin is rounded to whole pixels.
    void addSpecial(PangoGlyphItem* run, int x, int baseline, bool colours) {
        PangoRectangle ink;
        pango_glyph_string_extents(run->glyphs, run->item->analysis.font, &ink, nullptr);
        pango_extents_to_pixels(&ink, nullptr);
        Special s{run, std::round(double(x) / PANGO_SCALE), std::round(double(baseline) / PANGO_SCALE), colours, {}};
        int l = int(s.x) + ink.x - 1, t = int(s.y) + ink.y - 1; // a pixel to spare on each side
        s.r = {l, t, l + ink.width + 2, t + ink.height + 2};
        specials.push_back(s);
        add(all, s.r);
    }
};

// Adds the part of a glyph that lies inside r to the mask, whose first pixel is at r.left, r.top.
void blit(uint8_t* to, int stride, const RECT& r, const Placed& p) {
    int x0 = std::max(p.x, r.left), x1 = std::min(p.x + p.glyph->w, r.right);
    int y0 = std::max(p.y, r.top), y1 = std::min(p.y + p.glyph->h, r.bottom);
    for (int y = y0; y < y1; y++) {
        const uint8_t* from = p.glyph->pixels.data() + size_t(y - p.y) * size_t(p.glyph->stride) + size_t(x0 - p.x);
        uint8_t* row = to + ptrdiff_t(y - r.top) * stride + (x0 - r.left);
        // Two coverages of 128 give 128 + 128 - 64 = 192. The sum can't exceed 255.
        for (int i = 0; i < x1 - x0; i++) // where glyphs overlap, both count
            row[i] = row[i] ? uint8_t(row[i] + from[i] - row[i] * from[i] / 255) : from[i];
    }
}

} // namespace

QvTextPicture::~QvTextPicture() {
    cairo_surface_destroy(mask);
    cairo_surface_destroy(colours);
}

// Works in two steps: it places all the runs and underlines, then draws them into surfaces just
// large enough for what is inside `limit`. Afterwards r tells where these lie relative to the
// layout's origin. If nothing is visible, no surface is made.
void QvTextPicture::make(PangoLayout* layout, bool underline, const RECT* limit, const qv::Font* even) {
    GlyphStore& store = qv_perThread<GlyphStore>();
    if (store.bytes > kMaxGlyphBytes) store.clear();
    Placer placer{store, {}, {}, {}, {}};
    PangoLayoutIter* it = pango_layout_get_iter(layout);
    int number = -1;
    do {
        PangoRectangle line;
        pango_layout_iter_get_line_extents(it, nullptr, &line);
        int baseline = pango_layout_iter_get_baseline(it), x = line.x;
        if (even) {
            // Lines are put at multiples of the font's height instead of where pango has them:
            // with a height of 20, the third begins at 40 pixels. The number must rise before the
            // test below, since skipped lines count too.
            line.y = ++number * even->height * PANGO_SCALE;
            baseline = line.y + even->ascent * PANGO_SCALE;
        }
        // Tall letters may reach a little beyond their line.
        if (limit &&
            (PANGO_PIXELS(line.y - line.height) > limit->bottom || PANGO_PIXELS(line.y + 2 * line.height) < limit->top))
            continue;
        for (GSList* l = pango_layout_iter_get_line_readonly(it)->runs; l; l = l->next) {
            auto* run = static_cast<PangoGlyphItem*>(l->data);
            placer.addRun(run, x, baseline);
            x += pango_glyph_string_get_width(run->glyphs);
        }
        if (underline && line.width > 0) {
            int thick = std::max(1, PANGO_PIXELS(line.height) / 18);
            int left = PANGO_PIXELS(line.x), top = PANGO_PIXELS(baseline) + 1 + thick / 2;
            placer.lines.push_back({left, top, left + PANGO_PIXELS(line.width), top + thick});
            add(placer.all, placer.lines.back());
        }
    } while (pango_layout_iter_next_line(it));

    r = placer.all;
    if (limit && !IntersectRect(&r, &placer.all, limit)) r = {};
    if (r.left < r.right) {
        mask = cairo_image_surface_create(CAIRO_FORMAT_A8, r.right - r.left, r.bottom - r.top);
        uint8_t* to = cairo_image_surface_get_data(mask);
        int stride = cairo_image_surface_get_stride(mask);
        // There is no data if the surface could not be created.
        if (to) {
            for (const Placed& p : placer.glyphs) blit(to, stride, r, p);
            // blit() writes past cairo, which has to be told before it draws on the same surface.
            cairo_surface_mark_dirty(mask);
        }
        // Lets the drawing below use the layout's coordinates, although the surface begins at r.
        auto on = [&](cairo_surface_t* s) {
            cairo_t* cr = cairo_create(s);
            cairo_translate(cr, -r.left, -r.top);
            return cr;
        };
        if (!placer.lines.empty()) {
            cairo_t* cr = on(mask);
            for (const RECT& l : placer.lines) cairo_rectangle(cr, l.left, l.top, l.right - l.left, l.bottom - l.top);
            cairo_fill(cr);
            cairo_destroy(cr);
        }
        // The runs still belong to the layout, which must not change before they are drawn.
        for (const Special& s : placer.specials) {
            // Made at the first coloured run, so that ordinary text needs only the mask.
            if (s.colours && !colours)
                colours = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, r.right - r.left, r.bottom - r.top);
            cairo_t* cr = on(s.colours ? colours : mask);
            cairo_move_to(cr, s.x, s.y);
            pango_cairo_show_glyph_string(cr, s.run->item->analysis.font, s.run->glyphs);
            cairo_destroy(cr);
        }
    }
    pango_layout_iter_free(it);
}

// The mask holds coverage alone and takes the colour c here, while coloured glyphs keep their own.
// x and y are the place of the layout's origin.
void QvTextPicture::draw(cairo_t* cr, int x, int y, COLORREF c) const {
    if (mask) {
        qv_source(cr, c);
        cairo_mask_surface(cr, mask, x + r.left, y + r.top);
    }
    if (colours) {
        cairo_set_source_surface(cr, colours, x + r.left, y + r.top);
        cairo_paint(cr);
    }
}

// True if the transformation only moves things by whole pixels. Under any other, the finished
// glyph bitmaps would have to be resampled.
bool qv_wholePixels(cairo_t* cr) {
    cairo_matrix_t m;
    cairo_get_matrix(cr, &m);
    return m.xx == 1 && m.yy == 1 && m.xy == 0 && m.yx == 0 && m.x0 == std::floor(m.x0) && m.y0 == std::floor(m.y0);
}

void qv_showLayout(cairo_t* cr, PangoLayout* layout, double x, double y, COLORREF c, bool underline,
                   const qv::Font* even) {
    if (qv_wholePixels(cr)) {
        double l, t, r, b;
        cairo_clip_extents(cr, &l, &t, &r, &b);
        int px = int(std::lround(x)), py = int(std::lround(y));
        // The clip as seen from the layout: if it begins at 100 and the text at 30, the limit
        // begins at 70. Lines outside are then not even placed.
        RECT limit{int(l) - px, int(t) - py, int(r) - px, int(b) - py};
        QvTextPicture picture;
        picture.make(layout, underline, &limit, even);
        picture.draw(cr, px, py, c);
        return;
    }
    // Scaled, rotated or shifted by a fraction, the text is left to pango, which draws it under
    // the current transformation.
    qv_source(cr, c);
    cairo_move_to(cr, x, y);
    pango_cairo_show_layout(cr, layout);
}
