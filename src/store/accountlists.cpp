#include "store/accountlists.h"

#include "base/diskwork.h"
#include "base/text.h"
#include "platform/platform.h"
#include "store/prefs.h"

// Returns the preferences that each account has for itself, in one line of "key=value", as they are in accounts.txt.
static std::string listsIn(const Prefs& p) {
    std::string all;
    for (const std::string& line : splitOn(prefsText(p), '\n'))
        for (const char* key :
             {"mchans=", "mguilds=", "dmmode=", "dmpeople=", "srvmode=", "srvlist=", "gmprev=", "game="})
            if (line.starts_with(key)) all += ";" + line;
    return all;
}

// `text` is a line of accounts.txt. An account that is new here has none, and gets the defaults.
static void useLists(std::string text) {
    std::ranges::replace(text, ';', '\n');
    Prefs stored;
    readPrefs(text, stored);
    g_prefs.mchans = stored.mchans;
    g_prefs.mguilds = stored.mguilds;
    g_prefs.dmmode = stored.dmmode;
    g_prefs.dmpeople = stored.dmpeople;
    g_prefs.srvmode = stored.srvmode;
    g_prefs.srvlist = stored.srvlist;
    g_prefs.gmprev = stored.gmprev;
    g_prefs.game = stored.game;
    savePrefs();
}

// accounts.txt begins with the id of the account that owns the lists in g_prefs; without it, the next one to sign in.
void usePrefsOf(long long uid) {
    static const std::wstring file = appDir() + L"\\accounts.txt";
    static std::vector<std::string> lines;
    std::string myLists, text;
    if (lines.empty() && !readFile(file, text) && errno != ENOENT) return; // unreadable: try again at the next sign-in
    if (lines.empty()) lines = splitOn(text, '\n');
    const long long previous = lines.empty() ? 0 : toI(lines[0]);
    if (previous == uid) return;
    text = std::to_string(uid) + "\n";
    for (size_t i = 1; i < lines.size(); i++) {
        const long long owner = toI(lines[i]);
        if (owner == uid) myLists = lines[i];
        else if (owner && owner != previous) text += lines[i] + "\n";
    }
    if (previous) {
        text += std::to_string(previous) + listsIn(g_prefs) + "\n";
        useLists(myLists);
    }
    lines = splitOn(text, '\n');
    onDisk([text] { return writeFile(file, text); });
}
