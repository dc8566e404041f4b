/*
 * Plays the service: hands packets to the client and checks which dialog, form or toast shows the
 * answer, what the lists and statuses hold, and what the client sends in return. Tests put the
 * user somewhere by setting globals such as g_scr, g_mo and g_selChan, and noteRequest() records a
 * request as if it had been sent, so that an answer can be matched to it. sent() also empties the
 * outgoing list and is called to discard earlier packets. The later tests repeat the ready packet
 * of a new connection, built by everything(), to check what survives it.
 */
#include "packets/support.h"

#include "auth/screens.h"
#include "base/text.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/upload.h"
#include "modals/actions.h"
#include "modals/ad.h"
#include "modals/asked.h"
#include "people/presence.h"
#include "settings/settings.h"
#include "store/account.h"
#include "store/caches.h"
#include "store/order.h"
#include "store/permissions.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/fields.h"
#include "ui/settings_kit.h"
#include "ui/writing.h"

struct Replies : Store {
    void SetUp() override {
        Store::SetUp();
        g_friends[2] = "incoming"; // everything() has the same, so no new request is announced
    }
    // The context names the type of the request that is answered, and the client uses it to find
    // the place for the text.
    static void refuse(const char* ctx, const char* text) { receive("error", {{{"ctx", ctx}, {"msg", text}}}); }
    static void accept(const char* ctx, const char* text) { receive("ok", {{{"ctx", ctx}, {"msg", text}}}); }
};

// The user sees a refusal where the request was made.
TEST_F(Replies, RefusalShowsInTheOpenDialog) {
    refuse("guild_create", "No more servers.");
    ASSERT_EQ(g_toasts.size(), 1u);
    EXPECT_EQ(g_toasts[0].text, L"No more servers.");

    for (Mo kind : {Mo::Settings, Mo::ServerSettings, Mo::AddServer}) {
        openModal(kind);
        noteRequest(Pkt("guild_create"));
        g_mo.loading = true;
        g_settingsMsg.clear();
        refuse("guild_create", "No more servers.");
        // Both kinds of settings share g_settingsMsg, while AddServer shows the text in g_mo.
        EXPECT_EQ(kind == Mo::AddServer ? g_mo.msg : g_settingsMsg, L"No more servers.");
        EXPECT_FALSE(g_mo.loading);
    }
    // Still the one from above, so a dialog that shows the refusal raises no toast besides.
    EXPECT_EQ(g_toasts.size(), 1u);
}

TEST_F(Replies, RefusalOfAFormShowsOnlyOnThatForm) {
    const std::pair<const char*, Scr> forms[] = {{"login", Scr::SignIn},
                                                 {"register", Scr::Register},
                                                 {"login2fa", Scr::TwoFactor},
                                                 {"verify_email", Scr::VerifyEmail},
                                                 {"pw_reset", Scr::ResetPassword}};
    for (auto [ctx, form] : forms) {
        // Each form's request is refused on each of the five forms. If the user has moved on and
        // sent something else, the late refusal must neither show its text there nor end the
        // waiting for the newer request.
        for (auto [other, shown] : forms) {
            g_scr = form;
            noteRequest(Pkt(ctx));
            g_busy = true;
            g_scr = shown;
            g_formErr.clear();
            if (shown != form) {
                noteRequest(Pkt(other));
                g_busy = true;
            }
            refuse(ctx, "No.");
            EXPECT_EQ(g_formErr, shown == form ? L"No." : L"") << ctx << " on " << other;
            EXPECT_EQ(g_busy, shown != form) << ctx << " on " << other;
            forgetRequests();
        }
    }
}

TEST_F(Replies, SuccessIsShownOnce) {
    accept("friend_remove", "Removed");
    accept("friend_remove", "");
    ASSERT_EQ(g_toasts.size(), 1u);
    EXPECT_EQ(g_toasts[0].title, L"Removed");
    accept("pw_reset", "You can sign in now."); // shown on the form instead
    EXPECT_EQ(g_formInfo, L"You can sign in now.");
    accept("role_update", "Saved"); // shown in the settings
    EXPECT_EQ(g_settingsMsg, L"Saved");
    EXPECT_EQ(g_toasts.size(), 1u);
}

