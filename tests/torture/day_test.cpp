// A day with the service, from the registration to a call. It is repeated many times. Each time the connection is lost
// once: after the service's first frame, its second and so on, then after each frame of the client, which is handled
// but not answered. The client must reconnect, its records must equal the service's, and nothing may wait forever.
#include "net/client.h"

#include "app/packets/dispatcher.h"
#include "app/roof.h"
#include "app/shell.h"
#include "auth/captcha.h"
#include "auth/screens.h"
#include "base/diskwork.h"
#include "base/text.h"
#include "driver/driver.h"
#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "messages/navigation.h"
#include "messages/view/pins.h"
#include "messages/view/search.h"
#include "modals/stack.h"
#include "store/account.h"
#include "store/caches.h"
#include "store/messages.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/anim.h"
#include "ui/decoder.h"
#include "ui/overlay.h"
#include "voice/calls.h"
#include "voice/soundthread.h"

#include <spawn.h>
#include <sys/wait.h>

namespace standin {
std::string totpCode(const std::string& secret, long long seconds);
}

namespace {

const char* const MAIL = "mira@example.test";
const char* const PASSWORD = "Blue-Kettle-42";

Pkt ask(const char* type, const Rec& fields) { return {type, {fields}}; }
std::string text(long long number) { return std::to_string(number); }

// The program without its window: the real session, dispatcher and records, with a main loop of a few lines.
class Program {
public:
    // The service's certificate is pinned and its port remembered, as after an earlier run.
    explicit Program(const Standin& service) {
        home.pin(service);
        home.write("route.txt", text(service.port()));
        g_net.host = "127.0.0.1";
        g_net.port = service.port();
        g_net.filter = packetFilter;
        g_net.start();
    }
    ~Program() {
        localVoiceCleanup(false);
        g_net.stop();
        stopFramePump();
        closeOverlays(~0); // notices are windows
    }

    bool until(const std::function<bool()>& done, int ms = 10000) {
        for (DWORD began = GetTickCount(); !done();) {
            if (GetTickCount() - began > DWORD(ms)) return false;
            turn();
            Sleep(1);
        }
        return true;
    }

    bool greeting() const { return g_net.state == NET_UP && greeted == g_net.connects; }
    bool signedIn() const { return greeting() && synced == greeted && g_scr == Scr::Main; } // with all records

    int greeted = 0; // number of the connection

private:
    // Does what the main window does with the messages of the network thread.
    void turn() {
        bool fresh = g_net.state == NET_UP && greeted != g_net.connects;
        if (fresh || state != g_net.state) onConnection();
        state = g_net.state;
        if (fresh) greeted = g_net.connects;
        for (Pkt& p : g_net.takeIncoming()) {
            onPacket(p);
            if (p.type == "ready") synced = greeted;
        }
        deliverPictures();
        deliverDiskWork();
        if (state == NET_DOWN) g_net.retryNow(); // as a user who presses "Try again" immediately
    }

    Home home;
    int state = NET_DOWN, synced = 0;
};

// All records that "ready" contains, to be compared before and after a reconnect.
struct Known {
    Me me = g_me;
    std::map<long long, User> users = g_users;
    std::map<long long, Guild> guilds = g_guilds;
    std::map<long long, Role> roles = g_roles;
    std::map<long long, Channel> channels = g_channels;
    std::map<long long, std::map<long long, Member>> members = g_members;
    std::map<long long, std::string> friends = g_friends;
    std::map<long long, VoiceState> voice = g_voice;
    std::vector<long long> unread = unreadChannels();
    std::string messages;

    explicit Known(long long cid) {
        // After a deletion the service names another message as the newest: only the unread mark must be right.
        for (auto& [id, channel] : channels) channel.last = channel.ack = 0;
        std::erase(unread, cid); // there is no window in which it could be read
        for (const Msg& m : chanStateOf(cid).msgs)
            messages += text(m.mid) + (m.pin ? " pinned " : " ") + (m.edited ? "edited " : "") + m.content + "\n";
    }

