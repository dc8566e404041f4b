// What the end of a session leaves behind, and what the client reports to the service during one.
#include "app/packets/dispatcher.h"

#include "app/main_window.h"
#include "app/roof.h"
#include "app/shell.h"
#include "auth/screens.h"
#include "base/diskwork.h"
#include "base/secret.h"
#include "messages/composer/attached.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/upload.h"
#include "messages/navigation.h"
#include "messages/view/list.h"
#include "messages/view/pins.h"
#include "messages/view/search.h"
#include "modals/actions.h"
#include "modals/invitelink.h"
#include "packets/support.h"
#include "people/presence.h"
#include "platform/internal.h"
#include "platform/support.h"
#include "store/account.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/crop.h"
#include "ui/fields.h"
#include "ui/window.h"
#include "voice/audio.h"

namespace {
struct Session : Store {
    Folder home;
    // The variable takes its value from home.path, and members are initialised in the order they
    // are declared. So home has to stay above this line.
    Variable where{"HOME", home.path.c_str()}, config{"XDG_CONFIG_HOME", nullptr};
    std::string file(const std::string& name) const { return "Library/Application Support/Quorvel/" + name; }
    bool has(const std::string& name) const { return std::filesystem::exists(home / file(name)); }

    void SetUp() override {
        Store::SetUp();
        g_scr = Scr::Main;
        g_pendingInvite.clear();
        g_newSince.clear();
    }
    void TearDown() override {
        Store::TearDown();
        g_scr = Scr::Loading;
    }
    // Joins the types with a space after each, so two status reports give "presence presence ".
    // Calling sent() also uses up the packets: a second call returns only what was sent in
    // between.
    static std::string sentTypes() {
        std::string types;
        for (const Pkt& p : sent()) types += p.type + " ";
        return types;
    }
};
} // namespace

TEST_F(Session, StoresItsTokenReadableOnlyByThisUser) {
    EXPECT_TRUE(saveSecret(L"session.dat", "T-4711"));
    EXPECT_EQ(home.read(file("session.dat")).find("4711"), std::string::npos);
    EXPECT_EQ(modeOf(home / file("session.dat")), 0600);
    EXPECT_EQ(loadSecret(L"session.dat"), "T-4711");

    std::string damaged = home.read(file("session.dat"));
    // One flipped bit in the last byte is enough: the damaged file has to be noticed, not read as
    // a slightly different token.
    damaged.back() ^= 1;
    home.write(file("session.dat"), damaged);
    EXPECT_EQ(loadSecret(L"session.dat"), "");
    EXPECT_TRUE(saveSecret(L"session.dat", ""));
    EXPECT_FALSE(has("session.dat"));
    EXPECT_FALSE(saveSecret(L"session.dat", ""));
}

TEST_F(Session, SigningOutLeavesNothingForTheNextAccount) {
    // Everything up to the sign-out fills some state that belongs to the account: token, records,
    // selection, call, sound settings, an upload and two dialogs. Whatever is added to the
    // client's state for an account belongs here and in the checks below.
    g_token = "T-1";
    storeToken(g_token);
    g_guilds[5].name = "Harbour";
    g_channels[6].gid = 5;
    g_selGuild = 5;
    g_selChan = 6;
    g_myVoice = 7;
    g_audio.localMute = {2};
    g_audio.gains = {{2, 0.5f}};
    g_pending.push_back({});
    g_replyTo = 9;
    g_up.active = true;
    g_formErr = L"old";
    openModal(Mo::Settings);
    openSubModal(Mo::Confirm); // the settings are on hold below a question

    signedOut(L"You were signed out.");
    // Files may be changed in the background, so the pending work has to end before the test looks
    // for the token on disk.
    EXPECT_TRUE(finishDiskWork());
    EXPECT_EQ(g_token + *loadSecret(L"session.dat"), "");
    EXPECT_FALSE(has("session.dat"));
    EXPECT_TRUE(g_guilds.empty() && g_channels.empty());
    EXPECT_TRUE(g_me == Me());
    EXPECT_TRUE(!g_selGuild && !g_selChan && !g_myVoice && !g_replyTo);
    EXPECT_TRUE(g_audio.localMute.empty() && g_audio.gains.empty());
    EXPECT_TRUE(g_pending.empty() && !g_up.active);
    EXPECT_EQ(g_scr, Scr::SignIn);
    EXPECT_EQ(g_mo.kind, Mo::None);
    EXPECT_EQ(g_formErr, L"You were signed out.");
    EXPECT_EQ(g_focusField, FIELD_LOGIN);
}

namespace {
struct SharedComputer : MainWindow {};
} // namespace

