/*
 * Checks the palette C that applyTheme derives from the preferences and the membership, and the
 * colour conversions beneath it. The fixture resets g_prefs and g_me around each test, but not C,
 * so a test has to call applyTheme before it reads a colour.
 */
#include <gtest/gtest.h>

#include <ctime>

#include "store/prefs.h"
#include "store/records.h"
#include "ui/theme.h"

namespace {

struct ThemeTest : testing::Test {
    void SetUp() override {
        g_prefs = {};
        g_me = {};
        // The membership lasts another hour, so own colours count unless a test lets it run out.
        g_me.plusUntil = time(nullptr) + 3600;
    }
    void TearDown() override {
        g_prefs = {};
        g_me = {};
    }
};

} // namespace

TEST_F(ThemeTest, InvalidThemeNumbersCountAsTheNearestValidOne) {
    g_prefs.theme = 7;
    g_prefs.accent = -3;
    applyTheme();
    EXPECT_TRUE(C.light);
    EXPECT_EQ(C.panel, 0xFFFFFFu);
    EXPECT_EQ(C.accent, RGB(0x1f, 0x6f, 0xe5));
}

TEST_F(ThemeTest, OwnColoursNeedQuorPlus) {
    applyTheme();
    // A copy, because the next applyTheme writes into C again.
    Colours plain = C;
    g_prefs.ctheme = 0x00ff00;
    g_prefs.caccent = 0xff0000;
    g_me.plusUntil = time(nullptr) - 1;
    applyTheme();
    EXPECT_EQ(C.bg, plain.bg);
    EXPECT_EQ(C.accent, plain.accent);

    g_me.plusUntil = time(nullptr) + 3600;
    applyTheme();
    EXPECT_GT(GetGValue(C.panel), GetRValue(C.panel));
    EXPECT_GT(GetRValue(C.accent), 200); // preferences have red in the high byte, drawn colours in the low one
    EXPECT_LT(GetBValue(C.accent), 60);
    EXPECT_EQ(C.text, plain.text);
}

TEST_F(ThemeTest, OwnColoursStayReadable) {
    g_prefs.caccent = 0x100000; // nearly black
    applyTheme();
    EXPECT_NEAR(rgbToHsl(toRgb(C.accent)).l, 0.5, 0.01);
    EXPECT_NEAR(rgbToHsl(toRgb(C.accentHover)).l, 0.62, 0.01);

    g_prefs.ctheme = 0x777777; // grey: keeps the theme's lightness and removes its hue
    applyTheme();
    for (COLORREF c : {C.bg, C.nav, C.panel, C.raised, C.hover, C.border, C.alt, C.textMuted})
        EXPECT_TRUE(GetRValue(c) == GetGValue(c) && GetGValue(c) == GetBValue(c)) << std::hex << c;
}

TEST(Colours, AreMixedPerChannel) {
    COLORREF a = RGB(10, 200, 0), b = RGB(250, 100, 255);
    EXPECT_EQ(mix(a, b, 0), a);
    EXPECT_EQ(mix(a, b, 1), b);
    // Per channel: 10 + 120 = 130, 200 - 50 = 150, and 127.5 is cut to 127.
    EXPECT_EQ(mix(a, b, 0.5f), RGB(130, 150, 127));
    for (int rgb : {0xff5d5d, 0x2fb67c, 0x3d8bff, 0xf6c544, 0x8b6cff}) {
        Hsl c = rgbToHsl(rgb);
        // hslToRgb returns a drawn colour with red in the low byte, so the expected preference
        // value has to go through fromRgb.
        EXPECT_EQ(hslToRgb(c.h, c.s, c.l), fromRgb(rgb)) << std::hex << rgb;
    }
}
