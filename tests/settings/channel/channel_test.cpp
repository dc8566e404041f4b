// The channel settings: which packets Save sends, the overrides, and what closes the dialog.
#include "settings/server/harbour.h"

// Drives the real settings dialog by clicks, typing and keys, and compares the packets it sends
// with the expected text. Each test first puts records in place with channel() or demote(), then
// opens the dialog with edit() and changes something. Calling channel(), remove() or answer()
// while the dialog is open plays the part of the service or of other users. Each check of heard()
// covers the packets since the previous one, so an empty result proves that a step sent nothing.
struct ChannelSettings : Harbour {
    void edit(long long cid, const char* tab = nullptr) {
        openChannelSettings(cid);
        frame();
        if (tab) click(tab);
    }
    // Each permission has cells with the same labels, so the click is limited to a band of 40
    // pixels from the top of this permission's name.
    void set(const char* permission, const char* cell) {
        RECT name = reach(permission);
        click(cell, {0, name.top, g_W, name.top + 40});
    }
};

TEST_F(ChannelSettings, SaveSendsOnlyTheNecessaryPackets) {
    // Overrides are written as role:allow:deny. The entry for 52 is empty, and must not turn up in
    // the packet for the overrides below.
    channel(TIDES, {{"ovr", "51:1024:0;52:0:0"}, {"roles", "53"}});
    edit(TIDES, "Permissions");
    click("Overview");
    EXPECT_FALSE(barShows());
    fill(FIELD_CHANNEL_NAME, " ");
    key(VK_RETURN);
    EXPECT_TRUE(find("Give it a name."));
    // Back at the saved name there is nothing to save, so Enter sends nothing.
    fill(FIELD_CHANNEL_NAME, "tides");
    key(VK_RETURN);
    EXPECT_EQ(heard(), "");

    click("Off");
    click("1 minute");
    click("No category");
    click("Docks");
    click("Permissions");
    EXPECT_TRUE(find("Slowmode")) << "the page must stay until its changes are saved";
    click("Save");
    EXPECT_EQ(heard(), "channel_update cid=30 limit=0 name=tides parent=32 priv=0 ro=0 roles=53 slow=60 "
                       "topic=High 🌊\nand low");
    channel(TIDES, {{"slow", "60"}, {"parent", "32"}});
    answer("ok", "channel_update");
    click("Permissions");
    click("Private channel");
    // Role names occur twice on this page: above the heading "Role permissions" for who may see a
    // private channel, below it for the overrides. The area picks the upper one.
    click("Crew", {0, 0, g_W, find("Role permissions")->top});
    click("Save");
    EXPECT_EQ(heard(), "channel_update cid=30 limit=0 name=tides parent=32 priv=1 ro=0 roles=51,53 slow=60 "
                       "topic=High 🌊\nand low");
    answer("error", "channel_update", "Not today.");
    EXPECT_TRUE(find("Not today.") && barShows());
    click("Discard");
    EXPECT_FALSE(find("Not today.") || barShows());

    set("Attach files", "Allow");
    set("Attach files", "Deny");
    click("Save");
    // The packet holds the full list of overrides. Role 50 was selected at first and keeps only
    // the last choice, a denial of 2048; Crew's entry goes along unchanged.
    EXPECT_EQ(heard(), "channel_perms cid=30 | allow=0 deny=2048 rid=50 | allow=1024 deny=0 rid=51");
    set("Attach files", "Default");
    // The record still has its old overrides, so with 50 back at the default the draft equals it
    // and the bar goes.
    EXPECT_FALSE(barShows() || find("Clear this role"));

    click(middle(reach("Crew")));
    click(middle(reach("Clear this role")));
    click("Save");
    // Without any override left, the packet has no entries after the channel's id.
    EXPECT_EQ(heard(), "channel_perms cid=30");
    channel(TIDES, {{"ovr", ""}});
    answer("ok", "channel_perms");
    EXPECT_TRUE(g_toasts.empty()) << "an empty notice must not show";
    EXPECT_FALSE(barShows());
}

TEST_F(ChannelSettings, SaveKeepsWhatOthersChangedMeanwhile) {
    channel(TIDES, {{"ovr", "50:0:1024;51:1024:0"}, {"parent", "32"}});
    edit(TIDES);
    // Others change the record while the dialog is open. Fields that the user hasn't touched
    // follow it, so this doesn't count as an unsaved change.
    channel(TIDES, {{"priv", "1"}, {"roles", "52"}, {"topic", "Secret"}, {"ovr", "50:0:1024"}, {"parent", "0"}});
    EXPECT_FALSE(barShows());

    fill(FIELD_CHANNEL_NAME, "ebb");
    channel(TIDES, {{"name", "flood"}, {"slow", "60"}});
    click("Save");
    // The user's name wins over "flood", while the slow mode set by others is kept.
    EXPECT_EQ(heard(), "channel_update cid=30 limit=0 name=ebb parent=0 priv=1 ro=0 roles=52 slow=60 topic=Secret");
    channel(TIDES, {{"name", "ebb"}});

    click("Permissions");
    click("Crew", {0, 0, g_W, find("Role permissions")->top});
    set("Attach files", "Deny");
    click("Announcement channel");
    // Crew was just admitted in the draft, but no longer exists when it is saved, so 51 must not
    // be sent.
    remove("r", "rid", CREW);
    channel(TIDES, {{"roles", "53"}, {"ovr", "50:0:1;53:1:0"}});
    click("Save");
    // Overrides are merged bit by bit: others replaced the denial of 1024 by 1 and the user added
    // 2048, which makes 2049. The entry for 53 came from others and stays.
    EXPECT_EQ(heard(), "channel_update cid=30 limit=0 name=ebb parent=0 priv=1 ro=1 roles=53 slow=60 topic=Secret\n"
                       "channel_perms cid=30 | allow=0 deny=2049 rid=50 | allow=1 deny=0 rid=53");
}

