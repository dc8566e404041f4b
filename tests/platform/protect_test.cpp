// Data that only this user can read again.
#include "support.h"

#include "platform/internal.h"

using std::string;

namespace {
// The order of the members matters: config and key are built from home, and on the way out the
// variable gets its old value back before the folder is deleted.
struct Protect : testing::Test {
    Folder home;
    Variable config{"XDG_CONFIG_HOME", home.path.c_str()};
    string key = home / "quorvel/user.key";
};

// Returns "!" if the block can't be read.
string readBack(const string& block) { return qv::unprotect(block).value_or("!"); }
} // namespace

TEST_F(Protect, OnlyAnUndamagedBlockCanBeRead) {
    for (const string& text : {string("secret token"), string()}) {
        const string block = qv::protect(text);
        EXPECT_TRUE(block.starts_with("QvP1"));
        EXPECT_EQ(block.find("secret"), string::npos);
        EXPECT_EQ(readBack(block), text);
        // Each byte in turn has its lowest bit flipped, and each shorter prefix is tried, from the
        // empty one at i = 0 up to all but the last byte. The empty text takes part too, as its
        // block must still differ from a damaged one.
        for (size_t i = 0; i < block.size(); i++) {
            string changed = block;
            changed[i] ^= 1;
            EXPECT_EQ(readBack(changed), "!") << i;
            EXPECT_EQ(readBack(block.substr(0, i)), "!") << i;
        }
    }
    EXPECT_NE(qv::protect("a"), qv::protect("a"));
    EXPECT_EQ(modeOf(key), 0600);
    EXPECT_EQ(modeOf(home / "quorvel"), 0700);
}

TEST_F(Protect, SimultaneousUsersShareOneKey) {
    std::vector<string> blocks(16);
    std::vector<std::thread> threads;
    // No key exists yet, so the threads compete to create it. If two of them kept different keys,
    // some blocks would be unreadable below.
    for (string& block : blocks) threads.emplace_back([&block] { block = qv::protect("x"); });
    for (std::thread& t : threads) t.join();
    for (const string& block : blocks) EXPECT_EQ(readBack(block), "x");
    size_t files = 0;
    for (const auto& entry : std::filesystem::directory_iterator(home / "quorvel")) files += entry.exists();
    EXPECT_EQ(files, 1u);
}

TEST_F(Protect, ADamagedKeyIsReplacedAtTheNextWrite) {
    // Each round ends with a write that leaves a good key for the next one. 33 makes the file
    // longer, so a key with surplus bytes is refused as well.
    for (unsigned size : {0, 31, 33}) {
        const string block = qv::protect("x");
        std::filesystem::resize_file(key, size);
        EXPECT_EQ(readBack(block), "!");
        EXPECT_EQ(std::filesystem::file_size(key), size); // reading creates no key
        EXPECT_EQ(readBack(qv::protect("y")), "y") << size;
        EXPECT_EQ(readBack(block), "!");
    }
    const string block = qv::protect("x");
    std::filesystem::remove(key);
    EXPECT_EQ(readBack(block), "!");
    EXPECT_FALSE(std::filesystem::exists(key)); // reading creates no key
    EXPECT_NE(qv::protect("x"), "");
    EXPECT_EQ(readBack(block), "!"); // there is a new key
}
