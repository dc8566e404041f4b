// Saves pictures of every tab with much content, in an ordinary and in the smallest window, to build/shots.
#include <ctime>

#include "settings/server/harbour.h"
#include "store/prefs.h"

// Fills a server with long names, many roles and crowded rows, then walks through the tabs and
// saves a picture of each state. shoot() writes the picture and also checks that no click area
// reaches past the right edge of the window. The two tests differ only in window size and theme,
// and they set size before everyTab() because it is part of the picture names; otherwise one run
// would overwrite the other.
struct ServerPictures : Harbour {
    std::string size;

    void shoot(const std::string& name) {
        picture("server_" + size + "_" + name);
        for (const Hit& region : g_mainCtx.hits) EXPECT_LE(region.rect.right, g_W) << name;
    }
    void list(const char* tab, const char* type, std::vector<Rec> rows) {
        go(tab);
        // The head record has to come first, ahead of the rows. Here it says that there are more.
        rows.insert(rows.begin(), Rec{{"more", "1"}});
        tell(type, rows);
        shoot(type);
    }
    void everyTab();
};

void ServerPictures::everyTab() {
    const std::string LONG = "Maximiliane von der Heydenreich-Lindemann die Zweite", now = n(time(nullptr));
    g_prefs.dev = true;
    server({{"boosted", "1"}, {"ar", "51,52,53,54"}, {"jon", "1"}, {"jcid", "30"}, {"created", "1600000000"}});
    role(54, {{"name", "Keepers of the northern light"}, {"pos", "1"}, {"color", n(0xe85da8)}});
    channel(TIDES, {{"priv", "1"}, {"roles", "51"}, {"ovr", "50:0:1024;51:1024:0"}});
    member(ME, "53");
    member(WREN, "51,52,54");
    receive("sync", {{{"k", "u"}, {"uid", n(OWL)}, {"display", LONG}}});
    open();
    shoot("overview");
    go("Roles");
    shoot("roles");
    fill(FIELD_ROLE_TAG, "Skipper");
    scrollTo(560);
    answer("error", "role_update", "That role is above yours.");
    shoot("roles_edited");
    // Without this the unsaved tag would hold the Roles tab, and Members would not open.
    click("Discard");
    go("Members");
    shoot("members");
    // 170000 seconds are about 47 hours, just short of two days. The second invite has neither max
    // nor expires.
    list("Invites", "invites",
         {{{"code", "Ab3dE9xQ"}, {"creator", "3"}, {"uses", "3"}, {"max", "10"}, {"expires", n(toI(now) + 170000)}},
          {{"code", "k2"}, {"creator", "2"}}});
    list("Bans", "bans",
         {{{"uid", "9"}, {"name", "sparrow"}, {"reason", "Spam"}, {"by", "wren"}, {"ts", now}, {"keep", "1"}},
          {{"uid", "3"}, {"name", LONG}, {"keep", "1"}, {"ast", "1"}, {"ats", now}, {"appeal", LONG + LONG + LONG}}});
    go("Welcome");
    shoot("welcome");
    list("Audit log", "audit",
         {{{"action", "ban"}, {"aname", "wren"}, {"tname", LONG}, {"detail", "Spam"}, {"ts", now}, {"can", "1"}},
          {{"action", "channel_create"}, {"aname", "Moss"}, {"tname", "tides"}, {"ts", now}, {"rev", "1"}},
          {{"action", "crown"}, {"aname", "Moss"}, {"ts", "1700000000"}}});
    openChannelSettings(TIDES);
    shoot("channel");
    click("Permissions");
    click("Announcement channel");
    shoot("channel_permissions");
    openChannelSettings(JETTY);
    shoot("voice_channel");
}

TEST_F(ServerPictures, ControlsStayInsideTheWindow) {
    size = "wide";
    theme(1);
    everyTab();
}

TEST_F(ServerPictures, ControlsStayInsideTheSmallestWindow) {
    size = "small";
    resize(940, 640);
    theme(2);
    everyTab();
}
