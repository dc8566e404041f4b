// The next start restores what the user had begun, however the client ended.
#include "base/secret.h"
#include "driver/person.h"
#include "platform/support.h"

namespace {

// Holds one service and one home for a whole test, while start() and end() run one client after
// another on them. What survives between clients is therefore only what lies in that home or on
// the service. The order of the members matters: mira and gid call service while they are
// initialised, and person comes last so that a client still running is destroyed before its home
// and its service.
struct Unfinished : testing::Test {
    Standin service;
    PersonsHome home;
    Standin::Id mira = service.addUser("mira"), gid = service.addServer("Harbour", mira);
    std::unique_ptr<Person> person;

    Unfinished() {
        service.addChannel(gid, "random");
        home.knows(service);
        home.signIn(service, mira);
    }

    // Waits until a field has the focus, because type() sends its keys to whatever is focused. A
    // failed ASSERT leaves only this helper, and the test goes on.
    void start() {
        person = std::make_unique<Person>(home, std::vector<std::string>{"--server", service.address()});
        ASSERT_TRUE(eventually([&] { return person->focused().focused; })) << person->allTexts();
    }
    // A killed client can't return a status of its own, so SIGKILL is expected as 1000 + 9 = 1009.
    // After another signal the client must end by itself with 0.
    void end(int signal) {
        person->client.stop(signal);
        EXPECT_EQ(person->client.status(), signal == SIGKILL ? 1000 + signal : 0);
        person.reset();
    }
    void goTo(const std::string& channel) {
        person->press(channel);
        ASSERT_TRUE(eventually([&] { return person->focused().focused; }));
    }
    // Compares the whole text of the focused field, so an empty string waits until the field is
    // empty.
    bool stands(const std::string& text) const {
        return eventually([&] { return person->focused().text == text; }, 10000);
    }
    // Works only in an empty field, since it expects the field to hold exactly this text
    // afterwards. To add to a restored draft, the tests call person->hand.type directly.
    void type(const std::string& text) {
        person->hand.type(text);
        ASSERT_TRUE(stands(text)) << person->allTexts();
    }

    // Returns all saved drafts, decrypted as the client does it.
    std::string onDisk() const {
        // The test process decrypts the drafts itself, so its own HOME must name the client's home
        // meanwhile.
        Variable user("HOME", home.path.c_str()), config("XDG_CONFIG_HOME", nullptr);
        // With an error code, a folder that can't be opened gives an empty loop instead of an
        // exception, and so counts as having no drafts.
        std::error_code none;
        std::string all;
        for (const auto& entry : std::filesystem::directory_iterator(home.file(""), none))
            if (entry.path().filename().string().starts_with("drafts "))
                all += *loadSecret(entry.path().filename().wstring());
        return all;
    }
    bool isOnDisk(const std::string& text) const {
        return eventually([&] { return onDisk().find(text) != std::string::npos; }, 20000);
    }
    bool isGone() const {
        return eventually([&] { return onDisk().empty(); }, 20000);
    }
    // Counts repeats too, so that a text sent twice after a restart is noticed.
    long posted(const std::string& text) const {
        const auto heard = service.heard("msg_send");
        return std::ranges::count_if(heard, [&](const auto& h) { return h.packet.g("content") == text; });
    }
};

} // namespace

TEST_F(Unfinished, DraftsReturnToTheirChannelsAfterAnyExit) {
    start();
    type("for general");
    goTo("random");
    type("for random");
    // Nothing can be saved after SIGKILL, so both drafts must have reached the disk before it.
    ASSERT_TRUE(isOnDisk("for random") && isOnDisk("for general"));
    end(SIGKILL);

    start();
    ASSERT_TRUE(stands("for general")) << person->allTexts();
    person->hand.type(", too");
    ASSERT_TRUE(stands("for general, too"));
    // Here nothing waits for the disk, so the client has to save the last words while it ends.
    end(SIGTERM); // immediately, as at a log-out

    start();
    ASSERT_TRUE(stands("for general, too")) << person->allTexts();
    person->hand.type("!\n");
    ASSERT_TRUE(stands(""));
    goTo("random");
    ASSERT_TRUE(stands("for random")) << person->allTexts();
    person->hand.press("ctrl+a");
    person->hand.press("BackSpace");
    // One draft was sent and the other erased by hand. A leftover of either would keep onDisk()
    // from being empty.
    EXPECT_TRUE(isGone()) << "it was sent, or thrown away";
    EXPECT_EQ(posted("for general, too!"), 1);
    end(SIGTERM);
}

