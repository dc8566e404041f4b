// The settings of the real client, used like a user does, with a whole service.
#include "canvas.h"
#include "driver/person.h"
#include "platform/support.h"
#include "store/prefs.h"

namespace {

struct UserSettings : testing::Test {
    Standin service;
    Standin::Id mira = service.addUser("mira"), tovi = service.addUser("tovi");
    Standin::Id harbour = service.addServer("Harbour", tovi);
    PersonsHome home;
    Folder desk; // the user's files, and a file chooser that returns what choose() has set
    // The folder comes first in PATH, so its zenity is found before an installed one. The rest is
    // kept for the other programs.
    Variable path{"PATH", (desk.path + ":" + getenv("PATH")).c_str()};
    // Declared last and so destroyed first: the client ends while its home, the files and the
    // service are still there.
    std::optional<Person> me;

    UserSettings() {
        service.join(harbour, mira);
        service.befriend(mira, tovi);
        home.knows(service);
        home.signIn(service, mira);
        home.write("settings.ini", "anim=0\n");
    }
    // A client that is already there is destroyed before the new one starts in the same home.
    void start() { me.emplace(home, std::vector<std::string>{"--server", service.address()}); }
    void open(const std::string& page) {
        start();
        // A channel name proves that the client is signed in and has its records, before the
        // shortcut is tried.
        ASSERT_TRUE(me->sees("general"));
        ASSERT_TRUE(eventually([&] {
            me->hand.press("ctrl+comma"); // the window may not have the focus yet
            return me->sees("Keybinds", 2000);
        }));
        me->press(page);
    }
    void quit() {
        me->client.stop();
        // Also catches a client that crashed while closing.
        EXPECT_EQ(me->client.status(), 0);
    }
    // Presses texts in order. Each must match exactly, because the previous page may still show a longer one.
    void pressAll(std::initializer_list<const char*> texts) {
        for (const char* text : texts) {
            ASSERT_TRUE(eventually([&] { return me->find(text).text == text; })) << text << ":\n" << me->allTexts();
            me->press(text);
        }
    }
    // Writes a program that prints the path, as the real file chooser does. It must be called
    // before the press that opens the dialog, and stays in force until the next call.
    void choose(const std::string& file) { desk.write("zenity", "#!/bin/sh\necho '" + desk / file + "'\n", 0755); }
    void confirm(const std::string& title, const std::string& typed) {
        ASSERT_TRUE(me->sees(title));
        me->type(typed + "\n");
    }
    // Reads the file over default values, so settings missing from it appear as their defaults.
    Prefs saved() const {
        Prefs p;
        readPrefs(home.read("settings.ini"), p);
        return p;
    }
    // Puts a folder that isn't empty in place of the file, so that it can't be saved.
    static void block(const std::string& file) {
        std::filesystem::rename(file, file + ".kept");
        std::filesystem::create_directories(file + "/full");
    }
    static void unblock(const std::string& file) {
        std::filesystem::remove_all(file);
        std::filesystem::rename(file + ".kept", file);
    }
};

// Makes a mono sound with 8000 samples of 16 bits a second, which is 16000 bytes. One second gives
// a data size of 16000 and a RIFF size of 36 + 16000 = 16036. The numbers are copied from memory,
// which fits the format on a little-endian machine.
std::string wav(int seconds) {
    auto number = [](uint32_t n, size_t bytes) { return std::string(reinterpret_cast<char*>(&n), bytes); };
    uint32_t size = uint32_t(seconds) * 16000;
    return "RIFF" + number(36 + size, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) + number(1, 2) + number(8000, 4) +
           number(16000, 4) + number(2, 2) + number(16, 2) + "data" + number(size, 4) + std::string(size, '\1');
}

} // namespace

