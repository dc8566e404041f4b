// Code mode in the real client, with real key presses and the service's check.
#include "driver/person.h"

namespace {
// Declared first in the test, so it is destroyed last and the US layout returns only after the
// client and the service are gone.
struct GermanKeyboard { // "/" is Shift+7
    GermanKeyboard() { EXPECT_EQ(system("setxkbmap de"), 0); }
    ~GermanKeyboard() { std::ignore = system("setxkbmap us"); }
};
} // namespace

TEST(MakerTyping, APluginCanBeTypedCorrectedAndSaved) {
    GermanKeyboard keyboard;
    Standin service;
    Standin::Id mira = service.addUser("mira");
    service.addServer("Harbour", mira);
    PersonsHome home;
    home.knows(service);
    home.signIn(service, mira);
    home.write("settings.ini", "notify=0\ndev=1\nplcode=1\n");
    Person author(home, {"--server", service.address()});
    ASSERT_NO_FATAL_FAILURE(author.choose("Harbour", "Server settings"));
    author.press("Plugins");
    author.press("Plugin maker");
    author.press("Counter");
    auto boxHolds = [&](const std::string& text) {
        return eventually([&] { return author.focused().text.find(text) != std::string::npos; });
    };
    ASSERT_TRUE(boxHolds("on command count")) << author.allTexts();

    // The closing brace is left out on purpose: the text expected below ends with one that nobody
    // typed.
    author.type("on command hi {\nrepyl \"Hi\"");
    EXPECT_TRUE(author.sees("Line 2: Unknown block 'repyl'")) << author.allTexts();
    // Turns the misspelt line into a note, which removes its error. The search then inserts a
    // whole sample block, not just the typed word. In the expected text, a line break and four
    // spaces of indentation read as five spaces.
    author.hand.press("ctrl+slash");
    author.hand.press("ctrl+space");
    ASSERT_TRUE(author.sees("Type to search"));
    author.hand.type("reply\n");
    EXPECT_TRUE(boxHolds("on command hi {     # repyl \"Hi\"     reply \"Hi {mention}!\" }")) << author.allTexts();
    EXPECT_TRUE(author.sees("No problems"));
    author.hand.press("ctrl+s");
    EXPECT_TRUE(author.sees("v1 • private • saved")) << author.allTexts();
    author.hand.press("ctrl+e");
    EXPECT_TRUE(author.sees("When someone uses"));
}
