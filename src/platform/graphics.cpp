// Gdiplus::Graphics on cairo: state, clips and shapes. Its functions for drawing pictures are in image.cpp.
#include "platform/internal.h"

#include <cmath>

namespace Gdiplus {

namespace {

void source(cairo_t* cr, const Color& c) {
    cairo_set_source_rgba(cr, c.GetR() / 255.0, c.GetG() / 255.0, c.GetB() / 255.0, c.GetA() / 255.0);
}

// Drops any path left in the context first, or the next fill or clip would include it.
void rectangle(cairo_t* cr, double x, double y, double w, double h) {
    cairo_new_path(cr);
    cairo_rectangle(cr, x, y, w, h);
}

} // namespace

// --- Brushes and pens -------------------------------------------------------------------------------------------

void SolidBrush::apply(cairo_t* cr) const { source(cr, color); }

// Copies both arrays at the same length, which apply() relies on when it uses one index for the
// two. Wrong arguments leave the old colours in place.
Status LinearGradientBrush::SetInterpolationColors(const Color* c, const REAL* at, int count) {
    if (!c || !at || count < 2) return InvalidParameter;
    colors.assign(c, c + count);
    positions.assign(at, at + count);
    return Ok;
}

void LinearGradientBrush::apply(cairo_t* cr) const {
    cairo_pattern_t* p = cairo_pattern_create_linear(from.X, from.Y, to.X, to.Y);
    for (size_t i = 0; i < colors.size(); i++) {
        const Color& c = colors[i];
        cairo_pattern_add_color_stop_rgba(p, positions[i], c.GetR() / 255.0, c.GetG() / 255.0, c.GetB() / 255.0,
                                          c.GetA() / 255.0);
    }
    // Beyond the two end points, the first and the last colour go on.
    cairo_pattern_set_extend(p, CAIRO_EXTEND_PAD);
    cairo_set_source(cr, p);
    // The context keeps its own reference to the pattern.
    cairo_pattern_destroy(p);
}

// Changes the source, width, join, cap and dashes of the context and does not put them back, so
// callers save the state around it. A brush takes precedence over the colour.
void Pen::apply(cairo_t* cr) const {
    if (brush) brush->apply(cr);
    else source(cr, color);
    cairo_set_line_width(cr, std::max(width, 0.01f));
    cairo_set_line_join(cr, lineJoin == LineJoinRound ? CAIRO_LINE_JOIN_ROUND : CAIRO_LINE_JOIN_MITER);
    // Cairo has one cap for the ends and the dashes.
    const bool roundDashes = dashCap == DashCapRound;
    cairo_set_line_cap(cr, lineCap == LineCapRound || roundDashes ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_BUTT);
    const double on = std::max(width, 0.01f); // dashes of length 0 would put cairo into its error state
    // With round caps, a dash of almost no length is a dot.
    const double dash[] = {roundDashes ? 0.01 : 3 * on, roundDashes ? 2 * on : 3 * on};
    // With a width of 2, plain dashes are 6 long and 6 apart. Round ones are 0.01 long every 4.01,
    // and their caps make them dots 2 wide. A count of 0 turns dashes off.
    cairo_set_dash(cr, dash, dashStyle == DashStyleDash ? 2 : 0, 0);
}

// --- State ------------------------------------------------------------------------------------------------------

Graphics::Graphics(HDC target) : dc(target) {
    if (!dc || !dc->cr) return;
    cr = cairo_reference(dc->cr); // SelectObject may replace the device context's cairo_t before this ends
    // Undone by the destructor, so that clips, transformations and modes set here do not stay in
    // the device context.
    cairo_save(cr);
    cairo_set_antialias(cr, CAIRO_ANTIALIAS_NONE);
}

Graphics::Graphics(Image* target) : onImage(1), image(target) {
    if (!image || !image->surface) return;
    // Counts the objects that are drawing on the image. The destructor lowers it again and raises
    // `changes`.
    image->drawers++;
    cr = cairo_create(image->surface);
    cairo_set_antialias(cr, CAIRO_ANTIALIAS_NONE);
}

Graphics::~Graphics() {
    if (!cr) return;
    if (onImage) {
        cairo_surface_flush(cairo_get_target(cr));
        image->drawers--;
        image->changes++;
    } else {
        // Also undoes each Save() that was not restored: with a depth of 2, there are three calls.
        for (int level = 0; level <= saveDepth; level++) cairo_restore(cr); // 0: saved by the constructor
    }
    cairo_destroy(cr);
}

Status Graphics::SetSmoothingMode(SmoothingMode mode) {
    bool smooth = mode == SmoothingModeHighQuality || mode == SmoothingModeAntiAlias;
    // This is part of cairo's state, so Restore() brings back the earlier mode as well.
    if (cr) cairo_set_antialias(cr, smooth ? CAIRO_ANTIALIAS_GOOD : CAIRO_ANTIALIAS_NONE);
    return Ok;
}

Status Graphics::Clear(const Color& c) {
    cairo_save(cr);
    source(cr, c);
    // Replaces the pixels instead of blending, so a transparent colour erases. The clip still
    // applies.
    cairo_set_operator(cr, CAIRO_OPERATOR_SOURCE);
    cairo_paint(cr);
    cairo_restore(cr);
    return Ok;
}

// The token is the new depth, which lets Restore() undo several levels at once.
UINT Graphics::Save() {
    cairo_save(cr);
    saves.push_back(++saveDepth);
    return UINT(saveDepth);
}

Status Graphics::Restore(UINT token) {
    int level = int(token);
    // This level has already been undone, perhaps together with an outer one.
    if (saveDepth < level) return Ok;
    // Goes back to the state before the Save() that gave the token: at depth 3, token 2 takes two
    // steps and leaves depth 1. Token 0 is treated as 1, so the state saved by the constructor is
    // never taken here.
    for (int keep = std::max(level, 1) - 1; saveDepth > keep; saveDepth--) cairo_restore(cr);
    while (!saves.empty() && saves.back() >= level) saves.pop_back();
    return Ok;
}

// Cairo can only narrow a clip, so the result is the overlap with the current one. Restore() is
// the way back to a larger clip.
Status Graphics::SetClip(const RectF& r) {
    rectangle(cr, r.X, r.Y, r.Width, r.Height);
    cairo_clip(cr);
    return Ok;
}

Status Graphics::SetClip(const GraphicsPath* path) {
    cairo_antialias_t before = cairo_get_antialias(cr);
    cairo_set_antialias(cr, CAIRO_ANTIALIAS_GOOD); // soft edges whatever the smoothing mode
    path->replay(cr);
    cairo_clip(cr);
    cairo_set_antialias(cr, before);
    return Ok;
}

// Like the scale and rotation below, this acts within the current transformation, so the order of
// the calls matters.
Status Graphics::TranslateTransform(REAL dx, REAL dy) {
    cairo_translate(cr, dx, dy);
    return Ok;
}

Status Graphics::ScaleTransform(REAL sx, REAL sy) {
    // An animation may begin with a scale of 0, which would put cairo into its error state.
    auto some = [](REAL s) { return std::abs(s) > 1e-4f ? s : 1e-4f; };
    // Tiny negative factors become 0.0001 too; larger ones keep their sign and mirror the drawing.
    cairo_scale(cr, some(sx), some(sy));
    return Ok;
}

Status Graphics::RotateTransform(REAL degrees) {
    // Cairo wants radians: 90 degrees become about 1.571.
    cairo_rotate(cr, degrees * M_PI / 180);
    return Ok;
}

void Graphics::Flush() {
    if (onImage && cr) cairo_surface_flush(cairo_get_target(cr));
}

// --- Shapes -----------------------------------------------------------------------------------------------------

Status Graphics::FillPath(const Brush* b, const GraphicsPath* path) {
    // The saved state keeps the brush from staying behind as the context's source.
    cairo_save(cr);
    // qv_drawShape() has the first try; cairo fills the path only if it returns false.
    if (!qv_drawShape(cr, *path, b, nullptr)) {
        b->apply(cr);
        path->replay(cr);
        cairo_fill(cr);
    }
    cairo_restore(cr);
    return Ok;
}

Status Graphics::DrawPath(const Pen* p, const GraphicsPath* path) {
    cairo_save(cr);
    // As in FillPath(), but with the pen in place of the brush.
    if (!qv_drawShape(cr, *path, nullptr, p)) {
        p->apply(cr);
        path->replay(cr);
        cairo_stroke(cr);
    }
    cairo_restore(cr);
    return Ok;
}

// Goes straight to cairo, without a GraphicsPath or qv_drawShape().
Status Graphics::FillRectangle(const Brush* b, REAL x, REAL y, REAL w, REAL h) {
    cairo_save(cr);
    b->apply(cr);
    rectangle(cr, x, y, w, h);
    cairo_fill(cr);
    cairo_restore(cr);
    return Ok;
}

// This and the functions below build a temporary path and leave the rest to FillPath() or
// DrawPath(), so that all these shapes are drawn in the same way.
Status Graphics::FillEllipse(const Brush* b, REAL x, REAL y, REAL w, REAL h) {
    GraphicsPath path;
    path.AddEllipse(x, y, w, h);
    return FillPath(b, &path);
}

Status Graphics::DrawEllipse(const Pen* p, REAL x, REAL y, REAL w, REAL h) {
    GraphicsPath path;
    path.AddEllipse(x, y, w, h);
    return DrawPath(p, &path);
}

Status Graphics::DrawLine(const Pen* p, REAL x1, REAL y1, REAL x2, REAL y2) {
    GraphicsPath path;
    path.AddLine(x1, y1, x2, y2);
    return DrawPath(p, &path);
}

Status Graphics::DrawLines(const Pen* p, const PointF* points, int count) {
    GraphicsPath path;
    path.AddLines(points, count);
    return DrawPath(p, &path);
}

Status Graphics::DrawArc(const Pen* p, REAL x, REAL y, REAL w, REAL h, REAL start, REAL sweep) {
    GraphicsPath path;
    path.AddArc(x, y, w, h, start, sweep);
    return DrawPath(p, &path);
}

Status Graphics::FillPolygon(const Brush* b, const PointF* points, int count) {
    GraphicsPath path;
    path.AddPolygon(points, count);
    return FillPath(b, &path);
}

} // namespace Gdiplus
