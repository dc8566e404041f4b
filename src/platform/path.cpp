// A path is stored as the calls that made it. They are repeated in cairo for each fill, stroke or clip.
#include "platform/internal.h"

#include <cmath>

namespace Gdiplus {

namespace {

// The type tells replay() how to read an op's numbers. Arc, Rectangle and Ellipse begin with a
// box: x, y, width, height.
enum OpType { Move, Line, Bezier, Close, Arc, Rectangle, Ellipse };

// Angles are measured on the unit circle, before it is stretched to the box.
void ellipseArc(cairo_t* cr, const REAL* box, double start, double sweep, bool connect) {
    // Scaling by zero would put the cairo context into an error state, and later drawing on it
    // would fail.
    if (box[2] <= 0 || box[3] <= 0) return;
    cairo_matrix_t m;
    cairo_get_matrix(cr, &m);
    if (!connect) cairo_new_sub_path(cr);
    // The unit circle is moved and stretched to fill the box: for {10, 10, 40, 20} the centre is
    // (30, 20) and the radii are 20 and 10, so angle 0 lies at (50, 20).
    cairo_translate(cr, box[0] + box[2] / 2.0, box[1] + box[3] / 2.0);
    cairo_scale(cr, box[2] / 2.0, box[3] / 2.0);
    (sweep >= 0 ? cairo_arc : cairo_arc_negative)(cr, 0, 0, 1, start * M_PI / 180, (start + sweep) * M_PI / 180);
    // The arc's points are already transformed, so it keeps its shape. A later stroke gets a pen
    // that isn't stretched.
    cairo_set_matrix(cr, &m);
}

// Moves `at` by the share k of the way that leads from `from` to `to`.
PointF bend(const PointF& at, const PointF& from, const PointF& to, REAL k) {
    return {at.X + (to.X - from.X) * k, at.Y + (to.Y - from.Y) * k};
}

} // namespace

// The first point of a figure becomes a Move, later ones a Line. So separate calls join up until
// something sets figureOpen to 0.
void GraphicsPath::lineTo(REAL x, REAL y) {
    ops.push_back({figureOpen ? Line : Move, {x, y}});
    figureOpen = 1;
}

Status GraphicsPath::AddLine(REAL x1, REAL y1, REAL x2, REAL y2) {
    lineTo(x1, y1);
    lineTo(x2, y2);
    return Ok;
}

Status GraphicsPath::AddLines(const PointF* points, int count) {
    for (int i = 0; i < count; i++) lineTo(points[i].X, points[i].Y);
    return Ok;
}

Status GraphicsPath::AddBezier(REAL x1, REAL y1, REAL x2, REAL y2, REAL x3, REAL y3, REAL x4, REAL y4) {
    lineTo(x1, y1);
    ops.push_back({Bezier, {x2, y2, x3, y3, x4, y4}});
    return Ok;
}

Status GraphicsPath::AddArc(REAL x, REAL y, REAL w, REAL h, REAL start, REAL sweep) {
    ops.push_back({Arc, {x, y, w, h, start, sweep, figureOpen ? 1.0f : 0.0f}}); // last: joined by a line
    figureOpen = 1;
    return Ok;
}

Status GraphicsPath::AddRectangle(const RectF& r) {
    ops.push_back({Rectangle, {r.X, r.Y, r.Width, r.Height}});
    figureOpen = 0;
    return Ok;
}

Status GraphicsPath::AddEllipse(REAL x, REAL y, REAL w, REAL h) {
    ops.push_back({Ellipse, {x, y, w, h}});
    figureOpen = 0;
    return Ok;
}

Status GraphicsPath::AddPolygon(const PointF* points, int count) {
    if (count < 2) return Ok;
    figureOpen = 0;
    AddLines(points, count);
    return CloseFigure();
}

// Cardinal splines: each point's tangent follows the line between its two neighbours. Bezier curves need a third of it.
Status GraphicsPath::AddCurve(const PointF* p, int count, REAL tension) {
    REAL k = tension / 3;
    for (int i = 0; i + 1 < count; i++) {
        // An end point stands in for its missing neighbour. With (0,0), (30,0), (60,30) and
        // tension 0.5, k is 1/6: the first piece gets a = (5,0) and b = (20,-5).
        PointF a = bend(p[i], p[std::max(i - 1, 0)], p[i + 1], k);
        PointF b = bend(p[i + 1], p[std::min(i + 2, count - 1)], p[i], k);
        AddBezier(p[i].X, p[i].Y, a.X, a.Y, b.X, b.Y, p[i + 1].X, p[i + 1].Y);
    }
    return Ok;
}

Status GraphicsPath::AddClosedCurve(const PointF* p, int n, REAL tension) {
    figureOpen = 0;
    if (n < 2) return Ok;
    REAL k = tension / 3;
    for (int i = 0; i < n; i++) {
        // Indices wrap around, and adding n keeps the first one from being negative. With n = 4
        // and i = 3 they are 2, 0 and 1.
        const PointF &before = p[(i + n - 1) % n], &next = p[(i + 1) % n], &after = p[(i + 2) % n];
        PointF a = bend(p[i], before, next, k), b = bend(next, after, p[i], k);
        AddBezier(p[i].X, p[i].Y, a.X, a.Y, b.X, b.Y, next.X, next.Y);
    }
    return CloseFigure();
}

Status GraphicsPath::CloseFigure() {
    ops.push_back({Close, {}});
    figureOpen = 0;
    return Ok;
}

void GraphicsPath::replay(cairo_t* cr) const {
    cairo_new_path(cr);
    for (const Op& op : ops) {
        const REAL* v = op.v;
        switch (op.type) {
        case Move: cairo_move_to(cr, v[0], v[1]); break;
        case Line: cairo_line_to(cr, v[0], v[1]); break; // moves there if there is no current point
        case Bezier: cairo_curve_to(cr, v[0], v[1], v[2], v[3], v[4], v[5]); break;
        // The flag isn't enough: an arc with an empty box opens a figure but leaves no current
        // point.
        case Arc: ellipseArc(cr, v, v[4], v[5], v[6] > 0 && cairo_has_current_point(cr)); break;
        case Rectangle:
            cairo_new_sub_path(cr);
            cairo_rectangle(cr, v[0], v[1], v[2], v[3]);
            cairo_new_sub_path(cr);
            break;
        case Ellipse:
            // Without this check, the close below would act on the figure before the ellipse.
            if (v[2] <= 0 || v[3] <= 0) break;
            ellipseArc(cr, v, 0, 360, false);
            cairo_close_path(cr);
            cairo_new_sub_path(cr);
            break;
        case Close:
            cairo_close_path(cr);
            // Closing leaves the current point at the figure's start. This drops it, so that
            // nothing is joined to it.
            cairo_new_sub_path(cr);
            break;
        }
    }
    cairo_set_fill_rule(cr, fillMode == FillModeWinding ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD);
}

} // namespace Gdiplus
