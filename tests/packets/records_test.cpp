/*
 * Feeds records of text fields into the client and checks what its global tables hold afterwards.
 * Single records go through applyRec; whole packets go through receive, where the packet's type
 * decides whether records add to the tables, replace a server's contents or remove something. The
 * fixture empties the shared tables before each test, so ids such as channel 7 or server 5 can be
 * reused freely. Within a test the order of records matters, since most checks are about what an
 * earlier record leaves behind.
 */
#include "packets/support.h"

#include "app/packets/dispatcher.h"
#include "store/permissions.h"
#include "voice/share.h"

struct Records : Store {};

TEST_F(Records, ListsSkipInvalidEntries) {
    // Empty parts, text and 0 are no ids, so "5,,x,0,7," leaves 5 and 7. An override needs three
    // parts: "bad" and "6:1" are dropped, and the second entry for 9 replaces the first.
    applyRec({{"k", "c"}, {"cid", "7"}, {"roles", "5,,x,0,7,"}, {"ovr", "5:8:0;bad;6:1;9:1:2;9:3:4"}});
    const Channel& c = channelOf(7);
    EXPECT_EQ(c.roles, (std::vector<long long>{5, 7}));
    using Bits = std::pair<long long, long long>;
    EXPECT_EQ(c.ovr, (std::map<long long, Bits>{{5, {8, 0}}, {9, {3, 4}}}));
}

TEST_F(Records, RecognisesChannelKinds) {
    // The match is exact, so "DM" falls back to text just as an empty type does. All cases reuse
    // channel 7, so the empty type must also undo the category set just before.
    std::pair<const char*, int> cases[] = {{"text", CH_TEXT},         {"dm", CH_DM}, {"voice", CH_VOICE},
                                           {"category", CH_CATEGORY}, {"", CH_TEXT}, {"DM", CH_TEXT}};
    for (auto [type, kind] : cases) {
        applyRec({{"k", "c"}, {"cid", "7"}, {"type", type}});
        EXPECT_EQ(channelOf(7).kind, kind) << type;
    }
}

TEST_F(Records, MissingFieldsAreCleared) {
    // Each value is the opposite of its default, or the shorter record below couldn't show a
    // reset. The crown is the odd one: its default is true.
    applyRec({{"k", "g"}, {"gid", "5"}, {"name", "Moor"}, {"owner", "1"}, {"crown", "0"}, {"boosted", "1"}});
    EXPECT_FALSE(guildOf(5).crown);
    applyRec({{"k", "g"}, {"gid", "5"}, {"name", "Moor"}});
    EXPECT_EQ(guildOf(5).owner, 0);
    EXPECT_FALSE(guildOf(5).boosted);
    EXPECT_TRUE(guildOf(5).crown);

    applyRec({{"k", "u"}, {"uid", "2"}, {"bcol", ""}}); // present, but empty: black
    EXPECT_EQ(userOf(2).bcol, 0);
    // Without the field the colour is -1, which can't be mistaken for black.
    applyRec({{"k", "u"}, {"uid", "2"}});
    EXPECT_EQ(userOf(2).bcol, -1);

    applyRec({{"k", "v"}, {"uid", "2"}, {"cid", "70"}, {"jt", "9"}, {"mute", "1"}});
    applyRec({{"k", "v"}, {"uid", "2"}, {"cid", "70"}});
    EXPECT_EQ(voiceOf(2).jt, 9); // the exception: an update keeps the time of joining
    EXPECT_FALSE(voiceOf(2).mute);
}

// Reading returns defaults without inserting them, as operator[] of a map would. Packets about an
// unknown channel or server must not create entries either.
TEST_F(Records, ReadingUnknownIdsCreatesNoRecords) {
    EXPECT_EQ(userOf(99).status, "offline");
    EXPECT_EQ(userOf(99).bcol, -1);
    EXPECT_TRUE(guildOf(99).crown);
    EXPECT_EQ(memberOf(99, 98).mu, 0);
    receive("msg", {{{"cid", "999"}, {"mid", "1"}, {"uid", "2"}}});
    receive("remove", {{{"k", "m"}, {"gid", "99"}, {"uid", "2"}}, {{"k", "c"}, {"cid", "998"}}});
    EXPECT_TRUE(g_users.empty() && g_guilds.empty() && g_members.empty() && g_channels.empty());
}

TEST_F(Records, OwnRecordKeepsFieldsThatOthersDontGet) {
    applyRec({{"k", "u"},
              {"uid", "1"},
              {"name", "other"},
              {"status", "idle"},
              {"earned", "3"},
              {"plus", "77"},
              {"dmp", "2"},
              {"dmallow", "4,5"}});
    EXPECT_EQ(g_me.status, "idle");
    EXPECT_EQ(g_me.plusUntil, 77);
    EXPECT_EQ(g_me.dmAllow, (std::set<long long>{4, 5}));
    // The name in the record is not taken over, although the record is about me.
    EXPECT_EQ(g_me.name, "moss");

    applyRec({{"k", "u"}, {"uid", "1"}, {"status", "offline"}}); // a shorter record, which others also get
    // Here a missing field doesn't mean cleared: 77 and 2 stay although the record lacks them, and
    // even the status it does contain is ignored.
    EXPECT_EQ(g_me.status, "idle");
    EXPECT_EQ(g_me.plusUntil, 77);
    EXPECT_EQ(g_me.dmPolicy, 2);
}

