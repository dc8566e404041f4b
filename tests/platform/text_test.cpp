// Text conversion, small text functions, and the environment as the client sees it.
#include "support.h"

#include <sys/wait.h>
#include <unistd.h>

#include <clocale>

#include "platform/internal.h"
#include "platform/reading.h"

using std::string;
using std::wstring;

TEST(Text, ConversionIsReversibleAndGivesByteOffsets) {
    const wstring text = L"A\u20AC\U0001F600";
    EXPECT_EQ(qv::utf8(text), "A\xE2\x82\xAC\xF0\x9F\x98\x80");
    EXPECT_EQ(qv::wide(qv::utf8(text)), text);
    // The characters take 1, 3 and 4 bytes, so they begin at 0, 1 and 4, and the last entry, 8, is
    // the end of the text. There is always one entry more than characters, even for an empty text.
    EXPECT_EQ(qv::byteOffsets(text.data(), text.size()), (std::vector<int>{0, 1, 4, 8}));
    EXPECT_EQ(qv::byteOffsets(L"", 0), std::vector<int>{0});
}

TEST(Text, InvalidCharactersAreReplaced) {
    // Two halves of a surrogate pair in a row become one character of four bytes. Alone, each half
    // is replaced, like the values above 0x10FFFF in the loop.
    const wstring pair = {wchar_t(0xD83D), wchar_t(0xDE00)};
    EXPECT_EQ(qv::utf8(pair), "\xF0\x9F\x98\x80");
    for (wchar_t c : {wchar_t(0xD83D), wchar_t(0xDE00), wchar_t(0x110000), wchar_t(-1)})
        EXPECT_EQ(qv::u8(&c, 1), "\xEF\xBF\xBD") << std::hex << uint32_t(c);
}

TEST(Text, InvalidBytesAreReplaced) {
    const struct {
        string bytes;
        wstring text;
    } cases[] = {
        {"\xC3(", L"\uFFFD("}, // the byte after the broken lead byte is kept
        {"\x80", L"\uFFFD"},
        {"\xF8z", L"\uFFFDz"},
        {"\xE2\x82", L"\uFFFD\uFFFD"}, // truncated at the end
        {"\xC0\xAF", L"/"},
        {"\xED\xA0\x80", wstring(1, wchar_t(0xD800))},
    };
    // The bytes are printed as escapes, since they are no valid text for a message.
    for (const auto& c : cases) EXPECT_EQ(qv::wide(c.bytes), c.text) << testing::PrintToString(c.bytes);
}

TEST(Text, ComparisonsIgnoreTheCaseOfAnyLetter) {
    // A program starts in the "C" locale, where the library need not know the case of letters
    // outside ASCII. The setting holds for the whole process and stays after this test.
    setlocale(LC_CTYPE, "C.UTF-8");
    EXPECT_EQ(_wcsicmp(L"abc", L"ABD"), -1);
    EXPECT_EQ(lstrcmpiW(L"\u00C4b", L"\u00E4B"), 0);
    EXPECT_EQ(_wcsicmp(L"abc", L"AB"), 1);
    // The count of 3 ends the comparison before X and y, which differ.
    EXPECT_EQ(_wcsnicmp(L"abcX", L"ABCy", 3), 0);
    wchar_t text[] = L"stra\u00E9";
    CharUpperBuffW(text, 5);
    EXPECT_STREQ(text, L"STRA\u00C9");
}

TEST(Text, IsSearchedWithoutCaseAndAccents) {
    // Both sides go through searched(), so the test demands that they become equal but not what
    // they become. The second column is what a user might type to find the first.
    const wchar_t* const SAME[][2] = {
        {L"Zoë", L"zoe"},          {L"أحمد", L"احمد"}, {L"Đào", L"dao"},           {L"İIıi", L"iiii"},
        {L"Ｍｉｒａ４", L"mira4"}, {L"מִרְיָם", L"מרים"}, {L"Ñandú", L"n\u0303andu"}, {L"한글", L"한글"},
    };
    for (const auto& [name, typed] : SAME) EXPECT_EQ(qv::searched(name), qv::searched(typed)) << qv::utf8(name);
    // Unicode can split this letter into the other one and a combining mark, so simply dropping
    // all marks would make the two equal.
    EXPECT_NE(qv::searched(L"が"), qv::searched(L"か")) << "other letters, not accents";
}

TEST(Text, ALineWithoutLettersBeginsLikeTheOneBefore) {
    const wstring text = L"1\nשלום\n2\nabc\n3";
    // Gives one sign for each line, taken from its first character: < for a line that runs to the
    // left, > for the others.
    const auto sides = [&](bool together) {
        const std::vector<qv::Sign> signs = qv::signsOf(text, false, together);
        string all;
        for (size_t i = 0; i < text.size(); i++)
            if (!i || text[i - 1] == L'\n') all += signs[i].leftward ? '<' : '>';
        return all;
    };
    // The "2" follows a Hebrew line and turns leftward with it, and the "3" follows "abc". The "1"
    // has no line before it. Without `together`, the "2" goes back to the right.
    EXPECT_EQ(sides(true), "><<>>");
    EXPECT_EQ(sides(false), "><>>>");
}

