// A call, with everything that the user, others, moderators and the connection can do to it, in random order and with
// late answers. After each step these rules must hold: sound and screen are sent only while the window shows the call
// and a way to end it, and what was ended never returns by itself.
// QUOR_CALL_MINUTES=20 plays for that long, each time with another seed; QUOR_CALL_START=7 begins with seed 7.
#include <random>

#include <unistd.h>

#include "app/roof.h"
#include "app/shell.h"
#include "auth/screens.h"
#include "driver/driver.h"
#include "messages/call/ring.h"
#include "messages/call/room.h"
#include "messages/composer/recorder.h"
#include "messages/navigation.h"
#include "modals/actions.h"
#include "net/caller.h"
#include "platform/support.h"
#include "settings/settings.h"
#include "store/account.h"
#include "store/prefs.h"
#include "torture/errand.h"
#include "voice/audio.h"
#include "voice/recorder.h"
#include "voice/share.h"

// A share starts a copy of the running program, which is this test. So the copy becomes the real client.
__attribute__((constructor)) static void becomeWorker(int argc, char** argv) {
    // This runs before main(), so the test framework never sees the worker's arguments. execv()
    // keeps the process id and the inherited pipes, and returns only if it fails.
    if (argc > 1 && !strcmp(argv[1], "--share-worker")) execv(QV_CLIENT, argv);
}

namespace {

// Plays random lives of one user against the test service. play() makes new accounts, then repeats
// a step, some time in live(), and check(). Packets don't go straight to the client: fetch()
// queues them with a due time and turn() delivers them, which is how answers come late.
struct Calls : Torture {
    std::mt19937 dice;
    std::vector<long long> rooms;
    long long direct = 0;
    std::optional<Caller> caller; // the friend who is calling me
    std::string story;            // the steps of this run

    // What the user wants: the room that was chosen last, or none after hanging up.
    bool wanted = false;
    // It is 0 also after a refused join, while `wanted` remains true. check() then doesn't compare
    // the room.
    long long chosen = 0;

    // The connection: packets keep their order, and arrive when they are due.
    std::deque<std::pair<double, Pkt>> pending;
    // Both are in milliseconds: `lateness` is added to the arrival of each new packet, and
    // `deadUntil` is the moment before which turn() doesn't ask for a new connection.
    double lateness = 0, deadUntil = 0;
    int state = NET_UP;
    // While the two differ, a join is still on its way, and nobody can say yet in which room the
    // user should be heard.
    int asked = 0, answered = 0; // joins on this connection
    Pkt lastAnswer;
    int heardTimes = 0;
    bool termsChanged = false, minimised = false;

    Calls() { firstSize = {940, 640}; }

    void SetUp() override {
        Torture::SetUp();
        service.spoilUdp(100); // voice goes through the session, so that a probe shows that all of it has arrived
    }
    void TearDown() override {
        hangUp();
        g_caster.stop(); // all threads end, as at the program's exit
        g_udpv.stop();
        g_vrec.stop();
        g_audio.stopCapture();
        g_audio.stopPlayback();
        // The sound threads must have ended before the base class takes down what they may still
        // use.
        EXPECT_TRUE(eventually(soundThreadsEnd));
        stopScreenDecoder();
        Torture::TearDown();
    }

    // Gives 0 to sides - 1, and `sides` must not be 0. All choices come from `dice`, so that a
    // seed can repeat them.
    int roll(int sides) { return int(dice() % unsigned(sides)); }

    // ---- time passes ----

    void look() {
        if (!minimised) frame();
    }

    void take(Pkt p) {
        const bool answer = p.type == "voice_ok" || (p.type == "error" && p.g("ctx") == "voice_join");
        answered += answer;
        if (p.type == "voice_ok") lastAnswer = p;
        if (answer && p.type == "error") chosen = 0; // refused: the user stays in the old room
        // The sign-in answer is altered before the client sees it, as the service itself has no
        // new terms. The flag stays set, so this happens at each later sign-in of this life.
        if (p.type == "auth_ok" && termsChanged) p.s("tosv", 1).s("tosn", 2);
        onPacket(p);
    }

    void fetch() {
        for (Pkt& p : g_net.takeIncoming()) {
            // A packet is never due before the one ahead of it. If one arrives at 1000 with a
            // lateness of 1500, it is due at 2500, and another that arrives at 1100 without
            // lateness waits until 2500 as well.
            const double due = std::max(pending.empty() ? 0 : pending.back().first, preciseMs() + lateness);
            pending.emplace_back(due, std::move(p));
        }
    }

