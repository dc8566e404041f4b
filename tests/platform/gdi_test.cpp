/*
 * Draws through GDI device contexts into small bitmaps in memory and compares single pixels,
 * written as 0xAARRGGBB, with the expected ones. Some tests look at the bookkeeping as well, such
 * as the selected bitmap and the number of saved states. A Canvas ties a context, a bitmap and its
 * pixels together, so a test can write pixels directly, draw, and read the result. Where a
 * window's context is needed, a QvDC is bound by hand to part of a bitmap.
 */
#include "platform/internal.h"
#include "drawing.h"
#include "ui/ink.h"

TEST(Gdi, SelectingABitmapRedirectsTheContext) {
    HDC dc = CreateCompatibleDC(nullptr);
    HBITMAP first = CreateCompatibleBitmap(dc, 20, 10), second = CreateCompatibleBitmap(dc, 0, -5);
    EXPECT_EQ(SelectObject(dc, first), dc->ownBitmap);
    SaveDC(dc);
    IntersectClipRect(dc, 0, 0, 1, 1);
    // Selecting another bitmap returns the previous one and drops the states saved for it, so the
    // depth is 0 again despite SaveDC.
    EXPECT_EQ(SelectObject(dc, second), first);
    EXPECT_EQ(dc->saveDepth, 0);

    HBRUSH brush = CreateSolidBrush(0);
    EXPECT_EQ(SelectObject(dc, brush), brush); // only bitmaps and fonts can be selected
    QvDC window;                               // not a memory device context
    EXPECT_EQ(SelectObject(&window, first), first);
    EXPECT_EQ(window.bitmap, nullptr);
    EXPECT_EQ(SelectObject(dc, nullptr), nullptr);
    DeleteDC(dc);
    for (HGDIOBJ o : {first, second, brush}) DeleteObject(o);
}

TEST(Gdi, FillsReplacePixels) {
    Canvas c(8, 8);
    // A translucent start shows that fills replace: blending would leave traces of this colour,
    // and a brush that does nothing leaves it as it is.
    std::fill(c.pixels, c.pixels + 64, 0x40202020);
    RECT r{0, 0, 4, 8};
    EXPECT_TRUE(FillRect(c.dc, &r, GetStockObject(NULL_BRUSH)));
    EXPECT_EQ(c.at(0, 0), 0x40202020u);
    EXPECT_TRUE(FillRect(c.dc, &r, GetStockObject(DC_BRUSH)));
    EXPECT_EQ(c.at(3, 0), 0xFFFFFFFFu);
    EXPECT_EQ(c.at(4, 0), 0x40202020u);
    HBRUSH brush = CreateSolidBrush(RGB(1, 2, 3));
    FillRect(c.dc, &r, brush);
    DeleteObject(brush);
    // RGB() keeps red in the lowest byte, the pixel keeps it above green and blue, and the fill
    // makes it opaque.
    EXPECT_EQ(c.at(0, 0), 0xFF010203u);
    EXPECT_FALSE(FillRect(c.dc, &r, nullptr));

    // Two stripes, copied when the brush is made; tiles begin at the brush origin.
    Canvas tile(2, 1);
    tile.pixels[0] = 0xFF0000FF;
    tile.pixels[1] = 0xFF00FF00;
    HBRUSH pattern = CreatePatternBrush(tile.bitmap);
    tile.clear(0);
    // With the origin at x = 1, column 1 shows the first tile pixel, blue, and column 0 the
    // second, green. The tile is one row high, so row 5 looks like row 0.
    SetBrushOrgEx(c.dc, 1, 0, nullptr);
    FillRect(c.dc, &r, pattern);
    SetBrushOrgEx(c.dc, 0, 0, nullptr);
    EXPECT_EQ(c.at(0, 5), 0xFF00FF00u);
    EXPECT_EQ(c.at(1, 5), 0xFF0000FFu);
    DeleteObject(pattern);
}

TEST(Gdi, CopiesStartAtTheOriginOfTheSource) {
    Canvas from(40, 40), to(10, 10);
    from.pixels[20 * 40 + 10] = 0xFF123456;
    QvDC child;
    // The child's origin is pixel (10, 20) of the surface, so copying from (0, 0) has to fetch the
    // pixel set above.
    child.bind(static_cast<qv::Bitmap*>(from.bitmap)->surface, 10, 20, {0, 0, 40, 40});
    EXPECT_TRUE(BitBlt(to.dc, 3, 4, 5, 5, &child, 0, 0, SRCCOPY));
    EXPECT_EQ(to.at(3, 4), 0xFF123456u);
    EXPECT_FALSE(BitBlt(to.dc, 0, 0, 0, 5, &child, 0, 0, SRCCOPY));
    // This context isn't passed to DeleteDC, so its cairo context is released here.
    cairo_destroy(child.cr);
}

