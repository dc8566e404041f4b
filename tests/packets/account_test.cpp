/*
 * Passes packets to the client as if the service had sent them and checks the resulting screens,
 * messages, stored token and answers. receive() changes globals such as g_mt, g_upd, g_token and
 * g_me, and sent() hands over and clears the packets that the client wants to send. The token of
 * an accepted sign-in is saved by queued disk work, so tests let finishDiskWork() run before they
 * read the result with storedToken(). The Account fixture points HOME at a folder of its own.
 */
#include "packets/support.h"

#include "app/roof.h"
#include "auth/screens.h"
#include "base/diskwork.h"
#include "modals/asked.h"
#include "platform/fulldisk.h"
#include "platform/support.h"
#include "settings/settings.h"
#include "store/account.h"
#include "store/countries.h"
#include "store/prefs.h"
#include "store/screen.h"

struct Account : Store {
    void SetUp() override {
        Store::SetUp();
        g_mt = {};
        g_upd = {};
        g_token.clear();
    }
    // Must come before home: members are initialised in this order, and home reads the folder's
    // path.
    Folder folder;
    Variable home{"HOME", folder.path.c_str()};
};

TEST_F(Account, MaintenanceIsAnnouncedOnceForEachTime) {
    auto soon = [](const char* in) { receive("maint", {{{"st", "soon"}, {"in", in}}}); };
    soon("600");
    soon("540"); // nearly the same time
    EXPECT_EQ(g_toasts.size(), 1u);
    soon("700");
    // Added to a positive time, this value would overflow a signed 64-bit number. The plan must
    // survive it and its negative.
    soon("9223372036854775807");
    soon("-9223372036854775807");
    EXPECT_EQ(g_mt.phase, MAINT_PLANNED);
}

TEST_F(Account, MaintenanceShowsTheRightScreen) {
    struct Case {
        Scr before;
        const char* exempt;
        Scr after;
    };
    for (Case c : {Case{Scr::SignIn, "0", Scr::Maintenance}, Case{Scr::Main, "0", Scr::Main},
                   Case{Scr::SignIn, "1", Scr::SignIn}}) {
        goScreen(c.before);
        receive("maint", {{{"st", "on"}, {"ex", c.exempt}}});
        EXPECT_EQ(g_scr, c.after);
    }

    // The connection was never lost, so the client itself must sign in again.
    for (const char* token : {"T-1", ""}) {
        goScreen(Scr::Maintenance);
        g_mt.phase = MAINT_ON;
        g_token = token;
        sent();
        // Without a state the packet means that the maintenance is over: a client with a token
        // resumes its session, and one without asks for a new captcha for the form.
        receive("maint");
        auto packets = sent();
        EXPECT_EQ(g_scr, *token ? Scr::Loading : Scr::SignIn);
        ASSERT_EQ(packets.size(), 1u);
        EXPECT_EQ(packets[0].type, *token ? "resume" : "captcha_new");
    }
}

TEST_F(Account, OnlyValidNewerUpdatesAreOffered) {
    struct Case {
        const char *build, *url, *os;
        int kept;
    };
    // The cases build on each other: once 45 is accepted, the unusable address of 46 leaves it in
    // place.
    const Case cases[] = {
        {"44", "https://a.example", "x", 0},     {"?", "https://a.example", "x", 0},
        {"45", "http://a.example", "x", 0},      {"45", "https://a.example", "", 0},
        {"45", "https://a.example/ -x", "x", 0}, {"45", "https://a.example", "x", 45},
        {"46", "file:///bin/sh", "x", 45},
    };
    for (const Case& c : cases) {
        receive("update", {{{"uv", c.build}, {"uurl", c.url}, {"uos", c.os}}});
        EXPECT_EQ(g_upd.build, c.kept) << c.build << c.url;
    }
    // A dismissed offer stays dismissed for the same build, even with another address. A newer
    // build brings it back, and req makes the dialog compulsory.
    g_upd.dismissed = true;
    receive("update", {{{"uv", "45"}, {"uurl", "https://b.example"}, {"uos", "x"}}});
    EXPECT_TRUE(g_upd.dismissed);
    receive("update", {{{"uv", "46"}, {"uurl", "https://b.example"}, {"uos", "x"}, {"req", "1"}}});
    EXPECT_FALSE(g_upd.dismissed);
    EXPECT_EQ(g_mo.kind, Mo::Update);
    EXPECT_TRUE(g_mo.required);
}

TEST_F(Account, RecognisesWebAddresses) {
    for (const char* good : {"https://a.example/x?y#z", "http://a", "HTTPS://A.example"})
        EXPECT_TRUE(isWebAddress(good)) << good;
    for (const char* bad : {"", "https://", "http://", "file:///etc/passwd", "javascript:x", " https://a.example",
                            "https://a.example --flag", "https://a\nb", "ftp://a", "https:/a.example"})
        EXPECT_FALSE(isWebAddress(bad)) << bad;
}