// The profile page shows a colour that isn't saved yet, below a confirmation.
TEST_F(Records, UnsavedBannerColourStays) {
    ModalState settings;
    settings.kind = Mo::Settings;
    settings.savedBannerColor = 0x111111;
    // The settings lie in the stack below the open window, so looking only at g_mo would miss
    // them.
    g_moStack = {settings};
    g_mo.kind = Mo::Confirm;
    // Differs from the saved 0x111111, which is what makes it an unsaved change. The record may
    // then update only the saved colour.
    g_me.bcol = 0x222222;
    applyRec({{"k", "u"}, {"uid", "1"}, {"bcol", std::to_string(0x333333)}});
    EXPECT_EQ(g_me.bcol, 0x222222);
    EXPECT_EQ(g_moStack[0].savedBannerColor, 0x333333);

    g_me.bcol = 0x333333; // the change was undone; from here on both follow the service
    applyRec({{"k", "u"}, {"uid", "1"}, {"bcol", "5"}});
    EXPECT_EQ(g_me.bcol, 5);
    EXPECT_EQ(g_moStack[0].savedBannerColor, 5);
}

TEST_F(Records, MarksUnreadChannels) {
    // Reports the newest message and the newest one read in channel 10, then returns whether the
    // channel counts as unread.
    const auto told = [](const char* last, const char* ack) {
        applyRec({{"k", "c"}, {"cid", "10"}, {"last", last}, {"ack", ack}});
        return hasUnread(10);
    };
    EXPECT_TRUE(told("5", "4"));
    applyRec({{"k", "c"}, {"cid", "12"}, {"last", "5"}, {"ack", "5"}});
    // Has a message and no ack, yet a voice channel is not listed as unread.
    applyRec({{"k", "c"}, {"cid", "13"}, {"last", "5"}, {"type", "voice"}});
    EXPECT_EQ(unreadChannels(), (std::vector<long long>{10}));

    // Hides the mark for messages up to 5 only: the same record again stays hidden, while message
    // 6 brings the mark back.
    hideMarks(10); // the service doesn't know about this
    EXPECT_FALSE(told("5", "4"));
    EXPECT_TRUE(told("6", "4"));
    EXPECT_FALSE(told("6", "6")) << "read on another device";
    // What is read only moves forward: after ack 6, a late record with ack 4 must not turn message
    // 6 unread again.
    EXPECT_FALSE(told("6", "4")) << "a read channel must stay read";

    EXPECT_TRUE(told("9", "6"));
    messageDeleted(10, 9);
    EXPECT_FALSE(told("6", "6")) << "the deleted message was the only unread one";
}

TEST_F(Records, OutdatedLeaveIsIgnored) {
    applyRec({{"k", "v"}, {"uid", "2"}, {"cid", "70"}});
    applyRec({{"k", "v"}, {"uid", "2"}, {"cid", "80"}});
    // The user has already moved from 70 to 80, so a leave that names 70 comes too late. One
    // without a channel is ignored as well; only a leave naming 80 removes the record.
    applyRec({{"k", "v"}, {"uid", "2"}, {"on", "0"}, {"cid", "70"}});
    applyRec({{"k", "v"}, {"uid", "2"}, {"on", "0"}});
    EXPECT_EQ(voiceOf(2).cid, 80);
    applyRec({{"k", "v"}, {"uid", "2"}, {"on", "0"}, {"cid", "80"}});
    EXPECT_EQ(g_voice.count(2), 0u);
}

TEST_F(Records, WatchingEndsWithTheShare) {
    // A share ends when its user leaves or when they stay and stop it. The loop takes a copy
    // because the common keys are added to it below.
    for (Rec end : {Rec{{"on", "0"}, {"cid", "70"}}, Rec{{"cid", "70"}, {"stream", "0"}}}) {
        applyRec({{"k", "v"}, {"uid", "2"}, {"cid", "70"}, {"stream", "1"}});
        g_watching = 2;
        g_stageFull = true;
        // A change of something else, here mute, must not end the watching while the stream goes
        // on.
        applyRec({{"k", "v"}, {"uid", "2"}, {"cid", "70"}, {"stream", "1"}, {"mute", "1"}});
        EXPECT_EQ(g_watching, 2);
        end["k"] = "v";
        end["uid"] = "2";
        applyRec(end);
        EXPECT_EQ(g_watching, 0);
        EXPECT_FALSE(g_stageFull);
    }
}