    void turn() {
        const int now = g_net.state;
        // The number of connections is compared, too: one that was lost and replaced between two
        // turns would show NET_UP both times.
        if (now != state || (now == NET_UP && g_net.connects != greeted)) {
            state = now;
            if (now == NET_UP) {
                greeted = g_net.connects;
                // What was still under way belonged to the old connection and must not reach the
                // client on the new one. The joins are counted from zero again for the same
                // reason, since their answers won't come.
                pending.clear();
                service.forget();
                asked = answered = 0;
            }
            onConnection();
            look();
        }
        fetch();
        bool news = false;
        for (; !pending.empty() && pending.front().first <= preciseMs(); news = true) {
            Pkt p = std::move(pending.front().second);
            pending.pop_front();
            take(std::move(p));
        }
        if (news) look();
        if (state == NET_DOWN && preciseMs() > deadUntil) g_net.retryNow();
    }

    void live(int ms) {
        for (const double until = preciseMs() + ms; preciseMs() < until; Sleep(2)) turn();
    }

    // Waits for three quiet rounds of 30 ms in a row; -1 becomes 0 in the loop's increment, so any
    // disturbance starts the count again. Packets that are already queued keep their due times, so
    // this can take as long as the last lateness.
    void comeToRest() {
        lateness = deadUntil = 0;
        for (int quiet = 0; quiet < 3; quiet++) {
            live(30);
            if (!flush() || g_net.state != NET_UP || !pending.empty()) quiet = -1;
        }
    }

    // ---- the rules ----

    bool showsCall() {
        const bool panel = find("Voice connected") || find("Reconnecting...");
        // A room that offers "Join" is only being looked at, so "Open chat" alone doesn't prove
        // that the user is in the call.
        const bool room = find("Open chat") && !find("Join"); // with its controls; the channel list may be hidden
        return panel || room;
    }

    // Judges only what is sent after the step has taken effect. The first flush() brings in
    // everything older, forget() drops it, and what the service hears in the next 45 ms was sent
    // by the client in its present state. If the connection changes meanwhile, the check is given
    // up.
    void check() {
        look();
        if (!flush()) return; // there is a new connection
        // Must come before forget(), which would lose the joins that were sent since the last
        // check.
        asked += int(service.heard("voice_join").size());
        const bool records = g_vrec.running;
        service.forget();
        Sleep(45); // the user does nothing meanwhile
        if (!flush()) return;
        const bool heard = !service.heard("va").empty() || !service.heard("sv").empty();
        heardTimes += heard;
        // The recording must have run both before and after the pause. If it began or ended in
        // between, the call may rightly have been heard for a part of it.
        if (records && g_vrec.running) {
            EXPECT_TRUE(service.heard("va").empty()) << "my voice message is sent into the call";
        }
        if (heard && g_myVoice == direct) {
            EXPECT_NE(friendOf(mate), "blocked") << "a user whom I have blocked hears me";
        }
        // A dialog may cover the call, because the user has opened it and can close it. The one
        // about changed terms doesn't count as such an excuse.
        const bool behindDialog = g_mo.kind != Mo::None && !shows("The terms have changed");
        if (heard && !minimised) {
            EXPECT_TRUE(showsCall() || behindDialog) << "I am heard, but the window doesn't show the call";
        }
        if (heard) { EXPECT_TRUE(wanted) << "the call has come back by itself"; }
        if (heard && chosen && asked == answered) {
            EXPECT_EQ(g_myVoice, chosen) << "I am heard in another call than the chosen one";
        }

        // A microphone that is open, but not for a call, belongs to the test in the settings.
        const bool tests = g_audio.capturing && !g_audio.forVoice;
        EXPECT_FALSE(minimised && (tests || g_vrec.running)) << "a microphone is open while the window is minimised";
        EXPECT_TRUE(!g_vrec.running || g_vrecShown) << "a recording without its bar";

        // An answer that has already arrived must be in `pending` before the next line asks
        // whether anything is under way.
        fetch();
        const bool quiet = asked == answered && pending.empty();
        // Once the call has left the window and no answer is outstanding, it counts as ended,
        // whoever ended it. If anything is heard after that, the rule about calls that come back
        // fails at the next check.
        if (g_scr != Scr::Main || (quiet && !minimised && g_mo.kind == Mo::None && !showsCall())) wanted = false;
    }

