// Starting the program, starting it again and ending it.
#include <gtest/gtest.h>

#include "app/shell.h"
#include "driver/person.h"
#include "modals/invitelink.h"
#include "net/session.h"
#include "platform/support.h"

TEST(CommandLine, FindsTheInviteInALink) {
    const std::string web = std::string("https://") + SERVICE_WEB, letters(40, 'a');
    const std::pair<std::string, std::string> cases[] = {
        {"quorvel://invite/Ab3dE9", "Ab3dE9"},
        {"QUORVEL://x/i/k2P9q", "k2P9q"},
        {web + "/invite/AbCd1234?ref=x", "AbCd1234"},
        {"quorvel://invite/abc", ""}, // too short
        {"quorvel://invite/" + letters, letters.substr(0, 32)},
        {"quorvel://server/AbCd1234", ""},
        {"https://elsewhere.example/invite/AbCd1234", ""},
        {"", ""},
    };
    for (const auto& [argument, code] : cases) EXPECT_EQ(inviteCode(argument), code) << argument;
}

TEST(CommandLine, ReadsAnotherServer) {
    const struct {
        const char *value, *host;
        int port;
    } cases[] = {
        {"chat.example:9000", "chat.example", 9000},
        {"chat.example:08080", "chat.example", 8080},
        {"[2001:db8::5]:8443", "2001:db8::5", 8443},
        {"2001:db8::5", "2001:db8::5", 1234},
        {"[::1]", "::1", 1234},
        {"[::1", "::1", 1234},
        {"chat.example", "chat.example", 1234},
        {"chat.example:", "chat.example", 47555},
        {"chat.example:70000", "chat.example", 47555},
        {"chat.example:0", "chat.example", 47555},
    };
    for (const auto& c : cases) {
        std::string host;
        int port = 1234;
        applyServerArg(c.value, host, port);
        EXPECT_EQ(host, c.host) << c.value;
        EXPECT_EQ(port, c.port) << c.value;
    }
}

namespace {
struct Start : testing::Test {
    Standin service;
    PersonsHome home;
    Start() { home.knows(service); }
    std::vector<std::string> here() const { return {"--server", service.address()}; }
};

std::string outputOf(const std::string& command) {
    std::string out;
    FILE* from = popen(command.c_str(), "r");
    for (int c; (c = fgetc(from)) != EOF;) out += char(c);
    pclose(from);
    return out;
}

// Another X server without a window manager. Programs that start while this object exists open there.
struct Screen {
    std::string before = getenv("DISPLAY");
    int server = -1;
    explicit Screen(const char* size = "1600x1000x24") {
        int out[2];
        if (pipe(out)) abort();
        if (!(server = fork())) {
            dup2(out[1], 1);
            execlp("Xvfb", "Xvfb", "-displayfd", "1", "-nolisten", "tcp", "-noreset", "-screen", "0", size, nullptr);
            _exit(127);
        }
        close(out[1]);
        std::string number;
        for (char c; read(out[0], &c, 1) == 1 && c != '\n';) number += c;
        close(out[0]);
        setenv("DISPLAY", (":" + number).c_str(), 1);
    }
    ~Screen() { end(); }
    void end() {
        if (server > 0) {
            kill(server, SIGTERM);
            waitpid(server, nullptr, 0);
        }
        server = -1;
        setenv("DISPLAY", before.c_str(), 1);
    }
};
} // namespace

// On an ordinary desktop: its window manager activates only windows that the user has just asked for, and it is set to
// German. The other tests use a minimal window manager.
TEST_F(Start, ASecondStartActivatesTheWindowOfTheFirst) {
    const Variable locales("LOCPATH", home.path.c_str()), language("LANG", "de_DE.UTF-8");
    outputOf("localedef -i de_DE -f UTF-8 '" + home.path + "/de_DE.UTF-8'");
    Screen screen;
    const int desk = fork();
    if (!desk) {
        execlp("dbus-run-session", "dbus-run-session", "--", "xfwm4", "--compositor=off", nullptr);
        _exit(127);
    }
    ASSERT_TRUE(
        eventually([] { return outputOf("xprop -root _NET_SUPPORTING_WM_CHECK").find('#') != std::string::npos; }));
    {
        home.signIn(service, service.addUser("mira"));
        PersonsHome another;
        another.knows(service);
        Person mira(home, here());
        Program inFront(another, here());
        const auto isActive = [](const Program& p) {
            return eventually([&] {
                return outputOf("xdotool getactivewindow getwindowpid 2>/dev/null") == std::to_string(p.pid) + "\n";
            });
        };
        mira.hand.type("a");
        Driver(inFront.pid).type("b");
        ASSERT_TRUE(isActive(inFront));
        EXPECT_EQ(Program(home, {}).status(), 0);
        EXPECT_TRUE(isActive(mira.client));
    }
    screen.end();
    waitpid(desk, nullptr, 0);
}

