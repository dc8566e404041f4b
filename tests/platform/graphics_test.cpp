/*
 * Draws GDI+ shapes on a Canvas and judges them by their pixels: it counts the translucent ones,
 * looks at points well inside or outside a shape, or compares two drawings. Curves are also
 * checked by the list of operations in their path. A Graphics works on the context of the Canvas,
 * so saved states, clips and scales last from one drawing to the next until they are restored,
 * while wiping the pixels leaves them alone.
 */
#include "drawing.h"
#include "ui/ink.h"

using namespace Gdiplus;

namespace {

const SolidBrush red(Color(255, 255, 0, 0));

int softPixels(const Canvas& c) { // neither background nor full colour
    return int(std::count_if(c.pixels, c.pixels + c.w * c.h, [](uint32_t p) { return p >> 24 && p >> 24 < 255; }));
}
void wipe(Canvas& c) { std::fill(c.pixels, c.pixels + c.w * c.h, 0); }

} // namespace

TEST(Graphics, OnlyTwoModesSmoothEdges) {
    Canvas c(40, 40);
    for (int mode = 0; mode <= 5; mode++) {
        wipe(c);
        Graphics g(c.dc);
        g.SetSmoothingMode(SmoothingMode(mode));
        g.FillEllipse(&red, 3, 3, 31, 31);
        EXPECT_EQ(softPixels(c) > 0, mode == SmoothingModeHighQuality || mode == SmoothingModeAntiAlias) << mode;
        EXPECT_EQ(c.at(18, 18), 0xFFFF0000u);
    }
    // Without a context there is nothing to draw on, but calls still have to succeed.
    Graphics nothing(HDC(nullptr));
    EXPECT_EQ(nothing.SetSmoothingMode(SmoothingModeAntiAlias), Ok);
}

TEST(Graphics, ClipsOnlyShrinkUntilAStateIsRestored) {
    Canvas c(20, 20);
    Graphics g(c.dc);
    EXPECT_EQ(g.Save(), 1u);
    EXPECT_EQ(g.Save(), 2u);
    // Tokens count from 1, and going back to the first one also drops the second.
    g.Restore(1);
    EXPECT_EQ(g.saveDepth, 0);
    EXPECT_TRUE(g.saves.empty());
    const UINT whole = g.Save();
    g.SetClip(RectF(0, 0, 10, 10));
    // The intersection with the first clip is x and y from 5 to 10.
    g.SetClip(RectF(5, 5, 15, 15)); // never widens
    g.Clear(Color(255, 1, 2, 3));
    RECT ink = c.ink();
    EXPECT_EQ(ink.left, 5);
    EXPECT_EQ(ink.right, 10);
    GraphicsPath circle;
    circle.AddEllipse(2, 2, 16, 16);
    wipe(c);
    // Without this, the circle would be cut to the small square that is left from above.
    g.Restore(whole);
    g.SetClip(&circle);
    g.Clear(Color(255, 0, 0, 255));
    EXPECT_GT(softPixels(c), 0); // soft edges in any mode
    EXPECT_EQ(c.at(10, 10), 0xFF0000FFu);
}

TEST(Graphics, FillModesDifferAndEmptyShapesDrawNothing) {
    for (FillMode mode : {FillModeAlternate, FillModeWinding}) {
        Canvas c(20, 20);
        Graphics g(c.dc);
        // Both rectangles run in the same direction, so the middle is enclosed twice: an even
        // number makes a hole in alternate mode, while winding mode fills it.
        GraphicsPath nested(mode);
        nested.AddRectangle({0, 0, 20, 20});
        nested.AddRectangle({5, 5, 10, 10});
        g.FillPath(&red, &nested);
        EXPECT_EQ(c.at(1, 1), 0xFFFF0000u);
        EXPECT_EQ(c.at(10, 10), mode == FillModeWinding ? 0xFFFF0000u : 0u);
    }
    Canvas c(20, 20);
    Graphics g(c.dc);
    g.SetSmoothingMode(SmoothingModeAntiAlias);
    PointF one(3, 3);
    // Repeated because a shape may come from a cache later on; an empty one must stay invisible
    // then too.
    for (int times = 0; times < 3; times++) {
        g.FillEllipse(&red, 5, 5, 0, 10);
        g.FillPolygon(&red, &one, 1);
        GraphicsPath empty;
        g.FillPath(&red, &empty);
    }
    EXPECT_EQ(c.ink().right, 0);
}

