// Files, folders and searches.
#include "support.h"

#include <sys/time.h>
#include <unistd.h>

#include "fulldisk.h"
#include "platform/internal.h"
#include "platform/newfile.h"

using std::string;
using std::wstring;

namespace {
struct Files : testing::Test {
    Folder folder;
    wstring at(const string& name) const { return qv::wide(folder / name); }
    // Collects the names in a set, so the order in which the search delivers them doesn't matter.
    // If nothing matches, the set is empty and GetLastError() still tells why the search failed,
    // which the last test relies on.
    std::set<wstring> found(const string& mask) const {
        std::set<wstring> names;
        WIN32_FIND_DATAW data;
        HANDLE search = FindFirstFileW(at(mask).c_str(), &data);
        if (search == INVALID_HANDLE_VALUE) return names;
        do names.insert(data.cFileName);
        while (FindNextFileW(search, &data));
        EXPECT_FALSE(CloseHandle(search)); // a search needs another function to close it
        FindClose(search);
        return names;
    }
};
} // namespace

// Opening an existing file to append keeps its mode, but opening it to overwrite narrows the mode
// to that of a new file.
TEST_F(Files, OnlyTheOwnerCanReadWrittenFiles) {
    folder.write("old", "before");
    FILE* f = _wfopen(at("old").c_str(), L"ab");
    fputs(" and after", f);
    fclose(f);
    EXPECT_EQ(folder.read("old"), "before and after");
    EXPECT_EQ(modeOf(folder / "old"), 0644);
    // "old" exists with a longer text and mode 0644, "new" doesn't exist yet. The mode is read
    // before anything is written, so it has to be narrow from the opening on.
    for (const char* name : {"old", "new"}) {
        f = _wfopen(at(name).c_str(), L"wb");
        ASSERT_TRUE(f);
        EXPECT_EQ(modeOf(folder / name), 0600);
        fputs("x", f);
        fclose(f);
        EXPECT_EQ(folder.read(name), "x");
    }
    f = _wfopen(at("new").c_str(), L"w+");
    fputs("abc", f);
    // C allows reading after writing on the same stream only after a flush or a repositioning.
    rewind(f);
    EXPECT_EQ(fgetc(f), 'a');
    fclose(f);
    EXPECT_EQ(_wfopen(at("no\\such").c_str(), L"wb"), nullptr);
}

TEST_F(Files, PipesAreReadAndWrittenThroughHandles) {
    HANDLE read, write;
    ASSERT_TRUE(CreatePipe(&read, &write, nullptr, 0));
    DWORD n = 0;
    EXPECT_TRUE(WriteFile(write, "hello", 5, &n, nullptr));
    EXPECT_EQ(n, 5u);
    // Without a writer, an empty pipe means the end; otherwise the last read below would wait for
    // more. What was written before stays readable.
    EXPECT_TRUE(CloseHandle(write));
    char buffer[10] = {};
    EXPECT_TRUE(ReadFile(read, buffer, 10, &n, nullptr));
    EXPECT_STREQ(buffer, "hello");
    // Reading nothing succeeds even at the end of the pipe, while asking for ten bytes there fails
    // and sets n to 0.
    EXPECT_TRUE(ReadFile(read, buffer, 0, &n, nullptr));
    EXPECT_FALSE(ReadFile(read, buffer, 10, &n, nullptr));
    EXPECT_EQ(n, 0u);
    EXPECT_FALSE(WriteFile(read, "x", 1, &n, nullptr));
    CloseHandle(read);
    EXPECT_FALSE(CloseHandle(nullptr));
    EXPECT_FALSE(CloseHandle(INVALID_HANDLE_VALUE));
}

TEST_F(Files, FullDiskIsReported) {
    qv::NewFile file(at("a"));
    {
        FullDisk none(0);
        EXPECT_FALSE(file.write("x"));
    }
    // The limit is already lifted, yet finish() has to remember the failed write and leave nothing
    // under the final name.
    EXPECT_FALSE(file.finish());
    EXPECT_EQ(modeOf(folder / "a"), -1);
}

TEST_F(Files, CreatingAFolderCreatesItsParents) {
    EXPECT_TRUE(CreateDirectoryW(at("a\\b\\c\\").c_str(), nullptr));
    EXPECT_EQ(modeOf(folder / "a/b/c"), 0700);
    EXPECT_FALSE(CreateDirectoryW(at("a\\b").c_str(), nullptr));
    EXPECT_EQ(GetLastError(), DWORD(ERROR_ALREADY_EXISTS));
    folder.write("file", "");
    EXPECT_FALSE(CreateDirectoryW(at("file\\x").c_str(), nullptr));
    EXPECT_EQ(GetLastError(), 3u);
}