// One Save can send two requests.
TEST_F(Replies, RefusalStaysWhenTheNextAnswerIsASuccess) {
    openModal(Mo::ServerSettings);
    g_settingsMsg.clear();
    refuse("guild_update", "That name is taken.");
    // The refusal hasn't been cleared yet, so the user may not have read it. A success that
    // overwrote it would hide that half of the changes were refused.
    accept("role_update", "Saved");
    EXPECT_EQ(g_settingsMsg, L"That name is taken.");
    EXPECT_TRUE(g_settingsMsgBad);
    g_settingsMsg.clear(); // as the next Save does
    accept("guild_update", "Saved");
    EXPECT_EQ(g_settingsMsg, L"Saved");
    EXPECT_FALSE(g_settingsMsgBad);
}

TEST_F(Replies, RefusedJoinReturnsToTheCallOrATextChannel) {
    receive("sync", {{{"k", "g"}, {"gid", "5"}, {"name", "Moor"}},
                     {{"k", "c"}, {"cid", "50"}, {"gid", "5"}, {"type", "text"}},
                     {{"k", "c"}, {"cid", "51"}, {"gid", "5"}, {"type", "text"}},
                     {{"k", "c"}, {"cid", "52"}, {"gid", "5"}, {"type", "voice"}},
                     {{"k", "c"}, {"cid", "53"}, {"gid", "5"}, {"type", "voice"}}});
    g_selGuild = 5;
    for (long long call : {0, 53}) {
        // Makes 51 the text channel to return to. While a call runs in 53, the refusal leads back
        // to that call instead.
        selectChannel(51);
        g_myVoice = call;
        joinVoice(52, true);
        g_selChan = 52;
        refuse("voice_join", "That room is full.");
        EXPECT_EQ(g_selChan, call ? call : 51);
    }
}

TEST_F(Replies, ExpiredCodeFormReturnsToSignIn) {
    struct Case {
        const char *ctx, *text;
        Scr form, screen;
    };
    // The packet has no mark for an expired form, only its text: "sign in again", with a capital
    // or a small letter, leads to SignIn, while "Try again." leaves the form open.
    const Case cases[] = {{"login2fa", "That code isn't right.", Scr::TwoFactor, Scr::TwoFactor},
                          {"login2fa", "Please sign in again.", Scr::TwoFactor, Scr::SignIn},
                          {"verify_email", "That took too long. Sign in again.", Scr::VerifyEmail, Scr::SignIn},
                          {"verify_email", "Try again.", Scr::VerifyEmail, Scr::VerifyEmail}};
    for (const Case& c : cases) {
        goScreen(c.form);
        noteRequest(Pkt(c.ctx));
        g_busy = true;
        refuse(c.ctx, c.text);
        EXPECT_EQ(g_scr, c.screen) << c.text;
        EXPECT_EQ(U(g_formErr), c.text);
        EXPECT_FALSE(g_busy);
    }
}

// Some packets have their first item in the first record, and the others after it.
TEST_F(Replies, ListsIncludeTheirFirstRecord) {
    g_gifQuery = "cat";
    // The first record carries both the query and the first picture. A record without prev is
    // dropped.
    receive("gifs", {{{"q", "cat"}, {"prev", "a"}, {"w", "20"}}, {{"prev", "b"}}, {{"url", "no preview"}}});
    ASSERT_EQ(g_gifResults.size(), 2u);
    EXPECT_EQ(g_gifResults[0].w, 20);
    // An answer to a query other than g_gifQuery is late and must not replace the results.
    receive("gifs", {{{"q", "ca"}, {"prev", "late"}}});
    EXPECT_EQ(g_gifResults.size(), 2u);

    receive("reports_mine", {{{"id", "1"}}, {{"k", "nt"}, {"title", "x"}}, {{"id", "2"}}});
    EXPECT_EQ(g_myReports.size(), 2u);
    EXPECT_EQ(g_myNotices.size(), 1u);

    receive("totp_on", {{{"code", "aa"}}, {{"code", "bb"}}});
    EXPECT_EQ(g_mo.lines, (std::vector<std::string>{"aa", "bb"}));

    openModal(Mo::ServerSettings);
    g_mo.tab = SERVER_PAGE_BANS;
    // Here, unlike above, the first record is only a header with the server, so two rows remain of
    // three records.
    receive("bans", {{{"gid", "1"}}, {{"uid", "2"}}, {{"uid", "3"}}});
    ASSERT_EQ(g_mo.rows.size(), 2u);
    EXPECT_EQ(rg(g_mo.rows[0], "uid"), "2");
}

