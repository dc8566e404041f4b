#include "store/accountlists.h"

#include "base/diskwork.h"
#include "base/text.h"
#include "platform/platform.h"
#include "store/prefs.h"

// Lines of settings.ini; of the other accounts they stand in a file of their own, a line each.
static std::string listsIn(const Prefs& p) {
    std::string all;
    for (const std::string& line : splitOn(prefsText(p), '\n'))
        for (const char* key :
             {"mchans=", "mguilds=", "dmmode=", "dmpeople=", "srvmode=", "srvlist=", "gmprev=", "game="})
            if (line.starts_with(key)) all += ";" + line;
    return all;
}

static void takeLists(std::string text) {
    std::ranges::replace(text, ';', '\n');
    Prefs theirs;
    readPrefs(text, theirs);
    g_prefs.mchans = theirs.mchans;
    g_prefs.mguilds = theirs.mguilds;
    g_prefs.dmmode = theirs.dmmode;
    g_prefs.dmpeople = theirs.dmpeople;
    g_prefs.srvmode = theirs.srvmode;
    g_prefs.srvlist = theirs.srvlist;
    g_prefs.gmprev = theirs.gmprev;
    g_prefs.game = theirs.game;
    savePrefs();
}

// The file begins with the account whose lists the preferences hold. Without one they are those of whoever comes first.
void usePrefsOf(long long uid) {
    static const std::wstring file = appDir() + L"\\accounts.txt";
    static std::vector<std::string> lines;
    std::string mine, text;
    if (lines.empty() && !readFile(file, text) && errno != ENOENT) return; // the next sign-in may find it
    if (lines.empty()) lines = splitOn(text, '\n');
    const long long before = lines.empty() ? 0 : toI(lines[0]);
    if (before == uid) return;
    text = std::to_string(uid) + "\n";
    for (size_t i = 1; i < lines.size(); i++) {
        const long long owner = toI(lines[i]);
        if (owner == uid) mine = lines[i];
        else if (owner && owner != before) text += lines[i] + "\n";
    }
    if (before) {
        text += std::to_string(before) + listsIn(g_prefs) + "\n";
        takeLists(mine);
    }
    lines = splitOn(text, '\n');
    onDisk([text] { return writeFile(file, text); });
}
