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
};

} // namespace

TEST_F(Finding, ASearchResultOpensAMessageFarBack) {
    service.say(cid, tovi, "the key is under the blue bucket");
    for (int i = 1; i <= 5000; i++) service.say(cid, i / 9 % 2 ? mira : tovi, "line " + std::to_string(i));
    Person person(home, here());
    ASSERT_TRUE(person.sees("line 5000"));
    EXPECT_FALSE(person.find("blue bucket"));

    Seen box; // in the header, above every other field
    for (const Seen& seen : person.look())
        if (seen.field && (!box || seen.top < box.top)) box = seen;
    ASSERT_TRUE(box);
    person.clickAt(box.x(), box.y());
    ASSERT_TRUE(eventually([&] { return person.focused().top == box.top; }));
    person.hand.type("bucket\n");
    ASSERT_TRUE(person.sees("1 result"));
    EXPECT_EQ(service.waitFor("msg_search").packet.g("q"), "bucket");
    person.press("the key is under the blue bucket");
    EXPECT_TRUE(person.seesNoMore("1 result"));
    EXPECT_TRUE(person.sees("the key is under the blue bucket"));
    EXPECT_TRUE(person.sees("line 1"));
    EXPECT_LT(service.heard("history").size(), 10u) << "the pages in between are not loaded";

    service.forget();
    service.drop();
    EXPECT_NE(service.waitFor("history").packet.g("before"), "")
        << "a new connection loads the page in view, not the newest one";
    EXPECT_TRUE(person.sees("line 1"));

    person.press("Jump to present");
    EXPECT_TRUE(person.sees("line 5000"));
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