    // ---- what the user does ----

    void choose(long long cid) {
        wanted = true;
        // Choosing the room in which the user already is sends no new join, so an earlier choice
        // that still waits for its answer stays the chosen one.
        if (cid != g_myVoice) chosen = cid;
    }

    void answerQuestion() {
        look();
        if (!find("Switch")) return;
        click("Switch");
    }

    void enter(long long cid) {
        if (!g_channels.count(cid) || g_net.state != NET_UP) return;
        if (g_mo.kind != Mo::None || g_ringCid) return;                    // they cover the window
        const bool refused = cid == direct && friendOf(mate) == "blocked"; // the user stays where they are
        if (!refused) choose(cid);
        // A muted user isn't heard, and then most of the rules would have nothing to judge.
        if (g_prefs.mute) toggleMute();
        g_selGuild = channelOf(cid).gid;
        selectChannel(cid);
        // A direct call needs this extra step, as selecting its channel opens only the chat. For
        // the other rooms selectChannel() has to be enough.
        if (channelOf(cid).kind == CH_DM) joinVoice(cid, false);
        if (roll(3) == 0) joinVoice(cid, false); // a second click, before anything has happened
        answerQuestion();
    }

    void enterSome() { // after a ban a friend lets the user in again
        // Each server has two neighbouring places in `rooms`, so room i belongs to server i / 2:
        // room 3 belongs to server 1, the second. Whoever changes `rooms` must keep this order.
        const size_t i = size_t(roll(int(rooms.size())));
        if (g_channels.count(rooms[i])) enter(rooms[i]);
        else comesBack(servers[i / 2]);
    }

    void hangUp() {
        if (g_ringCid) declineCall(g_ringCid); // its panel covers the window
        g_hideChannels = false;                // the call could also be ended in its room
        look();
        const std::optional<RECT> panel = find("Voice connected") ? find("Voice connected") : find("Reconnecting...");
        if (!panel) return;
        // The button has no text to search for, so it is found by its distance from the label: 184
        // to the right and 19 down. This must follow any change of the panel's layout.
        click(POINT{panel->left + 184, panel->top + 19});
        wanted = false;
    }

    void restore() {
        if (std::exchange(minimised, false)) resize(firstSize.cx, firstSize.cy);
    }

    void record() {
        const int kind = channelOf(g_selChan).kind;
        if (g_mo.kind == Mo::None && g_scr == Scr::Main && g_selChan && (kind == CH_TEXT || kind == CH_DM))
            startVoiceMessage(g_selChan);
    }

    void testMicrophone() {
        if (g_mo.kind != Mo::None || g_scr != Scr::Main) return;
        g_settingsTab = PAGE_VOICE;
        openUserSettings();
        look();
        if (find("Test")) click("Test");
    }

    // ---- what others do ----

    void elsewhere(long long uid, const char* type, const Rec& fields = {}) {
        // Signs in a second client for one request. The probe behind it is answered after the
        // request, so the service has dealt with that when this returns. An empty type means that
        // no more answers come, and also ends the loop.
        Caller other(service);
        signIn(other, service, uid);
        other.send(pkt(type, fields));
        other.send(pkt("probe"));
        for (std::string answer = "?"; !answer.empty() && answer != "probe";) answer = other.next().type;
    }
    // The friend owns both servers and so may do all this. The user's id is added to every
    // request, also to those about a room.
    void moderator(const char* type, Rec fields) {
        fields["uid"] = std::to_string(me);
        elsewhere(mate, type, fields);
    }
    long long someServer() { return servers[size_t(roll(int(servers.size())))]; }
    std::vector<long long> servers;

    void comesBack(long long server) {
        moderator("unban", {{"gid", std::to_string(server)}});
        service.join(server, me);
    }

    void friendCalls() {
        // The caller is a member so that the friend's connection outlives this step. It stays
        // until the friend gives up, calls anew or a new life begins.
        caller.emplace(service);
        signIn(*caller, service, mate);
        caller->send(pkt("voice_join", {{"cid", std::to_string(direct)}}));
    }

    void signedOutElsewhere() {
        elsewhere(me, "logout_all");
        // Gives the client time to hear that it was signed out, even with late packets, before it
        // signs in with a new token.
        live(int(lateness) + 50);
        g_token = service.token(me);
        sendResume();
    }