    std::string difference(const Known& other) const {
        return !(me == other.me)               ? "account"
               : !(users == other.users)       ? "users"
               : !(guilds == other.guilds)     ? "servers"
               : !(roles == other.roles)       ? "roles"
               : !(channels == other.channels) ? "channels"
               : !(members == other.members)   ? "members"
               : !(friends == other.friends)   ? "friends"
               : !(voice == other.voice)       ? "voice"
               : !(unread == other.unread)     ? "unread marks"
               : !(messages == other.messages) ? "messages:\n" + messages + "---\n" + other.messages
                                               : "";
    }
};

class Day {
public:
    explicit Day(Standin& service) : s(service), c(service) {}

    std::string problem; // the step that failed; empty if the day went well

    void run() {
        s.addUser("tovi", "password", "Tovi");
        comeIn();
        useTwoFactors();
        openServer();
        talk();
        moveFiles();
        call();
        compare();
    }

    // For the report of a failure.
    std::string talked() const {
        std::string all = Known(cid).messages;
        for (const Rec& text : unsentRecords()) all += "not posted: " + rg(text, "content") + "\n";
        return all;
    }

private:
    Standin& s;
    Program c;
    long long gid = 0, cid = 0;

    // ---- how a user deals with a bad connection ----

    bool settled() const {
        if (g_scr != Scr::Main) return c.greeting() && g_scr != Scr::Loading;
        return c.signedIn() && (!g_selChan || chanStateOf(g_selChan).loaded);
    }

    // Does something; again if a form was refused, or was lost with the connection.
    void step(const char* what, const std::function<void()>& act, const std::function<bool()>& done) {
        for (int tries = 0; tries < 6 && problem.empty(); tries++) {
            c.until([&] { return settled(); });
            if (done()) return;
            int connection = c.greeted;
            g_formErr.clear();
            act();
            c.until([&] { return done() || !g_formErr.empty() || (c.greeted != connection && settled()); });
            if (done()) return;
        }
        if (problem.empty()) problem = what;
    }

    // Does something once. The client itself must repeat what was lost.
    void once(const char* what, const std::function<void()>& act, const std::function<bool()>& done) {
        if (!problem.empty()) return;
        c.until([&] { return settled(); });
        act();
        if (!c.until(done)) problem = what;
    }

    void send(const char* type, const Rec& fields) { g_net.send(ask(type, fields)); }

    // ---- the day ----

    // Sends a form with the answer to the newest captcha. The check of the name comes first: answers keep their order,
    // so after its answer no older one is pending.
    void sendForm(const char* type, Rec fields) {
        int connection = c.greeted;
        g_unameOk = 0;
        send("username_check", {{"username", ""}});
        c.until([&] { return g_unameOk || c.greeted != connection; });
        g_formErr.clear();
        fields["cap_id"] = g_cap.id;
        fields["cap"] = s.captcha();
        send(type, fields);
    }

    void logIn() { sendForm("login", {{"id", "mira"}, {"password", PASSWORD}}); }

    void comeIn() {
        step(
            "register",
            [&] {
                sendForm("register",
                         {{"email", MAIL}, {"username", "mira"}, {"password", PASSWORD}, {"tos", "1"}, {"age", "1"}});
            },
            [&] { return g_scr == Scr::VerifyEmail; });
        // If the answer is lost, the account exists and the code is used up: the service asks to sign in.
        step(
            "verify the address",
            [&] {
                send("verify_email", {{"ticket", g_ticket}, {"code", s.code(MAIL)}});
            },
            [&] { return c.signedIn() || g_scr == Scr::SignIn; });
        step(
            "sign in", [&] { logIn(); }, [&] { return c.signedIn(); });
    }

    void useTwoFactors() {
        step(
            "begin the two-factor set-up",
            [&] {
                send("totp_begin", {{"password", PASSWORD}});
            },
            [&] { return g_mo.kind == Mo::TwoFactor; });
        std::string secret = g_mo.secret;
        auto code = [&] { return standin::totpCode(secret, time(nullptr)); };
        step(
            "switch on two factors",
            [&] {
                send("totp_enable", {{"code", code()}});
            },
            [&] { return g_me.totp; });
        closeModal();

        signedOut(L"");
        step(
            "give the password", [&] { logIn(); }, [&] { return g_scr == Scr::TwoFactor; });
        step(
            "give the second factor",
            [&] {
                if (g_scr == Scr::SignIn) logIn();
                else send("login2fa", {{"ticket", g_ticket}, {"code", code()}});
            },
            [&] { return c.signedIn(); });
    }

