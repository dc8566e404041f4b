/*
 * Checks bitmaps from two sides: by the values that GetPixel, LockBits and the cairo surface give,
 * and by what DrawImage leaves on a Canvas. The surface holds colours multiplied by their alpha,
 * while SetPixel and GetPixel work with plain colours, so a value can change a little on the way.
 * A picture is changed by SetPixel, LockBits, RotateFlip or a Graphics on it, and what is read or
 * drawn afterwards has to show the change.
 */
#include "platform/internal.h"
#include "drawing.h"

using namespace Gdiplus;

namespace {
Color at(const Bitmap& b, int x, int y) {
    Color c(0);
    EXPECT_EQ(b.GetPixel(x, y, &c), Ok);
    return c;
}
} // namespace

TEST(Image, PixelsAreStoredPremultiplied) {
    Bitmap b(2, 1);
    // Red is stored as 127 * 128 / 255 = 63 (0x3F), rounded down, and comes back as 63 * 255 / 128
    // = 125 (0x7D). Blue, 255, becomes 128 and returns unchanged.
    b.SetPixel(0, 0, Color(128, 127, 0, 255));
    EXPECT_EQ(reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(b.surface))[0], 0x803F0080u);
    EXPECT_EQ(at(b, 0, 0).GetValue(), 0x807D00FFu);
    EXPECT_EQ(b.SetPixel(2, 0, Color()), InvalidParameter);
    Color c;
    EXPECT_EQ(b.GetPixel(0, -1, &c), InvalidParameter);
}

TEST(Image, LockedPixelsHaveTheRequestedFormat) {
    Bitmap b(5, 4);
    b.SetPixel(1, 1, Color(128, 255, 0, 0));
    // The same half-transparent red in four formats. Those without alpha give it as it looks on
    // black, 0x80; ARGB gives the plain 0xFF. Rows are padded to four bytes: three pixels of 24
    // bits take 9, so the stride is 12 as with 32 bits.
    struct {
        int format, stride;
        uint32_t first;
    } cases[] = {{PixelFormat24bppRGB, 12, 0x800000},
                 {PixelFormat32bppRGB, 12, 0xFF800000},
                 {PixelFormat32bppARGB, 12, 0x80FF0000},
                 {PixelFormat32bppPARGB, 12, 0x80800000}};
    for (const auto& c : cases) {
        Rect part(1, 1, 3, 2);
        BitmapData data;
        ASSERT_EQ(b.LockBits(&part, ImageLockModeRead, c.format, &data), Ok);
        EXPECT_EQ(data.Stride, c.stride);
        // With 24 bits the fourth byte already belongs to the next pixel.
        uint32_t mask = c.format == PixelFormat24bppRGB ? 0xFFFFFF : 0xFFFFFFFF;
        EXPECT_EQ(*static_cast<uint32_t*>(data.Scan0) & mask, c.first);
        b.UnlockBits(&data);

        Bitmap copy(5, 4); // what was read can be written back
        ASSERT_EQ(b.LockBits(&part, ImageLockModeRead, c.format, &data), Ok);
        BitmapData out;
        copy.LockBits(&part, ImageLockModeWrite, c.format, &out);
        memcpy(out.Scan0, data.Scan0, size_t(data.Stride) * data.Height);
        copy.UnlockBits(&out);
        b.UnlockBits(&data);
        // A format without alpha has lost the transparency, so the darkened red returns as an
        // opaque 128.
        EXPECT_EQ(at(copy, 1, 1).GetR(),
                  c.format == PixelFormat24bppRGB || c.format == PixelFormat32bppRGB ? 128 : 255);
        EXPECT_EQ(at(copy, 0, 0).GetValue(), 0u);
    }
    BitmapData data;
    // Outside at the left, one column too wide, a width whose size in bytes overflows an int, and
    // a negative width.
    for (Rect bad : {Rect(-1, 0, 2, 2), Rect(4, 0, 2, 1), Rect(0, 0, 0x7FFFFFFF, 1), Rect(0, 0, -1, 1)})
        EXPECT_EQ(b.LockBits(&bad, ImageLockModeRead, PixelFormat32bppARGB, &data), InvalidParameter);
}

TEST(Image, InvalidSizesGiveASinglePixel) {
    // cairo's image surfaces end at 32767 pixels a side. The object stays usable as one
    // transparent pixel.
    Bitmap b(40000, 10);
    EXPECT_EQ(b.GetLastStatus(), GenericError);
    EXPECT_EQ(b.GetWidth(), 1u);
    EXPECT_EQ(at(b, 0, 0).GetValue(), 0u);
    EXPECT_EQ(Bitmap(0, -3).GetHeight(), 1u);
    EXPECT_EQ(at(Bitmap(1, 1, PixelFormat24bppRGB), 0, 0).GetValue(), 0xFF000000u);
}

TEST(Image, ANewLargeImageIsEmpty) {
    // Each image is filled before it goes, so memory that the next one takes over without clearing
    // would show this colour.
    for (int width : {600, 590, 600}) {
        Bitmap b(width, 500);
        for (POINT p : {POINT{0, 0}, {width - 1, 499}}) EXPECT_EQ(at(b, p.x, p.y).GetValue(), 0u);
        Graphics(&b).Clear(Color(255, 200, 10, 10));
    }
}