TEST_F(Replies, OlderAuditEntriesAreAddedBelow) {
    openModal(Mo::ServerSettings);
    g_mo.tab = 7;
    receive("audit", {{{"before", ""}, {"more", "1"}}, {{"id", "9"}}, {{"id", "8"}}});
    confirmBox(L"Undo?", L"", L"Undo", false, false, {}); // the list stays open below it
    // The value of before tells whether a page is added or begins the list again: "8" continues
    // below entry 8, in the dialog under the confirmation, while "0" further down starts over with
    // one row, like an empty value.
    receive("audit", {{{"before", "8"}}, {{"id", "7"}}});
    closeModal();
    EXPECT_EQ(g_mo.rows.size(), 3u);
    EXPECT_FALSE(g_mo.rowsMore);
    receive("audit", {{{"before", "0"}}, {{"id", "10"}}});
    EXPECT_EQ(g_mo.rows.size(), 1u);
}

TEST_F(Replies, RemovalNoticeReplacesEveryDialogExceptTheTerms) {
    openModal(Mo::Settings);
    confirmBox(L"Sure?", L"", L"Yes", false, false, {});
    receive("kicked", {{{"name", "Moor"}, {"ban", "1"}, {"exp", "0"}}});
    EXPECT_EQ(g_mo.title, L"You were banned from Moor");
    EXPECT_EQ(g_mo.body, L"No reason was given.\nThe ban doesn't end.");
    // Confirming closes the dialog that owns the function, so a copy is called; the original could
    // be destroyed while it runs.
    auto confirm = g_mo.onConfirm;
    confirm();
    EXPECT_EQ(g_mo.kind, Mo::None);

    openModal(Mo::Terms);
    g_mo.required = true;
    // The largest 64-bit time counts as no end, just like 0.
    receive("kicked", {{{"name", "Moor"}, {"reason", "spam"}, {"ban", "1"}, {"exp", "9223372036854775807"}}});
    EXPECT_EQ(g_mo.body, L"Reason: spam\nThe ban doesn't end.");
    // The notice lies above the required terms, which must still be there once it is closed.
    closeModal();
    EXPECT_EQ(g_mo.kind, Mo::Terms);
}

TEST_F(Replies, RemovalNoticeWaitsUntilTheUserStopsTyping) {
    receive("sync", {{{"k", "g"}, {"gid", "7"}, {"name", "Moor"}}});
    // While g_wroteAt is recent, the notice is held back. Moving the time back by 2000 lets
    // stopWaitingInVain() open it. The server itself disappears meanwhile, and no toast may
    // announce that either.
    g_wroteAt = GetTickCount();
    receive("kicked", {{{"name", "Moor"}}});
    receive("remove", {{{"k", "g"}, {"gid", "7"}}});
    EXPECT_TRUE(g_toasts.empty());
    EXPECT_EQ(g_mo.kind, Mo::None);
    g_wroteAt -= 2000;
    stopWaitingInVain();
    EXPECT_EQ(g_mo.title, L"You were removed from Moor");
}

