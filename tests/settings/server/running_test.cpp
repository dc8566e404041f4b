// Two users with a whole service: one changes a server in its settings, and the other one sees the result.
#include "driver/person.h"
#include "store/permissions.h"

namespace {

struct Running : testing::Test {
    Standin service;
    Standin::Id mira = service.addUser("mira"), tovi = service.addUser("tovi"), ines = service.addUser("ines");
    // Needs `service` and `mira`, so it has to stay declared after both: members are initialised
    // in the order of declaration.
    Standin::Id harbour = service.addServer("Harbour", mira);
    PersonsHome mirasHome, tovisHome;
    Running() {
        service.addChannel(harbour, "tides");
        for (Standin::Id uid : {tovi, ines}) service.join(harbour, uid);
        // ines gets no home and so no client. She is only there to be kicked or banned.
        for (auto [home, uid] : {std::pair{&mirasHome, mira}, {&tovisHome, tovi}}) {
            home->knows(service);
            home->signIn(service, uid);
            home->write("settings.ini", "notify=0\nanim=0\n");
        }
    }
    std::vector<std::string> here() const { return {"--server", service.address()}; }

    // Repeats the right click until the row is there: the window may not be ready, or the permission not known yet.
    static void choose(Person& person, const std::string& of, const std::string& row) {
        ASSERT_TRUE(eventually([&] {
            person.press(of, Driver::right);
            if (person.sees(row, 2000)) return true;
            person.hand.press("Escape");
            // Closes the menu that lacked the row, so that the next right click doesn't land on
            // it.
            return false;
        })) << person.allTexts();
        person.press(row);
    }
    // Clicks in the navigation column, because the page may contain the same word.
    static void go(Person& person, const std::string& tab, const std::string& sign) {
        // Waits until the settings have replaced the earlier view, because the loop below looks
        // only once and clicks where the text was.
        ASSERT_TRUE(person.sees("Overview") && person.seesNoMore("Server info"));
        for (const Seen& seen : person.look())
            if (seen.text == tab && seen.right < 272) person.clickAt(seen.x(), seen.y());
        ASSERT_TRUE(person.sees(sign)) << person.allTexts();
    }
    // Follows the layout of the page: a window 1000 wide gives a list of 574, while one of 1400
    // gives 760 and not 974.
    static int listWidth(const Person& person) { return std::min(person.hand.width() - 426, 760); }
    // Presses the button at the right end of a member's row, which has no text to search for. The
    // row's height comes from the name: with a list of 574 the click is at x = 316 + 574 - 32 =
    // 858.
    static void more(Person& person, const std::string& name, const std::string& row) {
        Seen there = person.find(name);
        person.clickAt(316 + listWidth(person) - 32, there.bottom);
        person.press(row);
    }
    static void save(Person& person) {
        // "Discard" is there only while something is unsaved. Waiting for it first keeps the last
        // check from passing before the change was noticed.
        ASSERT_TRUE(person.sees("Discard"));
        person.press("Save");
        EXPECT_TRUE(person.seesNoMore("Discard")) << person.allTexts();
    }
    // Gives tovi this role. `owner` is mira's client.
    static void promote(Person& owner, const std::string& role) {
        go(owner, "Members", "3 people in");
        Seen name = owner.find("tovi");
        // The role column starts after two fifths of the list, but never before 240. A list of 760
        // gives 304 and x = 634; one of 574 gives 229, so 240 counts and x = 570.
        owner.clickAt(316 + std::max(240, listWidth(owner) * 2 / 5) + 14, name.bottom);
        owner.press(role);
    }
};

} // namespace