TEST(Image, RotatesClockwise) {
    // x and y tell where the top left pixel of the 3 x 2 image has to be after turning; w is the
    // new width.
    struct {
        RotateFlipType type;
        int w, x, y;
    } cases[] = {{RotateNoneFlipNone, 3, 0, 0},
                 {Rotate90FlipNone, 2, 1, 0},
                 {Rotate180FlipNone, 3, 2, 1},
                 {Rotate270FlipNone, 2, 0, 2}};
    for (const auto& c : cases) {
        Bitmap b(3, 2);
        b.SetPixel(0, 0, Color(255, 9, 9, 9));
        b.RotateFlip(c.type);
        EXPECT_EQ(int(b.GetWidth()), c.w);
        EXPECT_EQ(at(b, c.x, c.y).GetR(), 9) << c.type;
    }
}

TEST(Image, ShrinksToTheAverage) {
    Bitmap board(400, 300, PixelFormat32bppRGB);
    BitmapData data;
    board.LockBits(nullptr, ImageLockModeWrite, PixelFormat32bppRGB, &data);
    // A chessboard: 400 is even, so the row number i / 400 is added to shift each row by one
    // pixel.
    for (int i = 0; i < 400 * 300; i++)
        static_cast<uint32_t*>(data.Scan0)[i] = (i + i / 400) % 2 ? 0xFFFFFFFF : 0xFF000000;
    board.UnlockBits(&data);
    Canvas c(200, 200);
    Graphics g(c.dc);
    // At half the size, two black and two white pixels make 127.5. The other sizes shrink much
    // more or by uneven factors, where reading just a few source pixels would give stripes.
    for (auto [w, h] : {std::pair{200, 150}, {40, 30}, {37, 13}, {1, 1}}) {
        c.clear(RGB(1, 1, 1));
        g.DrawImage(&board, 0, 0, w, h);
        for (int y = 0; y < h; y++)
            for (int x = 0; x < w; x++) {
                ASSERT_NEAR(int(c.at(x, y) & 255), 127, 8) << w << ": " << x << "," << y;
                ASSERT_EQ(c.at(x, y) >> 24, 255u);
            }
        // The pixel just below the picture, and right of it where the canvas is wide enough; for
        // 200 it is column 0.
        EXPECT_EQ(c.at(w % 200, h), 0xFF010101u);
    }
}

// Scaled copies are cached. Each change of the picture must be visible immediately.
TEST(Image, ScaledCopiesFollowThePicture) {
    Bitmap b(100, 100);
    Canvas c(50, 50);
    Graphics g(c.dc);
    auto shown = [&] {
        uint32_t p = 0;
        // The copy may come from the cache in later rounds, and the three results must agree.
        for (int times = 0; times < 3; times++) {
            std::fill(c.pixels, c.pixels + 2500, 0);
            g.DrawImage(&b, 0, 0, 50, 50);
            EXPECT_TRUE(!times || p == c.at(10, 10));
            p = c.at(10, 10);
        }
        return p;
    };
    EXPECT_EQ(shown(), 0u);
    {
        // This Graphics stays open while the picture is shown, so a change has to count before it
        // ends. The last colour is shown after its end.
        Graphics on(&b);
        on.Clear(Color(255, 1, 2, 3));
        EXPECT_EQ(shown(), 0xFF010203u);
        on.Clear(Color(255, 4, 5, 6));
        EXPECT_EQ(shown(), 0xFF040506u);
        on.Clear(Color(255, 7, 8, 9));
    }
    EXPECT_EQ(shown(), 0xFF070809u);
    // At half the size, these four pixels make up exactly pixel (10, 10), the one that is looked
    // at.
    for (int y = 20; y < 22; y++)
        for (int x = 20; x < 22; x++) b.SetPixel(x, y, Color(255, 0, 0, 0));
    EXPECT_EQ(shown(), 0xFF000000u);
    // Moves the black pixels to 78 and 79, so the old colour is back at the place that is looked
    // at.
    b.RotateFlip(Rotate180FlipNone);
    EXPECT_EQ(shown(), 0xFF070809u);
}

TEST(Image, CanBeDrawnInOneColourOrTranslucent) {
    Bitmap b(10, 10);
    for (int i = 0; i < 100; i++) b.SetPixel(i % 10, i / 10, Color(i % 10 < 5 ? 255 : 0, 10, 200, 30));
    Canvas c(10, 10);
    Graphics g(c.dc);
    const RectF all(0, 0, 10, 10);
    const SolidBrush red(Color(255, 255, 0, 0));
    // With a brush, the picture gives just its shape: the opaque half turns red and the
    // transparent half stays empty.
    g.DrawImage(&b, all, all, 1, &red);
    EXPECT_EQ(c.at(0, 0), 0xFFFF0000u);
    EXPECT_EQ(c.at(9, 9), 0u);
    std::fill(c.pixels, c.pixels + 100, 0);
    g.DrawImage(&b, all, all, 0.5f);
    EXPECT_NEAR(int(c.at(0, 0) >> 24), 128, 1);
    EXPECT_EQ(g.DrawImage(nullptr, 0, 0), InvalidParameter);
    EXPECT_EQ(g.DrawImage(&b, all, RectF(0, 0, 0, 10)), Ok);
}

TEST(Image, EmojiAreDrawnInColour) {
    // The caller owns these bitmaps. A size of 0 still gives one that is a pixel wide.
    std::unique_ptr<Bitmap> face(qv::emojiBitmap(L"\U0001F600", 40, 0)), dot(qv::emojiBitmap(L"x", 0, 0));
    Color c = at(*face, 20, 20);
    EXPECT_GT(c.GetR(), 150);
    EXPECT_LT(c.GetB(), c.GetR()); // a yellow one
    EXPECT_EQ(at(*face, 0, 0).GetA(), 0);
    EXPECT_EQ(dot->GetWidth(), 1u);
}
