/*
 * Checks the sorted list of people against one that is sorted from scratch after random changes,
 * and checks that a display name without visible characters gives way to the username. Both tests
 * fill the global stores and empty them again at the end.
 */
#include "store/people.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "store/caches.h"
#include "store/records.h"

// After any changes, the list must be equal to a newly sorted one.
TEST(PeopleInOrder, StaysSortedWhenPeopleChange) {
    g_users.clear();
    peopleChanged();
    auto keyOf = [](long long uid) { return userOf(uid).name; };
    PeopleInOrder list(everybody, keyOf);
    std::mt19937 random(7);
    for (int look = 0; look < 300; look++) {
        for (int changes = int(random() % 8); changes > 0; changes--) {
            const long long uid = random() % 40;
            // Only six names besides the empty one are possible, for up to 40 people, so many
            // share a name and the id must decide their order. Erasing may also hit somebody who
            // isn't there.
            if (random() % 4) g_users[uid].name = std::string(random() % 3, char('a' + random() % 3)); // "": in no list
            else g_users.erase(uid);
            personChanged(uid);
        }
        if (look % 50 == 0) peopleChanged();
        std::vector<PeopleInOrder::Entry> sorted;
        for (const auto& [uid, user] : g_users)
            if (!user.name.empty()) sorted.emplace_back(user.name, uid);
        std::ranges::sort(sorted);
        ASSERT_EQ(list.now(), sorted) << look;
    }
    g_users.clear();
    peopleChanged();
}

TEST(Names, AnUnseenNameIsReplacedByTheUsername) {
    g_me = {.id = 1, .name = "mira"};
    g_users[2].name = "zoe";
    g_profiles[3] = {.loaded = true, .name = "ines"};
    for (const char* display : {"", "\u3164", " \u2800\u200B", "\u034F\u061C\u180E\uFE0F\U000E0020"}) {
        // The three ids take their names from different stores: the own account, the known users
        // and the loaded profiles.
        g_me.display = g_users[2].display = g_profiles[3].display = display;
        EXPECT_EQ(wname(1) + L" " + wname(2) + L" " + wname(3), L"mira zoe ines");
    }
    g_users[2].display = "\u3164Zo\u00EB";
    EXPECT_EQ(wname(2), L"\u3164Zo\u00EB");
    g_me = {};
    g_users.clear();
    g_profiles.clear();
}