TEST_F(UserSettings, PreferencesSurviveARestart) {
    open("Appearance");
    pressAll({"Light", "Green", "Voice & video", "Push to talk", "V"});
    ASSERT_TRUE(me->sees("Press a key..."));
    me->hand.press("F8");
    pressAll({"1080p", "Sounds", "Play sounds", "Notifications", "Flash the taskbar", "Only from these people",
              "Add someone", "tovi", "Keybinds", "Not set"});
    ASSERT_TRUE(me->sees("Press a key..."));
    me->hand.press("ctrl+shift+g");
    pressAll({"Game Mode", "Invisible", "Server messages", "Advanced", "Go idle automatically", "Developer mode"});
    ASSERT_TRUE(me->sees("Open plugin maker"));

    // Starts from the defaults and changes only what was pressed, so the comparison of the whole
    // text also finds a setting that changed unasked.
    Prefs p;
    p.anim = p.sounds = p.flash = p.idle = false;
    p.ptt = p.dev = true;
    p.theme = 2;
    p.accent = 3;
    // The function keys are numbered in a row, so F1 + 7 is F8.
    p.pttkey = VK_F1 + 7;
    p.res = 1080;
    p.dmmode = NOTIFY_LISTED;
    p.dmpeople = {tovi};
    p.bindVk[3] = 'G';
    p.bindMods[3] = MOD_CONTROL | MOD_SHIFT;
    p.gmstatus = 3;
    p.gmmask &= ~GAME_SERVERS;
    // Developer mode was switched on last. Once the file has it, the earlier changes are there
    // too.
    eventually([&] { return saved().dev; }); // before the client ends
    EXPECT_EQ(prefsText(saved()), prefsText(p));

    quit();
    open("Voice & video");
    EXPECT_TRUE(me->sees("F8"));
    // A white pixel shows that the light theme is really drawn after the restart, not only stored.
    EXPECT_TRUE(eventually([&] { return me->hand.pixel(me->hand.width() - 40, 90) == 0xffffff; }));
}

TEST_F(UserSettings, RecordedShortcutsWork) {
    // With an empty mask Game Mode changes nothing else that could disturb the client during the
    // test.
    home.write("settings.ini", "anim=0\ngmmask=0\n");
    open("Keybinds");
    // Performs the same action twice: the first is recorded as the shortcut, the second has to
    // trigger it. `before` is the label the row has until then, so the second call replaces the
    // first shortcut.
    auto recordAndUse = [this](const char* before, const char* label, const char* effect, auto act) {
        pressAll({before});
        ASSERT_TRUE(me->sees("Press a key..."));
        act();
        ASSERT_TRUE(eventually([&] { return me->find(label).text == label; })) << me->allTexts();
        act();
        EXPECT_TRUE(me->sees(effect));
    };
    recordAndUse("Not set", "Middle mouse", "Game Mode on", [this] { me->hand.click(400, 40, Driver::middle); });
    recordAndUse("Middle mouse", "Win", "Game Mode off", [this] { me->hand.press("Super_L+g"); });
}

TEST_F(UserSettings, TokenIsSavedOnlyToStaySignedIn) {
    open("Account");
    // Starts and ends with off, so that the file is seen to go, come back and go again, and the
    // restart below finds no token.
    for (bool kept : {false, true, false}) {
        me->press("Stay signed in");
        EXPECT_TRUE(eventually([&] { return home.has("session.dat") == kept; }));
    }
    quit();
    start();
    EXPECT_TRUE(me->sees("Password"));
}