TEST(Graphics, CurvesAreSmoothAndArcsJoinOpenFigures) {
    PointF points[] = {{0, 0}, {10, 10}, {20, 0}};
    GraphicsPath open, closed;
    open.AddCurve(points, 3);
    std::vector<const REAL*> beziers;
    // Type 2 is a Bézier curve whose values begin with its two control points. Three points need
    // two curves.
    for (const auto& op : open.ops)
        if (op.type == 2) beziers.push_back(op.v);
    ASSERT_EQ(beziers.size(), 2u);
    // A control point lies a sixth of the distance between the neighbouring points away. The first
    // is (10 - 0) / 6 = 1.667, the second 10 - (20 - 0) / 6 = 6.667, at the height of the middle
    // point.
    EXPECT_NEAR(beziers[0][0], 1.667, 0.001);
    EXPECT_NEAR(beziers[0][2], 6.667, 0.001);
    EXPECT_NEAR(beziers[0][3], 10, 0.001);
    closed.AddClosedCurve(points, 3);
    // The third curve leads back to the first point, and the operation of type 3 then closes the
    // figure.
    EXPECT_EQ(std::count_if(closed.ops.begin(), closed.ops.end(), [](const auto& op) { return op.type == 2; }), 3);
    EXPECT_EQ(closed.ops.back().type, 3);

    // An arc continues an open figure with a line, and starts one if there is none.
    for (bool joined : {true, false}) {
        Canvas c(40, 40);
        Graphics g(c.dc);
        GraphicsPath p;
        p.AddLine(0, 20, 5, 20);
        if (!joined) p.StartFigure();
        // The arc begins at its leftmost point, (20, 20). A line from (5, 20) to there crosses
        // (12, 20), which is checked below.
        p.AddArc(20, 10, 20, 20, 180, 90);
        Pen pen(Color(255, 0, 0, 0), 2);
        g.DrawPath(&pen, &p);
        EXPECT_EQ(c.at(12, 20) != 0, joined);
        EXPECT_NE(c.at(20, 18), 0u);
    }
}

TEST(Graphics, DashesWithRoundCapsAreDots) {
    Canvas c(40, 10);
    Graphics g(c.dc);
    g.SetSmoothingMode(SmoothingModeAntiAlias);
    Pen pen(Color(255, 0, 0, 0), 2);
    pen.SetDashStyle(DashStyleDash);
    pen.SetDashCap(DashCapRound);
    g.DrawLine(&pen, 2, 5, 38, 5);
    for (int x = 2; x < 30; x += 4) { // one dot every four pixels, two wide
        EXPECT_GT(c.at(x, 4) >> 24, 150u) << x;
        EXPECT_LT(c.at(x + 2, 4) >> 24, 20u) << x;
    }
}

// The third time, a shape comes from the cache. It must look like the first one, at any position and scale.
TEST(Graphics, CachedShapesLookTheSame) {
    GraphicsPath card, star;
    // The arcs are the four corners. The straight sides come from the lines that join an arc to
    // the open figure.
    card.AddArc(0.5f, 0.5f, 12, 12, 180, 90);
    card.AddArc(29.5f, 0.5f, 12, 12, 270, 90);
    card.AddArc(29.5f, 19.5f, 12, 12, 0, 90);
    card.AddArc(0.5f, 19.5f, 12, 12, 90, 90);
    card.CloseFigure();
    PointF points[] = {{12, 2}, {19, 22}, {2, 9}, {22, 9}, {5, 22}};
    star.AddPolygon(points, 5);
    Pen pen(Color(255, 255, 0, 0), 2);
    pen.SetLineJoin(LineJoinRound);
    LinearGradientBrush shade({0, 0}, {40, 0}, Color(255, 255, 0, 0), Color(128, 0, 0, 255));

    // Odd numbers are scaled by 1.3. 0 and 1 fill the card, 2 and 3 the star with a gradient, 4
    // and 5 outline the star, 6 and 7 the card. The state is restored so that the scales don't
    // multiply.
    auto draw = [&](Canvas& c, Graphics& g, int what) {
        wipe(c);
        UINT state = g.Save();
        if (what % 2) g.ScaleTransform(1.3f, 1.3f);
        if (what < 2) g.FillPath(&red, &card);
        else if (what < 4) g.FillPath(&shade, &star);
        else g.DrawPath(&pen, what < 6 ? &star : &card);
        g.Restore(state);
        return c.copy();
    };
    for (int what = 0; what < 8; what++) {
        // Large enough for the scaled and moved card: 41.5 * 1.3 + 7 is about 61 wide, 31.5 * 1.3
        // + 5 about 46 high, plus the pen.
        Canvas c(70, 50);
        Graphics g(c.dc);
        g.SetSmoothingMode(SmoothingModeAntiAlias);
        auto first = draw(c, g, what), second = draw(c, g, what), third = draw(c, g, what);
        // Whole pixels, so that the moved picture can be compared pixel by pixel with the third
        // one.
        g.TranslateTransform(7, 5);
        auto moved = draw(c, g, what);
        int largest = 0;
        for (int y = 0; y < 50; y++)
            for (int x = 0; x < 70; x++)
                for (int shift = 0; shift < 32; shift += 8) {
                    auto channel = [&](const std::vector<uint32_t>& p, int at) {
                        return int(p[size_t(at)] >> shift & 255);
                    };
                    largest = std::max(largest, std::abs(channel(first, y * 70 + x) - channel(third, y * 70 + x)));
                    if (x >= 7 && y >= 5)
                        largest = std::max(largest,
                                           std::abs(channel(third, (y - 5) * 70 + x - 7) - channel(moved, y * 70 + x)));
                }
        // A cached shape may differ by rounding. The second drawing doesn't use the cache yet and
        // must match the first exactly.
        EXPECT_LE(largest, 2) << what;
        EXPECT_EQ(first, second);
    }
}
