/*
 * Checks that an entry nobody looks up is gone after three rounds of the cleaners, while one that
 * is found after each round stays.
 */
#include "platform/kept.h"

#include <gtest/gtest.h>

struct Value {
    size_t bytes = 0;
};

TEST(Kept, UnusedEntriesAreDropped) {
    static QvKept<std::unordered_map<int, Value>> kept(100, SIZE_MAX); // static, because it can't be unregistered
    const auto look = [] {
        for (const auto& each : qv_cacheCleaners()) each();
    };
    kept.add(1);
    kept.add(2);
    for (int i = 0; i < 3; i++) {
        look();
        EXPECT_TRUE(kept.find(1));
    }
    EXPECT_FALSE(kept.find(2));
}
