// Permissions: how roles add up, and which rows the menus offer.
#include "base/text.h"
#include "modals/actions.h"
#include "packets/support.h"
#include "people/card.h"
#include "people/roles.h"
#include "servers/menus.h"
#include "store/permissions.h"
#include "store/prefs.h"
#include "ui/stage.h"

namespace {

// Checks how permissions follow from roles, how role changes are put together while earlier ones
// are unanswered, and which rows the menus offer. The fixtures fill the global records with a
// small server; tests then change these directly or through receive(), as if packets had arrived.
// Role changes are judged by the list of role ids in the packet that sent() returns. Menu tests
// open real menus on a stage and collect the texts that are painted. Because the state is global,
// tests clear requests, profiles or preferences that they leave behind.
constexpr long long ME = 1, WREN = 2, OWNER = 9, HOME = 7, EVERYONE = 70, MINE = 71, THEIRS = 72;

// ME holds the role at rank 5 and WREN the one at rank 2, so ME outranks WREN unless a test
// changes that. OWNER has no roles at all: its rights can come only from the server's owner field.
struct Rights : Store {
    void SetUp() override {
        Store::SetUp();
        g_guilds[HOME] = {.name = "Home", .owner = OWNER};
        g_roles[EVERYONE] = {.gid = HOME, .name = "everyone", .def = true};
        g_roles[MINE] = {.gid = HOME, .name = "mine", .pos = 5};
        g_roles[THEIRS] = {.gid = HOME, .name = "theirs", .pos = 2};
        // Another server's common role, with a right that nobody in HOME has. If roles were added
        // up without looking at their server, the exact comparisons below would fail.
        g_roles[80] = {.gid = 8, .name = "elsewhere", .perms = Perm::Ban, .def = true};
        g_members[HOME][ME].roles = {MINE};
        g_members[HOME][WREN].roles = {THEIRS};
        g_members[HOME][OWNER] = {};
        g_users[WREN] = {.name = "wren", .display = "wren"};
    }
};

struct Menus : Rights {
    Stage stage{900, 900};
    std::map<std::string, RECT> places; // of the rows in the open menu

    void TearDown() override {
        // The tap refers to local variables of rows(), so it must not outlive that call.
        g_textTap = {};
        Rights::TearDown();
    }

    // Returns the texts of the menu's rows, in order.
    std::vector<std::string> rows(const std::function<void()>& open) {
        // Closed first, so that the last overlay is the new menu and not one from an earlier call
        // if nothing opens.
        closeOverlays(~0);
        std::vector<std::string> texts;
        open();
        if (g_overlays.empty()) return texts;
        const UiCtx* menu = &g_overlays.back()->ctx;
        // Called for painted text. Comparing the context leaves out what the window behind the
        // menu draws. A menu may be painted several times: a repeated text updates its place but
        // is listed once, in the order of first appearance.
        g_textTap = [&](const std::wstring& text, const RECT& r) {
            std::string row = U(text);
            if (g_ctx == menu) places[row] = r;
            if (g_ctx == menu && std::find(texts.begin(), texts.end(), row) == texts.end()) texts.push_back(row);
        };
        EXPECT_TRUE(stage.until([&] { return !texts.empty(); }, 20000));
        g_textTap = {};
        return texts;
    }
    // Needs an earlier rows() call, which records where the row was drawn. It runs the click of
    // the regions that contain a point 5 below the top left corner of the text.
    void choose(const std::string& row) {
        // Works on a copy, because a click may change the menu's regions during the loop.
        for (const Hit& region : std::vector<Hit>(g_overlays.back()->ctx.hits))
            if (PtInRect(&region.rect, {places[row].left, places[row].top + 5})) region.click.run(region.rect);
    }
    // Returns the rows from `among` that the menu has, joined by commas.
    std::string offered(const std::function<void()>& open, const std::vector<std::string>& among) {
        // The result follows the order of the menu, not of `among`, so the tests check the order
        // of the rows too.
        std::string found;
        for (const std::string& row : rows(open))
            if (std::find(among.begin(), among.end(), row) != among.end()) found += (found.empty() ? "" : ",") + row;
        return found;
    }
    std::string moderation() {
        return offered([] { memberMenu(HOME, WREN); }, {"Remove mute", "Mute wren", "Kick wren", "Ban wren",
                                                        "Unban wren", "Transfer ownership", "Roles", "theirs", "mine"});
    }
};

} // namespace