// Server 5 has role 50, member 2 and channels 10 and 11, with user 2 connected to 11. Role 60
// belongs to server 6 and conversation 12 to no server, so both must survive whatever happens to
// server 5.
static void smallServer() {
    applyRec({{"k", "g"}, {"gid", "5"}, {"name", "Moor"}});
    applyRec({{"k", "r"}, {"rid", "50"}, {"gid", "5"}});
    applyRec({{"k", "r"}, {"rid", "60"}, {"gid", "6"}});
    applyRec({{"k", "m"}, {"gid", "5"}, {"uid", "2"}});
    applyRec({{"k", "c"}, {"cid", "10"}, {"gid", "5"}, {"last", "9"}});
    applyRec({{"k", "c"}, {"cid", "11"}, {"gid", "5"}, {"last", "9"}});
    applyRec({{"k", "c"}, {"cid", "12"}, {"gid", "0"}, {"type", "dm"}, {"peer", "2"}, {"last", "9"}});
    applyRec({{"k", "v"}, {"uid", "2"}, {"cid", "11"}});
    for (long long cid : {10, 11, 12}) { g_chan[cid].loaded = true; }
}

TEST_F(Records, WholeServerReplacesTheOldRecords) {
    smallServer();
    // The first record names the server and the rest is its complete contents: whatever is not
    // listed, such as role 50, member 2 and channel 11, has to go.
    receive("guild", {{{"gid", "5"}},
                      {{"k", "g"}, {"gid", "5"}, {"name", "Moor"}},
                      {{"k", "c"}, {"cid", "10"}, {"gid", "5"}, {"last", "9"}, {"ack", "9"}},
                      {{"k", "c"}, {"cid", "13"}, {"gid", "5"}},
                      {{"k", "m"}, {"gid", "5"}, {"uid", "3"}}});
    EXPECT_EQ(g_roles.count(50), 0u);
    EXPECT_EQ(g_roles.count(60), 1u);
    EXPECT_EQ(membersOf(5).size(), 1u);
    EXPECT_EQ(g_channels.count(11), 0u);
    EXPECT_EQ(g_voice.count(2), 0u);
    EXPECT_FALSE(g_chan.count(11) || hasUnread(11));
    EXPECT_TRUE(chanStateOf(10).loaded); // messages of a channel that still exists stay loaded
    EXPECT_TRUE(g_channels.count(12) && g_channels.count(13));
}

TEST_F(Records, BanRemovesChannelsButKeepsTheServer) {
    smallServer();
    // A locked server keeps its own record, which holds the reason, but loses its members and
    // channels.
    applyRec({{"k", "g"}, {"gid", "5"}, {"name", "Moor"}, {"locked", "1"}, {"breason", "noise"}});
    EXPECT_EQ(guildOf(5).breason, "noise");
    EXPECT_EQ(g_members.count(5), 0u);
    ASSERT_EQ(g_channels.size(), 1u);
    EXPECT_TRUE(g_channels.count(12));
}

TEST_F(Records, LiftedBanShowsTheChannelWithNewMessages) {
    auto server = [](const char* locked) {
        return Rec{{"k", "g"}, {"gid", "5"}, {"name", "Moor"}, {"locked", locked}};
    };
    const Rec channels[] = {{{"k", "c"}, {"cid", "10"}, {"gid", "5"}, {"type", "text"}, {"last", "20"}, {"ack", "9"}},
                            {{"k", "c"}, {"cid", "11"}, {"gid", "5"}, {"type", "text"}, {"last", "20"}, {"ack", "9"}}};
    for (bool whole : {true, false}) { // the service may send the whole server, or only what is new
        smallServer();
        selectGuild(5);
        selectChannel(11);
        receive("sync", {server("1")});
        if (whole) selectGuild(5); // I open the server while I'm banned
        // Discards the requests made so far, so that the check below sees only what lifting the
        // ban causes.
        sent();
        if (whole) receive("guild", {{{"gid", "5"}}, server("0"), channels[0], channels[1]});
        else receive("sync", {server("0"), channels[0], channels[1]});
        EXPECT_EQ(g_selChan, 11);
        // Message 20 is newer than ack 9. The messages loaded before the ban must not count as
        // loaded, or the new ones would never be requested.
        EXPECT_TRUE(hasUnread(10) && !chanStateOf(10).loaded);
        std::vector<Pkt> asked = sent();
        ASSERT_FALSE(asked.empty());
        EXPECT_EQ(asked[0].type + asked[0].g("cid"), "history11");
    }
}

TEST_F(Records, RemovedServerKeepsConversations) {
    smallServer();
    g_mo.kind = Mo::Confirm; // the notice about the removal
    g_mo.okOnly = true;
    receive("remove", {{{"k", "g"}, {"gid", "5"}}});
    EXPECT_TRUE(g_guilds.empty() && g_members.empty());
    EXPECT_EQ(g_roles.count(50), 0u);
    ASSERT_EQ(g_channels.size(), 1u);
    EXPECT_TRUE(g_chan.size() == 1 && g_chan.count(12));
    // Channels 10 and 11 were unread too; their marks must vanish with them.
    EXPECT_EQ(unreadChannels(), (std::vector<long long>{12}));
    EXPECT_EQ(g_mo.kind, Mo::Confirm);
}
