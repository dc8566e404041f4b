// The server settings as a whole, and the two tabs that edit the server's own record: Overview and Welcome.
#include <cairo.h>
#include <sys/stat.h>

#include "base/diskwork.h"
#include "driver/driver.h"
#include "settings/server/harbour.h"

using ServerSettings = Harbour;

// Opening a tab fills its fields from the record, and the save bar shows when the two differ. The
// record therefore holds values that a careless copy could alter, such as role ids out of order
// and an emoji that takes two UTF-16 units.
TEST_F(ServerSettings, OpeningPagesChangesNothing) {
    server({{"ar", "52,51"}, {"jon", "1"}, {"jcid", "30"}, {"jmsg", "Ahoy 👋 {user}"}, {"boosted", "1"}});
    open();
    for (const char* tab : {"Overview", "Roles", "Members", "Invites", "Bans", "Welcome", "Plugins", "Audit log"}) {
        go(tab);
        EXPECT_FALSE(barShows()) << tab;
    }
    // Fields that nobody has touched must follow the new record, or the old text in them would
    // count as an unsaved change.
    server({{"name", "Old Harbour"}, {"jmsg", "Hello"}}); // changed by an undo, or by somebody else
    role(CAPTAIN, {{"name", "Skipper"}});
    for (const char* tab : {"Audit log", "Overview", "Roles", "Welcome"}) {
        go(tab);
        EXPECT_FALSE(barShows()) << tab;
    }
    EXPECT_EQ(fstr(FIELD_GUILD_NAME), "Old Harbour");
}

TEST_F(ServerSettings, PageStaysUntilItsChangesAreSaved) {
    open();
    fill(FIELD_GUILD_NAME, "Haven");
    fill(FIELD_GUILD_TEXT, "Boats");
    type("\nand more");
    EXPECT_EQ(heard(), "") << "Enter in the description is a line break";
    go("Roles");
    EXPECT_TRUE(g_unsavedBlink);
    EXPECT_EQ(g_mo.tab, SERVER_PAGE_OVERVIEW);
    click("Save");
    EXPECT_EQ(heard(), "guild_update desc=Boats\nand more gid=7 name=Haven");
    answer("ok", "guild_update", "Saved");
    EXPECT_TRUE(shows("Saved"));
    // The ok alone hides the bar, and the record that follows must not bring it back.
    EXPECT_FALSE(barShows());
    server({{"name", "Haven"}, {"desc", "Boats\nand more"}});
    EXPECT_FALSE(barShows());

    go("Roles");
    go("Overview");
    fill(FIELD_GUILD_NAME, "Typo");
    click("Discard");
    EXPECT_EQ(fstr(FIELD_GUILD_NAME), "Haven");
}

TEST_F(ServerSettings, SaveKeepsWhatOthersChangedMeanwhile) {
    open();
    fill(FIELD_GUILD_NAME, "Haven");
    // Save sends the untouched fields along with the typed one, so they have to come from the
    // newest record. With the values from the time of opening, the other person's "Boats" would be
    // overwritten.
    server({{"desc", "Boats"}});
    click("Save");
    EXPECT_EQ(heard(), "guild_update desc=Boats gid=7 name=Haven");
    server({{"name", "Haven"}});

    go("Roles");
    fill(FIELD_ROLE_NAME, "Skipper");
    role(CAPTAIN, {{"perms", "64"}, {"color", "5"}});
    click("Save");
    EXPECT_EQ(heard(), "role_update color=5 hoist=0 icon=1 name=Skipper perms=64 rid=53 tag=");
    role(CAPTAIN, {{"name", "Skipper"}});

    go("Welcome");
    click("Leave messages");
    server({{"jon", "1"}, {"jcid", "30"}, {"jmsg", "Ahoy"}, {"ar", "51"}});
    click("Save");
    EXPECT_EQ(heard(), "guild_welcome ar=51 gid=7 jcid=30 jmsg=Ahoy jon=1 lcid=30 lmsg= lon=1");
}

TEST_F(ServerSettings, TextTidiedByTheServiceCountsAsSaved) {
    open();
    fill(FIELD_GUILD_NAME, "Harbour ");
    click("Save");
    answer("ok", "guild_update", "Saved"); // the record hasn't changed
    EXPECT_FALSE(barShows());
    go("Roles");
    fill(FIELD_ROLE_NAME, "Old  salt ");
    click("Save");
    // Here the record comes before the ok, while for the channel below it comes after. In both
    // orders the typed text differs from the stored one, and the bar must still go.
    role(CAPTAIN, {{"name", "Old salt"}});
    answer("ok", "role_update", "Saved");
    EXPECT_FALSE(barShows());
    openChannelSettings(TIDES);
    frame();
    fill(FIELD_CHANNEL_NAME, "High Tide");
    click("Save");
    answer("ok", "channel_update", "Saved");
    channel(TIDES, {{"name", "high-tide"}});
    EXPECT_FALSE(barShows());
    EXPECT_EQ(fstr(FIELD_CHANNEL_NAME), "high-tide");
    // The same typing after the save is a new change, so a text that was accepted once must not be
    // ignored for good.
    fill(FIELD_CHANNEL_NAME, "High Tide");
    EXPECT_TRUE(barShows());
}