TEST_F(Rights, AddUpFromTheServersRoles) {
    const struct {
        const char* what;
        long long everyone, mine;
        std::vector<long long> roles;
        long long expected;
    } cases[] = {
        {"the common role alone", Perm::SendMessages, Perm::Kick, {}, Perm::SendMessages},
        {"with a role", Perm::SendMessages, Perm::Kick, {MINE}, Perm::SendMessages | Perm::Kick},
        {"a deleted role", Perm::SendMessages, Perm::Kick, {999}, Perm::SendMessages},
        {"an administrator", 0, Perm::Administrator, {MINE}, Perm::All},
        {"administrators all", Perm::Administrator, 0, {}, Perm::All},
    };
    // Each round sets both roles and the member's list anew, so no case depends on the one before.
    // Role 999 has no record and adds nothing, and Administrator from either role widens the
    // result to Perm::All.
    for (auto& c : cases) {
        g_roles[EVERYONE].perms = c.everyone;
        g_roles[MINE].perms = c.mine;
        g_members[HOME][ME].roles = c.roles;
        EXPECT_EQ(permsOf(HOME, ME), c.expected) << c.what;
    }
    EXPECT_EQ(permsOf(HOME, OWNER), Perm::All);
    g_members[HOME].erase(OWNER);
    // Membership counts before ownership: without a member record, even the server's owner has no
    // rights.
    EXPECT_EQ(permsOf(HOME, OWNER), 0) << "an owner who has left";
    EXPECT_EQ(permsOf(HOME, 12345), 0);
    EXPECT_EQ(permsOf(12345, ME), 0);
    // Asking about an unknown server must not create an entry for it, as operator[] on the map
    // would.
    EXPECT_EQ(g_members.count(12345), 0u);
}

TEST_F(Rights, OfAChannelComeFromItsRecord) {
    g_channels[30] = {.gid = HOME, .perms = Perm::SendMessages};
    g_channels[31] = {.peer = WREN, .kind = CH_DM};
    // One of the given rights is enough: the channel grants SendMessages but not PinMessages.
    EXPECT_TRUE(canIn(30, Perm::SendMessages | Perm::PinMessages));
    EXPECT_FALSE(canIn(30, Perm::PinMessages));
    EXPECT_TRUE(canIn(31, Perm::SendMessages)); // the record of a conversation doesn't matter
    EXPECT_FALSE(canIn(31, Perm::ManageMessages | Perm::MentionEveryone));
    // A channel without a record grants nothing, even when asked for all rights together.
    EXPECT_FALSE(canIn(32, Perm::All));
}

// A change sends the member's whole list of roles, not a difference. A list built from the record
// alone would therefore undo changes that are still on their way.
TEST_F(Rights, RoleChangesBuildOnPendingOnes) {
    auto tick = [](long long rid, bool on) {
        changeRole(HOME, WREN, rid, on);
        // sent() hands over the packets since its last call, so the first one belongs to this
        // change.
        return sent().at(0).g("rids");
    };
    auto record = [](const char* roles) {
        receive("sync", {{{"k", "m"}, {"gid", "7"}, {"uid", "2"}, {"roles", roles}}});
    };
    auto answer = [](const char* type) { receive(type, {{{"ctx", "member_roles"}}}); };
    // The new record and the "ok" for a change can arrive in either order. Both orders must give
    // the same lists.
    for (bool recordFirst : {true, false}) {
        record("72");
        EXPECT_EQ(tick(MINE, true), "71,72");
        EXPECT_EQ(tick(THEIRS, false), "71"); // the first change has no record yet
        if (recordFirst) record("71,72");
        else answer("ok");
        // The record says 71,72, but the second change, which removes 72, is still pending. Adding
        // 70 therefore gives 70,71 and not 70,71,72.
        EXPECT_EQ(tick(EVERYONE, true), "70,71"); // neither has the second
        if (recordFirst) answer("ok");
        else record("71,72");
        // Completes the second and third change. From here on nothing is pending, and the record
        // alone counts again.
        for (const char* roles : {"71", "70,71"}) {
            if (recordFirst) record(roles);
            answer("ok");
            if (!recordFirst) record(roles);
        }
        record("71,72"); // somebody has undone two of the changes
        EXPECT_EQ(tick(MINE, false), "72");
        answer("error");
        // The refused removal of 71 no longer counts. If it did, this would be 70,72.
        EXPECT_EQ(tick(EVERYONE, true), "70,71,72");
        answer("error");
    }
    // Without a connection a change sends nothing.
    g_net.state = NET_DOWN;
    changeRole(HOME, WREN, MINE, true);
    EXPECT_TRUE(sent().empty());
}