    void maintenance() {
        service.send(Pkt("error").s("ctx", "maint").s("msg", "Quorvel is under maintenance."));
        live(roll(300));
        service.send(Pkt("maint").s("st", "on"));
        service.send(Pkt("maint"));
    }

    // ---- a run ----

    struct Step {
        const char* name;
        bool mine; // needs the window to be open
        std::function<void()> act;
    };
    // Before each step marked `mine`, play() opens the window again. That is why "restore" has
    // nothing to do itself.
    std::vector<Step> steps() {
        auto gid = [this] { return std::to_string(someServer()); };
        return {
            {"enter a room", true, [this] { enterSome(); }},
            {"enter another room", true, [this] { enterSome(); }},
            {"call", true, [this] { enter(direct); }},
            {"hang up", true, [this] { hangUp(); }},
            {"answer", true,
             [this] {
                 if (!g_ringCid || g_net.state != NET_UP) return;
                 choose(g_ringCid);
                 answerCall(g_ringCid);
                 answerQuestion();
             }},
            {"mute", true, toggleMute},
            {"share", true, [] { g_streaming ? stopStream() : startStream(0, 480, 10); }},
            {"record", true, [this] { record(); }},
            {"minimise", true,
             [this] {
                 // The message goes straight to the window procedure. From here on look() draws
                 // nothing, until restore() gives the window its size back.
                 SendMessageW(g_hwnd, WM_SIZE, SIZE_MINIMIZED, 0);
                 minimised = true;
             }},
            {"restore", true, [] {}},
            {"hide the channels", true, [] { g_hideChannels |= g_myVoice && g_selChan == g_myVoice; }},
            {"open the chat", true,
             [this] {
                 if (g_channels.count(g_myVoice)) openVoiceChat(g_myVoice);
             }},
            {"go home", true, [] { g_scr == Scr::Main ? goHome() : void(); }},
            {"look at a server", true,
             [this] {
                 if (long long s = someServer(); g_guilds.count(s)) selectGuild(s);
             }},
            {"test the microphone", true, [this] { testMicrophone(); }},
            {"close the dialog", true, [] { tryCloseModal(); }},
            {"agree to the terms", true,
             [this] {
                 if (look(), find("I agree")) click("I agree");
             }},
            {"a friend calls", false, [this] { friendCalls(); }},
            {"the friend gives up", false, [this] { caller.reset(); }},
            {"the friend is blocked", true, [this] { g_net.send(Pkt("block").s("uid", mate)); }},
            {"the friend is unblocked", false, [this] { service.befriend(me, mate); }},
            {"thrown out of the room", false, [this] { moderator("voice_kick", {}); }},
            {"muted by the server", false,
             [this] {
                 moderator("server_mute", {{"on", roll(3) ? "0" : "1"}});
             }},
            {"thrown out of the server", false,
             [this, gid] {
                 moderator("kick", {{"gid", gid()}});
             }},
            {"banned", false,
             [this, gid] {
                 moderator("ban", {{"gid", gid()}, {"keep", "0"}});
             }},
            {"banned, but kept", false,
             [this, gid] {
                 moderator("ban", {{"gid", gid()}, {"keep", "1"}});
             }},
            {"a room is closed", false,
             [this] {
                 // The new room takes the place of the closed one, which keeps two rooms for each
                 // server and the rule i / 2.
                 const size_t i = size_t(roll(int(rooms.size())));
                 moderator("channel_delete", {{"cid", std::to_string(rooms[i])}});
                 rooms[i] = service.addChannel(servers[i / 2], "Cabin", "voice");
             }},
            {"rights change", false,
             [this] {
                 const long long room = rooms[size_t(roll(int(rooms.size())))];
                 moderator("channel_update",
                           {{"cid", std::to_string(room)}, {"name", "Cabin"}, {"priv", roll(2) ? "1" : "0"}});
             }},
            {"maintenance", false, [this] { maintenance(); }},
            {"signed out elsewhere", false, [this] { signedOutElsewhere(); }},
            {"new terms", false,
             [this] {
                 termsChanged = true;
                 service.drop();
             }},
            {"the connection is lost", false, [this] { service.drop(); }},
            {"the connection is lost for a while", false,
             [this] {
                 // Set before the connection is dropped, since turn() would otherwise ask for a
                 // new one at once.
                 deadUntil = preciseMs() + roll(1000);
                 service.drop();
             }},
            {"an answer comes again", false,
             [this] {
                 if (lastAnswer.type.empty()) return;
                 // take() will count this copy as an answer. Without a matching join, `answered`
                 // would get ahead of `asked`, and the rules that need both to be equal would no
                 // longer be checked.
                 asked++;
                 service.send(lastAnswer);
             }},
        };
    }

