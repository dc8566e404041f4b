// Requests that were sent just before the connection was lost. The next connection shows if they were carried out.
#include "modals/undone.h"

#include "app/main_window.h"
#include "plugins/server/state.h"
#include "plugins/server/views.h"

namespace {

// ready() plays the state a new connection begins with. A test sends requests, loses the
// connection with stopWaiting(), calls ready() again and uses says() to see which requests were
// reported as lost.
struct Undone : MainWindow {
    void SetUp() override {
        MainWindow::SetUp();
        ready();
        receive("msg", {{{"cid", "5"}, {"mid", "100"}, {"uid", "2"}, {"content", "Ahoy"}, {"ts", "1700000000000"}}});
    }
    void ready(std::vector<Rec> more = {}) {
        std::vector<Rec> records = {
            {{"k", "u"}, {"uid", "1"}, {"name", "moss"}, {"display", "Moss"}, {"status", "dnd"}},
            {{"k", "u"}, {"uid", "2"}, {"name", "ines"}, {"display", "Ines"}},
            {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", "1"}},
            {{"k", "m"}, {"gid", "7"}, {"uid", "1"}},
            {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"last", "100"}},
            {{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "ops"}, {"type", "text"}}};
        records.insert(records.end(), more.begin(), more.end());
        receive("ready", records);
    }
    bool says(const std::string& what) { return toasted("The connection was lost before " + what + "."); }
};

} // namespace

TEST_F(Undone, RecordsShowWhichRequestsWereLost) {
    const struct {
        Pkt request;
        const char* undone;
        // What the next ready contains if the request was carried out. For the deletion it is
        // empty, because there the proof is that channel 8 is missing.
        std::vector<Rec> done;
    } wishes[] = {
        {Pkt("block").s("uid", 2), "Ines was blocked", {{{"k", "f"}, {"uid", "2"}, {"state", "blocked"}}}},
        {Pkt("friend_add").s("username", "Ines"),
         "your friend request was sent",
         {{{"k", "f"}, {"uid", "2"}, {"state", "outgoing"}}}},
        {Pkt("channel_delete").s("cid", 8), "general was deleted", {}},
    };
    for (const auto& wish : wishes)
        for (bool happened : {true, false}) {
            const std::vector<Rec> general = {{{"k", "c"}, {"cid", "8"}, {"gid", "7"}, {"name", "general"}}};
            ready(general);
            g_toasts.clear();
            g_net.send(wish.request);
            stopWaiting();
            ready(happened ? wish.done : general);
            EXPECT_EQ(says(wish.undone), !happened) << wish.undone;
        }
}

TEST_F(Undone, ListsShowLostRequestsThatReadyDoesNot) {
    for (bool happened : {true, false}) {
        g_toasts.clear();
        receive("history", {{{"cid", "5"}, {"more", "0"}}, {{"mid", "100"}, {"uid", "2"}, {"content", "Ahoy"}}});
        g_net.send(Pkt("msg_delete").s("mid", 100));
        g_net.send(Pkt("unban").s("gid", 7).s("uid", 2));
        openModal(Mo::ServerSettings);
        // invite_delete carries only a code. The server to ask for its invites has to come from
        // the open dialog, here server 7.
        g_mo.target = 7;
        g_net.send(Pkt("invite_delete").s("code", "harbour"));
        closeModal();
        stopWaiting();
        // Discards what was sent so far, so that the loop below sees only what follows the new
        // connection.
        sent();
        ready();
        EXPECT_FALSE(toasted("That didn't go through"));
        std::vector<std::string> asked;
        // Message 100 is looked for with a page before 101, the smallest bound that still includes
        // it.
        for (const Pkt& p : sent())
            if (p.type == "bans_get" || p.type == "invites_get" || p.g("before") == "101") asked.push_back(p.type);
        EXPECT_EQ(asked, (std::vector<std::string>{"history", "bans_get", "invites_get"}));
        // Each list begins with a record about the list itself; the entries follow. An entry that
        // is missing shows that the request was carried out.
        std::vector<Rec> page{{{"cid", "5"}, {"more", "0"}}}, bans{{{"gid", "7"}}}, invites{{{"gid", "7"}}};
        if (!happened) {
            page.push_back({{"mid", "100"}, {"uid", "2"}, {"content", "Ahoy"}});
            bans.push_back({{"uid", "2"}, {"name", "Ines"}});
            invites.push_back({{"code", "harbour"}});
        }
        receive("history", page);
        receive("history", page);
        receive("bans", bans);
        receive("invites", invites);
        EXPECT_EQ(says("a message was deleted"), !happened);
        EXPECT_EQ(says("Ines was unbanned"), !happened);
        EXPECT_EQ(says("an invite was revoked"), !happened);
    }
}

