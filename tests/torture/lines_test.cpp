// A user in a call writes one text after the other, while the connection stalls, is lost, is dropped by a router and
// returns. These rules must hold: each text is posted once and in order without the user's help, also if it was written
// without a connection. Only a text that could not be posted for two minutes is returned, and then it is not posted.
// The window does not say "connected" for long over a dead connection, and the call is soon heard on a new one.
// QUOR_LINE_MINUTES=20 plays for that long, each time with another seed; QUOR_LINE_START=7 begins with seed 7.
#include <random>

#include <fcntl.h>
#include <sched.h>
#include <unistd.h>

#include "driver/person.h"
#include "net/caller.h"
#include "net/relay.h"
#include "platform/support.h"
#include "ui/anim.h"
#include "voice/hearing.h"

namespace {

// A network namespace with an address that can be removed, like a cable. Only root can create it.
class Cable {
public:
    Cable() : before(open("/proc/self/ns/net", O_RDONLY | O_CLOEXEC)) {
        own = unshare(CLONE_NEWNET) == 0;
        movable = own && system("ip link set lo up") == 0 && has(true);
        if (own && !movable) leave();
    }
    ~Cable() {
        if (own) leave();
        close(before);
    }
    Cable(const Cable&) = delete;

    bool has(bool there) const {
        return system((std::string("ip address ") + (there ? "add " : "del ") + ADDRESS + "/32 dev lo").c_str()) == 0;
    }
    static constexpr const char* ADDRESS = "10.91.0.1";
    bool movable = false;

private:
    void leave() { own = setns(before, CLONE_NEWNET) != 0; }
    const int before;
    bool own = false;
};

class Life {
public:
    explicit Life(unsigned start) : dice(start) {
        home.write("known_server.txt", address() + " " + service.fingerprint() + "\n");
        home.write("route.txt", std::to_string(relay.port));
        home.write("settings.ini", "notify=0\nsounds=0\n");
        home.write("microphone", hum(400, 600));
        home.signIn(service, mira, host());
        Variable driver("SDL_AUDIODRIVER", "disk"), in("SDL_DISKAUDIOFILEIN", home.file("microphone").c_str());
        Variable out("SDL_DISKAUDIOFILE", "/dev/null");
        person.emplace(home, std::vector<std::string>{"--server", address()});
    }

    void play(int steps) {
        person->press("Lounge");
        ASSERT_TRUE(person->sees("Voice connected"));
        person->press("general");
        for (int i = 0; i < steps && !testing::Test::HasFailure(); i++) {
            disturb(roll(cable.movable ? 5 : 4));
            live(2000 + roll(8000));
        }
        if (!testing::Test::HasFailure()) checkTexts();
        if (testing::Test::HasFailure()) ADD_FAILURE() << story << person->allTexts();
    }

private:
    static constexpr double SLOW = 4000; // a busy machine adds to each limit
    static constexpr double MOST_DEAD = 10000 + SLOW, MOST_UNHEARD = 6000 + SLOW, OLD = 120'000;

    int roll(int sides) { return int(dice() % unsigned(sides)); }
    std::string host() const { return cable.movable ? cable.ADDRESS : "127.0.0.1"; }
    std::string address() const { return host() + ":" + std::to_string(relay.port); }

    // ---- what happens to the connection ----

    void disturb(int what) {
        look(); // earlier packets don't count any more
        const int ms = 1000 + roll(roll(3) ? 12000 : 40000);
        const char* const NAMES[] = {"stalls", "is forgotten", "is cut", "loses datagrams", "loses its address"};
        story += std::string(NAMES[what]) + " for " + std::to_string(ms) + " ms\n";
        if (what == 1) relay.forget();
        if (what == 2) {
            relay.refuse(true);
            relay.cut();
        }
        if (what == 0) relay.stall(true);
        if (what == 3) relay.deafen(true);
        if (what == 4) {
            relay.stall(true);
            cable.has(false);
        }
        if (what != 3) deadSince = preciseMs();
        unheardSince = 0;
        if (what != 1) live(ms);
        if (what == 4) cable.has(true);
        relay.refuse(false);
        relay.stall(false);
        relay.deafen(false);
        // A connection that the router has dropped stays dead until there is a new one; the others may recover.
        if (what != 1 && what != 3) deadSince = 0;
    }

    // ---- time passes ----

    void live(int ms) {
        for (const double until = preciseMs() + ms; preciseMs() < until && !testing::Test::HasFailure();) {
            look();
            if (preciseMs() > writesAt) write();
        }
    }

