/*
 * Paints through the ordinary drawing functions into a Canvas, then reads its pixels back to check
 * shapes, shadows, clips and pictures. The Canvas puts its bitmap behind the global drawing
 * targets, so only one may be in use at a time and it has to exist before anything is painted.
 * Further tests check picture decoding, animation timers and the initials of names, which need no
 * Canvas.
 */
#include <gtest/gtest.h>

#include "canvas.h"
#include "driver/driver.h"
#include "platform/internal.h"
#include "platform/picturefiles.h"
#include "store/prefs.h"
#include "ui/anim.h"
#include "ui/decoder.h"
#include "ui/text.h"
#include "ui/theme.h"

// Big panels are composed of several pieces. With a translucent fill, an overlap or a gap between them would show.
TEST(Draw, BigTranslucentPanelsAreFlat) {
    Canvas canvas(320, 240);
    fillR({10, 10, 310, 230}, 12, BLACK, 128);
    COLORREF inside = canvas.at(160, 120);
    // Black at alpha 128 over white leaves 127; the tolerance of 1 allows for rounding.
    EXPECT_NEAR(GetRValue(inside), 127, 1);
    // With radius 12 the corner arc is centred on (22, 22). The point (14, 14) is about 11.3 away
    // from it, so this whole rectangle lies inside the panel.
    EXPECT_EQ(canvas.others({14, 14, 306, 226}, inside), 0);
    EXPECT_EQ(canvas.others({22, 10, 298, 230}, inside), 0);
    EXPECT_EQ(canvas.at(10, 10), WHITE);
    EXPECT_EQ(canvas.others({0, 0, 320, 10}, WHITE), 0);
}

TEST(Draw, ARadiusIsAtMostHalfTheShorterSide) {
    Canvas canvas(60, 40);
    // The radius is cut to 10, half the height of 20, so the ends are half circles and only
    // columns 20 to 39 are filled from top to bottom.
    fillR({10, 10, 50, 30}, 100, BLACK);
    EXPECT_EQ(canvas.at(10, 10), WHITE);
    EXPECT_EQ(canvas.at(11, 20), BLACK);
    EXPECT_EQ(canvas.others({20, 10, 40, 30}, BLACK), 0);
}

TEST(Draw, ShadowsFallAroundAnElementAndNotUnderIt) {
    Canvas canvas(200, 200);
    RECT element{50, 50, 150, 130};
    shadow(element, 8, 18, 120);
    EXPECT_EQ(canvas.others({60, 60, 140, 120}, WHITE), 0);
    // Row 132 is the third below the element, row 48 the second above it. An evenly spread shadow
    // would be lighter at 132, so a darker pixel there shows the downward shift.
    EXPECT_LT(GetRValue(canvas.at(100, 132)), GetRValue(canvas.at(100, 48))); // deeper below than above
    EXPECT_EQ(canvas.at(100, 5), WHITE);
}

TEST(Draw, ClipsHoldFillsAndShapesAndEndInOrder) {
    Canvas canvas(50, 50);
    {
        Clip outer({10, 10, 40, 40});
        {
            // Nested clips intersect: this one asks for rows 0 to 50, but the outer one leaves
            // only columns 10 to 19 and rows 10 to 39.
            Clip inner({0, 0, 20, 50});
            fillRect({0, 0, 50, 50}, BLACK);
            fillCircle(25, 25, 50, BLACK);
        }
        fillRect({30, 0, 50, 50}, RED);
    }
    EXPECT_EQ(canvas.others({10, 10, 20, 40}, BLACK), 0);
    EXPECT_EQ(canvas.others({20, 0, 30, 50}, WHITE), 0);
    EXPECT_EQ(canvas.others({30, 10, 40, 40}, RED), 0);
    fillRect({0, 0, 5, 5}, RED);
    EXPECT_EQ(canvas.at(2, 2), RED);
}

TEST(Pictures, AreCutToTheirShape) {
    Canvas canvas(40, 40);
    Gdiplus::Bitmap red(100, 100), blue(100, 100);
    Gdiplus::Graphics(&red).Clear(Gdiplus::Color(255, 0, 0));
    Gdiplus::Graphics(&blue).Clear(Gdiplus::Color(0, 0, 255));
    drawImageShape(&red, 4, 4, 32, -1);
    EXPECT_EQ(canvas.at(4, 4), WHITE);
    EXPECT_EQ(canvas.at(20, 20), RGB(255, 0, 0));
    drawImageShape(&blue, 4, 4, 32, 0);
    EXPECT_EQ(canvas.others({4, 4, 36, 36}, RGB(0, 0, 255)), 0);
    EXPECT_EQ(canvas.at(3, 20), WHITE);
}

