// Two users with a window each: what one of them does shows in the other's window.
#include "driver/person.h"

namespace {

struct Social : testing::Test {
    Standin service;
    Standin::Id mira = service.addUser("mira"), tovi = service.addUser("tovi");
    PersonsHome mirasHome, tovisHome;
    Social() {
        for (auto [home, uid] : {std::pair(&mirasHome, mira), std::pair(&tovisHome, tovi)}) {
            home->knows(service);
            home->signIn(service, uid);
            home->write("settings.ini", "notify=0\n"); // notices would cover the other window
        }
    }
    std::vector<std::string> here() const { return {"--server", service.address()}; }

    // Opens a context menu until it has the row, or until it doesn't if `has` is false.
    static bool menuHas(Person& person, const std::string& of, const std::string& row, bool has = true) {
        const std::string ALWAYS = "Copy "; // every menu of a person or channel has such a row
        auto open = [&] {
            Seen there = person.find(of);
            if (!there) return false;
            person.clickAt(there.left + 4, there.y(), Driver::right);
            if (!person.sees(ALWAYS, 3000)) return false;
            if (bool(person.find(row)) == has) return true;
            person.hand.press("Escape");
            person.seesNoMore(ALWAYS, 3000);
            return false;
        };
        return eventually(open, 40000);
    }
    static void closeMenu(Person& person) {
        person.hand.press("Escape");
        EXPECT_TRUE(person.seesNoMore("Copy "));
    }
    static void choose(Person& person, const std::string& of, const std::string& row) {
        ASSERT_TRUE(menuHas(person, of, row)) << "no \"" << row << "\" for " << of << " in:\n" << person.allTexts();
        person.press(row);
    }
    // Sends a message with the composer, which is the lowest field.
    static void write(Person& person, const std::string& text) {
        auto composer = [&] {
            Seen lowest;
            for (const Seen& seen : person.look())
                if (seen.field && seen.top > lowest.top) lowest = seen;
            return lowest;
        };
        ASSERT_TRUE(eventually([&] { return bool(composer()); }));
        person.clickAt(composer().x(), composer().y());
        ASSERT_TRUE(eventually([&] { return composer().focused; }));
        person.hand.press("ctrl+a"); // replaces a refused text, which returns to the composer
        person.hand.type(text + "\n");
    }
};

} // namespace

TEST_F(Social, FriendsCanWriteAndBlockedPeopleCannot) {
    Person one(mirasHome, here()), other(tovisHome, here());
    one.press("Add friend");
    one.fill("Add someone with their Quorvel username.", "tovi");
    one.press("Send request");
    other.press("Pending");
    ASSERT_TRUE(other.sees("Incoming friend request"));
    choose(other, "mira", "Accept friend request");
    one.press("All");
    ASSERT_TRUE(one.sees("All friends, 1"));

    choose(one, "tovi", "Message");
    write(one, "Are you coming to the jetty?");
    ASSERT_TRUE(other.sees("No pending requests")); // until then her name is also in that list
    ASSERT_TRUE(eventually([&] {                    // the conversation has appeared, but the list may still move
        other.press("mira");
        return other.sees("Are you coming to the jetty?", 3000);
    })) << other.allTexts();
    write(other, "In ten minutes.");
    ASSERT_TRUE(one.sees("In ten minutes."));

    one.press("Friends");
    ASSERT_TRUE(one.sees("All friends, 1")); // the name in the previous list must be gone before the click
    choose(one, "tovi", "Block");
    ASSERT_TRUE(one.sees("They won't be able to message you"));
    one.press("Block");
    EXPECT_EQ(service.waitFor("block").packet.g("uid"), std::to_string(tovi));
    ASSERT_TRUE(one.seesNoMore("They won't be able to message you"));
    write(other, "Hello?");
    EXPECT_TRUE(other.sees("You can't write to this person."));

    one.press("Blocked");
    ASSERT_TRUE(one.sees("Blocked, 1"));
    choose(one, "tovi", "Unblock");
    ASSERT_TRUE(one.sees("No one blocked"));
    write(other, "Hello again");
    one.press("tovi");
    EXPECT_TRUE(one.sees("Hello again"));
    EXPECT_FALSE(one.find("Hello?"));
}

TEST_F(Social, RemovedRoleRemovesItsMenuRows) {
    Standin::Id wren = service.addUser("wren"), gid = service.addServer("Harbour", mira);
    service.addRole(gid, "Crew");
    const long long KICK = 0x20, CHANNELS = 0x8;
    service.addRole(gid, "Watch", KICK | CHANNELS);
    service.join(gid, tovi);
    service.join(gid, wren);
    Person owner(mirasHome, here()), watch(tovisHome, here());
    ASSERT_TRUE(owner.sees("People"));
    ASSERT_TRUE(watch.sees("People"));
    EXPECT_TRUE(menuHas(watch, "wren", "Kick wren", false));
    closeMenu(watch);

    choose(owner, "tovi", "Watch");
    EXPECT_TRUE(menuHas(watch, "wren", "Kick wren"));
    closeMenu(watch);
    EXPECT_TRUE(menuHas(watch, "general", "Delete channel"));
    closeMenu(watch);

    choose(owner, "tovi", "Watch");
    EXPECT_TRUE(menuHas(watch, "wren", "Kick wren", false));
    closeMenu(watch);
    EXPECT_TRUE(menuHas(watch, "general", "Delete channel", false));
}