// A late answer or a demand of the service must not close settings with unsaved changes.
TEST_F(Replies, UnrequestedDialogsKeepUnsavedSettingsBelow) {
    const std::vector<Rec> update = {{{"uv", "900"}, {"uurl", "https://a.example"}, {"uos", "x"}, {"req", "1"}}};
    for (auto [type, records] : {std::pair{"invite", std::vector<Rec>{{{"code", "abc"}}}},
                                 {"update", update},
                                 {"error", {{{"ctx", "update"}}}},
                                 {"totp_setup", {{{"secret", "S"}}}},
                                 {"totp_on", {{{"code", "aa"}}}},
                                 {"ad", {{{"token", "t"}}}},
                                 {"ad_done", {{{"granted", "1"}}}},
                                 {"totp_off", {}}}) {
        openModal(Mo::Settings);
        g_settingsTab = PAGE_PROFILE;
        // This draft always claims to be changed, which marks the settings as unsaved.
        g_drafts["name"] = {.dirty = [] { return true; }};
        receive(type, records);
        if (g_mo.kind == Mo::RecoveryCodes) g_mo.kept = true; // and copied the codes
        // Closes whatever the packet has opened; the settings must then lie below it with the same
        // page and draft.
        if (g_mo.kind != Mo::Settings) tryCloseModal();
        EXPECT_EQ(g_mo.kind, Mo::Settings) << type;
        EXPECT_EQ(g_settingsTab, PAGE_PROFILE) << type;
        EXPECT_TRUE(anyDraftDirty()) << type;
        g_drafts.clear();
        g_upd = {};
    }
}

TEST_F(Replies, EveryModerationNoticeIsShown) {
    receive("mod_notice", {{{"id", "1"}, {"title", "One"}}});
    receive("mod_notice", {{{"id", "2"}, {"title", "Two"}}});
    // The later notice lies on top, so 2 is confirmed first, and each confirmation sends the id of
    // its own notice.
    for (const char* id : {"2", "1"}) {
        auto confirm = g_mo.onConfirm;
        confirm();
        auto packets = sent();
        ASSERT_EQ(packets.size(), 1u);
        EXPECT_EQ(packets[0].g("id"), id);
    }
    EXPECT_EQ(g_mo.kind, Mo::None);
}

// The client opens an ad's page by itself. Any other address is ignored, and the ad shows a picture.
TEST_F(Replies, AdOpensOnlyWebPages) {
    noteRequest(Pkt("ad_start"));
    receive("ad", {{{"token", "t"}, {"web", "file:///etc/passwd"}, {"secs", "2"}}});
    EXPECT_EQ(g_mo.kind, Mo::Ad);
    EXPECT_EQ(g_ad.web, "");
    EXPECT_EQ(g_ad.secs, 5);
}

// ---- after a lost connection ----

TEST_F(Replies, LostRequestsAreSentAgain) {
    g_dl.clear();
    g_dl["half"].state = g_dl["done"].state = DL_LOADING;
    // The download must continue after the 700 bytes it has; the finished one isn't requested at
    // all.
    g_dl["half"].received = 700;
    g_dl["done"].state = DL_READY;
    g_invites["abcd"].state = 1;
    g_gifLoading = true;
    g_gifQuery = "cat";
    sent();
    resumeRequests();
    auto packets = sent();
    ASSERT_EQ(packets.size(), 2u);
    EXPECT_EQ(packets[0].g("fid"), "half");
    EXPECT_EQ(packets[0].g("off"), "700");
    EXPECT_EQ(packets[1].g("q"), "cat");
    EXPECT_EQ(inviteOf("abcd").state, 0);
    g_gifLoading = false;
}

// Builds the records of a complete ready packet: the user, a friend request, two servers and their
// channels. Channels 50 to 52 belong to server 5 and 60 to server 6, while 70 is a conversation
// with user 2 and has no gid. Tests that need read marks or permissions add them to their own
// copy.
static std::vector<Rec> everything(const char* me = "1") {
    return {{{"k", "u"}, {"uid", me}, {"name", "moss"}, {"display", "Moss"}, {"status", "online"}},
            {{"k", "f"}, {"uid", "2"}, {"state", "incoming"}},
            {{"k", "g"}, {"gid", "5"}, {"name", "Moor"}},
            {{"k", "g"}, {"gid", "6"}, {"name", "Fen"}},
            {{"k", "c"}, {"cid", "50"}, {"gid", "5"}, {"type", "text"}},
            {{"k", "c"}, {"cid", "51"}, {"gid", "5"}, {"type", "text"}},
            {{"k", "c"}, {"cid", "52"}, {"gid", "5"}, {"type", "voice"}},
            {{"k", "c"}, {"cid", "60"}, {"gid", "6"}, {"type", "text"}},
            {{"k", "c"}, {"cid", "70"}, {"type", "dm"}, {"peer", "2"}}};
}