TEST_F(Running, OwnerAppointsAModeratorWhoCanOnlyKick) {
    Person owner(mirasHome, here()), moderator(tovisHome, here());
    choose(owner, "Harbour", "Server settings");
    owner.fill("Server name", "Haven");
    save(owner);
    EXPECT_TRUE(moderator.sees("Haven"));

    go(owner, "Roles", "Edit role: Members");
    owner.press("New role");
    ASSERT_TRUE(owner.sees("Edit role: New role"));
    owner.fill("Name", "Bouncer");
    owner.hand.scroll(700, 400, -9);
    owner.press("Kick members");
    save(owner);
    promote(owner, "Bouncer");

    // The role has just been given, so the menu may lack this row at first; choose() tries again
    // until it is there.
    choose(moderator, "Haven", "Server settings");
    EXPECT_TRUE(moderator.sees("You need Manage server to change these."));
    // find() doesn't wait, so it is used for absence only after sees() has shown that the page is
    // drawn.
    EXPECT_FALSE(moderator.find("Audit log"));
    go(moderator, "Roles", "Edit role: Bouncer");
    EXPECT_FALSE(moderator.find("Save") || moderator.find("New role"));
    go(moderator, "Bans", "You don't have permission");
    go(moderator, "Members", "3 people in");
    more(moderator, "ines", "Kick ines");
    ASSERT_TRUE(moderator.sees("Reason (optional)"));
    moderator.type("Too many puns\n");
    EXPECT_TRUE(owner.sees("2 people in Haven"));
    go(owner, "Audit log", "tovi kicked ines");
}

TEST_F(Running, AdministratorUsesTheOtherTabsAndAChannel) {
    // Made directly in the service, since this test needs the role but not the role editor.
    service.addRole(harbour, "Admin", Perm::Administrator);
    service.addChannel(harbour, "Docks", "category");
    Person owner(mirasHome, here()), admin(tovisHome, here());
    choose(owner, "Harbour", "Server settings");
    promote(owner, "Admin");
    // Leaves the settings, because the owner has to see the channel's messages later on.
    owner.hand.press("Escape");

    choose(admin, "ines", "Ban ines");
    ASSERT_TRUE(admin.sees("For how long?"));
    admin.type("Too many puns\n");
    ASSERT_TRUE(admin.seesNoMore("For how long?"));
    choose(admin, "Harbour", "Server settings");
    ASSERT_TRUE(admin.sees("Upload icon"));
    EXPECT_FALSE(admin.find("Delete server"));
    go(admin, "Bans", "Too many puns, by tovi");
    admin.press("Unban");
    EXPECT_TRUE(admin.sees("No one is banned."));

    go(admin, "Welcome", "Join messages");
    admin.press("Join messages");
    admin.fill("Message", "Ahoy, {user}");
    save(admin);
    // Joins only after the message was saved, so that the new text is the one posted.
    service.join(harbour, service.addUser("juno"));
    EXPECT_TRUE(owner.sees("Ahoy")) << owner.allTexts();

    service.ignore("invites_get"); // the connection is lost before the answer
    go(admin, "Invites", "Create invite");
    // The request must have arrived while it is still ignored. If behave() came earlier, it could
    // be answered and the lost connection would test nothing.
    service.waitFor("invites_get");
    service.behave();
    service.drop();
    // Can only appear if the client asks again by itself after reconnecting.
    EXPECT_TRUE(admin.sees("No active invites."));
    admin.press("Create invite");
    admin.press("Done");

    choose(admin, "tides", "Edit channel");
    admin.fill("Channel name", "flood");
    admin.press("No category");
    ASSERT_TRUE(admin.sees("Docks")); // the open list
    admin.hand.press("Escape");       // returns to the field
    // Replaces "flood" and doesn't add to it: the audit log below must read #ebb, not #floodebb.
    admin.type("ebb");
    save(admin);
    EXPECT_TRUE(owner.sees("ebb"));
    admin.hand.press("Escape");
    choose(admin, "Harbour", "Audit log");
    ASSERT_TRUE(admin.sees("tovi changed channel #ebb"));
    for (const Seen& seen : admin.look()) {
        if (seen.text != "Undo") continue;
        admin.clickAt(seen.x(), seen.y()); // the newest entry
        break;
    }
    EXPECT_TRUE(owner.sees("tides"));
    go(admin, "Invites", "by tovi");
    admin.press("Revoke");
    EXPECT_TRUE(admin.sees("No active invites."));
}