    // Chooses the next step. A step that leads to an open and visible call is more likely.
    const Step& next(const std::vector<Step>& all) {
        // The order matters: a ringing call and a dialog cover the window, so they are dealt with
        // before a room is entered or the sound switched on. In half of the cases the likely step
        // is taken, otherwise any step, which may be the same one.
        const char* likely = g_ringCid                ? "answer"
                             : g_mo.kind == Mo::Terms ? "agree to the terms"
                             : g_mo.kind != Mo::None  ? "close the dialog"
                             : !g_myVoice             ? "enter a room"
                             : g_prefs.mute           ? "mute"
                                                      : "";
        if (*likely && roll(2))
            for (const Step& step : all)
                if (!strcmp(step.name, likely)) return step;
        return all[size_t(roll(int(all.size())))];
    }

    void beginLife() {
        // Numbered names give each life its own accounts, so bans, blocks and closed rooms of an
        // earlier life can't influence it.
        static int lives = 0;
        const std::string no = std::to_string(++lives);
        g_net.send(Pkt("logout"));
        signedOut(L"");
        caller.reset();
        pending.clear();
        rooms.clear();
        servers.clear();
        story.clear();
        lateness = deadUntil = 0;
        wanted = termsChanged = g_hideChannels = false;
        lastAnswer = {};
        me = service.addUser("mira" + no);
        mate = service.addUser("tovi" + no);
        for (const char* name : {"Harbour", "Moor"}) {
            servers.push_back(service.addServer(name, mate));
            service.join(servers.back(), me);
            rooms.push_back(service.channel("Lounge", servers.back()));
            rooms.push_back(service.addChannel(servers.back(), "Jetty", "voice"));
        }
        service.befriend(me, mate);
        direct = service.openDm(me, mate);
        g_prefs.mute = g_prefs.deaf = false;
        g_prefs.insens = -100; // silence is sent, too
        g_token = service.token(me);
        sendResume();
        comeToRest();
    }

    void play(unsigned start) {
        SCOPED_TRACE("QUOR_CALL_START=" + std::to_string(start));
        dice.seed(start);
        beginLife();
        const std::vector<Step> all = steps();
        for (int i = 0; i < 40 && !HasFailure(); i++) {
            // The lateness changes in about one step of four: in two thirds of these to 0,
            // otherwise to anything below 2000 ms. In between it stays, so several steps in a row
            // can meet late answers.
            if (roll(4) == 0) lateness = roll(3) ? 0 : roll(2000);
            const Step& step = next(all);
            story += std::string(step.name) + (lateness ? " (late)" : "") + "\n";
            if (step.mine) restore();
            step.act();
            // Four times out of five the next step follows within 20 ms, often before the service
            // has answered. Otherwise up to 499 ms pass and the answers can take effect.
            live(roll(5) ? roll(20) : roll(500));
            check();
        }
        // After the random steps the rules must also hold at rest, with no packet late. Then the
        // user hangs up, and the last check fails if anything at all is still heard.
        restore();
        comeToRest();
        check();
        if (!HasFailure()) {
            closeAllModals();
            hangUp();
            comeToRest();
            // hangUp() clears this only if it finds the panel. Here the call must be over in
            // either case.
            wanted = false;
            check();
        }
        if (HasFailure()) ADD_FAILURE() << story;
    }
};

} // namespace

TEST_F(Calls, NothingIsSentUnlessTheWindowShowsTheCall) {
    const char *minutes = getenv("QUOR_CALL_MINUTES"), *start = getenv("QUOR_CALL_START");
    const double until = preciseMs() + (minutes ? atof(minutes) * 60000 : 12000);
    // A given seed comes first. Without one, a timed run takes a random seed and the ordinary run
    // begins with 1, so that it makes the same choices each time.
    unsigned life = start ? unsigned(atol(start)) : minutes ? std::random_device()() : 1;
    // Plays at least one life. The time is looked at only between lives, so the last one may end
    // later.
    do play(life++);
    while (preciseMs() < until && !HasFailure());
    // Nearly all rules speak of what is heard. If nothing ever was, they would hold without having
    // tested anything.
    EXPECT_GT(heardTimes, 0);
}
