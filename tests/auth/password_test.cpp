#include "auth/password.h"

#include <gtest/gtest.h>

TEST(Password, ScoreFollowsLengthVarietyAndCommonWords) {
    const struct {
        const char* password;
        int score;
        bool len8, threeKinds, notCommon;
    } CASES[] = {
        {"", 0, false, false, true},
        {"aB3$x", 0, false, true, true},   // five bytes are always too weak
        {"aB3$xK9", 1, false, true, true}, // 7 bytes of four kinds
        {"hjkwtrpv", 1, true, false, true},
        {"aB3$xK9!mQ", 3, true, true, true},        // 10 bytes of four kinds
        {"aB3$xK9!mQ7?", 4, true, true, true},      // 12 bytes
        {"hjkwtrpvHJKWTRPV", 3, true, false, true}, // 16 bytes of two kinds
        {"aB3$xK9!mabc", 4, true, true, true},      // a sequence of three costs nothing
        {"aB3$xK9!abcd", 3, true, true, true},      // a sequence of four costs a point
        {"aB3$xK9!aaaa", 3, true, true, true},
        {"aB3$QuOrVeL!mQ7?", 1, true, true, false},   // contains a common password, in any letter case
        {"aB3$MiraX!mQ7?", 1, true, true, false},     // contains the username
        {"aB3$POST-boxX!mQ7?", 1, true, true, false}, // contains the address before its @
        {"aB3$xo!mQ7?KP", 4, true, true, true},
        {"\xC3\xA4\xC3\xB6\xC3\xBC\xC3\x9F", 1, true, false, true}, // eight bytes, but four letters
    };
    for (const auto& c : CASES) {
        PwCheck check = pwStrength(c.password, "mira", "post-box@quorvel.example");
        EXPECT_EQ(check.score, c.score) << c.password;
        EXPECT_EQ(check.len8, c.len8) << c.password;
        EXPECT_EQ(check.threeKinds, c.threeKinds) << c.password;
        EXPECT_EQ(check.notCommon, c.notCommon) << c.password;
    }
    // A username of two characters is ignored.
    EXPECT_TRUE(pwStrength("aB3$xo!mQ7?KP", "xo", "xo@quorvel.example").notCommon);
}
