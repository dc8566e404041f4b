// A whole plugin in real clients: from its first block to the greeting of somebody who joins.
#include "driver/person.h"
#include "plugins/maker/templates.h"
#include "plugins/program/json/form.h"
#include "plugins/program/text/language.h"

namespace {

// Drags a block from the palette until its title lies where `aim` says. The canvas may scroll meanwhile.
void carry(Person& author, const std::string& title, const std::string& inHand, const std::function<Seen()>& aim) {
    // Both grab and drop use a point 10 pixels right of a title's left edge, so when the pointer
    // stands at the aim, the dragged title lies on it.
    ASSERT_TRUE(author.sees(title)) << author.allTexts();
    Seen from = author.find(title);
    author.hand.move(from.left + 10, from.y());
    author.hand.hold(Driver::left, true);
    // Each try asks `aim` twice: once to place the pointer and again after the dragged block was
    // found, as the target may have scrolled in between. Only then does a distance under 20 pixels
    // across and 12 down say where the block would really land.
    EXPECT_TRUE(eventually([&] {
        Seen to = aim();
        author.hand.move(to.left + 10, to.y());
        Seen ghost = author.find(inHand);
        to = aim();
        return ghost && abs(ghost.left - to.left) < 20 && abs(ghost.y() - to.y()) < 12;
    })) << author.allTexts();
    // Let go only after the positions have matched, because the release drops the block wherever
    // it is.
    author.hand.hold(Driver::left, false);
}

// `times` is a copy that counts down, so 0 presses nothing.
void pressTimes(Person& author, const char* key, size_t times) {
    while (times--) author.hand.press(key);
}

// Starts from the "Hello" template and deletes its event, so that everything in the result comes
// from the drags and the typing below.
void buildFromBlocks(Person& author) {
    author.press("Hello"); // no template is empty
    author.press("When someone uses", Driver::right);
    author.press("Delete   Del");
    ASSERT_TRUE(author.sees("Add an event")) << author.allTexts();
    ASSERT_TRUE(author.sees("Drag a “When…” block here"));

    const std::string event = "When someone joins the server";
    // The position is taken before the drag and stays fixed, so the aim doesn't depend on the hint
    // still being shown while a block hangs over it.
    Seen invitation = author.find("Drag a “When…” block here");
    carry(author, "When someone joins", event, [&] { return invitation; });
    ASSERT_TRUE(author.sees("0 / 600 blocks   •   1 / 40 events")) << author.allTexts();
    // This aim is looked up anew on each try: 45 pixels beneath the event's title, with both edges
    // moved so that the box keeps its height.
    carry(author, "Send a message", "Send", [&] {
        Seen below = author.find(event);
        below.top += 45;
        below.bottom += 45;
        return below;
    });
    ASSERT_TRUE(author.sees("1 / 600 blocks   •   1 / 40 events")) << author.allTexts(); // in the event

    author.fill("Message", "Welcome to {server}, {mention}! You're member #{members}.");
    ASSERT_TRUE(author.sees("No problems")) << author.allTexts();

    author.press("Details");
    author.fill("Name", "Doorman");
    author.hand.press("Tab"); // past the description
    author.hand.press("Tab");
    // Wait for the focus before typing, otherwise the words could end up in the field before it.
    ASSERT_TRUE(eventually([&] { return author.focused().text == "Channel"; })) << author.allTexts();
    author.type("Welcome channel");
    author.hand.press("Tab");
    author.hand.type("Where new members are greeted");
    ASSERT_TRUE(eventually([&] { return author.focused().text == "Where new members are greeted"; }))
        << author.allTexts();
    author.press("Build");
}

// Renames the setting to the template's name: first where it is declared, which breaks the block that uses it.
void breakAndMendInCode(Person& author, const Standin& service) {
    ASSERT_TRUE(author.sees("Add block   Ctrl+K"));
    author.hand.press("ctrl+e");
    ASSERT_TRUE(eventually([&] { return author.focused().text.starts_with("setting channel channel1 "); }))
        << author.allTexts();
    // Expects the cursor at the start of the line. For "setting channel " it goes 16 characters
    // right, deletes the 8 of "channel1" and types the new name.
    auto renameAfter = [&](const std::string& words) {
        pressTimes(author, "Right", words.size());
        pressTimes(author, "Delete", strlen("channel1"));
        author.hand.type("welcome");
    };
    author.hand.press("ctrl+Home");
    renameAfter("setting channel ");
    author.hand.press("ctrl+s");
    ASSERT_TRUE(author.sees("Fix the problem in the code first (line 4).")) << author.allTexts();
    EXPECT_TRUE(service.heard("pl_save").empty());

    author.press("(click to see it)"); // selects the line
    // Left collapses the selection to the start of the line, from where renameAfter counts its 12
    // steps past the indentation and "send to ".
    author.hand.press("Left");
    renameAfter("    send to ");
    ASSERT_TRUE(author.sees("No problems")) << author.allTexts();
    author.press("Blocks");
    ASSERT_TRUE(author.sees("When someone joins the server"));
}

// Turns the saved JSON back into program text, so that the comparison with a template doesn't
// depend on how the JSON is written. Blocks left outside every event would be missing from the
// text, so there must be none.
std::string textOf(const std::string& json) {
    std::vector<PlSet> settings;
    std::vector<PlNode> handlers, drafts;
    EXPECT_TRUE(plFromJson(json, settings, handlers, drafts));
    EXPECT_TRUE(drafts.empty());
    return plToText(settings, handlers);
}

void testSaveAndPublish(Person& author, Standin& service) {
    author.press("Test   F5");
    ASSERT_TRUE(author.sees("What happens")) << author.allTexts();
    EXPECT_TRUE(author.find("mira! You're member #")) << author.allTexts();

    author.press("Save");
    const Pkt save = service.waitFor("pl_save").packet;
    ASSERT_EQ(save.type, "pl_save") << "the click has sent nothing:\n" << author.allTexts();
    auto welcome = std::ranges::find(PL_TEMPLATES, std::wstring_view(L"Welcome"), &PlTemplate::title);
    // The renamed setting, its label and description and the message must together give exactly
    // the code of the "Welcome" template.
    EXPECT_EQ(textOf(save.g("code")), welcome->code);
    ASSERT_TRUE(author.sees("v1 • private • saved")) << author.allTexts();

    author.press("Publish");
    ASSERT_TRUE(author.sees("Show it in the plugin library")); // its switch is at the right end of the sentences
    author.clickAt(author.find("Server admins see").right - 42, author.find("Show it in the plugin library").bottom);
    ASSERT_TRUE(author.sees("Publish Doorman?")) << author.allTexts();
    // The first press opened the page with the switch; this one confirms the question.
    author.press("Publish");
    ASSERT_TRUE(author.sees("v1 • published • saved")) << author.allTexts();
}

void install(Person& admin) {
    admin.press("Server settings");             // back to its Plugins tab
    ASSERT_TRUE(admin.sees("No plugins yet.")); // the maker's last frame contains "Browse plugins", too
    admin.press("Browse plugins");
    ASSERT_TRUE(admin.sees("Dice Box")) << admin.allTexts();
    admin.fill("Back", "door");
    admin.press("Search");
    // Wait until the search has taken effect: before that, "Add to server" could belong to another
    // plugin in the list.
    ASSERT_TRUE(admin.seesNoMore("Dice Box"));
    admin.press("Add to server");
    EXPECT_TRUE(admin.sees("Where new members are greeted"));
    admin.press("Not set");
    admin.press("#general");
    admin.press("I've checked what it can do");
    admin.press("Add plugin");
    ASSERT_TRUE(admin.sees("Welcome channel: #general")) << admin.allTexts();
}

} // namespace

