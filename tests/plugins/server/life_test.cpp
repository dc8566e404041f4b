// A plugin on a server, with two real clients: an administrator and a member who only watches.
#include "driver/person.h"

// The blocks go unescaped into the "do" array, so they must be comma-separated JSON objects
// without a comma at the end. They can point at the channel setting with {"set":"where"}.
static std::string greeter(const std::string& blocks) {
    return R"({"settings":[{"key":"where","type":"channel","label":"Where to greet"}],"handlers":[{"on":"join","do":[)" +
           blocks + "]}]}";
}

TEST(PluginLife, APluginIsAddedSwitchedUpdatedAndRemoved) {
    Standin service;
    Standin::Id mira = service.addUser("mira"), tovi = service.addUser("tovi"),
                harbour = service.addServer("Harbour", mira);
    service.join(harbour, tovi);
    service.publishPlugin("Doorbell", greeter(R"({"do":"send","to":{"set":"where"},"text":"Ding-{user}"})"));
    auto arrives = [&](const char* name) { service.join(harbour, service.addUser(name)); };

    PersonsHome mirasHome, tovisHome;
    // Settings and sign-in are written before a Person is started from its home. Only the first
    // pair names its type; the second is converted to it.
    for (auto [home, uid] : {std::pair{&mirasHome, mira}, {&tovisHome, tovi}}) {
        home->knows(service);
        home->signIn(service, uid);
        home->write("settings.ini", "notify=0\n");
    }
    Person watcher(tovisHome, {"--server", service.address()});
    ASSERT_TRUE(watcher.sees("general"));
    Person admin(mirasHome, {"--server", service.address()});
    ASSERT_NO_FATAL_FAILURE(admin.choose("Harbour", "Server settings"));
    admin.press("Plugins");
    admin.press("Browse plugins");
    ASSERT_TRUE(admin.sees("Dice Box"));
    admin.fill("Back", "door");
    admin.press("Search");
    // Waiting for the other entry to go makes sure that the next press meets the filtered list.
    ASSERT_TRUE(admin.seesNoMore("Dice Box"));
    admin.press("Add to server");
    admin.press("Not set");
    admin.press("#general");
    admin.press("I've checked what it can do");
    admin.press("Add plugin");
    ASSERT_TRUE(admin.sees("Where to greet: #general"));
    arrives("ines");
    EXPECT_TRUE(watcher.sees("Ding-ines")) << watcher.allTexts();

    auto flip = [&] { // the switch has no text: it is at the right end of the card
        Seen name = admin.find("Doorbell"), column = admin.find("Plugins can never read");
        admin.clickAt(column.right - 36, name.bottom - 2);
        // Waiting for the packet tells that the service has the new state before the next member
        // joins.
        return service.waitFor("pl_config").packet.g("enabled");
    };
    ASSERT_EQ(flip(), "0");
    // Joins while the plugin is off. This is checked further down, after "Dong1" has come, so that
    // a late greeting would have been noticed.
    arrives("kaito");

    // The counter needs storage, an ability that the first version lacked, so the update has to be
    // approved. It starts without a value: 0 + 1 gives "Dong1".
    service.publishPlugin("Doorbell", greeter(R"({"do":"add","key":"n","by":"1","name":"n"},)"
                                              R"({"do":"send","to":{"set":"where"},"text":"Dong{var.n}"})"));
    admin.press("Review update");
    EXPECT_TRUE(admin.sees("Save its own data"));
    admin.press("I've checked what it can do");
    admin.press("Approve update");
    ASSERT_TRUE(admin.sees("Version 2  •"));
    ASSERT_TRUE(admin.seesNoMore("Review update"));
    ASSERT_EQ(flip(), "1");
    arrives("bruno");
    EXPECT_TRUE(watcher.sees("Dong1")) << watcher.allTexts();
    EXPECT_FALSE(watcher.find("Ding-kaito"));

    admin.press("Remove");
    ASSERT_TRUE(admin.sees("Remove Doorbell?"));
    admin.press("Remove");
    EXPECT_TRUE(admin.sees("No plugins yet."));
}
