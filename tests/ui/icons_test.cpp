#include "ui/icons.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "ui/draw.h"

// icon() silently skips everything that it doesn't know, so a path may only contain what it draws.
TEST(Icons, EveryPathIsWellFormedAndStaysInsideTheGrid) {
    const std::map<char, int> numbers = {{'M', 2}, {'L', 2}, {'C', 6}, {'Z', 0}};
    std::set<std::string> names, paths;
    for (int id = 0; id < (int)Ic::Count; id++) {
        const IconRow& row = ICON_DATA[id];
        SCOPED_TRACE(row.name ? row.name : std::to_string(id));
        ASSERT_TRUE(row.name && row.path);
        EXPECT_TRUE(names.insert(row.name).second) << "named twice";
        EXPECT_TRUE(paths.insert(row.path).second) << "drawn like another";
        EXPECT_EQ(id == 0, *row.path == 0);
        for (const char* p = row.path; *p;) {
            char command = *p++;
            ASSERT_TRUE(numbers.count(command)) << "'" << command << "' at " << p - row.path - 1;
            ASSERT_TRUE(p - 1 != row.path || command == 'M');
            for (int i = 0; i < numbers.at(command); i++) {
                ASSERT_TRUE(i == 0 || *p++ == ',') << "number " << i << " before " << p;
                char* end = nullptr;
                float value = strtof(p, &end);
                ASSERT_TRUE(end != p && !isspace((unsigned char)*p)) << "number expected at " << p;
                p = end;
                // Half of the stroke lies outside the path: anything closer to the edge is cut off in a tight box.
                EXPECT_GE(value, 1.3f);
                EXPECT_LE(value, 22.7f);
            }
        }
    }
}

// Roles and plugins store the icon numbers, so a moved row would change everybody's icons.
TEST(Icons, RowsStandAtTheirNumbers) {
    const std::pair<Ic, const char*> rows[] = {{Ic::None, "none"},
                                               {Ic::SendHorizontal, "send-horizontal"},
                                               {Ic::Gamepad2, "gamepad-2"},
                                               {Ic::Eye, "eye"},
                                               {Ic::Paperclip, "paperclip"},
                                               {Ic::Smile, "smile"},
                                               {Ic::ArrowUp, "arrow-up"},
                                               {Ic::CodeXml, "code-xml"},
                                               {Ic::Sun, "sun"},
                                               {Ic::Gift, "gift"},
                                               {Ic::Square, "square"},
                                               {Ic::Minus, "minus"}};
    for (auto [id, name] : rows) EXPECT_STREQ(ICON_DATA[(int)id].name, name);
}

// The four strokes of the hash leave its middle free. If the figures were joined, a line would cross it.
TEST(Icons, FiguresAreNotJoined) {
    Gdiplus::Bitmap picture(48, 48);
    Gdiplus::Graphics graphics(&picture);
    Gdiplus::Graphics* before = std::exchange(g_g, &graphics);
    icon(Ic::Hash, 0, 0, 48, RGB(255, 255, 255));
    g_g = before;

    auto alpha = [&picture](int x, int y) {
        Gdiplus::Color c;
        picture.GetPixel(x, y, &c);
        return c.GetA();
    };
    for (int y = 22; y < 26; y++)
        for (int x = 22; x < 26; x++) EXPECT_EQ(alpha(x, y), 0) << x << "," << y;
    EXPECT_EQ(alpha(24, 18), 255) << "the upper stroke";
    EXPECT_EQ(alpha(24, 30), 255) << "the lower stroke";
}