TEST(MakerJourney, APluginBuiltFromBlocksGreetsANewMember) {
    Standin service;
    Standin::Id mira = service.addUser("mira"), ines = service.addUser("ines");
    service.addServer("Harbour", mira);
    PersonsHome authors, guests;
    for (auto [home, uid] : {std::pair{&authors, mira}, {&guests, ines}}) {
        home->knows(service);
        home->signIn(service, uid);
        home->write("settings.ini", "notify=0\ndev=1\n");
    }
    Person author(authors, {"--server", service.address()});
    author.press("Invite");
    ASSERT_TRUE(author.sees("/invite/"));
    const std::string link = author.find("/invite/").text;
    author.hand.press("Escape");
    ASSERT_TRUE(author.seesNoMore("Copy link"));
    // A failed ASSERT in a helper only leaves that helper. This macro ends the whole test, so no
    // later step runs on a half-built plugin.
    ASSERT_NO_FATAL_FAILURE(author.choose("Harbour", "Server settings"));
    author.press("Plugins");
    author.press("Plugin maker");
    ASSERT_NO_FATAL_FAILURE(buildFromBlocks(author));
    ASSERT_NO_FATAL_FAILURE(breakAndMendInCode(author, service));
    ASSERT_NO_FATAL_FAILURE(testSaveAndPublish(author, service));
    ASSERT_NO_FATAL_FAILURE(install(author));

    Person guest(guests, {"--server", service.address(), "quorvel://invite" + link.substr(link.rfind('/'))});
    ASSERT_TRUE(guest.sees("Join a server"));
    guest.press("Join");
    // mira owns the server and ines joins second, so {members} is 2 and the message ends in "#2.".
    for (const char* word : {"@ines", "#2."}) EXPECT_TRUE(guest.sees(word)) << guest.allTexts();
}
