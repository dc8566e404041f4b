// Device contexts, GDI objects and block transfers on cairo.
#include "platform/internal.h"

#include <cmath>

namespace {

// One origin serves all device contexts: SetBrushOrgEx ignores its HDC, and FillRect reads the
// value only for brushes with a pattern.
POINT g_brushOrg;

// False for a surface that cairo could not make, which would put the whole context into its error state.
bool usable(cairo_surface_t* s) { return s && cairo_surface_status(s) == CAIRO_STATUS_SUCCESS; }

} // namespace

// Pixel (0, 0) of `from` lands on (x, y), so negative values pick a part further inside it. The
// operator replaces alpha too, and what `from` doesn't cover in `to` becomes transparent.
void qv_copyPixels(cairo_surface_t* to, cairo_surface_t* from, int x, int y) {
    if (!usable(from)) return;
    cairo_t* cr = cairo_create(to);
    cairo_set_operator(cr, CAIRO_OPERATOR_SOURCE);
    cairo_set_source_surface(cr, from, x, y);
    cairo_paint(cr);
    cairo_destroy(cr);
}

// --- Objects ----------------------------------------------------------------------------------------------------

namespace qv {
Bitmap::Bitmap(int w, int h) : QvGdi(bitmap), width(std::max(w, 1)), height(std::max(h, 1)) {
    surface = qv_newFrame(width, height);
}
Bitmap::~Bitmap() { cairo_surface_destroy(surface); }
// The pattern is the brush's own copy, made in CreatePatternBrush, and null in other brushes.
Brush::~Brush() { delete pattern; }
Icon::~Icon() { cairo_surface_destroy(surface); }
} // namespace qv

HBITMAP CreateCompatibleBitmap(HDC, int w, int h) { return new qv::Bitmap(w, h); }

HBRUSH CreateSolidBrush(COLORREF c) { return new qv::Brush(c); }

HBRUSH CreatePatternBrush(HBITMAP bitmap) {
    if (!bitmap || bitmap->kind != QvGdi::bitmap) return nullptr;
    auto* from = static_cast<qv::Bitmap*>(bitmap);
    auto* brush = new qv::Brush;
    brush->pattern = new qv::Bitmap(from->width, from->height);
    qv_copyPixels(brush->pattern->surface, from->surface);
    return brush;
}

HGDIOBJ GetStockObject(int id) {
    auto make = [](bool dcColour) {
        auto* b = new qv::Brush;
        b->stock = 1;
        b->useDcColor = dcColour;
        b->isNull = !dcColour;
        return b;
    };
    // Made once and shared. Any id but DC_BRUSH gets the null brush, with which FillRect paints
    // nothing.
    static qv::Brush *dcBrush = make(true), *nullBrush = make(false);
    return id == DC_BRUSH ? dcBrush : nullBrush;
}

BOOL DeleteObject(HGDIOBJ obj) {
    if (!obj || obj->stock) return TRUE;
    // Must come before the delete, as the kept texts belong to this font. Device contexts hold
    // plain pointers as well: select another object before deleting one that is in use.
    if (obj->kind == QvGdi::font) qv_forgetFont(static_cast<qv::Font*>(obj));
    delete obj;
    return TRUE;
}

// --- Device contexts --------------------------------------------------------------------------------------------

void QvDC::bind(cairo_surface_t* target, int x, int y, RECT clip) {
    // The states saved by SaveDC go away with the old context, hence the depth of 0 below.
    if (cr) cairo_destroy(cr);
    surface = target;
    originX = x;
    originY = y;
    saveDepth = 0;
    cr = cairo_create(surface);
    // The clip is set before the translation and so counts in the target's pixels. Afterwards,
    // with an origin of (10, 20), drawing at (0, 0) reaches pixel (10, 20).
    cairo_rectangle(cr, clip.left, clip.top, clip.right - clip.left, clip.bottom - clip.top);
    cairo_clip(cr);
    cairo_translate(cr, originX, originY);
}

HDC CreateCompatibleDC(HDC) {
    auto* dc = new QvDC;
    dc->memory = 1;
    // Gives cairo something to draw on until SelectObject brings a real bitmap. DeleteDC frees
    // this one, never the selected one.
    dc->bitmap = dc->ownBitmap = new qv::Bitmap(1, 1);
    dc->font = qv::defaultFont();
    dc->bind(dc->bitmap->surface, 0, 0, {0, 0, 1, 1});
    return dc;
}

BOOL DeleteDC(HDC dc) {
    if (!dc) return FALSE;
    if (dc->cr) cairo_destroy(dc->cr);
    delete dc->ownBitmap;
    delete dc;
    return TRUE;
}

HDC qv_screenDC() {
    struct Screen {
        QvDC* dc = CreateCompatibleDC(nullptr);
        ~Screen() { DeleteDC(dc); }
    };
    return qv_perThread<Screen>().dc;
}

HGDIOBJ SelectObject(HDC dc, HGDIOBJ obj) {
    if (!dc || !obj) return nullptr;
    if (obj->kind == QvGdi::bitmap && dc->memory) {
        auto* before = dc->bitmap;
        auto* b = dc->bitmap = static_cast<qv::Bitmap*>(obj);
        // Starts over with a new cairo context: clips and saved states are lost, while the font
        // and the colours stay.
        dc->bind(b->surface, 0, 0, {0, 0, b->width, b->height});
        return before;
    }
    if (obj->kind == QvGdi::font) {
        auto* before = dc->font;
        dc->font = static_cast<qv::Font*>(obj);
        return before;
    }
    return obj; // brushes are passed to each call instead
}