TEST_F(UserSettings, GameModeIsShownAndGivesTheStatusBack) {
    // Forgets what it returns, so each call covers only the time since the one before.
    const auto statuses = [this] {
        std::string all;
        for (const Standin::Heard& heard : service.heard("presence")) all += heard.packet.g("status") + " ";
        service.forget();
        return all;
    };
    home.write("settings.ini", "anim=0\ngmmask=127\n"); // doesn't slow the client down
    open("Game Mode");
    me->press("Game Mode is off");
    ASSERT_TRUE(me->sees("Status set to Do not disturb"));
    quit();
    // Quitting has to send the user's own status, or others would go on seeing "dnd".
    EXPECT_EQ(statuses(), "dnd online ");

    start();
    EXPECT_EQ(service.waitFor("presence").packet.g("status"), "dnd"); // the window may still show the previous one
    EXPECT_TRUE(me->sees("Game Mode"));
    service.send(Pkt{"logged_out", {}});
    ASSERT_TRUE(me->sees("You were signed out")) << me->allTexts();
    // Drops what was sent until now, so that the last check is about the new sign-in alone.
    statuses();
    me->fill("Username or email", "mira");
    me->fill("Password", "password");
    // The sign-in form asks the service for the picture, so its answer may not exist yet.
    ASSERT_TRUE(eventually([&] { return !service.captcha().empty(); }));
    me->fill("Robot check", service.captcha());
    me->press("Log in");
    EXPECT_TRUE(me->sees("Game Mode off"));
    EXPECT_TRUE(me->sees("Online"));
    EXPECT_TRUE(statuses().ends_with("online "));
}

TEST_F(UserSettings, SigningOutEverywhereWaitsForTheService) {
    open("Account");
    me->press("Sign out everywhere");
    // Keeps the answer back, which leaves time to press Escape while the request is pending.
    service.deafness(true);
    me->press("Yes, sign out");
    me->hand.press("Escape"); // comes after the click; the request is still pending
    // The dialog must still be open: if Escape could close it, the user wouldn't learn how the
    // request ended.
    ASSERT_TRUE(me->sees("All devices"));
    service.behave();
    EXPECT_TRUE(me->sees("You signed out on all devices."));
}

TEST_F(UserSettings, AddressAndPasswordChangeWithTheSecondFactorOn) {
    open("Security");
    me->press("Set up");
    confirm("Set up two-factor authentication?", "password");
    ASSERT_TRUE(me->sees("Scan this"));
    me->type(service.authenticator(mira) + "\n");
    choose("codes.txt");
    pressAll({"Save"});
    ASSERT_TRUE(me->sees("codes.txt"));
    using std::filesystem::perms;
    // The codes can replace the second factor, so the file must be readable and writable by its
    // owner only.
    EXPECT_EQ(std::filesystem::status(desk / "codes.txt").permissions(), perms::owner_read | perms::owner_write);
    pressAll({"Done"});

    ASSERT_TRUE(me->sees("Authenticator app is on"));
    me->fill("Current password", "password");
    // Moves through the form with Tab. The code field comes right after the current password, and
    // it is there only because the second factor is on.
    me->hand.type("\t" + service.authenticator(mira) + "\tblue-kettle\tblue-kettle\n");
    EXPECT_TRUE(me->sees("Password changed"));

    pressAll({"Account", "Change"});
    // Already needs the new password, which shows that the change above took effect in the
    // service.
    me->type("sea@example.test\tblue-kettle\t" + service.authenticator(mira) + "\n");
    ASSERT_TRUE(me->sees("We sent a code to s***@example.test."));
    me->fill("Code from the email", service.code("sea@example.test"));
    me->hand.press("Return");
    EXPECT_TRUE(me->sees("E-mail address changed"));

    pressAll({"Security", "Turn off"});
    confirm("Turn off two-factor authentication?", "blue-kettle\t" + service.authenticator(mira));
    EXPECT_TRUE(me->sees("Authenticator app is off"));
}