TEST_F(ServerSettings, TabReachesFieldsOutsideTheView) {
    resize(940, 640);
    open("Plugins");
    tell("pl_server", {{{"gid", "7"}, {"owner", "1"}}});
    click("Link my storage");
    fill(FIELD_STORAGE, "host");
    for (int slot = FIELD_STORAGE; slot < FIELD_STORAGE_SECRET; slot++) key(VK_TAB);
    type("secret");
    EXPECT_EQ(fstr(FIELD_STORAGE_SECRET), "secret");
    key(VK_TAB);
    key(VK_TAB);
    EXPECT_EQ(GetFocus(), g_f[FIELD_STORAGE].hwnd);
}

TEST_F(ServerSettings, ListShowsThatTheClientIsOffline) {
    open();
    g_net.state = NET_DOWN;
    g_reducedMotion = false;
    go("Bans");
    EXPECT_TRUE(shows("You're offline."));
    // Each try draws a frame first. A waiting animation that never ended would keep the window
    // busy for as long as the client is offline.
    EXPECT_TRUE(eventually([this] { return frame(), !g_animating; }, 10000));
}

TEST_F(ServerSettings, IconIsSentWithTheSavedNameNotTheTypedOne) {
    Folder tools;
    std::string png = tools.path + "/icon.png", chooser = tools.path + "/zenity";
    cairo_surface_t* picture = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 40, 30);
    cairo_surface_write_to_png(picture, png.c_str());
    cairo_surface_destroy(picture);
    // The search path set below leads only to this script, which prints the picture's path as the
    // file chooser would. It names /bin/sh in full and echo is built into the shell, so it runs
    // without the usual folders, but it needs the right to execute.
    std::ofstream(chooser) << "#!/bin/sh\necho " << png << "\n";
    chmod(chooser.c_str(), 0700);
    Variable path("PATH", tools.path.c_str());

    server({{"desc", "Boats"}});
    open();
    EXPECT_FALSE(find("Remove"));
    fill(FIELD_GUILD_NAME, "Typed");
    click("Upload icon");
    // The picture arrives as disk work, so the result must be delivered and a frame drawn before
    // Apply can appear.
    ASSERT_TRUE(eventually([&] { return deliverDiskWork(), frame(), find("Apply"); }));
    click("Apply");
    ASSERT_EQ(g_small.size(), 1u);
    EXPECT_EQ(g_small[0].kind, UP_GUILD_ICON);
    smallUploadReady(g_small[0].key, "f9");
    sent();
    smallUploadDone("f9");
    // The request carries the name as well, so it has to be the stored one. "Typed" is still
    // waiting for Save.
    EXPECT_EQ(heard(), "guild_update desc=Boats gid=7 icon=f9 name=Harbour");

    server({{"icon", "f9"}});
    sent();
    click("Remove");
    EXPECT_EQ(heard(), "guild_update desc=Boats gid=7 icon= name=Harbour");
    EXPECT_EQ(fstr(FIELD_GUILD_NAME), "Typed");

    click("Save");
    click("Remove"); // the record has not been updated yet
    // The second request must use the name that was just sent. With the stored "Harbour" it would
    // take the new name back.
    EXPECT_EQ(heard(), "guild_update desc=Boats gid=7 name=Typed\nguild_update desc=Boats gid=7 icon= name=Typed");
}

TEST_F(ServerSettings, CrownSwitchesImmediatelyAndGoesBackWhenRefused) {
    open();
    click("Show the owner crown");
    click("Show the owner crown");
    EXPECT_EQ(heard(), "guild_crown gid=7 show=0\nguild_crown gid=7 show=1");
    for (int i = 0; i < 2; i++) answer("error", "guild_crown", "Not now.");
    EXPECT_TRUE(shows("Not now."));
    // Two refusals take back two switches, so the crown is on as at the start and this click asks
    // for show=0.
    click("Show the owner crown");
    EXPECT_EQ(heard(), "guild_crown gid=7 show=0");
}

TEST_F(ServerSettings, DeletingNeedsBothPermissionsUntilTheLastClick) {
    open();
    for (auto [rights, may] : {std::pair<long long, bool>{Perm::Administrator, false},
                               {Perm::DeleteServer, false},
                               {Perm::Administrator | Perm::DeleteServer, true}}) {
        demote(rights);
        EXPECT_EQ(find("Delete server").has_value(), may) << rights;
    }
    click("Delete server");
    fill(FIELD_DIALOG_CODE, "123456");
    key(VK_RETURN);
    EXPECT_EQ(heard(), "guild_delete code=123456 gid=7");
    answer("error", "guild_delete", "Wrong code.");
    demote(Perm::Administrator);
    // This is the button in the dialog, which was opened while both rights were there. One is gone
    // now, so nothing may be sent and the settings come back.
    click("Delete server");
    EXPECT_EQ(heard(), "");
    EXPECT_EQ(g_mo.kind, Mo::ServerSettings);
}