// Saves cairo's state, such as the clip, but not the font, colours or background mode, which are
// fields of the DC. The result is the level to pass to RestoreDC.
int SaveDC(HDC dc) {
    cairo_save(dc->cr);
    return ++dc->saveDepth;
}

BOOL RestoreDC(HDC dc, int level) {
    if (level < 0) level = dc->saveDepth + 1 + level; // -1: the state saved last
    if (level > dc->saveDepth || dc->saveDepth <= 0) return TRUE;
    // Undoes the given level and all later ones. At depth 3, level -1 becomes 3 and one state is
    // restored; level 1 restores all three.
    for (int keep = std::max(level, 1) - 1; dc->saveDepth > keep; dc->saveDepth--) cairo_restore(dc->cr);
    return TRUE;
}

// Clips only shrink the visible part; RestoreDC or a new bind() widens it again.
void IntersectClipRect(HDC dc, int left, int top, int right, int bottom) {
    cairo_rectangle(dc->cr, left, top, right - left, bottom - top);
    cairo_clip(dc->cr);
}

COLORREF SetTextColor(HDC dc, COLORREF c) { return std::exchange(dc->textColor, c); }
COLORREF SetBkColor(HDC dc, COLORREF c) { return std::exchange(dc->bkColor, c); }
COLORREF SetDCBrushColor(HDC dc, COLORREF c) { return std::exchange(dc->dcBrushColor, c); }
int SetBkMode(HDC dc, int mode) { return std::exchange(dc->bkMode, mode); }
BOOL SetBrushOrgEx(HDC, int x, int y, POINT* old) {
    if (old) *old = g_brushOrg;
    g_brushOrg = {x, y};
    return TRUE;
}

// --- Painting ---------------------------------------------------------------------------------------------------

int FillRect(HDC dc, const RECT* r, HBRUSH handle) {
    if (!dc || !r || !handle) return FALSE;
    auto* brush = static_cast<qv::Brush*>(handle);
    if (brush->isNull) return TRUE;
    cairo_save(dc->cr);
    if (brush->pattern && usable(brush->pattern->surface)) {
        // The origin shifts the tiles: with a pattern 8 pixels wide and an origin of 3, tiles
        // begin at -5, 3, 11 and so on.
        cairo_set_source_surface(dc->cr, brush->pattern->surface, g_brushOrg.x, g_brushOrg.y);
        cairo_pattern_set_extend(cairo_get_source(dc->cr), CAIRO_EXTEND_REPEAT);
    } else {
        qv_source(dc->cr, brush->useDcColor ? dc->dcBrushColor : brush->color);
    }
    cairo_set_operator(dc->cr, CAIRO_OPERATOR_SOURCE);
    cairo_rectangle(dc->cr, r->left, r->top, r->right - r->left, r->bottom - r->top);
    cairo_fill(dc->cr);
    cairo_restore(dc->cr);
    return TRUE;
}

BOOL BitBlt(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy, DWORD) {
    if (!dst || !src || w <= 0 || h <= 0 || !usable(src->surface)) return FALSE;
    cairo_surface_flush(src->surface);
    cairo_save(dst->cr);
    // From the DC's coordinates to the surface's pixels. With sx = 5 and an origin of 10, left is
    // 15; for x = 100 the picture is then shifted by 85, which puts its pixel 15 at 100.
    int left = sx + src->originX, top = sy + src->originY;
    if (src->surface == dst->surface) { // scrolling: cairo would copy what it has just written
        // The part goes through a bitmap of its own, where (left, top) becomes (0, 0).
        qv::Bitmap part(w, h);
        qv_copyPixels(part.surface, src->surface, -left, -top);
        cairo_set_source_surface(dst->cr, part.surface, x, y);
    } else {
        cairo_set_source_surface(dst->cr, src->surface, x - left, y - top);
    }
    cairo_set_operator(dst->cr, CAIRO_OPERATOR_SOURCE);
    cairo_rectangle(dst->cr, x, y, w, h);
    cairo_clip(dst->cr);
    cairo_paint(dst->cr);
    cairo_restore(dst->cr);
    return TRUE;
}

BOOL AlphaBlend(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy, int sw, int sh, BYTE opacity) {
    if (!dst || !src || w <= 0 || h <= 0 || sw <= 0 || sh <= 0 || !usable(src->surface)) return FALSE;
    cairo_surface_flush(src->surface);
    cairo_save(dst->cr);
    cairo_rectangle(dst->cr, x, y, w, h);
    cairo_clip(dst->cr);
    cairo_translate(dst->cr, x, y);
    cairo_scale(dst->cr, double(w) / sw, double(h) / sh);
    // Set after the scaling, so that the offsets count in source pixels: with w = 40 and sw = 20,
    // each covers two pixels of the target.
    cairo_set_source_surface(dst->cr, src->surface, -sx - src->originX, -sy - src->originY);
    cairo_pattern_t* p = cairo_get_source(dst->cr);
    // One pixel becomes a block of one colour, without a gradient towards its neighbours.
    if (sw == 1 && sh == 1) cairo_pattern_set_filter(p, CAIRO_FILTER_NEAREST);
    // Without this, scaling would blend the picture's edge pixels with the transparency around
    // them, and the borders would fade.
    cairo_pattern_set_extend(p, CAIRO_EXTEND_PAD);
    // Blends over what is there, unlike BitBlt. The opacity multiplies the source's own alpha; 255
    // leaves it as it is.
    cairo_paint_with_alpha(dst->cr, opacity / 255.0);
    cairo_restore(dst->cr);
    return TRUE;
}
