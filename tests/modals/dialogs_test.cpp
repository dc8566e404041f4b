// Dialogs that menus open, used like a user does, with a whole service.
#include "driver/person.h"

namespace {

struct Dialogs : testing::Test {
    Standin service;
    // Mira owns the server, which the tests need for creating channels, banning and deleting.
    Standin::Id mira = service.addUser("mira"), harbour = service.addServer("Harbour", mira);
    PersonsHome home;
    Dialogs() {
        home.knows(service);
        home.signIn(service, mira);
        home.write("settings.ini", "notify=0\n");
    }
    std::vector<std::string> here() const { return {"--server", service.address()}; }
};

} // namespace

TEST_F(Dialogs, NameFieldKeepsFocusWhenTheTypeIsChosen) {
    Person owner(home, here());
    owner.choose("Harbour", "Create channel");
    ASSERT_TRUE(owner.sees("Channel name"));
    // Enter with an empty name must be answered by the dialog itself. The single channel_create
    // counted at the end shows that nothing was sent for it.
    owner.type("\n");
    EXPECT_TRUE(owner.sees("Give the channel a name."));
    owner.press("Voice"); // the field keeps the focus
    owner.type("Studio\n");
    EXPECT_TRUE(owner.seesNoMore("Channel name"));
    EXPECT_TRUE(owner.sees("Studio"));
    std::vector<Standin::Heard> sent = service.heard("channel_create");
    ASSERT_EQ(sent.size(), 1u);
    // Shows that the press on "Voice" took effect, although the typing went to the name field.
    EXPECT_EQ(sent[0].packet.g("type"), "voice");
}

TEST_F(Dialogs, ServerIsDeletedWithAnEmailedCode) {
    // The refusal lasts until behave(), so the first request fails and the same button must work
    // again afterwards.
    service.refuse("action_code", "No mail today.");
    Person owner(home, here());
    owner.choose("Harbour", "Delete server");
    owner.press("Email me a code");
    ASSERT_TRUE(owner.sees("No mail today."));
    EXPECT_FALSE(owner.find("Code sent."));

    service.behave();
    owner.press("Email me a code");
    ASSERT_TRUE(owner.sees("Code sent. Check your inbox"));
    owner.type("000000\n");
    ASSERT_TRUE(owner.sees("That code isn't right."));
    // The slow answer keeps the request open while the extra presses of Enter arrive.
    service.delay("guild_delete", 300);
    owner.type(service.code("mira@example.test") + "\n\n\n"); // repeated presses of Enter
    EXPECT_TRUE(owner.seesNoMore("Delete Harbour?"));
    // One request had the wrong code and one the right code. The repeated presses must add none.
    EXPECT_EQ(service.heard("guild_delete").size(), 2u);
    EXPECT_FALSE(service.server("Harbour"));
}

TEST_F(Dialogs, InviteFieldAcceptsLinksThatOpenTheClient) {
    // The link on the command line opens the dialog with a first invite, which the test then
    // replaces.
    Person guest(home, {"--server", service.address(), "quorvel://invite/first1"});
    ASSERT_TRUE(guest.sees("Join a server"));
    guest.fill("Invite link", "quorvel://invite/Ab3dE9");
    guest.type("\n");
    // Only the code is sent, with its capitals unchanged and without the rest of the link.
    EXPECT_EQ(service.waitFor("guild_join").packet.g("code"), "Ab3dE9");
}

TEST_F(Dialogs, LongNamesLeaveButtonsInsideTheDialog) {
    const std::string name = "Maximiliane von der Heydenreich-Lindemann";
    service.join(harbour, service.addUser("max", "password", name));
    Person owner(home, here());
    owner.choose(name, "Ban " + name);
    ASSERT_TRUE(owner.sees("Reason (optional)"));
    ASSERT_TRUE(owner.sees("Cancel"));
    // The label marks the left edge of the content. A row of buttons that is too wide for the
    // dialog would begin to the left of it.
    EXPECT_GE(owner.find("Cancel").left, owner.find("Reason (optional)").left);
}

TEST_F(Dialogs, BannedMemberCanAppeal) {
    Standin::Id tovi = service.addUser("tovi");
    service.join(harbour, tovi);
    // The second person needs a home of their own, because both clients run at the same time with
    // different accounts.
    PersonsHome tovisHome;
    tovisHome.knows(service);
    tovisHome.signIn(service, tovi);
    tovisHome.write("settings.ini", "notify=0\n");
    Person owner(home, here()), member(tovisHome, here());
    // The member must be connected before the ban, so that it reaches a running client.
    ASSERT_TRUE(member.sees("People"));
    owner.choose("tovi", "Ban tovi");
    ASSERT_TRUE(owner.sees("For how long?"));
    owner.press("1 week");
    // The member stays in the server despite the ban, and is told the reason there.
    owner.press("Keep them in the server");
    owner.type("Too many puns\n");
    EXPECT_TRUE(owner.seesNoMore("For how long?"));

    ASSERT_TRUE(member.sees("You're banned from Harbour"));
    EXPECT_TRUE(member.find("Too many puns"));
    member.press("Appeal");
    ASSERT_TRUE(member.sees("Appeal your ban"));
    member.type("\n");
    EXPECT_TRUE(member.sees("Write your appeal first."));
    member.type("Only two of them were mine\n");
    EXPECT_TRUE(member.sees("Your appeal was sent."));
    // The empty attempt was stopped by the dialog, so the service hears of one appeal only.
    EXPECT_EQ(service.heard("ban_appeal").size(), 1u);
}