TEST_F(SharedComputer, ShowsNeitherTextsNorNoticesOfTheLastAccount) {
    // Every field gets a text, so a field added later is checked as well. Only the login name and
    // the accepted terms may keep theirs.
    for (int slot = 0; slot < FIELD_COUNT; slot++) fset(slot, L"7");
    revealPassword(FIELD_LOGIN_PASSWORD, true);
    // One notice inside the window and one on the desktop, because they are kept in two different
    // lists.
    toast(L"Copied", L"secret", C.accent, Ic::Copy, 5000);
    deskToast(L"tovi", L"", L"secret", 2, 0, 0, false);
    signedOut(L"");
    for (int slot = 0; slot < FIELD_COUNT; slot++)
        EXPECT_EQ(ftext(slot), slot == FIELD_LOGIN || slot == FIELD_TERMS ? L"7" : L"") << slot;
    EXPECT_FALSE(g_f[FIELD_LOGIN_PASSWORD].revealed);
    EXPECT_TRUE(g_overlays.empty() && g_desk.empty());
    frame();
    type("mira"); // replaces the name that was there
    EXPECT_EQ(ftext(FIELD_LOGIN), L"mira");
}

TEST_F(SharedComputer, NothingThatTheLastAccountSearchedForIsSentAgain) {
    g_channels[5] = {.gid = 7};
    selectChannel(5);
    frame();
    // Three things are left unfinished: a search in messages, the list of pins, and a GIF search
    // that still waits for its timer.
    fset(FIELD_MESSAGE_SEARCH, L"secret");
    msgSearch(5);
    openPins(5, {});
    openGifPanel({}, 5);
    g_overlays.back()->onChar(L's'); // sent when the user has stopped typing
    signedOut(L"");
    // Drops what was sent up to here. Only what the late timer and the next account's panels send
    // counts for the check at the end.
    sent();
    fire(TIMER_GIF);
    g_me.id = 2;
    resumePanels();
    EXPECT_TRUE(sent().empty());
}

TEST_F(SharedComputer, ASignOutInTheBackgroundShowsADesktopNotice) {
    receive("logged_out");
    ASSERT_EQ(g_desk.size(), 1u);
    EXPECT_EQ(g_desk[0].body, L"You were signed out from another device.");
}

TEST_F(Session, ReportsEachReadPositionOnce) {
    g_channels[6] = {.gid = 5, .last = 20, .ack = 10};
    g_channels[7] = {.last = 20, .kind = CH_VOICE};

    // The result is the earlier position, 10, while the new one, 25, goes to the service. It may
    // lie beyond the last message known here, which is 20.
    EXPECT_EQ(readUpTo(6, 25), 10);
    std::vector<Pkt> told = sent();
    ASSERT_EQ(told.size(), 1u);
    EXPECT_EQ(told[0].type + told[0].g("cid") + " " + told[0].g("mid"), "ack6 25");
    // None of these has anything to report: channel 6 is already read up to 25, 7 is a voice
    // channel, and 8 doesn't exist. Asking about 8 must not create it, either.
    for (long long cid : {6, 7, 8}) readUpTo(cid, 20);
    EXPECT_EQ(sentTypes(), "");
    EXPECT_FALSE(g_channels.count(8));

    g_net.state = NET_DOWN;
    readUpTo(6, 30);
    g_net.state = NET_UP;
    g_syncing = true;
    // The service still has 25, but this client read up to 30 while it was offline. The record
    // mustn't set that back; the difference makes the client report its position again.
    applyRec({{"k", "c"}, {"cid", "6"}, {"last", "30"}, {"ack", "25"}});
    g_syncing = false;
    EXPECT_EQ(sentTypes(), "ack ") << "what I read while there was no connection";
}

TEST_F(Session, AnInviteWaitsUntilNoDialogWouldBeLost) {
    g_pendingInvite = "Ab3dE9";
    g_scr = Scr::SignIn;
    tryPendingInvite();
    g_scr = Scr::Main;
    g_net.state = NET_DOWN;
    tryPendingInvite();
    g_net.state = NET_UP;
    // Each of these has something to lose, so the invite has to wait and the dialog has to stay.
    // An update counts only when it is required, and the settings are tried with an open cropper.
    for (const Mo kind : {Mo::PluginMaker, Mo::Confirm, Mo::Settings, Mo::TwoFactor, Mo::Ad, Mo::Update}) {
        g_mo.kind = kind;
        g_mo.required = kind == Mo::Update;
        g_crop.open = kind == Mo::Settings; // a cropper is open for a new picture
        tryPendingInvite();
        EXPECT_EQ(g_pendingInvite, "Ab3dE9");
        EXPECT_EQ(g_mo.kind, kind);
    }
    g_crop = {};
    EXPECT_EQ(sentTypes(), "");

    // Closing a picture that is only viewed, or an update that can wait, loses nothing.
    for (const Mo kind : {Mo::Image, Mo::Update}) {
        // Starts from an empty dialog state, so the update isn't marked as required here. This is
        // the one difference from the update in the loop above.
        g_mo = {};
        g_mo.kind = kind;
        g_pendingInvite = "Ab3dE9";
        tryPendingInvite();
        EXPECT_EQ(g_pendingInvite, "");
        EXPECT_EQ(g_mo.kind, Mo::AddServer);
    }
    // Both rounds bring the same code, and one question to the service is expected for the two of
    // them.
    EXPECT_EQ(sentTypes(), "invite_info ");
    EXPECT_EQ(g_focusField, FIELD_DIALOG);
}

