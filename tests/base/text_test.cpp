/*
 * Checks the parsing, splitting, trimming and UTF-8 helpers by input and result, then the saving
 * of files by what is left on the disk. The file tests touch process-wide state: the umask, and
 * g_duringSync, which the replaced fsync() calls. A test that changes either puts it back at its
 * end, so that later tests aren't affected.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/text.h"
#include "platform/fulldisk.h"
#include "platform/newfile.h"
#include "platform/platform.h"
#include "platform/reading.h"
#include "platform/support.h"

TEST(Text, ParsesNumbers) {
    // Blanks and a sign may lead, and parsing stops at the first other character, so "12.9" gives
    // 12. The greatest value accepted here is 1LL << 62; one more gives 0, not the nearest limit.
    const struct {
        const char* text;
        long long value;
    } cases[] = {{"", 0},
                 {"0", 0},
                 {"17", 17},
                 {" 17", 17},
                 {"+5", 5},
                 {"-3x4", -3},
                 {"abc", 0},
                 {"0x10", 0},
                 {"12.9", 12},
                 {"4611686018427387904", 1LL << 62},
                 {"4611686018427387905", 0},
                 {"-9223372036854775808", 0},
                 {"9223372036854775808", 0},
                 {"-99999999999999999999", 0}};
    for (auto& c : cases) EXPECT_EQ(toI(c.text), c.value) << c.text;
}

TEST(Text, ParsesAndFormatsListsOfIds) {
    using Ids = std::vector<long long>;
    // Empty pieces, 0 and "x" drop out, but the order and the repeated 5 stay.
    EXPECT_EQ(csvToIds("5,,7,0,x,5,"), (Ids{5, 7, 5}));
    EXPECT_EQ(csvToIds(""), Ids{});
    EXPECT_EQ(idsToCsv(std::set<long long>{3, -2, 10}), "-2,3,10");
    EXPECT_EQ(idsToCsv(std::set<long long>{}), "");
}

TEST(Text, SplitsAndTrims) {
    using Pieces = std::vector<std::string>;
    EXPECT_EQ(splitOn("a||b|", '|'), (Pieces{"a", "", "b", ""}));
    EXPECT_EQ(splitOn("", '|'), Pieces{});
    EXPECT_EQ(trim("\ta b\r\n"), "a b");
    EXPECT_EQ(trim(" \r\n"), "");
    EXPECT_EQ(trim("\u3000 \u200B\uFEFF\n"), "") << "the wide blank of Japanese keyboards, and invisible marks";
    EXPECT_EQ(trim("\u3000あ "), "\u3000あ") << "the first line of a paragraph is indented";
    EXPECT_EQ(trim("\va\v"), "\va\v");
}

TEST(Text, NamesKeepTheOrderOfTheWordsAroundThem) {
    EXPECT_EQ(tidyName("Eve!\u202E"), "Eve!");
    EXPECT_EQ(tidyName("\u2067Zo\u00EB\u2069 \u2013 \U0001F469\u200D\U0001F467"),
              "Zo\u00EB \u2013 \U0001F469\u200D\U0001F467");
    EXPECT_EQ(isolated(L"Zo\u00EB"), L"Zo\u00EB");
    // Odd levels run right to left. The Arabic name does, but it must not turn the sentence that
    // begins with it.
    const std::wstring sentence = isolated(L"\u0623\u062D\u0645\u062F") + L" is typing";
    const std::vector<qv::Sign> signs = qv::signsOf(sentence);
    EXPECT_FALSE(signs[0].leftward);
    EXPECT_EQ(signs[3].level % 2, 1);
    EXPECT_EQ(signs[sentence.size() - 1].level, 0);
}

TEST(Text, ConvertsBetweenUtf8AndWideText) {
    std::string text = "a\xC3\xBC\xF0\x9F\x91\x8D";
    EXPECT_EQ(W(text), L"a\u00FC\U0001F44D");
    EXPECT_EQ(U(W(text)), text);
    // The literal is split because \xFF would take the b as another hex digit.
    EXPECT_EQ(W("a\xFF"
                "b"),
              L"a\uFFFD"
              L"b");
}

// The old content must survive a write that fails.
TEST(Files, ReplacedWholeOrNotAtAll) {
    std::wstring dir = qv::wide(qv::tempDir()), path = dir + L"\\settings.ini";
    std::string text = "untouched";
    EXPECT_FALSE(readFile(path, text));
    EXPECT_FALSE(readFile(dir, text)); // a folder
    EXPECT_EQ(text, "untouched");

    std::string data(10000, 'x');
    // A zero byte in the middle shows up code that treats the data as a C string.
    data[5000] = '\0';
    ASSERT_TRUE(writeFile(path, data));
    ASSERT_TRUE(readFile(path, text));
    EXPECT_EQ(text, data);

    {
        FullDisk disk(100);
        EXPECT_FALSE(writeFile(path, std::string(200, 'y')));
    }
    ASSERT_TRUE(readFile(path, text));
    EXPECT_EQ(text, data);
}

TEST(Files, UserFilesHaveUsualPermissionsAndReplaceNothing) {
    Folder folder;
    const mode_t before = umask(0027);
    const auto save = [&](const std::string& name, const std::string& text, auto meanwhile) {
        qv::NewFile file(W(folder / name), qv::For::user);
        // Runs after the NewFile has been given its name and before it is written, when another
        // program could create the same file.
        meanwhile();
        EXPECT_TRUE(file.write(text) && file.finish());
        // 0666 without the bits of umask 0027 is 0640.
        EXPECT_EQ(modeOf(U(file.place())), 0640);
        return std::filesystem::path(U(file.place())).filename().string();
    };
    EXPECT_EQ(save("scan.png", "old", [] {}), "scan.png");
    EXPECT_EQ(save("scan.png", "chosen to be replaced", [] {}), "scan.png");
    const auto another = [&] { folder.write("scan.png", "has come meanwhile"); };
    EXPECT_EQ(save("scan.png", "mine", another), "scan (2).png");
    EXPECT_EQ(save("scan.png", "mine, too", another), "scan (3).png");
    EXPECT_EQ(folder.read("scan.png") + ", " + folder.read("scan (2).png"), "has come meanwhile, mine");
    umask(before);
}

static std::function<void()> g_duringSync;
extern "C" int fsync(int fd) { // replaces the library's function, to imitate a slow USB stick
    if (g_duringSync) g_duringSync();
    return fdatasync(fd);
}

TEST(Files, InterruptedSaveLosesNothing) {
    Folder folder;
    folder.write("old.png", "the old one");
    // During the sync, a new name must already show the whole content, while an existing file must
    // still have its old one.
    const std::pair<const char*, const char*> cases[] = {{"scan.png", "new"}, {"old.png", "the old one"}};
    for (const auto& [name, there] : cases) {
        g_duringSync = [&, name = name] { EXPECT_EQ(folder.read(name), there); };
        qv::NewFile file(W(folder / name), qv::For::user);
        EXPECT_TRUE(file.write("new") && file.finish());
        EXPECT_EQ(folder.read(name), "new");
    }
    // The hook refers to folder, which ends with this test.
    g_duringSync = {};
}

// The folder may be shared, and its other files may be another user's links to mine.
TEST(Files, SavingTouchesNoOtherFiles) {
    Folder folder;
    // 255 bytes is the usual limit for a name on Linux, so no ending can be added to it for a
    // temporary file.
    const std::string names[] = {"tide.txt", std::string(255, 'n')};
    folder.write("mine", "my own");
    // Opening a temporary file with such a name would follow the link and change "mine".
    for (const char* ending : {".tmp", ".new", ".unfinished"})
        std::filesystem::create_symlink("mine", folder / (names[0] + ending));
    for (const std::string& name : names) {
        EXPECT_TRUE(writeFile(W(folder / name), "a stranger's")) << name;
        EXPECT_EQ(folder.read(name), "a stranger's");
        EXPECT_EQ(modeOf(folder / name), 0600);
    }
    if (fork() == 0) { // a program that is killed while it saves
        qv::NewFile half(W(folder / "half"));
        half.write("the first half");
        // _exit() runs no destructors, so nothing gets a chance to tidy up.
        _exit(0);
    }
    wait(nullptr);
    EXPECT_EQ(folder.read("mine"), "my own");
    // "mine", three links and two saved files; the killed save leaves no entry.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 6);
}