TEST(Pictures, OnlyPicturesAreDecoded) {
    EXPECT_EQ(bitmapFromBytes(""), nullptr);
    EXPECT_EQ(bitmapFromBytes("hello, this is no picture"), nullptr);
}

// Two frames of 1 x 1 with a delay of 0, which means 100 ms each.
TEST(Pictures, AnimationsRequestTheirNextFrameExceptInGameMode) {
    const unsigned char gif[] = {
        'G',  'I',  'F', '8', '9', 'a', 1, 0,    1,    0, 0x80, 0, 0, 0, 0, 0, 255, 255, 255, // palette
        0x21, 0xF9, 4,   0,   0,   0,   0, 0,    0x2C, 0, 0,    0, 0, 1, 0, 1, 0,   0,   2,   2,    0x44, 1, 0,   0x21,
        0xF9, 4,    0,   0,   0,   0,   0, 0x2C, 0,    0, 0,    0, 1, 0, 1, 0, 0,   2,   2,   0x4C, 1,    0, 0x3B};
    // The length is passed because the data contains zero bytes, at which a plain C string would
    // end.
    std::unique_ptr<Gdiplus::Bitmap> b(bitmapFromBytes(std::string((const char*)gif, sizeof gif)));
    ASSERT_TRUE(b);
    ASSERT_EQ(b->GetFrameCount(), 2u);
    QvWnd window;
    g_hwnd = &window;
    g_animating = false;
    const auto nextFrame = [&b] { // ms until the next frame is due; 0 if never
        std::vector<QvTimer>& timers = qvs().timers;
        // A timer left from the previous call would be reported as this one's.
        timers.clear();
        animFrame(b.get());
        return timers.empty() ? 0 : timers.front().interval;
    };
    const unsigned ms = nextFrame();
    EXPECT_GT(ms, 0u);
    EXPECT_LE(ms, 100u);
    EXPECT_FALSE(g_animating) << "until then no frame is needed";
    EXPECT_EQ(g_anim[b.get()].total, 200);

    g_prefs.game = true;
    EXPECT_EQ(nextFrame(), 0u);
    g_prefs = {};
    // The window is a local variable, so its address must not stay in the global.
    g_hwnd = nullptr;
}

TEST(Pictures, ASlowPictureDelaysNeitherTheNextNorTheExit) {
    const std::string slow = whiteJpeg(3000, 10000);
    std::string done;
    // Both slow pictures are requested first, so the ordinary one can be delivered alone only if
    // it need not wait for them.
    for (int i = 0; i < 2; i++) decodePicture(slow, 0, {}, [&](Decoded&) { done += "slow "; });
    decodePicture(whiteJpeg(8), 0, {}, [&](Decoded& p) { done += p.whole ? "ordinary" : "broken"; });
    EXPECT_TRUE(eventually([&] {
        deliverPictures();
        return !done.empty();
    }));
    EXPECT_EQ(done, "ordinary");
    const double before = preciseMs();
    stopPictures();
    EXPECT_LT(preciseMs() - before, 1500);
}

TEST(Text, InitialsAreTheFirstLettersOfTwoWords) {
    // A letter is what a reader sees as one character: a flag of two code points, a family joined
    // by U+200D, or an e with its combining accent. Between Devanagari or Arabic letters U+200C
    // keeps the two from joining.
    const struct {
        const wchar_t *name, *letters;
    } cases[] = {{L"anna  berg", L"AB"},
                 {L"one two three", L"OT"},
                 {L" x", L"X"},
                 {L"", L"?"},
                 {L"   ", L"?"},
                 {L"\U0001F1E9\U0001F1EA gaming", L"\U0001F1E9\U0001F1EAG"},
                 {L"\U0001F468\u200D\U0001F469\u200D\U0001F467 x", L"\U0001F468\u200D\U0001F469\u200D\U0001F467X"},
                 {L"e\u0301mile zola", L"E\u0301Z"},
                 {L"हिन्दी साहित्य", L"हि\u200Cसा"},
                 {L"نادي البرمجة", L"ن\u200Cا"},
                 {L"क्षमा", L"क्ष"}};
    for (auto& c : cases) EXPECT_EQ(initials(c.name), c.letters);
}