    void openServer() {
        auto ours = [&] {
            for (const auto& [id, guild] : g_guilds)
                if (guild.name == "Harbour") gid = id;
            return gid != 0;
        };
        step(
            "create a server",
            [&] {
                send("guild_create", {{"name", "Harbour"}});
            },
            ours);
        cid = s.channel("general", gid);
        s.join(gid, s.user("tovi"));
        s.say(cid, s.user("tovi"), "Morning all");
        step(
            "open the channel", [&] { selectChannel(cid); },
            [&] { return g_selChan == cid && count("Morning all") == 1 && membersOf(gid).size() == 2; });
    }

    const Msg& find(const std::string& content) const {
        static const Msg none;
        for (const Msg& m : chanStateOf(cid).msgs)
            if (m.content == content) return m;
        return none;
    }
    long count(const std::string& content) const {
        const auto& msgs = chanStateOf(cid).msgs;
        return std::count_if(msgs.begin(), msgs.end(), [&](const Msg& m) { return m.content == content; });
    }

    void talk() {
        const char *nine = "The boat leaves at nine", *ten = "The boat leaves at ten";
        once(
            "send", [&] { sendMessageText(cid, nine); }, [&] { return count(nine) == 1; });
        std::string mid = text(find(nine).mid);
        step(
            "edit",
            [&] {
                send("msg_edit", {{"mid", mid}, {"content", ten}});
            },
            [&] { return count(ten) == 1; });
        step(
            "react",
            [&] {
                send("react", {{"mid", mid}, {"emoji", "👍"}, {"on", "1"}});
            },
            [&] { return find(ten).rx.size() == 1; });
        step(
            "pin",
            [&] {
                send("pin", {{"mid", mid}, {"on", "1"}});
            },
            [&] { return find(ten).pin; });
        once(
            "see the pins",
            [&] {
                g_pinsCid = cid;
                g_pinsLoaded = false;
                send("pins_get", {{"cid", text(cid)}});
            },
            [&] { return g_pinsLoaded && g_pins.size() == 1; });
        once(
            "search",
            [&] {
                g_searchCid = cid;
                g_searchQ = "boat";
                g_searchLoaded = false;
                send("msg_search", {{"cid", text(cid)}, {"q", "boat"}});
            },
            [&] { return g_searchLoaded && g_searchRes.size() == 1; });
        step(
            "delete",
            [&] {
                send("msg_delete", {{"mid", mid}});
            },
            [&] { return count(ten) == 0; });
    }

    void moveFiles() {
        std::string log(300000, 'x');
        log[262144] = 'y'; // the first byte of the second chunk
        PendingFile file;
        file.path = appDir() + L"\\log.txt";
        file.name = L"log.txt";
        writeFile(file.path, log);
        once(
            "send a file", [&] { startUpload({.cid = cid, .content = "Yesterday", .files = {file}}); },
            [&] { return count("Yesterday") == 1; });
        const Msg& sent = find("Yesterday");
        std::string fid = sent.att.empty() ? "" : sent.att[0].fid;

        std::string picture;
        int stored = 0;
        once(
            "upload a picture",
            [&] {
                smallUpload(log, "me.png", UP_AVATAR, [&](const std::string& id) {
                    picture = id;
                    stored++;
                });
            },
            [&] { return stored == 1; });
        step(
            "use it",
            [&] {
                send("profile_pic", {{"kind", "1"}, {"fid", picture}});
            },
            [&] { return g_me.avatar == picture; });

        std::wstring path = appDir() + L"\\saved.txt";
        std::string saved;
        once(
            "save the file", [&] { startSave(fid, path); }, [&] { return dlOf(fid).saves.empty(); });
        if (problem.empty() && !(readFile(path, saved) && saved == log)) problem = "the saved file is another one";
    }