TEST(Gdi, ScrollsWithinOneBitmap) {
    Canvas c(4, 100);
    for (int y = 0; y < 100; y++) std::fill_n(c.pixels + y * 4, 4, 0xFF000000u + y);
    // Source and target overlap. Copied row by row from the top, row 6 would get row 3 after that
    // had already become row 0. The second copy tests the other direction.
    BitBlt(c.dc, 0, 3, 4, 97, c.dc, 0, 0, SRCCOPY);
    for (int y = 3; y < 100; y++) ASSERT_EQ(c.at(0, y), 0xFF000000u + y - 3);
    BitBlt(c.dc, 0, 0, 4, 97, c.dc, 0, 3, SRCCOPY);
    for (int y = 0; y < 97; y++) ASSERT_EQ(c.at(0, y), 0xFF000000u + y);
}

TEST(Gdi, AStretchedPixelGivesAnEvenBlock) {
    Canvas from(3, 1), to(100, 4);
    from.pixels[0] = 0xFFFF0000;
    from.pixels[1] = 0xFFFFFFFF;
    to.clear(0);
    // Takes just the white pixel. Smoothing that looked at its red neighbour would colour one end
    // of the block. White at alpha 128 over black gives 128.
    EXPECT_TRUE(AlphaBlend(to.dc, 0, 0, 100, 4, from.dc, 1, 0, 1, 1, 128));
    for (int x = 0; x < 100; x++) ASSERT_EQ(to.at(x, 2), to.at(50, 1)) << x;
    EXPECT_NEAR(int(to.at(0, 0) & 255), 128, 1);
    EXPECT_FALSE(AlphaBlend(to.dc, 0, 0, 100, 4, from.dc, 1, 0, 0, 1, 128));
}

TEST(Gdi, RestoringALevelDropsTheLaterOnes) {
    Canvas c(10, 10);
    for (int i = 0; i < 3; i++) SaveDC(c.dc);
    // Level 5 doesn't exist and changes nothing. -1 goes back one level, from 3 to 2, and 1 goes
    // back to before the first save, which leaves 0.
    RestoreDC(c.dc, 5);
    EXPECT_EQ(c.dc->saveDepth, 3);
    RestoreDC(c.dc, -1);
    EXPECT_EQ(c.dc->saveDepth, 2);
    RestoreDC(c.dc, 1);
    EXPECT_EQ(c.dc->saveDepth, 0);
    RestoreDC(c.dc, -1); // nothing is left, and cairo must not be called
    // A cairo context that has met an error ignores further drawing, so the black pixel shows that
    // this one still works.
    c.clear(0);
    EXPECT_EQ(c.at(0, 0), 0xFF000000u);
}

// Both drawing interfaces share one stack of states: in any order, the clip and the transform are restored.
TEST(Gdi, RestoringStatesRestoresClipAndTransform) {
    Canvas c(10, 10);
    cairo_surface_t* surface = static_cast<qv::Bitmap*>(c.bitmap)->surface;
    c.dc->bind(surface, 2, 2, {2, 2, 8, 8}); // like a child window's
    {
        Gdiplus::Graphics g(c.dc);
        int level = SaveDC(c.dc);
        UINT token = g.Save();
        g.TranslateTransform(3, 3);
        g.SetClip(Gdiplus::RectF(0, 0, 2, 2));
        // Going back to the GDI level also drops the GDI+ state saved after it, so the Restore
        // that follows must not remove anything more.
        RestoreDC(c.dc, level);
        g.Restore(token);
        token = g.Save();
        // cairo can't invert such a matrix and would keep an error status after it.
        g.ScaleTransform(0, 1); // the first step of an animation must not end all drawing
        g.Restore(token);
        g.Clear(Gdiplus::Color(255, 0, 0, 255));
    }
    EXPECT_EQ(c.ink().left, 2);
    EXPECT_EQ(c.ink().right, 8);
    const int whole = SaveDC(c.dc);
    // One pixel at the child's origin, which is pixel (2, 2) of the canvas; (3, 3) therefore stays
    // blue.
    IntersectClipRect(c.dc, 0, 0, 1, 1);
    c.clear(RGB(9, 9, 9));
    EXPECT_EQ(c.at(2, 2), 0xFF090909u);
    EXPECT_EQ(c.at(3, 3), 0xFF0000FFu);
    RestoreDC(c.dc, whole);
    c.clear(RGB(9, 9, 9));
    EXPECT_EQ(c.at(7, 7), 0xFF090909u);
    EXPECT_EQ(c.at(8, 8), 0u);
}

TEST(Gdi, DirectlyWrittenPixelsAreDrawn) {
    Canvas from(5, 20), to(5, 20);
    // cairo isn't told about this write, but the copy has to include it.
    from.pixels[0] = 0xFF112233;
    BitBlt(to.dc, 0, 2, 5, 3, from.dc, 0, 0, SRCCOPY);
    EXPECT_EQ(to.at(0, 2), 0xFF112233u);
    EXPECT_EQ(to.at(0, 5), 0u);
    EXPECT_TRUE(DeleteObject(qv::defaultFont())); // the default font can't be deleted
    EXPECT_EQ(qv::defaultFont()->pixelSize, 15);
}
