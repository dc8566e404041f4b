#include "plugins/canvas/shapes.h"

#include "ui/draw.h"
#include "ui/theme.h"
#include "ui/window.h"

using Gdiplus::GraphicsPath;

// The notch in an upper edge and the tab under a lower edge are the same line, drawn in opposite directions.
static void addNotch(GraphicsPath& path, float wall, float y, bool rightwards) {
    float left = wall + px(16), right = left + px(30), slope = px(7), deep = y + px(PL_TAB);
    Gdiplus::PointF points[] = {{left, y}, {left + slope, deep}, {right - slope, deep}, {right, y}};
    if (!rightwards) std::ranges::reverse(points);
    path.AddLines(points, 4);
}

// Goes clockwise from the top left, through the middle of pixels, so that neighbouring blocks share one sharp line.
static void plShapePath(GraphicsPath& path, const PlShape& shape) {
    float d = 2.0f * px(PL_TAB), left = shape.x + 0.5f, right = left + shape.width, y = shape.y + 0.5f;
    float wall = left + px(PL_INDENT); // d: diameter of the corners; wall: left edge of the mouths
    if (shape.hat) {
        float w = std::min<float>(shape.width - d, px(104)), top = y - px(PL_HAT);
        path.AddBezier(left, y, left + 0.2f * w, top, left + 0.8f * w, top, left + w, y);
    } else {
        path.AddArc(left, y, d, d, 180, 90);
        addNotch(path, left, y, true);
    }
    for (size_t i = 0; i < shape.rows.size(); i++) {
        path.AddArc(right - d, y, d, d, 270, 90);
        y += shape.rows[i];
        path.AddArc(right - d, y - d, d, d, 0, 90);
        if (i == shape.mouths.size()) break;
        addNotch(path, wall, y, false);
        path.AddArc(wall, y, d, d, 270, -90);
        y += shape.mouths[i];
        path.AddArc(wall, y - d, d, d, 180, -90);
        addNotch(path, wall, y, true);
    }
    if (!shape.noTab) addNotch(path, left, y, false);
    path.AddArc(left, y - d, d, d, 90, 90);
    path.CloseFigure();
}

static void stroke(const GraphicsPath& path, COLORREF colour, float width, unsigned char alpha) {
    Gdiplus::Pen pen(argb(alpha, colour), width);
    pen.SetLineJoin(Gdiplus::LineJoinRound);
    g_g->DrawPath(&pen, &path);
}

void plDrawShape(const PlShape& shape, COLORREF fill, COLORREF outline, unsigned char alpha) {
    GraphicsPath path;
    plShapePath(path, shape);
    Gdiplus::SolidBrush brush(argb(alpha, fill));
    g_g->FillPath(&brush, &path);
    stroke(path, outline, g_dpi, alpha);
}

void plStrokeShape(const PlShape& shape, COLORREF colour, float width, unsigned char alpha) {
    GraphicsPath path;
    plShapePath(path, shape);
    stroke(path, colour, width, alpha);
}

COLORREF plEdgeColor(COLORREF fill) { return mix(fill, BLACK, 0.24f); }