// An unanswered change may be given up only when the connection is good. With "slow" and "silent"
// it still counts, so 71 stays in the next list; with "good" the list starts from the record's 72
// again.
TEST_F(Rights, RoleChangesBuildOnPendingOnesWhenAnswersAreLate) {
    auto tick = [](long long rid) {
        changeRole(HOME, WREN, rid, true);
        return sent().at(0).g("rids");
    };
    for (const std::string connection : {"slow", "silent", "good"}) {
        receive("sync", {{{"k", "m"}, {"gid", "7"}, {"uid", "2"}, {"roles", "72"}}});
        EXPECT_EQ(tick(MINE), "71,72");
        ageRequests(11'000);
        g_net.silent = connection == "silent";
        g_net.answeredPing = connection == "good" ? 0 : GetTickCount() - 12'000;
        settleRequests(); // called once a second
        g_net.silent = false;
        EXPECT_EQ(tick(EVERYONE), connection == "good" ? "70,72" : "70,71,72") << connection;
        // Otherwise the pending changes of this round would count in the next one.
        g_requests.clear();
    }
}

// Two changes become late before a third is made. The two answers that then arrive belong to the
// late ones and must leave the third pending.
TEST_F(Rights, LateAnswersDoNotEndANewerRoleChange) {
    auto change = [](long long rid, bool on) {
        changeRole(HOME, WREN, rid, on);
        return sent().at(0).g("rids");
    };
    receive("sync", {{{"k", "m"}, {"gid", "7"}, {"uid", "2"}, {"roles", "72"}}});
    EXPECT_EQ(change(MINE, true), "71,72");
    EXPECT_EQ(change(THEIRS, false), "71");
    ageRequests(11'000);
    g_net.silent = true;
    markLateRequests(); // called once a second
    g_net.silent = false;
    g_net.answeredPing = GetTickCount() - 12'000;
    EXPECT_EQ(change(EVERYONE, true), "70,71");
    for (const char* roles : {"71,72", "71"}) { // the first two changes are carried out
        receive("sync", {{{"k", "m"}, {"gid", "7"}, {"uid", "2"}, {"roles", roles}}});
        receive("ok", {{{"ctx", "member_roles"}}});
    }
    // The record now says 71 and the third change still adds 70, so removing 71 leaves 70. Had a
    // late answer ended the third change, the list would be empty.
    EXPECT_EQ(change(MINE, false), "70");
    g_requests.clear();
}

TEST_F(Rights, ALostRoleChangeStaysTickedUntilTheRecordsOfANewConnectionCome) {
    receive("sync", {{{"k", "m"}, {"gid", "7"}, {"uid", "2"}, {"roles", "72"}}});
    changeRole(HOME, WREN, MINE, true);
    stopWaiting();
    ageRequests(11'000);
    g_net.answeredPing = GetTickCount(); // the new connection isn't silent
    settleRequests();                    // called once a second
    // Takes away the packets sent so far, so that at(0) below is the next change.
    sent();
    changeRole(HOME, WREN, THEIRS, false);
    EXPECT_EQ(sent().at(0).g("rids"), "71") << "not empty: that would take all roles away";
    g_requests.clear();
}

// The first change is sent after the reconnection but before the records. When "ready" brings the
// old roles, 72, that change must still count, because it went out on this very connection.
TEST_F(Rights, ARoleChangeBeforeTheRecordsOfANewConnectionIsNotLost) {
    auto tick = [](long long rid) {
        changeRole(HOME, WREN, rid, true);
        return sent().at(0).g("rids");
    };
    const Rec wren{{"k", "m"}, {"gid", "7"}, {"uid", "2"}, {"roles", "72"}};
    stopWaiting(); // a new connection is there, but not its records
    EXPECT_EQ(tick(MINE), "71,72");
    ageRequests(11'000);
    g_net.silent = true;
    markLateRequests(); // called once a second
    g_net.silent = false;
    g_net.answeredPing = GetTickCount() - 12'000;
    receive("ready",
            {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}}, {{"k", "g"}, {"gid", "7"}, {"name", "Home"}}, wren});
    sent();
    EXPECT_EQ(tick(EVERYONE), "70,71,72");
    // This time the connection is lost after both changes, so after the next "ready" just the
    // record's 72 and the new 71 remain.
    stopWaiting();
    receive("ready",
            {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}}, {{"k", "g"}, {"gid", "7"}, {"name", "Home"}}, wren});
    sent();
    EXPECT_EQ(tick(MINE), "71,72") << "both were lost with the connection";
}

