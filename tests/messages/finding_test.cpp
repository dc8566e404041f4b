// Finding an old message, and saving a file that somebody sent.
#include "driver/person.h"

namespace {

struct Finding : testing::Test {
    Standin service;
    PersonsHome home;
    Standin::Id mira = service.addUser("mira"), tovi = service.addUser("tovi");
    Standin::Id gid = service.addServer("Harbour", mira), cid = service.channel("general", gid);
    Finding() {
        service.join(gid, tovi);
        home.knows(service);
        home.signIn(service, mira);
    }
    std::vector<std::string> here() const { return {"--server", service.address()}; }

    static constexpr const char* OLDEST = "the key is under the blue bucket";
    // All messages have the same time, so their ids have no gaps. Otherwise a pause of a busy machine would look like a
    // long silence, behind which the client needs several pages to find the next message.
    void fill(int lines) {
        const Standin::Id now = time(nullptr) * 1000;
        service.say(cid, tovi, OLDEST, "", now);
        for (int i = 1; i <= lines; i++)
            service.say(cid, i / 9 % 2 ? mira : tovi, "line " + std::to_string(i), "", now);
    }

    // Clicks into the search, which is above every other field, or into the composer, which is below them.
    static void goTo(Person& person, bool search) {
        Seen box;
        for (const Seen& seen : person.look())
            if (seen.field && (!box || (seen.top < box.top) == search)) box = seen;
        ASSERT_TRUE(box);
        person.clickAt(box.x(), box.y());
        ASSERT_TRUE(eventually([&] { return person.focused().top == box.top; }));
    }

    // Searches for the oldest message and opens it. The newest ones are no longer loaded then.
    void openOldest(Person& person) {
        goTo(person, true);
        person.hand.type("bucket\n");
        ASSERT_TRUE(person.sees("1 result"));
        EXPECT_EQ(service.waitFor("msg_search").packet.g("q"), "bucket");
        person.press(OLDEST);
        EXPECT_TRUE(person.seesNoMore("1 result"));
        EXPECT_TRUE(person.sees(OLDEST));
        EXPECT_TRUE(person.sees("line 1"));
    }
};

} // namespace

TEST_F(Finding, ASearchResultOpensAMessageFarBack) {
    fill(5000);
    Person person(home, here());
    ASSERT_TRUE(person.sees("line 5000"));
    EXPECT_FALSE(person.find("blue bucket"));

    openOldest(person);
    EXPECT_LT(service.heard("history").size(), 10u) << "the pages in between are not loaded";

    service.forget();
    service.drop();
    EXPECT_NE(service.waitFor("history").packet.g("before"), "")
        << "a new connection loads the page in view, not the newest one";
    EXPECT_TRUE(person.sees("line 1"));

    person.press("Jump to present");
    EXPECT_TRUE(person.sees("line 5000"));
}

TEST_F(Finding, SendingATextMovesTheListToItsEnd) {
    fill(300);
    Person person(home, here());
    ASSERT_TRUE(person.sees("line 300"));
    openOldest(person);
    ASSERT_FALSE(person.find("line 300"));

    goTo(person, false);
    person.hand.type("found it\n");
    EXPECT_TRUE(person.sees("found it"));
    EXPECT_TRUE(person.sees("line 300"));
}

TEST_F(Finding, AFileIsSavedWhereTheUserChooses) {
    const std::string path = home.path + "/kept plan.txt", before = getenv("PATH") ? getenv("PATH") : "";
    const std::string content(700000, 'q');                                       // three chunks
    std::ofstream(home.path + "/zenity") << "#!/bin/sh\necho '" << path << "'\n"; // replaces the desktop's file chooser
    chmod((home.path + "/zenity").c_str(), 0755);
    setenv("PATH", (home.path + ":" + before).c_str(), 1);
    service.say(cid, tovi, "for you", service.addFile("plan.txt", content));
    Person person(home, here());
    setenv("PATH", before.c_str(), 1);

    ASSERT_TRUE(person.sees("plan.txt"));
    Seen card = person.find("plan.txt");
    person.clickAt(card.x(), card.y(), Driver::right);
    person.press("Save plan.txt");
    EXPECT_TRUE(person.sees("Download complete"));
    std::stringstream kept;
    kept << std::ifstream(path, std::ios::binary).rdbuf();
    EXPECT_EQ(kept.str(), content);
}