TEST_F(Start, GreetsTheServiceAndEndsWhenItsWindowIsClosed) {
    Program client(home, here());
    Pkt hello = service.waitFor("hello").packet;
    EXPECT_EQ(hello.g("client"), "Quorvel/2.0");
    EXPECT_EQ(hello.g("ver"), "44");
    Driver hand(client.pid);
    ASSERT_TRUE(hand.open());
    hand.close();
    EXPECT_EQ(client.status(), 0);
}

TEST_F(Start, EndsImmediatelyWhileWaitingForTheService) {
    service.silence(true); // it connects, and the service does not answer
    Program connecting(home, here());
    ASSERT_TRUE(Driver(connecting.pid).open());
    connecting.stop();
    EXPECT_EQ(connecting.status(), 0);

    service.silence(false);
    Program greeted(home, here());
    ASSERT_EQ(service.waitFor("hello").packet.type, "hello");
    greeted.stop();
    EXPECT_EQ(greeted.status(), 0);
}

TEST_F(Start, EndsCleanlyWhenItsScreenDisappears) { // at a log-out
    Screen screen;
    Program client(home, here());
    ASSERT_EQ(service.waitFor("hello").packet.type, "hello");
    screen.end();
    EXPECT_EQ(client.status(), 0);
}

TEST_F(Start, ShowsAnotherTipEachTime) {
    home.signIn(service, service.addUser("mira"));
    service.delay("resume", 60000);
    home.write("tip.txt", "5");
    for (const char* tip : {"Server owners can hide their crown", "Right-click a person"}) {
        Person mira(home, here());
        EXPECT_TRUE(mira.sees(std::string("Did you know? ") + tip, 6000))
            << mira.allTexts(); // the next tip comes after 7 s
        mira.client.stop();
        EXPECT_EQ(mira.client.status(), 0);
    }
}

TEST_F(Start, TwoSimultaneousStartsOpenOneWindow) { // a double click in a panel
    service.silence(true);
    Program one(home, here()), other(home, here());
    EXPECT_TRUE(eventually([&] { return one.status(0) == 0 || other.status(0) == 0; }, 15000));
    EXPECT_NE(one.status(0), other.status(0));
}

// The link is clicked before the first client has signed in, so it has to wait.
TEST_F(Start, ASecondStartPassesItsInviteToTheFirst) {
    Standin::Id uid = service.addUser("mira");
    service.addServer("Harbour", uid);
    home.signIn(service, uid);
    service.delay("resume", 500);
    Program first(home, here());
    ASSERT_EQ(service.waitFor("resume").packet.type, "resume");
    Program second(home, {"quorvel://invite/Ab3dE9"});
    EXPECT_EQ(second.status(), 0);
    EXPECT_EQ(service.waitFor("invite_info").packet.g("code"), "Ab3dE9");
    first.stop();
    EXPECT_EQ(first.status(), 0);
}

// On another screen of the same user, such as a remote desktop.
TEST_F(Start, MovesToAnotherScreenIfTheUserAgrees) {
    home.signIn(service, service.addUser("mira"));
    Person first(home, here());
    ASSERT_TRUE(first.sees("mira"));
    Screen another;
    Folder programs; // contains the script that answers in place of a real dialog
    const Variable path("PATH", (programs.path + ":" + getenv("PATH")).c_str());
    programs.write("zenity", "#!/bin/sh\necho \"$@\" >'" + programs / "asked" + "'; exit 1", 0755);
    EXPECT_EQ(Program(home, here()).status(), 0);
    EXPECT_NE(programs.read("asked").find("Quorvel is open on your other screen, " + another.before),
              std::string::npos);
    EXPECT_EQ(first.client.status(0), -1);

    programs.write("zenity", "#!/bin/sh\nexit 0", 0755);
    Program second(home, here());
    EXPECT_EQ(first.client.status(), 0);
    EXPECT_TRUE(Driver(second.pid).open());
}