TEST_F(Unfinished, APastedPictureIsRestored) {
    start();
    ASSERT_TRUE(person->hand.save(home.path + "/picture.png"));
    const std::string copy = "xclip -selection clipboard -t image/png '" + home.path + "/picture.png' >/dev/null 2>&1";
    ASSERT_EQ(system(copy.c_str()), 0);
    person->hand.press("ctrl+v");
    ASSERT_TRUE(person->sees("screenshot-")) << person->allTexts();
    type("my window");
    // Nobody edits the draft between these rounds, so they also show that restoring it doesn't use
    // it up, whether the client ended by itself or was killed.
    for (int signal : {SIGTERM, SIGKILL, SIGTERM}) {
        ASSERT_TRUE(isOnDisk("my window"));
        end(signal);
        start();
        ASSERT_TRUE(person->sees("screenshot-")) << person->allTexts();
        EXPECT_TRUE(stands("my window"));
    }
    end(SIGTERM);
    {
        // For this one run the client gets a folder for temporary files that should not exist.
        // Another text is typed and erased meanwhile, and yet the start after it must bring back
        // the picture and "my window".
        Variable full("TMPDIR", "/nowhere");
        start();
        EXPECT_TRUE(person->sees("Welcome to #general"));
        type("meanwhile");
        EXPECT_TRUE(isOnDisk("meanwhile"));
        person->hand.press("ctrl+a");
        person->hand.press("BackSpace");
        EXPECT_TRUE(stands(""));
        end(SIGTERM);
    }
    start();
    ASSERT_TRUE(person->sees("screenshot-")) << person->allTexts();
    person->hand.type("!\n");
    EXPECT_TRUE(eventually([&] { return posted("my window!") == 1; }, 20000)) << person->allTexts();
    EXPECT_TRUE(isGone());
    end(SIGTERM);
}

TEST_F(Unfinished, ASentTextIsPostedOnceOrRestored) {
    // The pauses follow from googletest's seed, so the same seed repeats them.
    unsigned dice = unsigned(testing::UnitTest::GetInstance()->random_seed());
    start();
    for (int round = 0; round < 5; round++) {
        const std::string text = "boat " + std::to_string(round);
        type(text);
        ASSERT_TRUE(isOnDisk(text));
        // In the first round the request stays unanswered, so the client can't know whether the
        // text was posted and has to bring it back.
        if (round == 0) service.ignore("msg_send");
        person->hand.press("Return");
        std::this_thread::sleep_for(std::chrono::milliseconds(rand_r(&dice) % 60)); // any moment
        end(round % 2 ? SIGTERM : SIGKILL);
        service.behave();

        start();
        const auto stands = [&] { return person->focused().text.starts_with(text); };
        const auto waitsAbove = [&] { return bool(person->find("ot sent: " + text)); }; // "Not" or "Maybe not"
        const auto comesBack = [&] { return stands() || waitsAbove(); };
        // A text that the service has heard may rightly be gone. One that it never heard must come
        // back, either in the field or in the notice above it.
        if (!posted(text) || round == 0) { EXPECT_TRUE(eventually(comesBack, 10000)) << person->allTexts(); }
        // Empties the client for the next round, whose type() needs an empty field. It is repeated
        // because the text may appear late, and pressing the notice first moves the text into the
        // field.
        const auto throwsAway = [&] { // killed at that moment, the client may restore a text that was posted
            if (waitsAbove()) {
                person->press("ot sent: " + text);
                eventually(stands);
            }
            if (stands()) {
                person->hand.press("ctrl+a");
                person->hand.press("BackSpace");
            }
            return onDisk().empty();
        };
        EXPECT_TRUE(eventually(throwsAway, 20000)) << person->allTexts();
        // None is allowed as well, because the client may end before it sends anything.
        EXPECT_LE(posted(text), 1);
    }
    end(SIGTERM);
}

TEST_F(Unfinished, OnlyTheUsersOwnSignOutDeletesDrafts) {
    start();
    type("between us");
    ASSERT_TRUE(isOnDisk("between us"));
    service.send(Pkt("logged_out")); // from another device
    ASSERT_TRUE(person->sees("Sign in"));
    end(SIGTERM);
    home.signIn(service, service.user("mira"));
    start();
    EXPECT_TRUE(stands("between us"));
    person->hand.press("ctrl+comma");
    person->press("Sign out");
    person->press("Yes, sign out");
    ASSERT_TRUE(person->sees("Sign in"));
    EXPECT_TRUE(isGone());
    end(SIGTERM);

    // Another user in the same home and on the same server must not be shown the drafts of the
    // first.
    home.signIn(service, service.addUser("ines"));
    service.join(gid, service.user("ines"));
    start();
    EXPECT_TRUE(person->sees("general"));
    EXPECT_EQ(person->focused().text, "");
    end(SIGTERM);
}
