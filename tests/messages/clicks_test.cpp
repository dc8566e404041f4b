// Clicks on names while others write: a name that has not moved for half a second must take every click.
// QUOR_CLICKS sets the number of clicks for the quiet and the busy channel.
#include <atomic>

#include "driver/person.h"

namespace {

// A server with one channel, its members and a signed-in home. The members are built in the order
// in which they stand here, and later ones use earlier ones.
struct Clicks : testing::Test {
    Standin service;
    PersonsHome home;
    Standin::Id mira = service.addUser("mira");
    Standin::Id gid = service.addServer("Harbour", mira), cid = service.channel("general", gid);
    std::vector<std::string> names{"ines", "tovi", "kaito", "zoe", "noor"};
    std::vector<Standin::Id> people;
    int said = 0;

    // 60 messages fill more than a screen, so there are names to click and room to scroll.
    Clicks() {
        home.knows(service);
        home.signIn(service, mira);
        for (const std::string& name : names) {
            people.push_back(service.addUser(name));
            service.join(gid, people.back());
        }
        while (said < 60) say();
    }
    // The authors follow each other as 0, 2, 4, 1, 3, so neighbours always differ and each message
    // gets a name above it. The lengths change between 0, 60 and 120 extra letters, so the heights
    // differ too.
    void say() {
        const int n = said++;
        service.say(cid, people[size_t(n * 7 % 5)], "Line " + std::to_string(n) + std::string(size_t(n % 3 * 60), 'x'));
    }

    // Returns the authors' names above the messages, the lowest last. Names in the lists at both sides don't count.
    std::vector<Seen> authors(const Person& person) const {
        std::vector<Seen> found;
        for (const Seen& s : person.look())
            if (!s.field && std::ranges::count(names, s.text) && s.left > 380 && s.left < 560 && s.top > 120 &&
                s.bottom < person.hand.height() - 120)
                found.push_back(s);
        return found;
    }
};

} // namespace

TEST_F(Clicks, CountOnNamesThatHaveNotMoved) {
    using std::chrono::milliseconds;
    const int times = getenv("QUOR_CLICKS") ? atoi(getenv("QUOR_CLICKS")) : 8;
    Person person(home, {"--server", service.address()});
    ASSERT_TRUE(eventually([&] { return authors(person).size() > 3; })) << person.allTexts();
    for (bool busy : {false, true}) {
        // On the quiet server it is over before it begins, and the thread ends at once.
        std::atomic<bool> over = !busy;
        std::thread others([&] {
            while (!over) {
                say();
                // Waits a second in ten parts, so that the thread ends soon after the clicks are
                // done.
                for (int i = 0; i < 10 && !over; i++) std::this_thread::sleep_for(milliseconds(100));
            }
        });
        int counted = 0, tried = 0;
        // Attempts that a new message spoils are not counted, so there may be up to four times as
        // many rounds as clicks.
        for (int i = 0; tried < times && i < 4 * times; i++) {
            if (i % 3 == 2) person.hand.scroll(700, 400, i % 2 ? 1 : -1);
            // Takes the lowest name in odd rounds and the one above it in even rounds. With fewer
            // than two names it returns an empty one, which is skipped below.
            auto place = [&] {
                const std::vector<Seen> all = authors(person);
                return all.size() < 2 ? Seen{} : all[all.size() - 2 + size_t(i % 2)];
            };
            auto same = [](const Seen& a, const Seen& b) { return a.text == b.text && a.top == b.top; };
            // Looks at the screen anew; the same name at the same height counts as not moved.
            auto stays = [&](const Seen& wanted) {
                return std::ranges::any_of(authors(person), [&](const Seen& s) { return same(s, wanted); });
            };
            Seen aim = place();
            auto since = std::chrono::steady_clock::now();
            // Any change starts the wait again. The 0 to 60 extra milliseconds let the clicks fall
            // at different moments between two messages.
            while (std::chrono::steady_clock::now() - since < milliseconds(500 + i % 7 * 10)) {
                std::this_thread::sleep_for(milliseconds(5));
                if (const Seen now = place(); !same(now, aim)) {
                    aim = now;
                    since = std::chrono::steady_clock::now();
                }
            }
            person.hand.move(aim.x(), aim.y());
            if (!aim || !stays(aim)) continue; // a new message has moved it
            person.hand.click(aim.x(), aim.y());
            std::this_thread::sleep_for(milliseconds(60));
            // A message can arrive between the last look and the click, so the place is checked
            // once more before a failure is blamed on the click.
            const bool moved = !stays(aim);
            const bool opened = eventually([&] { return bool(person.find("Message @" + aim.text)); }, 1500);
            // A click that opened the card counts in any case. One that didn't counts only if the
            // name stayed where it was.
            tried += opened || !moved;
            counted += opened;
            if (!opened && !moved) printf("%s at %d, %d\n", aim.text.c_str(), aim.x(), aim.y());
            // The card has to be gone before the next round, or it would cover names and its text
            // would be found again.
            person.hand.press("Escape");
            person.seesNoMore("Message @", 5000);
        }
        over = true;
        others.join();
        printf("%s: %d of %d clicks counted\n", busy ? "busy" : "quiet", counted, tried);
        // Fails if the names hardly ever stood still, since the next check would then say little.
        EXPECT_EQ(tried, times);
        EXPECT_EQ(counted, tried) << (busy ? "with a message a second" : "on a quiet server");
    }
}