TEST_F(Replies, ReadyReturnsToWhereTheUserWas) {
    struct Case {
        const char* what;
        Scr screen;
        long long guild, channel, guildAfter, channelAfter;
    };
    // Channel 59 and server 9 are not in the records, and 52 is a voice channel, so the selection
    // falls back to 50, the first text channel of the first server. Two cases have the same zeros:
    // on the main screen they mean the home view, which stays, but after a sign-in nothing was
    // chosen yet, so the first server opens.
    const Case cases[] = {
        {"the channel", Scr::Main, 5, 51, 5, 51},
        {"a voice channel is not joined again by its selection", Scr::Main, 5, 52, 5, 50},
        {"the channel is gone", Scr::Main, 5, 59, 5, 50},
        {"the server is gone", Scr::Main, 9, 90, 5, 50},
        {"a conversation", Scr::Main, 0, 70, 0, 70},
        {"the home view", Scr::Main, 0, 0, 0, 0},
        {"a fresh sign-in", Scr::SignIn, 0, 0, 5, 50},
    };
    for (const Case& c : cases) {
        g_scr = c.screen;
        g_guilds.clear();
        g_lastChan.clear();
        g_guildOrder = {5, 6};
        g_selGuild = c.guild;
        g_selChan = c.channel;
        // The ready packet replaces all users, so one that it doesn't contain must disappear.
        g_users[77].name = "someone of before";
        g_focusField = FIELD_MESSAGE_SEARCH;
        receive("ready", everything());
        EXPECT_EQ(g_scr, Scr::Main);
        EXPECT_EQ(g_selGuild, c.guildAfter) << c.what;
        EXPECT_EQ(g_selChan, c.channelAfter) << c.what;
        EXPECT_EQ(g_users.count(77), 0u);
        EXPECT_EQ(g_focusField == FIELD_MESSAGE_SEARCH, c.screen == Scr::Main) << "the field must keep the focus";
    }
    EXPECT_TRUE(g_toasts.empty());
}

// The window isn't looked at, and some messages were read on another device.
TEST_F(Replies, NewConnectionKeepsUnreadMarks) {
    struct Case {
        const char *cid, *last, *ack;
        std::vector<int> mentions;
        int after;
        bool unread;
    };
    // Mentions up to ack count as read: in 51, message 5 goes and 7 stays, because ack is 6. In a
    // conversation any newer message counts, so 70 has one without a mention.
    const Case cases[] = {
        {"50", "8", "3", {5}, 1, true},    // the open channel
        {"51", "8", "6", {5, 7}, 1, true}, // one mention was read on another device
        {"60", "8", "8", {5}, 0, false},   // everything was read
        {"70", "9", "4", {}, 1, true},     // a conversation with new messages
    };
    g_scr = Scr::Main;
    g_selGuild = 5;
    g_selChan = 50;
    std::vector<Rec> records = everything();
    for (const Case& c : cases) {
        for (int mid : c.mentions) writes(toI(c.cid), true, mid);
        for (Rec& r : records) {
            if (rg(r, "cid") != c.cid) continue;
            r["last"] = c.last;
            r["ack"] = c.ack;
        }
    }
    receive("ready", records);
    for (const Case& c : cases) {
        EXPECT_EQ(countForMe(toI(c.cid)), c.after) << c.cid;
        EXPECT_EQ(hasUnread(toI(c.cid)), c.unread) << c.cid;
    }
    // The window isn't looked at, so the client must not report the open channel 50 as read
    // either.
    for (const Pkt& p : sent()) EXPECT_NE(p.type, "ack");
}