// My role stays at rank 5 while the other's moves between 2, 5 and 6: the rows need a strictly
// lower rank as well as the matching right. "mutes only" shows both parts: the member is banned,
// but without the Ban right there is no "Unban wren".
TEST_F(Menus, OfferModerationOnlyOverLowerRanks) {
    const long long ALL = Perm::Kick | Perm::Ban | Perm::MuteMembers;
    const struct {
        const char* what;
        long long rights, theirRank;
        bool muted, banned;
        const char* rows;
    } cases[] = {
        {"no rights", 0, 2, false, false, ""},
        {"every right", ALL, 2, false, false, "Mute wren,Kick wren,Ban wren"},
        {"the same rank", ALL, 5, false, false, ""},
        {"a higher rank", ALL, 6, false, false, ""},
        {"muted", ALL, 2, true, false, "Remove mute,Kick wren,Ban wren"},
        {"banned, but still a member", ALL, 2, false, true, "Unban wren"},
        {"kicks only", Perm::Kick, 2, false, false, "Kick wren"},
        {"mutes only", Perm::MuteMembers, 2, false, true, "Mute wren"},
        {"roles below my own", Perm::ManageRoles, 2, false, false, "Roles,theirs"},
        {"no role below my own", Perm::ManageRoles, 5, false, false, ""},
    };
    for (auto& c : cases) {
        g_roles[MINE].perms = c.rights;
        g_roles[THEIRS].pos = c.theirRank;
        // `mu` is the time at which the mute ends, so a time in the past means not muted.
        g_members[HOME][WREN].mu = c.muted ? time(nullptr) + 1000 : time(nullptr) - 1;
        g_members[HOME][WREN].lk = c.banned;
        EXPECT_EQ(moderation(), c.rows) << c.what;
    }
    // After the last case both roles have rank 5 and mine grants just ManageRoles, so the
    // additional rows come from owning the server.
    g_guilds[HOME].owner = ME;
    g_members[HOME][WREN].lk = false;
    EXPECT_EQ(moderation(), "Roles,mine,theirs,Mute wren,Kick wren,Ban wren,Transfer ownership");
    g_users.erase(WREN); // wren has left the last server that we shared
    // Without a user record the name comes from the loaded profile.
    g_profiles[WREN] = {.loaded = true, .name = "wren"};
    EXPECT_EQ(moderation(), "Roles,mine,theirs,Mute wren,Kick wren,Ban wren,Transfer ownership");
    // A profile that was refused gives no name: the rows say "Deleted User", and few of them are
    // left.
    g_profiles[WREN] = {.refusal = "This account doesn't exist any more."};
    EXPECT_EQ(rows([] { memberMenu(HOME, WREN); }), (std::vector<std::string>{"Profile", "Kick Deleted User"}));
    g_profiles.clear();
}

