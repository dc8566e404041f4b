/*
 * Checks the lookups behind the emoji list: which rows a typed query yields and in which order,
 * the exact search by name, and the way back from an emoji to its name.
 */
#include "messages/composer/emojis.h"

#include <gtest/gtest.h>

TEST(Emojis, AreFoundByNameAndNamedByEmoji) {
    auto names = [](const std::string& query, unsigned long limit) {
        std::string out;
        for (int row : emojiMatches(query, limit)) out += EMOJIS[row].name + std::string(" ");
        return out;
    };
    EXPECT_EQ(names("smile", 10), "smile smiley smiley_cat sweat_smile slight_smile ");
    EXPECT_EQ(names("SMILE", 1), "smile ");
    // An empty query still yields rows, up to the limit.
    EXPECT_EQ(names("", 6), "v x tv up ok tm ");
    EXPECT_EQ(names("nothing like it", 6), "");

    ASSERT_TRUE(emojiByName("heart"));
    EXPECT_STREQ(emojiByName("heart")->emoji, "❤️");
    EXPECT_FALSE(emojiByName("Heart"));

    EXPECT_STREQ(emojiNameOf(L"👍🏽"), "thumbsup");
    EXPECT_STREQ(emojiNameOf(L"❤"), "heart"); // without its variation selector
    EXPECT_FALSE(emojiNameOf(L"a"));
}