// A token is only sent to the host that issued it.
TEST_F(Account, TokenIsUsedOnlyForItsHost) {
    std::string usual = g_net.host;
    storeToken("usual");
    g_net.host = "other.example";
    EXPECT_EQ(storedToken(), "");
    dropStoredToken(); // signing out from the other host keeps the usual session
    g_net.host = usual;
    EXPECT_EQ(storedToken(), "usual");

    g_net.host = "other.example";
    storeToken("other");
    EXPECT_EQ(storedToken(), "other");
    // There is room for one token only: the other host's has replaced the usual one.
    g_net.host = usual;
    EXPECT_EQ(storedToken(), "");
    g_net.host = "OTHER.example";
    dropStoredToken();
    EXPECT_EQ(storedToken(), "");
    g_net.host = usual;
}

TEST_F(Account, TokenIsSavedOnlyToStaySignedIn) {
    for (bool keep : {false, true}) {
        g_prefs.keep = keep;
        // A token left by another account must go in both rounds: T-9 replaces it, or nothing does
        // if keep is off.
        storeToken("somebody else's");
        receive("auth_ok", {{{"uid", "9"}, {"token", "T-9"}}});
        receive("auth_ok", {{{"uid", "9"}}}); // a resumed session brings no token
        EXPECT_EQ(g_token, "T-9");
        EXPECT_TRUE(finishDiskWork());
        EXPECT_EQ(storedToken(), keep ? "T-9" : "");
    }
}

TEST_F(Account, AcceptedSignInWaitsForItsRecordsButSuspensionFreesTheForm) {
    const auto signIn = [] {
        noteRequest(Pkt("login"));
        g_busy = true;
        sent();
    };
    goScreen(Scr::SignIn);
    signIn();
    receive("auth_ok", {{{"uid", "9"}, {"token", "T-9"}}});
    // auth_ok has answered the login, so even this age must not free the form or show an error:
    // the records are still to come.
    ageRequests(70'000);
    stopWaitingInVain();
    EXPECT_TRUE(g_busy);
    EXPECT_EQ(g_formErr, L"");

    signedOut(L"");
    forgetRequests();
    signIn();
    receive("acct_suspended", {{{"text", "Suspended until Monday."}}});
    EXPECT_FALSE(g_busy);
    EXPECT_EQ(g_formErr, L"Suspended until Monday.");
    EXPECT_EQ(sent().back().type, "captcha_new");
}

TEST_F(Account, MissingProfileFieldsKeepTheirValues) {
    g_me.bio = "Boats";
    g_me.pronouns = "she";
    // A missing field (bio) keeps its value, and an empty one (pronouns) clears it.
    receive("profile", {{{"uid", "1"}, {"name", "moss"}, {"pronouns", ""}}});
    EXPECT_EQ(g_me.bio, "Boats");
    EXPECT_EQ(g_me.pronouns, "");

    // The answer carries no values, so the client takes them from the request noted here.
    noteRequest(Pkt("profile").s("display", "Moss").s("bio", "Tides").s("pronouns", "they").s("banner", 3));
    receive("ok", {{{"ctx", "profile"}}});
    EXPECT_EQ(g_me.bio + g_me.pronouns + std::to_string(g_me.banner), "Tidesthey3");
}

TEST_F(Account, SlowDiskBlocksNothingAndKeepsTheOrder) {
    std::promise<void> disk;
    // This job holds up the disk queue until set_value(), so the saving of T-9 waits behind it.
    // Signing out must queue its deletion after that, or the late save would bring the token back.
    onDisk([&] { return disk.get_future().wait(), true; });
    receive("auth_ok", {{{"uid", "9"}, {"token", "T-9"}}});
    EXPECT_EQ(storedToken(), "") << "the window must not wait for the disk";
    receive("logged_out");
    disk.set_value();
    EXPECT_TRUE(finishDiskWork());
    EXPECT_EQ(storedToken(), "") << "signing out must delete the token";
}

TEST_F(Account, FullDiskIsReportedAndKeepsTheOldToken) {
    const std::string usual = g_net.host;
    g_prefs.keep = true;
    storeToken("usual");
    // With the other host, the failed save must not cost the usual host its token either.
    for (std::string host : {usual.c_str(), "other.example"}) {
        g_net.host = host;
        {
            FullDisk disk(10);
            receive("auth_ok", {{{"uid", "9"}, {"token", "T-9"}}});
            finishDiskWork();
        }
        g_net.host = usual;
        EXPECT_TRUE(takeSignInFailure()) << host;
        EXPECT_EQ(storedToken(), "usual") << host;
    }
}

TEST_F(Account, FindsTheSystemsCountry) {
    // Both take precedence over LANG and would hide the values tested here.
    for (const char* name : {"LC_ALL", "LC_MESSAGES"}) unsetenv(name);
    for (auto [lang, iso] : {std::pair{"de_DE.UTF-8", "DE"}, {"POSIX", "US"}, {"xx_QQ", "US"}}) {
        Variable language("LANG", lang);
        EXPECT_STREQ(COUNTRIES[localCountry()].iso, iso);
    }
}

TEST(Settings, MasksAddresses) {
    EXPECT_EQ(maskEmail(L"mira@example.test"), L"m***@example.test");
    EXPECT_EQ(maskEmail(L"@x"), L"***@x");
    EXPECT_EQ(maskEmail(L"mira"), L"***");
}