TEST_F(ServerSettings, LostPermissionHidesItsTabAndKeepsChanges) {
    demote(Perm::ManageServer | Perm::ViewAudit);
    open("Audit log");
    demote(Perm::ManageServer);
    EXPECT_FALSE(find("Audit log"));
    EXPECT_EQ(g_mo.tab, SERVER_PAGE_OVERVIEW);
    fill(FIELD_GUILD_NAME, "Mine");
    demote(Perm::Kick);
    click("Save");
    EXPECT_EQ(heard(), "");
    EXPECT_EQ(U(g_settingsMsg), "You need Manage server to change these.");
    // The typed name outlives the loss of the right, so Save works again without more typing.
    demote(Perm::ManageServer);
    click("Save");
    EXPECT_EQ(heard(), "guild_update desc=Boats ⛵\nand tides\n gid=7 name=Mine");

    remove("g", "gid", GID);
    EXPECT_EQ(g_mo.kind, Mo::None);
}

TEST_F(ServerSettings, ReadOnlyPagesNameTheMissingPermission) {
    demote(Perm::Ban);
    open();
    for (auto [tab, right] : {std::pair{"Overview", "Manage server"},
                              {"Roles", "Manage roles"},
                              {"Members", ""},
                              {"Bans", ""},
                              {"Welcome", "Manage server"}}) {
        go(tab);
        // An empty right stands for a tab that must show no such note.
        EXPECT_EQ(shows("You need "), *right != 0) << tab;
        if (*right) picture("server-read-only-" + std::string(tab));
        EXPECT_TRUE(!*right || find("You need " + std::string(right) + " to change these.")) << tab;
    }
}

TEST_F(ServerSettings, WelcomeSendsAllItsSettingsAndPreviewsTheMessage) {
    server({{"ar", "53"}, {"lmsg", "Bye"}});
    demote(Perm::ManageServer);
    open("Welcome");
    EXPECT_TRUE(find("Welcome Moss to Harbour! You're member #4."));
    click("Join messages");
    click("# tides"); // the first channel is chosen by default
    // Jetty is a voice channel and must not be offered for messages.
    EXPECT_FALSE(find("Jetty"));
    click("tides");
    fill(FIELD_JOIN_TEXT, "{user}, {user}!");
    EXPECT_TRUE(find("Moss, Moss!"));
    click("Add");
    EXPECT_FALSE(find("Mate")) << "my own highest role";
    click("Crew");
    click("Add");
    EXPECT_TRUE(toasted("No roles to add"));
    click("Save");
    // The request holds all the settings: Captain stays in ar though it is above my rank, and the
    // leave text goes along though those messages are off.
    EXPECT_EQ(heard(), "guild_welcome ar=51,53 gid=7 jcid=30 jmsg={user}, {user}! jon=1 lcid=0 lmsg=Bye lon=0");
    click("Discard");
    EXPECT_FALSE(find("Crew") || find("Announcement channel") || barShows());
}

TEST_F(ServerSettings, FieldKeepsFocusWhenTheSaveBarAppears) {
    server({{"jon", "1"}, {"lon", "1"}});
    resize(940, 640);
    open("Welcome");
    answer("ok", "guild_update", "Saved"); // its status line moves the field down
    // Makes sure that the field reaches into the lowest 74 pixels, which it has to leave once the
    // save bar appears. Otherwise nothing would need to move and the test would prove nothing.
    ASSERT_GT(g_f[FIELD_LEAVE_TEXT].curRect.bottom, g_H - 74);
    fill(FIELD_LEAVE_TEXT, "");
    type("Bye");
    EXPECT_EQ(fstr(FIELD_LEAVE_TEXT), "Bye");
    EXPECT_LT(g_f[FIELD_LEAVE_TEXT].curRect.bottom, g_H - 74);
}

TEST_F(ServerSettings, ControlsUnderTheHeadingTakeNoClickAndErrorsStayVisible) {
    server({{"jon", "1"}, {"lon", "1"}});
    resize(940, 640);
    open("Welcome");
    scrollTo(70);
    // Scrolled by 70, the switch lies under the heading. A click that got through would turn it
    // off.
    click("Join messages");
    EXPECT_TRUE(g_mo.wlJoinOn);
    answer("error", "guild_welcome", "Pick a channel.");
    scrollTo(200);
    EXPECT_TRUE(find("Pick a channel.", {0, 100, g_W, g_H}));
}
