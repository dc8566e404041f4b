#include "store/accountlists.h"

#include <gtest/gtest.h>

#include "base/diskwork.h"
#include "platform/support.h"
#include "store/prefs.h"

TEST(AccountLists, EachAccountKeepsItsOwn) {
    Folder home;
    Variable where("HOME", home.path.c_str());
    g_prefs = {};
    g_prefs.dmmode = NOTIFY_LISTED; // saved before there was a second account
    g_prefs.dmpeople = {2, 3};
    const std::string file = home.path + "/Library/Application Support/Quorvel/accounts.txt";
    std::filesystem::create_directories(file); // the file can't be read now, so it must not be overwritten
    usePrefsOf(6);
    std::filesystem::remove(file);
    usePrefsOf(5);
    EXPECT_EQ(g_prefs.dmmode, NOTIFY_LISTED);
    g_prefs.theme = 1;
    g_prefs.gmprev = "online"; // the session ended while another status was set
    g_prefs.game = true;

    usePrefsOf(6);
    EXPECT_EQ(g_prefs.dmmode, NOTIFY_ALL);
    EXPECT_TRUE(g_prefs.dmpeople.empty());
    EXPECT_EQ(g_prefs.theme, 1);
    EXPECT_EQ(g_prefs.gmprev, "");
    EXPECT_FALSE(g_prefs.game) << "only the other account has switched it on";
    g_prefs.mchans = {9};

    usePrefsOf(5);
    EXPECT_EQ(g_prefs.dmpeople, (std::set<long long>{2, 3}));
    EXPECT_TRUE(g_prefs.mchans.empty());
    EXPECT_TRUE(g_prefs.game && g_prefs.gmprev == "online");
    usePrefsOf(6);
    EXPECT_EQ(g_prefs.mchans, (std::set<long long>{9}));
    finishPrefs();
    finishDiskWork();
    EXPECT_TRUE(home.read("Library/Application Support/Quorvel/accounts.txt").starts_with("6\n5;"));
    g_prefs = {};
}