TEST_F(Files, FilesAreMovedAndDeletedButFoldersAreKept) {
    folder.write("a", "1");
    folder.write("b", "2");
    // "b" exists and is replaced, although the flags are 0.
    EXPECT_TRUE(MoveFileExW(at("a").c_str(), at("b").c_str(), 0));
    EXPECT_EQ(folder.read("b"), "1");
    EXPECT_FALSE(MoveFileExW(at("a").c_str(), at("b").c_str(), 0));
    // A deletion requested for the next start happens at once, as the failing DeleteFileW shows.
    EXPECT_TRUE(MoveFileExW(at("b").c_str(), nullptr, MOVEFILE_DELAY_UNTIL_REBOOT));
    EXPECT_FALSE(DeleteFileW(at("b").c_str()));
    EXPECT_EQ(GetLastError(), DWORD(ERROR_FILE_NOT_FOUND));
    EXPECT_FALSE(DeleteFileW(qv::wide(folder.path).c_str()));
    EXPECT_EQ(GetLastError(), 5u);
}

TEST_F(Files, AttributesGiveKindSizeAndTime) {
    EXPECT_EQ(GetFileAttributesW(at("").c_str()), DWORD(FILE_ATTRIBUTE_DIRECTORY));
    EXPECT_EQ(GetFileAttributesW(at("none").c_str()), DWORD(INVALID_FILE_ATTRIBUTES));
    folder.write("big", "");
    // Enlarges the file without writing data: 5 GiB is 0x140000000, so the high half is 1 and the
    // low half 0x40000000.
    ASSERT_EQ(truncate((folder / "big").c_str(), 5LL << 30), 0);
    const timeval epoch[2] = {{0, 0}, {0, 0}};
    utimes((folder / "big").c_str(), epoch);
    WIN32_FILE_ATTRIBUTE_DATA data;
    ASSERT_TRUE(GetFileAttributesExW(at("big").c_str(), GetFileExInfoStandard, &data));
    EXPECT_EQ(data.nFileSizeHigh, 1u);
    EXPECT_EQ(data.nFileSizeLow, 0x40000000u);
    // FILETIME counts steps of 100 ns from 1601. 1970 began 11644473600 s later, and times
    // 10,000,000 that is the expected number.
    EXPECT_EQ(uint64_t(data.ftLastWriteTime.dwHighDateTime) << 32 | data.ftLastWriteTime.dwLowDateTime,
              116444736000000000u);
}

TEST_F(Files, SearchesFindWhatMatchesTheMask) {
    for (const char* name : {"README", ".hidden", "Figtree.ttf", "notes.txt"}) folder.write(name, "12345");
    EXPECT_EQ(symlink("nowhere", (folder / "dangling").c_str()), 0);
    std::filesystem::create_directory(folder / "sub.ttf");
    // The dangling link is left out, and so are "." and "..", but a folder is found like a file.
    EXPECT_EQ(found("*"), (std::set<wstring>{L"README", L".hidden", L"Figtree.ttf", L"notes.txt", L"sub.ttf"}));
    // README has no dot, so this mask leaves it out, unlike on Windows.
    EXPECT_EQ(found("*.*"), (std::set<wstring>{L".hidden", L"Figtree.ttf", L"notes.txt", L"sub.ttf"}));
    EXPECT_EQ(found("*.TTF"), (std::set<wstring>{L"Figtree.ttf", L"sub.ttf"}));
    EXPECT_TRUE(found("*.png").empty());
    EXPECT_EQ(GetLastError(), DWORD(ERROR_FILE_NOT_FOUND));
    WIN32_FIND_DATAW data;
    // A mask without wildcards also ignores case: this finds README with its five bytes.
    HANDLE one = FindFirstFileW(at("readme").c_str(), &data);
    EXPECT_EQ(data.nFileSizeLow, 5u);
    EXPECT_EQ(data.dwFileAttributes, DWORD(FILE_ATTRIBUTE_NORMAL));
    FindClose(one);
    one = FindFirstFileW(L"/tm?", &data); // a folder directly under the root
    ASSERT_NE(one, INVALID_HANDLE_VALUE);
    EXPECT_STREQ(data.cFileName, L"tmp");
    FindClose(one);
}