TEST_F(Replies, NewestPagesAreSearchedForMentionsAfterStart) {
    const auto asked = [] {
        std::string channels;
        for (const Pkt& p : sent())
            if (p.type == "history") channels += p.g("cid") + " ";
        return channels;
    };
    std::vector<Rec> records = everything();
    // Each of these channels gets its own number as its last message, so 60 has a newer one than
    // 51 and is searched before it.
    for (Rec& r : records)
        if (const std::string cid = rg(r, "cid"); cid == "51" || cid == "60" || cid == "70")
            r.insert({{"last", cid}, {"ack", "1"}, {"perms", std::to_string(Perm::ReadHistory)}});
    g_scr = Scr::SignIn;
    g_guildOrder = {5, 6};
    g_lastChan.clear();
    receive("ready", records);
    EXPECT_EQ(asked(), "50 70 ") << "the open channel, then conversations and the newest, one at a time";
    receive("history", {{{"cid", "50"}}});
    noteRequest(Pkt("history").s("cid", 70));
    // A refused page must not stop the search; reviewMissed() goes on to the next channel.
    refuse("history", "Not now.");
    reviewMissed();
    EXPECT_EQ(asked(), "60 ");
    EXPECT_EQ(countForMe(70), 1) << "its newest message is known anyway";
    const Rec mention = {{"cid", "60"}, {"uid", "2"}, {"content", "@moss"}};
    std::vector<Rec> page{{{"cid", "60"}}, mention, mention, mention};
    // The messages get the numbers 1, 2 and 60. The first is read already, so two mentions remain,
    // and 60, known before as the last message, is counted once.
    for (int i : {1, 2, 3}) page[size_t(i)]["mid"] = std::to_string(i == 3 ? 60 : i);
    receive("history", page);
    EXPECT_EQ(countForMe(60), 2);
}

// The client looks for mentions back to the last message read, but only in a limited number of pages.
TEST_F(Replies, MissedMessagesAreSearchedPageByPage) {
    struct Case {
        int rooms, most, all; // the largest number of pages for one channel, and for all
    };
    // Channel 100 needs two pages and the other nine stop after ten each, which makes 2 + 9 * 10 =
    // 92. With 50 channels the limit of 200 for all of them ends the search.
    for (const Case& c : {Case{10, 10, 92}, Case{50, 10, 200}}) {
        std::vector<Rec> records = everything();
        for (int i = 0; i < c.rooms; i++) {
            const char* ack = i ? "1" : "995"; // in the first channel I have read more
            records.push_back({{"k", "c"}, {"cid", std::to_string(100 + i)}, {"gid", "5"}, {"type", "text"}});
            records.back().insert({{"perms", std::to_string(Perm::ReadHistory)}, {"last", "1000"}, {"ack", ack}});
        }
        forgetAllUnread();
        receive("ready", records);
        g_me.status = "dnd";
        std::map<std::string, int> pages;
        int all = 0;
        for (std::vector<Pkt> asked; !(asked = sent()).empty();) {
            EXPECT_LE(std::ranges::count(asked, "history", &Pkt::type), all ? 1 : 2); // at first also the open channel
            for (const Pkt& p : asked) {
                if (p.type != "history" || toI(p.g("cid")) < 100) continue;
                // The first page has the messages 998 to 1000, the next 995 to 997. In channel 100
                // that reaches the last message read, 995, so the mentions 996 to 1000 count, five
                // in all. In the other channels, read up to 1, it would take 333 pages to get
                // there.
                const long long before = p.g("before").empty() ? 1001 : toI(p.g("before"));
                std::vector<Rec> page{{{"cid", p.g("cid")}, {"more", "1"}}};
                for (long long mid = before - 3; mid < before; mid++)
                    page.push_back({{"mid", std::to_string(mid)}, {"uid", "2"}, {"content", "@moss"}});
                pages[p.g("cid")]++;
                all++;
                receive("history", page);
            }
        }
        EXPECT_EQ(pages["100"], 2);
        EXPECT_EQ(countForMe(100), 5);
        EXPECT_EQ(all, c.all);
        for (const auto& [cid, count] : pages) {
            EXPECT_LE(count, c.most) << cid;
            // Only one page is kept for each channel; the others were searched and not stored.
            EXPECT_EQ(chanStateOf(toI(cid)).msgs.size(), 3u);
        }
    }
}