TEST_F(UserSettings, AvatarIsCroppedUploadedAndRemoved) {
    // Has the name of a picture but not its contents, so the refusal must come from reading the
    // file.
    desk.write("notes.png", "no picture");
    desk.write("me.png", standin::Canvas(300, 200).png());
    open("Profile");
    choose("notes.png");
    me->press("Change picture");
    EXPECT_TRUE(me->sees("That image couldn't be opened."));

    choose("me.png");
    pressAll({"Change picture", "Apply"});
    EXPECT_NE(service.waitFor("profile_pic").packet.g("fid"), "");
    // One upload for two attempts: the refused file never reached the service.
    EXPECT_EQ(service.heard("upload_begin").size(), 1u);
    me->press("Remove");
    Pkt removal = service.waitFor("profile_pic").packet;
    // Removing uses the same packet with an empty fid.
    EXPECT_EQ(removal.g("kind") + ":" + removal.g("fid"), "1:");
    EXPECT_TRUE(me->seesNoMore("Remove"));
}

TEST_F(UserSettings, RefusedSoundKeepsThePreviousOne) {
    desk.write("bell.wav", wav(1));
    desk.write("opera.wav", wav(11));
    desk.write("gong.wav", wav(2));
    open("Sounds");
    choose("bell.wav");
    me->press("Choose...");
    ASSERT_TRUE(me->sees("bell"));
    // One second was accepted, eleven are too many. The check below makes sure that the refusal
    // didn't clear the earlier choice.
    choose("opera.wav");
    me->press("Choose...");
    EXPECT_TRUE(me->sees("That sound couldn't be opened."));
    EXPECT_TRUE(me->find("bell"));
    me->press("Reset");
    EXPECT_TRUE(me->seesNoMore("bell"));
}

TEST_F(UserSettings, FailedSavesAreReported) {
    // A folder that isn't empty has the name of the file, so writing there fails whoever runs the
    // test.
    std::filesystem::create_directories(desk / "mine.txt/full");
    choose("mine.txt");
    open("Privacy & data");
    me->press("Export my data");
    confirm("Export your data?", "password");
    EXPECT_TRUE(me->sees("Couldn't write that file."));

    choose("elsewhere.txt");
    me->press("Export my data"); // the settings are still open
    confirm("Export your data?", "password");
    EXPECT_TRUE(eventually([&] { return desk.read("elsewhere.txt").find("mira@example.test") != std::string::npos; }));

    block(home.file("settings.ini"));
    pressAll({"Appearance", "Midnight"});
    EXPECT_TRUE(me->sees("Your settings couldn't be saved."));
    unblock(home.file("settings.ini"));
    // The earlier file is back with its anim=0, so the failed attempt didn't damage it.
    EXPECT_FALSE(saved().anim);
    quit();
    // The change wasn't given up after the failure: it is written when the client ends.
    EXPECT_EQ(saved().theme, 1);
}

TEST_F(UserSettings, TwoAdsGivePlusAndItsBoost) {
    open("Quor+");
    for (const char* progress : {"0 of 2 ads watched", "1 of 2 ads watched"}) {
        ASSERT_TRUE(me->sees(progress));
        me->press("Watch an ad");
        ASSERT_TRUE(me->sees("Characters in the picture"));
        me->fill("Characters in the picture", service.captcha());
        me->press("Claim");
        // The dialog must be gone before the next round, or its texts would be found again.
        ASSERT_TRUE(me->seesNoMore("Claim"));
    }
    ASSERT_TRUE(me->sees("Next ad in"));
    me->press("No server");
    ASSERT_TRUE(eventually([&] { return me->find("Harbour").left > me->hand.width() / 2; })); // the row in the list
    me->press("Harbour");
    EXPECT_TRUE(me->sees("You boost Harbour"));
}

TEST_F(UserSettings, AccountIsDeletedOnlyWithItsPassword) {
    open("Account");
    me->press("Delete account");
    confirm("Delete your account?", "guess");
    ASSERT_TRUE(me->sees("That isn't your password."));
    // Typed without opening the dialog again: a wrong password leaves it open and ready for
    // another try.
    me->type("password\n");
    EXPECT_TRUE(me->sees("Your account and its data were deleted."));
    EXPECT_FALSE(service.user("mira"));
    // The token of a deleted account must not stay behind in the home.
    EXPECT_FALSE(home.has("session.dat"));
}