// While signed in, closing the window only minimises it. Closing it again while it is minimised ends the program.
TEST_F(Start, HidesWhenItIsClosedAndComesBackWhenItIsStartedAgain) {
    Standin::Id uid = service.addUser("mira");
    service.addServer("Harbour", uid);
    home.signIn(service, uid);
    Person mira(home, here());
    ASSERT_TRUE(mira.sees("Harbour"));
    mira.hand.close();
    ASSERT_TRUE(eventually([&] { return !mira.hand.open(); }));
    EXPECT_EQ(mira.client.status(300), -1);

    EXPECT_EQ(Program(home, {}).status(), 0);
    EXPECT_TRUE(eventually([&] { return mira.hand.open(); }));

    mira.hand.close();
    ASSERT_TRUE(eventually([&] { return !mira.hand.open(); }));
    int status = -1; // while the window is still being hidden, another close counts as part of a double click
    eventually([&] {
        mira.hand.close();
        return (status = mira.client.status(500)) != -1;
    });
    EXPECT_EQ(status, 0);
}

TEST_F(Start, EndsAtTheSecondCloseOnDesktopsThatDoNotMinimise) {
    Standin::Id uid = service.addUser("mira");
    service.addServer("Harbour", uid);
    home.signIn(service, uid);
    Screen screen;
    Person mira(home, here());
    ASSERT_TRUE(mira.sees("Harbour"));
    mira.hand.close();
    EXPECT_EQ(mira.client.status(600), -1);
    int status = -1; // a busy client takes two closes for a double click
    eventually([&] { return mira.hand.close(), (status = mira.client.status(500)) != -1; }, 20000);
    EXPECT_EQ(status, 0);
}

TEST_F(Start, SaysThatItNeedsX11) {
    const std::string said = outputOf("env -u DISPLAY WAYLAND_DISPLAY=wayland-0 HOME='" + home.path +
                                      "' XDG_RUNTIME_DIR='" + home.path + "' timeout 60 '" QV_CLIENT "' 2>&1; echo $?");
    EXPECT_EQ(said, "Quorvel can't open its window: it needs X11 or Xwayland, and found neither.\n1\n");
}

TEST_F(Start, FollowsTheDesktopsScaleAndFitsTheScreen) {
    Screen screen("2400x1000x24");
    outputOf("xprop -root -f RESOURCE_MANAGER 8s -set RESOURCE_MANAGER 'Xft.antialias: 1\nXft.dpi:\t168'");
    Program client(home, here());
    Driver hand(client.pid);
    EXPECT_EQ(hand.width(), 1320 * 168 / 96);
    EXPECT_LT(hand.height(), 1000); // though the smallest window would be 1120 high
    const std::string icon = outputOf("xprop -id $(xdotool search --onlyvisible --class quorvel) 32c _NET_WM_ICON");
    EXPECT_TRUE(icon.starts_with("_NET_WM_ICON(CARDINAL) = 64, 64, 0, ")) << icon.substr(0, 80);
}

// Otherwise the text would shrink with the window, and be smaller than at a scale that fits.
TEST_F(Start, ItsWindowFillsASmallScreenIfTheTextIsLarge) {
    for (const char* scale : {"1", "2"}) {
        const Variable asked("QUORVEL_SCALE", scale);
        Program client(home, here());
        Driver hand(client.pid);
        const bool fills = *scale == '2'; // the screen has 1600 x 1000 pixels
        EXPECT_TRUE(eventually([&] { return (hand.width() == 1600) == fills && hand.width() > 0; })) << scale;
    }
}

TEST_F(Start, RunsAsTheWorkerOfAScreenShare) {
    const std::vector<std::string> area = {"0", "0", "640", "480", "480", "10", "0"};
    std::vector<std::string> probe = {"--probe-share"}, worker = {"--share-worker"};
    probe.insert(probe.end(), area.begin(), area.end());
    worker.insert(worker.end(), area.begin(), area.end());
    EXPECT_EQ(Program(home, probe).status(), 3);

    // The worker runs beside a client until its input ends. Only packets may appear in its output.
    Program client(home, here());
    ASSERT_EQ(service.waitFor("hello").packet.type, "hello");
    Program share(home, worker);
    EXPECT_EQ(share.status(300), -1);
    close(std::exchange(share.input, -1));
    EXPECT_EQ(share.status(), 0);
}