    void look() {
        const double now = preciseMs();
        const long voices = service.udpVoices();
        const bool heard = std::exchange(udpVoices, voices) != voices || !service.heard("va").empty();
        if (!service.heard("hello").empty()) {
            deadSince = 0;
            unheardSince = now;
        }
        service.forget();
        if (heard) unheardSince = 0;
        if (unheardSince && !deadSince) { EXPECT_LT(now - unheardSince, MOST_UNHEARD) << "nobody hears the call"; }
        if (deadSince && now - deadSince > MOST_DEAD) {
            EXPECT_FALSE(person->find("Voice connected")) << "the window doesn't say that the connection is lost";
        }
        Sleep(50);
    }

    // ---- what is written ----

    Seen composer() const {
        Seen lowest;
        for (const Seen& seen : person->look())
            if (seen.field && seen.top >= lowest.top) lowest = seen;
        return lowest;
    }

    // A text in the composer was mistyped, or was returned. It is noted and deleted.
    bool takeBack() {
        const std::string text = composer().text;
        if (text.empty()) return false;
        for (size_t n = 0; n < written; n++)
            if (text.find(name(n)) != std::string::npos) {
                returned.insert(n);
                if (sentAt.contains(n)) { EXPECT_GT(preciseMs() - sentAt[n], OLD) << name(n) << " has come back"; }
            }
        person->hand.press("ctrl+a");
        person->hand.press("BackSpace");
        eventually([&] { return composer().text != text; }, 5000);
        return true;
    }

    static std::string name(size_t n) { return "text-" + std::to_string(n) + "."; }

    void write() {
        const Seen box = composer();
        writesAt = preciseMs() + 300 + roll(2500);
        if (!box) return;
        if (!box.focused) return person->clickAt(box.x(), box.y());
        if (takeBack()) return;
        const std::string text = name(written++);
        person->hand.type(text);
        if (!eventually([&] { return composer().text == text; }, 5000)) { // a busy machine repeats keys
            returned.insert(written - 1);
            takeBack();
            return;
        }
        sentAt[written - 1] = preciseMs();
        person->hand.press("Return");
        EXPECT_TRUE(eventually([&] { return !composer().text.ends_with(text); })) << text << " isn't sent";
    }

    std::vector<size_t> posted() {
        Caller reader(service);
        signIn(reader, service, mira);
        std::vector<size_t> all;
        Rec question{{"cid", std::to_string(cid)}};
        for (Pkt page; all.empty() || page.g("more") == "1";) { // from the newest page to the oldest
            page = reader.ask(pkt("history", question), "history");
            std::vector<size_t> older;
            for (const Rec& message : page.records)
                if (message.count("mid")) older.push_back(size_t(atol(message.at("content").c_str() + 5)));
            if (older.empty()) break;
            question["before"] = page.records[1].at("mid");
            all.insert(all.begin(), older.begin(), older.end());
        }
        return all;
    }

    void checkTexts() {
        // The client may not have noticed yet that the connection is dead.
        for (double quietSince = preciseMs(); preciseMs() - quietSince < 4000 && !testing::Test::HasFailure(); look())
            if (deadSince || person->find("Reconnecting") || takeBack()) quietSince = preciseMs();
        const std::vector<size_t> all = posted();
        const std::set<size_t> once(all.begin(), all.end());
        EXPECT_EQ(once.size(), all.size()) << "something was posted twice";
        EXPECT_TRUE(std::ranges::is_sorted(all)) << testing::PrintToString(all);
        for (size_t n = 0; n < written; n++)
            EXPECT_NE(once.count(n), returned.count(n))
                << name(n) << (once.count(n) ? " was returned, too" : " is lost");
        EXPECT_FALSE(all.empty());
    }

    std::mt19937 dice;
    const Cable cable; // comes before all that uses the network
    Standin service;
    const Standin::Id mira = service.addUser("mira"), gid = service.addServer("Harbour", mira);
    const Standin::Id cid = service.channel("general", gid);
    Relay relay{service.port(), host()};
    PersonsHome home;
    std::optional<Person> person;
    std::string story;

    double deadSince = 0, unheardSince = 0, writesAt = 0;
    long udpVoices = 0;
    size_t written = 0;
    std::set<size_t> returned;
    std::map<size_t, double> sentAt;
};

} // namespace

TEST(Lines, TextsArePostedOnceAndADeadConnectionIsNoticed) {
    const char *minutes = getenv("QUOR_LINE_MINUTES"), *start = getenv("QUOR_LINE_START");
    const double until = preciseMs() + (minutes ? atof(minutes) * 60000 : 0);
    unsigned life = start ? unsigned(atol(start)) : minutes ? std::random_device()() : 1;
    do {
        SCOPED_TRACE("QUOR_LINE_START=" + std::to_string(life));
        Life(life++).play(minutes ? 8 : 3);
    } while (preciseMs() < until && !HasFailure());
}
