/*
 * Checks the text form of the settings in both directions, and how it is saved to disk. Text is
 * read into a Prefs and written again with prefsText(), so the expected values are those of the
 * next save. The last test goes through the global settings and a real file in a temporary home
 * folder, where finishPrefs() must come before the file is read.
 */
#include "store/prefs.h"

#include <gtest/gtest.h>

#include <clocale>

#include "base/text.h"
#include "platform/fulldisk.h"
#include "platform/support.h"

static std::vector<std::string> lines(const std::string& text) { return splitOn(text, '\n'); }

// Searches for the key with its "=", so that "sfx" doesn't find "sfxv". A key that isn't written
// gives "missing", which differs from a key with an empty value.
static std::string lineOf(const Prefs& p, const std::string& key) {
    for (const std::string& line : lines(prefsText(p)))
        if (line.starts_with(key + "=")) return line.substr(key.size() + 1);
    return "missing";
}

// What a hand-edited or old file contains, and what the next save writes.
TEST(Prefs, InvalidValuesAreReplaced) {
    // Lists are repaired entry by entry. In "65:2,bad,70:18" the first entry stays, the second
    // gets its default 68:3, the third loses 16 from its 18, and the absent fourth becomes 0:0.
    // For "sfx=1" the result is 1 + 32 + 64 = 97, as two more sounds are switched on.
    const struct {
        const char *text, *key, *saved;
    } cases[] = {
        {"theme=2\r\n", "theme", "2"},
        {"theme=moon", "theme", "0"},
        {" theme=2\nTheme=2", "theme", "0"}, // other keys
        {"accent=9", "accent", "4"},
        {"accent=-3", "accent", "0"},
        {"status=dnd", "status", "dnd"},
        {"status=away", "status", "online"},
        {"insens=-120", "insens", "-80.0"},
        {"insens=nan", "insens", "0.0"},
        {"invol=2.5", "invol", "2.00"},
        {"sfxvol=-1", "sfxvol", "0.00"},
        {"pttkey=0\npttkey=256\npttkey=x", "pttkey", "86"},
        {"pttkey=255", "pttkey", "255"},
        {"fps=20", "fps", "10"},
        {"fps=60", "fps", "60"},
        {"res=600", "res", "720"},
        {"sfxv=0.5,0.25", "sfxv", "0.50,0.25,1.00,1.00,1.00,1.00,1.00"},
        {"sfxv=", "sfxv", "0.00,1.00,1.00,1.00,1.00,1.00,1.00"},
        {"sfxv=1,1,1,1,1,1,1,0.5", "sfxv", "1.00,1.00,1.00,1.00,1.00,1.00,1.00"},
        {"binds=65:2,bad,70:18", "binds", "65:2,68:3,70:2,0:0"},
        {"binds=999:1,1:1,1:1,1:1,1:1", "binds", "255:1,1:1,1:1,1:1"},
        {"ctheme=16777216", "ctheme", "0"},
        {"ctheme=-5", "ctheme", "-1"},
        {"mchans=5,,7,0,x\nmchans=9", "mchans", "5,7,9"},
        {"gmprev=idle\ngmprev=", "gmprev", "idle"},
        {"indev=Front Microphone = left", "indev", "Front Microphone = left"},
        {"sfx=1", "sfx", "97"}, // a file without "sfxv" is older than some sounds, which are on
        {"sfx=1\nsfxv=1", "sfx", "1"},
        {"share=0\ngpuok=yes", "share", "2"}, // from an older format
        {"share=0\ngpuok=yes", "gpuok", ""},
        {"share=0\ngpuok=yes\nsharev=15", "share", "0"},
        {"share=0\ngpuok=yes\nsharev=15", "gpuok", "yes"},
    };
    for (const auto& c : cases) {
        Prefs p;
        readPrefs(c.text, p);
        EXPECT_EQ(lineOf(p, c.key), c.saved) << c.text;
    }
}

TEST(Prefs, AreReadAsTheyWereSaved) {
    Prefs p;
    Prefs defaults;
    readPrefs(prefsText(p), defaults);
    EXPECT_EQ(prefsText(defaults), prefsText(p));

    std::string changed = prefsText(p);
    // Each text on the left must occur in the default output: otherwise find() returns npos and
    // replace() throws. So a changed default has to be changed here, too.
    for (const auto& [from, to] :
         std::initializer_list<std::pair<const char*, const char*>>{{"theme=0", "theme=1"},
                                                                    {"tray=1", "tray=0"},
                                                                    {"insens=-50.0", "insens=-41.5"},
                                                                    {"share=2", "share=1"},
                                                                    {"mguilds=", "mguilds=-4,12"},
                                                                    {"caccent=-1", "caccent=255"},
                                                                    {"gmprev=", "gmprev=invisible"}})
        changed.replace(changed.find(from), strlen(from), to);
    // `p` still has its defaults here. Equal texts therefore prove that each changed key is both
    // read and written, and that no other line moves.
    readPrefs(changed, p);
    EXPECT_EQ(prefsText(p), changed);
}

TEST(Prefs, UseADecimalPointAndSurviveAFullDisk) {
    Folder home;
    Variable where("HOME", home.path.c_str());
    const char* const FILE = "Library/Application Support/Quorvel/settings.ini";
    // Takes the first of these languages that is installed, as they write a comma in numbers. If
    // none is, the locale stays as it was.
    for (const char* language : {"de_DE.UTF-8", "de_DE", "fr_FR.UTF-8"})
        if (setlocale(LC_NUMERIC, language)) break;
    g_prefs = {};
    savePrefs();
    finishPrefs();
    setlocale(LC_NUMERIC, "C");
    std::string saved = home.read(FILE);
    EXPECT_NE(saved.find("\ninsens=-50.0\n"), std::string::npos);

    g_prefs.theme = 1;
    {
        // finishPrefs() must come before the end of this block, so that the write happens while
        // the disk is full. The file must then still have its old content, without the new theme.
        FullDisk disk(10);
        savePrefs();
        finishPrefs();
    }
    EXPECT_EQ(home.read(FILE), saved);
    g_prefs = {};
}
