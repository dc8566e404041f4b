/*
 * Paints filled and outlined shapes into the current frame, with GDI on g_dc for opaque rectangles
 * and with GDI+ on g_g for the rest. Rounded shapes are built by roundPath and then filled or
 * stroked, but fillR hands large ones to fillBigR, which leaves only the corners to a path. Both
 * globals must be set before a shape is painted.
 */
#include "ui/draw.h"

#include "ui/window.h"

std::map<Gdiplus::Bitmap*, AnimInfo> g_anim;
HDC g_dc = nullptr;
Gdiplus::Graphics* g_g = nullptr;

using namespace Gdiplus;

// ---- rectangles without round corners, which are fast ----

void fillRect(const RECT& r, COLORREF c) {
    SetDCBrushColor(g_dc, c);
    FillRect(g_dc, &r, (HBRUSH)GetStockObject(DC_BRUSH));
}

void hline(int x1, int x2, int y, COLORREF c) { fillRect({x1, y, x2, y + std::max(px(1), 1)}, c); }

void blendRect(const RECT& r, COLORREF c, unsigned char a) {
    if (r.left >= r.right || r.top >= r.bottom) return;
    SolidBrush brush(argb(a, c));
    g_g->FillRectangle(&brush, (int)r.left, (int)r.top, r.right - r.left, r.bottom - r.top);
}

// ---- shapes ----

void roundPath(GraphicsPath& p, float x, float y, float w, float h, float r) {
    // A radius of 50 on a box 20 high becomes 10, which gives round ends. The path joins the four
    // arcs with straight lines by itself.
    r = std::min({r, w / 2, h / 2});
    if (r <= 0.5f) {
        p.AddRectangle({x, y, w, h});
        return;
    }
    float d = 2 * r;
    p.AddArc(x, y, d, d, 180, 90);
    p.AddArc(x + w - d, y, d, d, 270, 90);
    p.AddArc(x + w - d, y + h - d, d, d, 0, 90);
    p.AddArc(x, y + h - d, d, d, 90, 90);
    p.CloseFigure();
}

namespace {

void fillPath(const GraphicsPath& path, COLORREF c, unsigned char a) {
    SolidBrush brush(argb(a, c));
    g_g->FillPath(&brush, &path);
}

// For large panels: only the four corners need an anti-aliased path.
void fillBigR(const RECT& r, float radius, COLORREF c, unsigned char a) {
    // At 400 by 300 with radius 12, the middle band is 400 by 276, the strips above and below are
    // 376 by 12, and four corners of 12 by 12 remain. These parts don't overlap, so a translucent
    // colour is blended only once.
    int w = r.right - r.left, h = r.bottom - r.top;
    int rr = (int)lroundf(std::min({h / 2.0f, w / 2.0f, radius}));
    auto flat = [&](const RECT& part) {
        if (a == 255) fillRect(part, c);
        else blendRect(part, c, a);
    };
    flat({r.left, r.top + rr, r.right, r.bottom - rr});
    if (rr < 1) return;
    flat({r.left + rr, r.top, r.right - rr, r.top + rr});
    flat({r.left + rr, r.bottom - rr, r.right - rr, r.bottom});

    float d = 2.0f * rr, left = r.left, top = r.top, right = r.right - d, bottom = r.bottom - d;
    GraphicsPath corners;
    auto corner = [&](float x, float y, float from) {
        corners.StartFigure();
        corners.AddArc(x, y, d, d, from, 90);
        // Without this point the closing line would run straight between the ends of the arc and
        // leave the inner part of the corner unpainted.
        corners.AddLine(x + rr, y + rr, x + rr, y + rr); // from the arc to its centre
        corners.CloseFigure();
    };
    corner(left, top, 180);
    corner(right, top, 270);
    corner(right, bottom, 0);
    corner(left, bottom, 90);
    fillPath(corners, c, a);
}

void outline(const RECT& r, float radius, float width, const Pen& pen) {
    GraphicsPath path;
    // Half of a line lies on each side of its path, so the path is moved inwards by that much to
    // keep the line within `r`.
    roundPath(path, r.left + width / 2, r.top + width / 2, r.right - r.left - width, r.bottom - r.top - width, radius);
    g_g->DrawPath(&pen, &path);
}

} // namespace

void fillR(const RECT& r, float radius, COLORREF c, unsigned char a) {
    int w = r.right - r.left, h = r.bottom - r.top;
    // The product is computed in 64 bits so that huge rectangles can't overflow it.
    if (w >= 9 && h >= 9 && (long long)w * h > 40000) {
        fillBigR(r, radius, c, a);
        return;
    }
    GraphicsPath path;
    roundPath(path, r.left, r.top, w, h, radius);
    fillPath(path, c, a);
}

void fillRF(float x, float y, float w, float h, float radius, COLORREF c) {
    GraphicsPath path;
    roundPath(path, x, y, w, h, radius);
    fillPath(path, c, 255);
}

void strokeR(const RECT& r, float radius, COLORREF c, float width, unsigned char a) {
    outline(r, radius, width, Pen(argb(a, c), width));
}

void dashedR(const RECT& r, float radius, COLORREF c, float width) {
    Pen pen(argb(255, c), width);
    pen.SetDashStyle(DashStyleDash);
    outline(r, radius, width, pen);
}

void fillCircle(float cx, float cy, float radius, COLORREF c, unsigned char a) {
    SolidBrush brush(argb(a, c));
    g_g->FillEllipse(&brush, cx - radius, cy - radius, 2 * radius, 2 * radius);
}

// The graphics object draws through the device context, so this limits shapes as well as text.
Clip::Clip(const RECT& r) : dc(g_dc), level(SaveDC(dc)) { IntersectClipRect(dc, r.left, r.top, r.right, r.bottom); }
// Going back to a saved level also discards the levels saved after it, hence the order of
// destruction.
Clip::~Clip() { RestoreDC(dc, level); }