TEST_F(Session, ACrashReportIsSentOnceAndNeverLost) {
    EXPECT_FALSE(sendCrashReport());
    home.write(file("crash.txt"), std::string(1200, 'x'));
    // Without a connection the report can't leave, so the file has to stay for the next try. It
    // may go only after a successful one.
    g_net.state = NET_DOWN;
    EXPECT_FALSE(sendCrashReport());
    EXPECT_TRUE(has("crash.txt"));
    g_net.state = NET_UP;
    EXPECT_TRUE(sendCrashReport());
    EXPECT_FALSE(has("crash.txt"));
    std::vector<Pkt> told = sent();
    ASSERT_EQ(told.size(), 1u);
    // Of the 1200 characters in the file, the first 500 are sent.
    EXPECT_EQ(told[0].g("text"), std::string(500, 'x'));
}

TEST_F(Session, IdleIsAutomaticButNeverReplacesAChosenStatus) {
    // One millisecond more than ten minutes, which are 600000.
    constexpr DWORD TEN_MINUTES = 600001;
    // The order of the steps matters, because userAway remembers whether it set idle itself. Step
    // two does, so the return in step four ends it. In the last step the same idle counts as
    // chosen by the user, and the return leaves it alone.
    const struct {
        const char* before;
        DWORD away;
        const char *after, *sent;
    } steps[] = {
        {"online", 599000, "online", ""},  {"online", TEN_MINUTES, "idle", "presence "},
        {"idle", TEN_MINUTES, "idle", ""}, {"idle", 1000, "online", "presence "},
        {"dnd", TEN_MINUTES, "dnd", ""},   {"idle", 1000, "idle", ""},
    };
    // Ends an absence that an earlier test may have left behind.
    userAway(0);
    for (const auto& step : steps) {
        g_me.status = step.before;
        userAway(step.away);
        EXPECT_EQ(g_me.status, step.after) << step.before << " " << step.away;
        EXPECT_EQ(sentTypes(), step.sent) << step.before << " " << step.away;
    }
}

// The service restores the last status that it heard: after a lost connection, and at the next start.
TEST_F(Session, ReturningFromIdleIsReportedAlsoAfterALostConnection) {
    // While the connection is down, userAway isn't called. The user comes back during that time,
    // and the first call after it has to notice and report this.
    auto at = [](DWORD away, NetState connection) {
        g_net.state = connection;
        if (connection == NET_UP) userAway(away);
        return g_me.status;
    };
    userAway(0);
    g_me.status = "online";
    EXPECT_EQ(at(600001, NET_UP), "idle");
    EXPECT_EQ(at(1000, NET_DOWN), "idle");
    EXPECT_EQ(at(1000, NET_UP), "online");
    EXPECT_EQ(sentTypes(), "presence presence ");

    EXPECT_EQ(at(600001, NET_UP), "idle");
    // The client exits while its own idle is in effect, so the service has to hear the status from
    // before it. An idle chosen by the user is left as it is, and nothing is sent.
    standIn(""); // at the client's exit
    EXPECT_EQ(sent().back().g("status"), "online");
    g_me.status = "idle"; // chosen by the user
    standIn("");
    EXPECT_EQ(sentTypes(), "");

    g_me.status = "online";
    // Here dnd takes the place of online for a while and ends when nothing can be sent. So the
    // status to return to is kept in g_prefs, which is cleared below because other tests share it.
    standIn("dnd");
    g_net.state = NET_DOWN;
    standIn("");
    EXPECT_EQ(g_prefs.gmprev, "online") << "for the next start: the service did not hear it";
    g_prefs.gmprev.clear();
}

TEST_F(Session, WritingOnAPhoneEndsIdleButDoesNotMarkMessagesAsRead) {
    userAway(0);
    g_me.status = "online";
    userAway(600001);
    receive("msg", {{{"mid", "7"}, {"cid", "6"}, {"uid", "2"}, {"content", "Are you there?"}}});
    // A message by somebody else doesn't end idle, but one written by user 1 does, although the
    // time away from this computer keeps growing. The client still counts as away, so the messages
    // stay unread.
    userAway(601000);
    EXPECT_EQ(g_me.status, "idle");
    receive("msg", {{{"mid", "8"}, {"cid", "6"}, {"uid", "1"}, {"content", "On the train"}}});
    userAway(602000);
    EXPECT_EQ(g_me.status, "online");
    EXPECT_TRUE(g_away);
    userAway(0);
}

TEST_F(Session, ABurstOfPacketsIsHandledInOrder) {
    for (int i = 1; i <= 1000; i++)
        g_net.incoming.push_back({"sync", {{{"k", "u"}, {"uid", "2"}, {"display", std::to_string(i)}}}});
    // One call may handle just a part of the queue, so it is repeated, at most 1000 times in case
    // the last name never comes. The loop stops when that name appears, and an empty queue then
    // proves that no packet was left behind it.
    for (int slices = 0; userOf(2).display != "1000" && slices < 1000; slices++) onPackets();
    EXPECT_EQ(userOf(2).display, "1000");
    EXPECT_TRUE(g_net.incoming.empty());
}