TEST_F(ChannelSettings, EachKindHasItsOwnRows) {
    const char* texts[] = {"Topic",           "User limit",           "Category name", "Delete category",
                           "Private channel", "Announcement channel", "Speak",         "See the channel"};
    // Each character stands for the text at the same place in the list above: x if either tab
    // shows it. "x...xx.." means Topic, Private channel and Announcement channel.
    for (auto [cid, wanted] : {std::pair{TIDES, "x...xx.."}, {JETTY, ".x..x.xx"}, {DOCKS, "..xx..x."}}) {
        std::string seen(std::size(texts), '.');
        for (const char* tab : {"Overview", "Permissions"}) {
            edit(cid, tab);
            for (size_t i = 0; i < seen.size(); i++)
                if (find(texts[i])) seen[i] = 'x';
        }
        EXPECT_EQ(seen, wanted);
    }
    edit(JETTY);
    RECT label = *find("No limit");
    // Drags the slider beyond its right end, which must stop at 99.
    drag({label.left - 200, middle(label).y}, {label.right, middle(label).y});
    EXPECT_TRUE(find("99 people"));
    click("Save");
    // The topic has no row for a voice channel, yet is sent along so that it isn't lost.
    EXPECT_EQ(heard(), "channel_update cid=31 limit=99 name=Jetty parent=0 priv=0 ro=0 roles= slow=0 topic=unseen");
}

TEST_F(ChannelSettings, OverridesOfMissingPermissionsCannotBeChanged) {
    demote(Perm::ManageChannels);
    channel(TIDES, {{"ovr", "50:" + n(Perm::ManageMessages) + ":" + n(Perm::SendMessages)}});
    edit(TIDES, "Permissions");
    set("Manage messages", "Deny");
    EXPECT_TRUE(toasted("You don't have this permission yourself"));
    EXPECT_FALSE(barShows());
    click(middle(reach("Clear this role")));
    EXPECT_FALSE(find("Clear this role"));
    click("Save");
    EXPECT_EQ(heard(), "channel_perms cid=30 | allow=256 deny=0 rid=50");
}

TEST_F(ChannelSettings, LockingYourselfOutNeedsConfirmation) {
    demote(Perm::ManageChannels);
    edit(TIDES, "Permissions");
    click("Private channel");
    click("Save");
    EXPECT_EQ(heard(), "");
    ASSERT_TRUE(find("Lock yourself out of tides?"));
    click("Cancel");
    // Cancel kept the draft. Once my own role is admitted, the same change is saved without a
    // question.
    click("Mate", {0, 0, g_W, find("Role permissions")->top});
    click("Save");
    EXPECT_EQ(heard(), "channel_update cid=30 limit=0 name=tides parent=0 priv=1 ro=0 roles=52 slow=0 "
                       "topic=High 🌊\nand low");

    // The channel's own override for a role replaces the one of its category.
    demote(Perm::ManageChannels | Perm::AttachFiles);
    // The category hides its channels from everyone but Mates. An own override for Mate in tides,
    // even one about files only, drops that exception and leaves the denial for everyone.
    channel(DOCKS, {{"ovr", "50:0:1;52:1:0"}});
    channel(TIDES, {{"parent", "32"}});
    edit(TIDES, "Permissions");
    click("Mate", {0, find("Role permissions")->top, g_W, g_H});
    set("Attach files", "Deny");
    click("Save");
    EXPECT_EQ(heard(), "");
    EXPECT_TRUE(find("Lock yourself out of tides?"));
}