TEST_F(Menus, FollowRoleChangesImmediately) {
    auto roleWith = [](long long perms) {
        receive("sync", {{{"k", "r"},
                          {"rid", std::to_string(MINE)},
                          {"gid", std::to_string(HOME)},
                          {"name", "mine"},
                          {"pos", "5"},
                          {"perms", std::to_string(perms)}}});
    };
    roleWith(Perm::Kick);
    EXPECT_EQ(moderation(), "Kick wren");
    roleWith(Perm::Ban);
    EXPECT_EQ(moderation(), "Ban wren");
    receive("sync", {{{"k", "m"}, {"gid", std::to_string(HOME)}, {"uid", std::to_string(ME)}, {"roles", ""}}});
    EXPECT_EQ(moderation(), "");
}

TEST_F(Menus, OfServersAndChannelsFollowPermissions) {
    g_channels[30] = {.gid = HOME, .name = "tides"};
    g_channels[31] = {.gid = HOME, .name = "Boats", .kind = CH_CATEGORY};
    auto server = [] { guildMenu(HOME); };
    auto channel = [] { channelMenu(30); };
    auto category = [] { channelMenu(31); };
    const struct {
        std::function<void()> menu;
        long long rights;
        std::vector<std::string> rows;
    } cases[] = {
        {server,
         0,
         {"Server info", "Mark as read", "Mute server", "Desktop notifications", "Report server", "Leave server"}},
        {server,
         Perm::Kick | Perm::CreateInvites,
         {"Invite people", "Server settings", "Server info", "Mark as read", "Mute server", "Desktop notifications",
          "Report server", "Leave server"}},
        {server,
         Perm::Administrator,
         {"Invite people", "Server settings", "Audit log", "Server info", "Create channel", "Create category",
          "Mark as read", "Mute server", "Desktop notifications", "Report server", "Leave server"}},
        {channel, Perm::ManageMessages, {"Mark as read", "Mute channel", "Copy channel name"}},
        {channel,
         Perm::ManageChannels,
         {"Mark as read", "Mute channel", "Edit channel", "Copy channel name", "Create channel here", "Move up",
          "Move down", "Delete channel"}},
        {category, Perm::CreateInvites, {"Collapse category"}},
        {category,
         Perm::ManageChannels,
         {"Collapse category", "Create channel here", "Edit category", "Move up", "Move down", "Delete category"}},
    };
    // Lists are compared whole, so an additional row fails as well as a missing one.
    // ManageMessages, for example, adds nothing to a channel's menu, while ManageChannels adds the
    // rows for editing, creating, moving and deleting.
    for (auto& c : cases) {
        g_roles[MINE].perms = c.rights;
        EXPECT_EQ(rows(c.menu), c.rows);
    }
    g_guilds[HOME].owner = ME;
    EXPECT_EQ(rows(server).back(), "Delete server");
    // An unknown channel must open no overlay at all: rows() would wait in vain for the text of an
    // empty one.
    EXPECT_EQ(rows([] { channelMenu(99); }), std::vector<std::string>{});
    EXPECT_EQ(g_channels.count(99), 0u);
}

TEST_F(Menus, SwitchNoticesOfOneServerOffAndOn) {
    // With three servers, taking HOME out leaves a list of two that can be compared.
    g_guilds[8] = g_guilds[9] = {.name = "Elsewhere"};
    const Prefs before = g_prefs;
    g_prefs.srvmode = 0;
    // Records the places of the rows, which both choose() calls below use.
    rows([] { guildMenu(HOME); });
    choose("Desktop notifications");
    // In mode 1 the list names the servers that still give notices. Once it holds all three again,
    // the mode goes back to 0, which doesn't depend on the list.
    EXPECT_EQ(g_prefs.srvmode, 1);
    EXPECT_EQ(g_prefs.srvlist, (std::set<long long>{8, 9}));
    choose("Desktop notifications"); // the menu is still open
    EXPECT_EQ(g_prefs.srvlist, (std::set<long long>{HOME, 8, 9}));
    EXPECT_EQ(g_prefs.srvmode, 0) << "servers that I join later must be included";
    g_prefs = before;
}