TEST(Rect, TouchingRectanglesDoNotIntersect) {
    // `out` starts with other values, so that the test notices if a failed intersection doesn't
    // clear it.
    RECT a = {0, 0, 10, 10}, out = {1, 2, 3, 4};
    const RECT b = {10, 0, 20, 10}, c = {5, -5, 20, 5};
    EXPECT_FALSE(IntersectRect(&out, &a, &b));
    EXPECT_TRUE(EqualRect(&out, std::array<RECT, 1>{}.data()));
    // The larger left and top are 5 and 0, the smaller right and bottom 10 and 5. If the function
    // wrote to its result before it had read both arguments, these numbers would be wrong.
    EXPECT_TRUE(IntersectRect(&a, &a, &c)); // the result may be one of the arguments
    const RECT both = {5, 0, 10, 5};
    EXPECT_TRUE(EqualRect(&a, &both));
    EXPECT_TRUE(PtInRect(&both, POINT{5, 0}));
    // Right and bottom edges don't belong to a rectangle, so x = 10 is outside. That is also why
    // `a` and `b` above merely touch.
    EXPECT_FALSE(PtInRect(&both, POINT{10, 0}));
}

TEST(Places, BackslashesSeparateFolders) {
    EXPECT_EQ(qv::path(L"D:\\Users\\x"), "D:/Users/x");
    EXPECT_EQ(qv::fileOf(L"\\\\server\\share"), "//server/share");
}

TEST(Places, DataFoldersFollowTheEnvironment) {
    Variable home("HOME", "/Users/tovi");
    EXPECT_EQ(qv::dataDir(), "/Users/tovi/Library/Application Support");
    // QUORVEL_HOME wins over HOME while both are set.
    Variable own("QUORVEL_HOME", "/srv/demo");
    EXPECT_EQ(qv::dataDir(), "/srv/demo/Library/Application Support");
    EXPECT_EQ(qv::configDir(), "/srv/demo/.config");
}

TEST(Places, TheCountryComesFromTheLocale) {
    // LC_ALL is set but names no country, so the search must go on to LANG. LC_MESSAGES is removed
    // to keep the settings of the machine out of the test.
    Variable all("LC_ALL", "POSIX"), messages("LC_MESSAGES", nullptr), lang("LANG", "de_DE.UTF-8");
    EXPECT_EQ(qv::systemCountry(), "DE");
    lang.set("en_us");
    EXPECT_EQ(qv::systemCountry(), "");
}

TEST(Places, TheProgramKnowsItsPath) {
    EXPECT_EQ(qv::program(), std::filesystem::read_symlink("/proc/self/exe").string());
    // The name of this test program is part of the expectation and must change along with it.
    EXPECT_EQ(qv::exeDir() + "/test_platform", qv::program());
}

TEST(Places, ThePrivateFolderIsDeletedAtTheEnd) {
    const string dir = qv::tempDir();
    EXPECT_EQ(modeOf(dir), 0700);
    EXPECT_EQ(qv::tempDir(), dir);
    // If somebody deletes the folder meanwhile, there is a new one with another name.
    rmdir(dir.c_str());
    EXPECT_NE(qv::tempDir(), dir);
    EXPECT_TRUE(std::filesystem::is_directory(qv::tempDir()));

    // Looks like the folder of a process that was killed, and isn't empty, so removing it takes
    // more than rmdir().
    const string left = std::filesystem::path(dir).parent_path() / "quorvel-files-killed";
    std::filesystem::create_directories(left + "/picture-1");
    qv::clearOldTempDirs();
    EXPECT_FALSE(std::filesystem::exists(left));
    EXPECT_TRUE(std::filesystem::is_directory(qv::tempDir())) << "this folder is in use";

    int status = -1, out[2];
    ASSERT_EQ(pipe(out), 0);
    const pid_t child = fork();
    if (!child) {
        const string own = qv::tempDir() + "/deep";
        std::filesystem::create_directory(own);
        if (write(out[1], own.data(), own.size()) < 0) _exit(9);
        // exit() runs the exit handlers and the destructors of static objects, which _exit() would
        // skip. The folder must be gone after that, including the one created inside it.
        exit(0);
    }
    waitpid(child, &status, 0);
    // The zeros end the name, as read() adds none and gets at most 499 bytes.
    char name[500] = {};
    ASSERT_GT(read(out[0], name, sizeof name - 1), 0);
    EXPECT_FALSE(std::filesystem::exists(name));
}