TEST_F(Undone, ReportsPluginsThatWereNotChanged) {
    // Dice stays installed in both, and only the first has it enabled. So the removal is lost in
    // either round, while the switching off is lost only if dice comes back unchanged.
    const Rec dice{{"iid", "3"}, {"name", "Dice"}, {"enabled", "1"}}, off{{"iid", "3"}, {"name", "Dice"}};
    for (bool happened : {true, false}) {
        g_toasts.clear();
        plServerOpen(7);
        receive("pl_server", {{{"gid", "7"}}, dice});
        plRequest(Pkt("pl_config").s("iid", 3).s("enabled", 0));
        plRequest(Pkt("pl_uninstall").s("iid", 3));
        stopWaiting();
        ready();
        receive("pl_server", {{{"gid", "7"}}, happened ? off : dice});
        EXPECT_EQ(says("Dice was switched off"), !happened);
        EXPECT_TRUE(says("Dice was removed"));
    }
}

TEST_F(Undone, LaterRequestReplacesOnlyOnesAboutTheSameThing) {
    const std::vector<Rec> muted = {{{"k", "m"}, {"gid", "7"}, {"uid", "2"}, {"mu", "9999999999"}}};
    ready(muted);
    g_net.send(Pkt("block").s("uid", 2));
    // This replaces the block, as both concern the relation to user 2, so the block's loss isn't
    // reported.
    g_net.send(Pkt("friend_remove").s("uid", 2)); // this unblocks
    g_net.send(Pkt("member_mute").s("gid", 7).s("uid", 2).s("dur", 0));
    // Same member as the unmute, where dur 0 ends a mute, but a different matter: both stay
    // remembered. ready(muted) then still shows the mute and no role 3, so both are reported.
    g_net.send(Pkt("member_roles").s("gid", 7).s("uid", 2).s("rids", "3"));
    stopWaiting();
    ready(muted);
    EXPECT_FALSE(says("Ines was blocked"));
    EXPECT_TRUE(says("Ines was unmuted"));
    EXPECT_TRUE(says("the roles of Ines were changed"));
}

TEST_F(Undone, AnsweredRequestsAreNotReported) {
    g_net.send(Pkt("block").s("uid", 2));
    // An error and an ok both settle a request, which they name by ctx.
    receive("error", {{{"ctx", "block"}, {"msg", "Not today."}}});
    g_net.send(Pkt("channel_delete").s("cid", 6));
    receive("ok", {{{"ctx", "channel_delete"}}});
    g_toasts.clear();
    stopWaiting();
    ready();
    EXPECT_FALSE(toasted("That didn't go through"));
}

TEST_F(Undone, RefusedListIsRequestedOnlyOnce) {
    g_net.send(Pkt("unban").s("gid", 7).s("uid", 2));
    // The number of bans_get expected after each of two losses: the refusal of the first must not
    // lead to another.
    for (int asked : {1, 0}) {
        stopWaiting();
        sent();
        ready();
        EXPECT_EQ(std::ranges::count(sent(), "bans_get", &Pkt::type), asked);
        receive("error", {{{"ctx", "bans_get"}, {"msg", "You need Ban members."}}});
    }
}

// A dialog waits for ten seconds. After them, too, a lost connection must not make it forget what it has sent.
TEST_F(Undone, AfterALongSilenceADialogStillKnowsItsRequest) {
    const std::vector<Rec> made = {{{"k", "g"}, {"gid", "8"}, {"name", "Quay"}, {"owner", "1"}}};
    // All four combinations of whether the server was created and whether another dialog covers
    // this one when the news arrives.
    for (const auto& [happened, covered] : {std::pair(true, false), {false, false}, {true, true}, {false, true}}) {
        ready();
        openModal(Mo::AddServer);
        frame();
        fill(FIELD_DIALOG, "Quay");
        key(VK_RETURN);
        // Ages the waiting request beyond the ten seconds instead of sleeping; the timer then lets
        // the dialog notice.
        ageRequests(11'000);
        fire(TIMER_SECOND);
        EXPECT_TRUE(shows("This may have gone through."));
        stopWaiting();
        frame();
        EXPECT_TRUE(shows("This may have gone through."));
        // A second try could create a second server while the outcome is unknown, so the count
        // must stay at the one from the first Return.
        key(VK_RETURN);
        EXPECT_EQ(std::ranges::count(sent(), "guild_create", &Pkt::type), 1);
        if (covered) confirmBox(L"Something else", L"", L"OK", false, false, [] {});
        ready(happened ? made : std::vector<Rec>());
        if (covered) closeModal();
        frame();
        EXPECT_EQ(g_mo.kind == Mo::None, happened);
        EXPECT_EQ(shows("this didn't go through"), !happened);
        closeAllModals();
    }
}

TEST_F(Undone, LostRecoveryCodesAreReportedAlsoAfterTheDialogWasClosed) {
    for (bool closed : {false, true}) {
        // The round before left this true.
        g_me.totp = false;
        openModal(Mo::TwoFactor);
        frame();
        fill(FIELD_DIALOG_CODE, "123456");
        key(VK_RETURN);
        ageRequests(11'000);
        fire(TIMER_SECOND);
        if (closed) closeModal();
        stopWaiting();
        g_me.totp = true; // as the new connection tells
        ready();
        frame();
        // That totp is now on proves the request was carried out, but the codes were in an answer
        // that never came. A closed dialog must not hide this.
        EXPECT_TRUE(shows("The connection was lost before your recovery codes arrived.")) << closed;
        closeAllModals();
    }
}