    void call() {
        std::string lounge = text(s.channel("Lounge", gid));
        step(
            "join the voice room", [&] { joinVoice(toI(lounge), true); },
            [&] { return g_myVoice == toI(lounge) && voiceOf(g_me.id).cid == g_myVoice; });
        if (g_myVoice) leaveVoice();
        step(
            "leave it", [&] { send("voice_leave", {}); }, [&] { return !g_myVoice && !g_voice.count(g_me.id); });
    }

    // Waits until everything sent so far has been handled: the answer to this request comes last.
    void catchUp() {
        g_profiles.clear();
        step(
            "hear the last word",
            [&] {
                send("profile_get", {{"uid", text(g_me.id)}, {"gid", "0"}});
            },
            [&] { return profileOf(g_me.id).loaded; });
    }

    void compare() {
        catchUp();
        if (problem.empty() && count("Yesterday") != 1) problem = "posted twice";
        Known learned(cid);
        s.drop();
        int connection = c.greeted;
        once(
            "come back", [] {}, [&] { return c.greeted != connection && settled(); });
        std::string difference = learned.difference(Known(cid));
        if (!difference.empty() && problem.empty()) problem = "not what the service knows: " + difference;
        for (const auto& [fid, dl] : g_dl)
            if (dl.state == DL_LOADING) problem = "a download waits";
        if (!g_small.empty()) problem = "an upload waits";
        for (const Rec& text : unsentRecords()) problem = "a text waits: " + rg(text, "content");
    }
};

// ---- each day in a process of its own, since the client's state is global ----

const char* const CUT = "QUOR_TEST_CUT"; // frames of the service before the loss; negative: of the client; 0: none
enum { WENT_WELL = 0, OVER_BEFORE_THE_CUT = 2 };

pid_t startDay(long frames) {
    Variable cut(CUT, text(frames).c_str()), sound("SDL_AUDIODRIVER", "dummy");
    Variable shards("GTEST_TOTAL_SHARDS", nullptr), shard("GTEST_SHARD_INDEX", nullptr);
    const char* words[] = {"day", "--gtest_filter=Scenario.DISABLED_Day", "--gtest_also_run_disabled_tests",
                           "--gtest_brief=1", nullptr};
    pid_t day = 0;
    posix_spawn(&day, "/proc/self/exe", nullptr, nullptr, const_cast<char**>(words), environ);
    return day;
}

int outcome(pid_t day) {
    int status = 0;
    return waitpid(day, &status, 0) == day && WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

void cutAfterEveryFrame(long side) {
    const size_t AT_ONCE = 8;
    long frames = 0;
    for (bool over = false; !over && !testing::Test::HasFailure();) {
        std::vector<pid_t> days;
        while (days.size() < AT_ONCE) days.push_back(startDay(side * ++frames));
        for (pid_t day : days) {
            int status = outcome(day);
            over |= status == OVER_BEFORE_THE_CUT;
            EXPECT_TRUE(status == WENT_WELL || status == OVER_BEFORE_THE_CUT) << status;
        }
    }
    EXPECT_GT(frames, 24); // the day has more on both sides
}

} // namespace

TEST(Scenario, DISABLED_Day) {
    const char* cut = getenv(CUT);
    long frames = cut ? atol(cut) : 0;
    Standin service;
    if (frames > 0) service.dropAfter(frames);
    if (frames < 0) service.dropAtRequest(-frames, true);
    {
        Day day(service);
        day.run();
        EXPECT_EQ(day.problem, "") << "cut after frame " << frames << "\n" << day.talked();
    }
    EXPECT_TRUE(eventually(soundThreadsEnd));
    // Skips the leak check, which takes longer than the day; the day without a lost connection has it.
    if (frames && !HasFailure()) _exit(service.callOffDrop() ? OVER_BEFORE_THE_CUT : WENT_WELL);
}

TEST(Scenario, WorksFromRegistrationToACall) { EXPECT_EQ(outcome(startDay(0)), WENT_WELL); }

TEST(Scenario, SurvivesALostConnectionAfterEveryFrameOfTheService) { cutAfterEveryFrame(1); }

TEST(Scenario, SurvivesALostConnectionAfterEveryFrameOfTheClient) { cutAfterEveryFrame(-1); }