TEST_F(ChannelSettings, AskBeforeTheyShowWhatOnlyTheCategoryHides) {
    channel(DOCKS, {{"ovr", "50:0:1"}}); // 50: everyone
    const auto move = [this] {
        click("Docks", {px(200), 0, g_W, g_H});
        click("No category");
    };
    const struct {
        const char* what;
        long long cid;
        std::function<void()> change;
        const char* question;
    } cases[] = {
        {"moved out", TIDES, move, "Show tides to everyone?"},
        {"moved out, but private", TIDES,
         [&] {
             // A private channel stays hidden without its category, so moving it out needs no
             // question.
             channel(TIDES, {{"parent", "32"}, {"priv", "1"}});
             move();
         },
         ""},
        {"renamed", TIDES, [this] { fill(FIELD_CHANNEL_NAME, "ebb"); }, ""},
        {"an override of its own replaces the category's", TIDES,
         [this] {
             // Tides gets its own entry for everyone, which replaces the category's and with it
             // the denial of View channel. The next case denies that again, so nothing is
             // revealed.
             click("Permissions");
             set("Attach files", "Deny");
         },
         "Show tides to everyone?"},
        {"which it repeats", TIDES,
         [this] {
             click("Permissions");
             set("Attach files", "Deny");
             set("View channel", "Deny");
         },
         ""},
        {"the category's own", DOCKS,
         [this] {
             click("Permissions");
             set("View channel", "Default");
         },
         "Show the channels in Docks to everyone?"},
        {"another permission", DOCKS,
         [this] {
             click("Permissions");
             set("Attach files", "Deny");
         },
         ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // Undoes what an earlier case did to the record; the case about a private channel sets
        // "priv".
        channel(TIDES, {{"parent", "32"}, {"priv", "0"}});
        edit(c.cid);
        c.change();
        click("Save");
        // An empty question means that Save sends at once. Otherwise nothing may be sent before
        // the answer.
        EXPECT_EQ(heard().empty(), *c.question != 0);
        EXPECT_EQ(g_mo.kind == Mo::Confirm, *c.question != 0);
        EXPECT_TRUE(!*c.question || find(c.question));
        closeAllModals();
    }
    for (const bool hides : {true, false}) {
        // Without the category's override, deleting it reveals nothing, so the warning must be
        // absent.
        if (!hides) channel(DOCKS, {{"ovr", ""}});
        edit(DOCKS);
        click("Delete category");
        EXPECT_EQ(shows("Everyone will see the channels that only this category hides."), hides);
        closeAllModals();
    }
}

TEST_F(ChannelSettings, ChangesOfOthersSurviveTheQuestion) {
    channel(DOCKS, {{"ovr", "50:0:1"}}); // 50: everyone
    channel(TIDES, {{"parent", "32"}});
    edit(TIDES);
    click("Docks", {px(200), 0, g_W, g_H});
    click("No category");
    click("Save");
    // Arrives while the question is open. The packet must be made from the record as it is at the
    // confirmation, with only the move added.
    channel(TIDES, {{"name", "flood"}, {"priv", "1"}});
    click("Show it");
    const std::string packet = heard();
    for (const char* part : {"parent=0", "name=flood", "priv=1"}) EXPECT_NE(packet.find(part), packet.npos) << packet;
}

TEST_F(ChannelSettings, NoticeDoesNotCoverTheSaveButton) {
    edit(TIDES);
    answer("ok", "channel_update", "Saved");
    ASSERT_EQ(g_toasts.size(), 1u);
    RECT notice; // its place when the user moves to "Save"
    GetWindowRect(g_toasts[0].hwnd, &notice);
    // This change brings up the bar with "Save". The notice was measured before, and its bottom
    // edge must lie above the button, both in screen coordinates.
    fill(FIELD_CHANNEL_NAME, "ebb");
    EXPECT_LT(notice.bottom, toScreen(*find("Save")).top);
}

TEST_F(ChannelSettings, CloseWithTheChannelOrTheLastPermission) {
    edit(TIDES);
    fill(FIELD_CHANNEL_NAME, "ebb");
    click("Delete channel");
    click("Delete");
    EXPECT_EQ(heard(), "channel_delete cid=30");
    // The dialog closes without waiting for an answer, and the unsaved name is dropped with it.
    EXPECT_EQ(g_mo.kind, Mo::None);
    EXPECT_TRUE(g_drafts.empty());

    edit(JETTY);
    click("Delete channel");
    // The channel disappears while the question is open, so confirming must not send a request for
    // it.
    remove("c", "cid", JETTY);
    click("Delete");
    EXPECT_EQ(heard(), "");
    EXPECT_EQ(g_mo.kind, Mo::None);

    // Opens the list for slow mode without choosing, so there is no unsaved change when the
    // permission is lost and the dialog closes at once.
    edit(TIDES);
    click("Off");
    demote(Perm::Kick);
    EXPECT_EQ(g_mo.kind, Mo::None);
    EXPECT_FALSE(find("1 minute")) << "the open list must close, too";

    server({{"owner", n(ME)}});
    edit(TIDES);
    fill(FIELD_CHANNEL_NAME, "ebb");
    // This time there is an unsaved name, so the dialog stays open. Save is refused with a
    // message, and Discard closes it.
    demote(Perm::Kick); // may only last a moment
    click("Save");
    EXPECT_EQ(heard(), "");
    EXPECT_TRUE(shows("You need Manage channels to change this."));
    click("Discard");
    EXPECT_EQ(g_mo.kind, Mo::None);
}
