// A user tries out the client in servers that are years old: clicks here and there, presses keys, and begins a mention,
// a channel, an emoji or a command anywhere. Meanwhile others delete what may be on the screen, and their own accounts.
// The client must keep running.
// QUOR_WANDER_MINUTES=15 plays for that long, each time with another seed; QUOR_WANDER_START=7 begins with seed 7.
#include <deque>
#include <random>

#include "driver/person.h"
#include "net/caller.h"
#include "platform/support.h"

namespace {

class Wanderer {
public:
    explicit Wanderer(unsigned way) : dice(way) {
        home.knows(service);
        programs.write("zenity", "#!/bin/sh\nexit 1\n", 0755);
    }

    void wander(int steps) {
        int done = 0;
        while (done < steps && !testing::Test::HasFailure()) {
            Person me(home, {"--server", service.address()});
            signIn(me);
            for (bool here = true; here && done < steps; done++) {
                step(me);
                std::this_thread::sleep_for(std::chrono::milliseconds(20 + roll(60)));
                here = me.hand.open() && (done % 16 || !me.find("Forgot password?")); // the user may have left
            }
            if (me.hand.open()) me.client.stop();
            EXPECT_GE(me.client.status(), 0) << "it hangs";
        }
        if (!testing::Test::HasFailure()) return;
        std::string story;
        for (const std::string& act : acts) story += act + "\n";
        ADD_FAILURE() << story;
    }

private:
    int roll(int sides) { return int(dice() % unsigned(sides)); }
    template <class T>
    T any(const std::vector<T>& all) {
        return all[size_t(roll(int(all.size())))];
    }
    void note(const std::string& act) {
        acts.push_back(act);
        if (acts.size() > 40) acts.pop_front();
    }

    static void signIn(Person& me) {
        if (me.find("Harbour")) return;
        ASSERT_TRUE(me.sees("Forgot password?"));
        me.fill("Username or email", DEMO_NAME);
        me.fill("Password", DEMO_PASSWORD);
        me.fill("Robot check", "seen");
        me.hand.press("Return");
        ASSERT_TRUE(me.sees("Harbour")) << me.allTexts();
    }

    void step(Person& me) {
        static const std::vector<std::string> words = {"@", "#", ":", "/", "@o", "#g", ":fox", "/t", "@נ", "k", "🦊"};
        static const std::vector<std::string> keys = {"Tab",    "Return",    "Escape",    "Up",
                                                      "Down",   "BackSpace", "shift+Tab", "Delete",
                                                      "ctrl+a", "ctrl+z",    "alt+Down",  "ctrl+k"};
        const int x = roll(me.hand.width()), y = roll(me.hand.height());
        switch (roll(10)) {
        case 0:
        case 1: {
            const std::string word = any(words);
            note("types " + word);
            return me.hand.type(word);
        }
        case 2: {
            const std::string combination = any(keys);
            note("presses " + combination);
            return me.hand.press(combination);
        }
        case 3: note("scrolls"); return me.hand.scroll(x, y, roll(2) ? 3 : -3);
        case 4:
            if (roll(3) == 0) return vanish();
            note("clicks at " + std::to_string(x) + ", " + std::to_string(y));
            return me.hand.click(x, y);
        default: {
            std::vector<Seen> things = me.look();
            std::erase_if(things, [](const Seen& s) { return s.text.empty(); });
            if (things.empty()) return;
            const Seen thing = any(things);
            const bool menu = roll(5) == 0;
            note((menu ? "right-clicks " : "clicks ") + thing.text);
            return me.hand.click(thing.x(), thing.y(), menu ? Driver::right : Driver::left);
        }
        }
    }

    // Another user deletes something that they may delete, or their own account.
    void vanish() {
        static const std::vector<const char*> people = {"tovi", "ines", "omer", "wren", "noga", "theodora", "elke"};
        const std::string name = any(people);
        const long long uid = service.user(name);
        if (!uid) return;
        Caller caller(service);
        std::vector<Rec> records = ::signIn(caller, service, uid).records;
        std::erase_if(records,
                      [](const Rec& r) { return rg(r, "k") != "c" && rg(r, "k") != "r" && rg(r, "k") != "m"; });
        const Rec thing = any(records);
        const std::string kind = rg(thing, "k");
        Pkt request = pkt(kind == "c" ? "channel_delete" : kind == "r" ? "role_delete" : "kick", thing);
        if (kind == "c" && roll(2)) {
            caller.send(pkt("history", thing));
            const Pkt page = caller.next();
            if (page.type == "history" && page.records.size() > 1) request = pkt("msg_delete", any(page.records));
        }
        if (roll(4) == 0) request = pkt("account_delete", {{"password", DEMO_PASSWORD}});
        note(name + ": " + request.type);
        caller.send(request);
        caller.send(pkt("probe"));
        for (std::string answer = "?"; !answer.empty() && answer != "probe";) answer = caller.next().type;
    }

    std::mt19937 dice;
    const Folder programs; // without a browser, which would take the mouse; and each file dialog closes immediately
    const Variable path{"PATH", programs.path.c_str()};
    Standin service{{.demo = true, .captchas = false}};
    PersonsHome home;
    std::deque<std::string> acts;
};

} // namespace

TEST(Wandering, TheClientKeepsRunning) {
    using Clock = std::chrono::steady_clock;
    const char *minutes = getenv("QUOR_WANDER_MINUTES"), *start = getenv("QUOR_WANDER_START");
    const auto until = Clock::now() + std::chrono::seconds(minutes ? int(atof(minutes) * 60) : 0);
    unsigned way = start ? unsigned(atol(start)) : minutes ? std::random_device()() : 1;
    do {
        SCOPED_TRACE("QUOR_WANDER_START=" + std::to_string(way));
        Wanderer(way++).wander(minutes ? 500 : 150);
    } while (Clock::now() < until && !HasFailure());
}
