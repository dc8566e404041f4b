#include "ui/icons.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

// A path may hold nothing but what icon() draws: it skips anything else without a word.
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
                // Half the pen stands over the path: what comes closer to the edge is cut off in a tight box.
                EXPECT_GE(value, 1.3f);
                EXPECT_LE(value, 22.7f);
            }
        }
    }
}

// Roles and plugins store the numbers, so a row that moves changes everybody's icons.
TEST(Icons, RowsStandAtTheirNumbers) {
    const std::pair<Ic, const char*> rows[] = {
        {Ic::None, "none"},          {Ic::SendHorizontal, "send-horizontal"}, {Ic::Gamepad2, "gamepad-2"},
        {Ic::Eye, "eye"},            {Ic::Paperclip, "paperclip"},            {Ic::Smile, "smile"},
        {Ic::ArrowUp, "arrow-up"},   {Ic::CodeXml, "code-xml"},               {Ic::Sun, "sun"},
        {Ic::Gift, "gift"},          {Ic::Square, "square"},                  {Ic::Minus, "minus"}};
    for (auto [id, name] : rows)
        EXPECT_STREQ(ICON_DATA[(int)id].name, name);
}