TEST_F(Replies, InvisibleIsShownOnlyOnceTheServiceConfirms) {
    receive("sync", {{{"k", "u"}, {"uid", "1"}, {"status", "online"}}});
    setStatus("invisible", "");
    EXPECT_EQ(ustatus(1), "online") << "the service has not confirmed it yet";
    refuse("presence", "Not now.");
    // The refusal takes back the choice in g_me, so it agrees again with the status that is shown.
    EXPECT_EQ(g_me.status + " " + ustatus(1), "online online");
    setStatus("invisible", "");
    receive("sync", {{{"k", "u"}, {"uid", "1"}, {"status", "invisible"}}});
    EXPECT_EQ(ustatus(1), "invisible");
}

TEST_F(Replies, ChosenStatusSurvivesReconnecting) {
    auto presences = [] {
        std::string told;
        for (const Pkt& p : sent())
            if (p.type == "presence") told += p.g("status") + " ";
        return told;
    };
    const Prefs before = g_prefs;
    g_prefs.game = false;
    // Both choices are made offline, so only the last is sent, once, after the ready packet,
    // although its records still say "online".
    g_net.state = NET_DOWN;
    setStatus("idle", "");
    setStatus("invisible", "");
    g_net.state = NET_UP;
    receive("ready", everything());
    EXPECT_EQ(g_me.status, "invisible");
    EXPECT_EQ(presences(), "invisible ");
    receive("ready", everything()); // the previous connection was lost before the service had it
    EXPECT_EQ(g_me.status, "invisible");
    EXPECT_EQ(presences(), "invisible ");
    // This confirms the choice. From then on the status in the ready packet counts, and nothing is
    // sent again.
    receive("sync", {{{"k", "u"}, {"uid", "1"}, {"status", "invisible"}}});
    receive("ready", everything());
    EXPECT_EQ(presences(), "");

    // "idle" is only set while I am away. "dnd" comes from my phone, and this client must keep it.
    auto told = [](const char* status) { receive("sync", {{{"k", "u"}, {"uid", "1"}, {"status", status}}}); };
    setStatus("online", "");
    told("online");
    // The long absence sends "idle". After "dnd" has come from the phone, the return must not send
    // "online".
    userAway(0);
    userAway(600001);
    told("idle");
    told("dnd");
    EXPECT_TRUE(g_away) << "a choice on the phone doesn't mean that the user is back here";
    userAway(0);
    EXPECT_EQ(presences(), "online idle ");
    EXPECT_EQ(g_me.status, "dnd");

    // The client was killed while "idle" was set: the next start restores my choice. Game Mode keeps "invisible".
    std::vector<Rec> mine = everything();
    for (Rec& r : mine)
        if (rg(r, "k") == "u" && rg(r, "uid") == "1") r["status"] = "idle";
    // The saved setting holds the user's own choice, so "online" is sent when the service still
    // reports "idle".
    g_prefs.gmprev = "online";
    receive("ready", mine);
    EXPECT_EQ(presences(), "online ");
    // Confirms the restored status, which would otherwise still be waiting for its answer at the
    // next ready packet.
    told("online");
    for (Rec& r : mine)
        if (rg(r, "k") == "u" && rg(r, "uid") == "1") r["status"] = "invisible";
    g_prefs.game = true;
    receive("ready", mine);
    EXPECT_EQ(presences(), "");
    g_prefs.game = false;

    setStatus("dnd", "a text that the service cuts");
    // The service confirms a shorter text than the one sent. This must still count as the answer,
    // or the next ready packet would make the client send "dnd" again.
    receive("sync", {{{"k", "u"}, {"uid", "1"}, {"status", "dnd"}, {"custom", "a text"}}});
    EXPECT_EQ(presences(), "dnd ");
    receive("ready", everything()); // changed on another device meanwhile
    EXPECT_EQ(presences(), "");
    // The settings are global, and later tests would run with the changed ones.
    g_prefs = before;
}
