// The sample program on a virtual display, used like by a user: through the real screen, mouse and keyboard.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>

#include "driver/driver.h"
#include "driver/otherdesk.h"

extern char** environ;

namespace {
struct Sample : testing::Test {
    static constexpr int LOCK = 9; // number of a file that the program inherits when it is started
    int pid = -1, status = -1, out = -1;
    std::string told, before; // output that is still unread, and the part before the last expected line

    void SetUp() override {
        int ends[2];
        ASSERT_EQ(pipe2(ends, O_CLOEXEC), 0);
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        for (int inherited : {1, LOCK}) posix_spawn_file_actions_adddup2(&actions, ends[1], inherited);
        char* arguments[] = {const_cast<char*>(QV_SAMPLE), nullptr};
        const int failed = posix_spawn(&pid, QV_SAMPLE, &actions, nullptr, arguments, environ);
        if (failed) pid = -1;
        ASSERT_EQ(failed, 0) << QV_SAMPLE << " can't be started";
        posix_spawn_file_actions_destroy(&actions);
        close(ends[1]);
        out = ends[0];
        fcntl(out, F_SETFL, O_NONBLOCK);
    }
    void TearDown() override {
        if (pid > 0 && !ended()) { // -1 would mean every process
            kill(pid, SIGKILL);
            waitpid(pid, nullptr, 0);
        }
        close(out);
    }
    bool ended() { return status >= 0 || waitpid(pid, &status, WNOHANG) == pid; }

    // Waits until the program has printed this line, and removes all output up to it.
    testing::AssertionResult tells(const std::string& line) {
        size_t at = std::string::npos;
        const bool came = eventually([&] {
            char chunk[4096];
            for (ssize_t n; (n = read(out, chunk, sizeof chunk)) > 0;) told.append(chunk, size_t(n));
            return (at = told.find(line + "\n")) != std::string::npos;
        });
        if (!came) return testing::AssertionFailure() << "no \"" << line << "\" in:\n" << told;
        before = told.substr(0, at);
        told.erase(0, at + line.size() + 1);
        return testing::AssertionSuccess();
    }
};
} // namespace

TEST_F(Sample, ReactsToMouseAndKeyboard) {
    Driver hand(pid);
    ASSERT_TRUE(hand.open());
    ASSERT_TRUE(tells("active"));
    Sleep(500); // over SDL 3 a new window moves once more, by the width of its frame

    hand.click(500, 400);
    EXPECT_TRUE(tells("click 500 400"));
    hand.doubleClick(450, 410);
    EXPECT_TRUE(tells("double 450 410"));
    hand.scroll(450, 410, -1);
    EXPECT_TRUE(tells("wheel -120"));

    hand.type("Aé€\U0001F600");
    for (const char* c : {"A", "é", "€", "\U0001F600"}) EXPECT_TRUE(tells(std::string("char ") + c));
    hand.press("dead_acute");
    hand.press("o");
    EXPECT_TRUE(tells("char ó"));
    // A letter that can't take the accent is typed after the accent. Backspace removes an unfinished accent alone.
    for (const char* key :
         {"dead_circumflex", "k", "dead_diaeresis", "BackSpace", "dead_circumflex", "dead_acute", "a"})
        hand.press(key);
    EXPECT_TRUE(tells("char ^"));
    EXPECT_TRUE(tells("char k"));
    EXPECT_TRUE(tells("char ấ"));
    EXPECT_EQ(before.find("char"), std::string::npos);
    hand.press("ctrl+c");
    EXPECT_TRUE(tells("char 3"));

    hand.click(200, 412);
    hand.type("Gruß, Ada\nnever a line");
    hand.press("shift+Home");
    hand.press("ctrl+c");
    hand.press("End");
    hand.press("ctrl+v");
    EXPECT_TRUE(tells("field Gruß, Adanever a lineGruß, Adanever a line"));
    hand.press("ctrl+a");
    hand.type("€");
    EXPECT_TRUE(tells("field €"));
    hand.type(" 5");

    // A menu lies exactly where it was put, takes the click, and leaves the keyboard to the window.
    hand.click(400, 200, Driver::right);
    ASSERT_TRUE(eventually([&] { return hand.pixel(402, 202) == 0x383D4A && hand.pixel(398, 198) != 0x383D4A; }));
    hand.type("m");
    EXPECT_TRUE(tells("field € 5m"));
    if (const char* folder = getenv("QV_SHOTS")) hand.save(std::string(folder) + "/sample.png"); // to look at
    hand.click(450, 260);
    EXPECT_TRUE(tells("menu 1"));
    EXPECT_EQ(told.find("inactive"), std::string::npos);
    EXPECT_TRUE(eventually([&] { return hand.pixel(402, 202) == 0x1C1F26; }));

    hand.resize(1000, 500);
    EXPECT_TRUE(tells("size 1000 500"));
    EXPECT_TRUE(eventually([&] { return hand.pixel(990, 30) == 0x2A2E38; })); // the new part is painted

    hand.close();
    EXPECT_TRUE(tells("close 0"));
    EXPECT_TRUE(eventually([&] { return ended(); }));
    EXPECT_EQ(status, 0);
}

namespace {
struct DeepSample : Sample {
    OtherDesk desk{30};
    void SetUp() override {
        desk.there([this] { Sample::SetUp(); });
    }
};
} // namespace

TEST_F(DeepSample, IsPaintedWith10BitsPerColour) {
    auto hand = desk.there([this] { return std::make_unique<Driver>(pid); });
    ASSERT_TRUE(tells("active"));
    EXPECT_TRUE(eventually([&] { return hand->pixel(700, 30) == 0x2A2E38 && hand->pixel(700, 100) == 0x1C1F26; }));
    hand->click(400, 200, Driver::right);
    EXPECT_TRUE(eventually([&] { return hand->pixel(402, 202) == 0x383D4A; }));
    // There is no window manager here. Then SDL gives the keyboard to each menu, and the owner would close the menu.
    EXPECT_TRUE(hand->hasKeyboard());
    hand->click(450, 260);
    EXPECT_TRUE(tells("menu 1"));
    EXPECT_EQ(before.find("inactive"), std::string::npos);
}

TEST_F(Sample, HidesItsPictureFromOtherAccounts) {
    ASSERT_TRUE(tells("active"));
    const auto sharedAs = [this] { // the modes of its shared memory
        std::ifstream all("/proc/sysvipc/shm");
        std::string line, modes;
        std::getline(all, line);
        for (long key, id, mode, size, maker; all >> key >> id >> std::oct >> mode >> std::dec >> size >> maker;
             std::getline(all, line))
            if (maker == pid) modes += mode & 077 ? "open " : "own ";
        return modes;
    };
    EXPECT_TRUE(eventually([&] { return !sharedAs().empty(); }));
    EXPECT_EQ(sharedAs().find("open"), std::string::npos);
}

TEST_F(Sample, DoesNotPassInheritedFilesToItsChildren) {
    ASSERT_TRUE(tells("active"));
    std::ifstream state("/proc/" + std::to_string(pid) + "/fdinfo/" + std::to_string(LOCK));
    int flags = 0;
    for (std::string word; state >> word;)
        if (word == "flags:") state >> std::oct >> flags;
    EXPECT_TRUE(flags & O_CLOEXEC);
}

// Logging out of the desktop ends the program, even if closing its window would only hide it.
TEST_F(Sample, ASignalEndsTheProgram) {
    Driver hand(pid);
    ASSERT_TRUE(tells("active"));
    kill(pid, SIGTERM);
    EXPECT_TRUE(tells("close 1"));
    EXPECT_TRUE(eventually([&] { return ended(); }));
}
