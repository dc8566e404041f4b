/*
 * Keeps g_prefs in settings.ini, as lines of the form name=value. Lines has one table for both
 * directions, which prefsText() and readPrefs() run through. savePrefs() notes a change, and
 * saveWaitingPrefs() hands the text to onDisk(), one write at a time; it must be called again
 * later, as a change that finds a write running has to wait. loadPrefs() comes first, because it
 * finds out whether the file may be overwritten, and finishPrefs() last, to store what is left.
 */
#include "store/prefs.h"

#include <charconv>

#include "base/diskwork.h"
#include "base/text.h"
#include "platform/platform.h"

Prefs g_prefs;

namespace {

constexpr int SHARE_FORMAT = 15; // in files with a lower number, "share" and "gpuok" mean something else

// Text without a number gives 0, as from_chars() then leaves `n` alone. NaN must not get out:
// std::clamp() would pass it on unchanged.
double toF(const std::string& text) {
    double n = 0;
    std::from_chars(text.data(), text.data() + text.size(), n);
    return n == n ? n : 0; // the text "nan" is no number
}

std::string fixed(double n, int decimals) { // with a decimal point in all languages
    char text[64];
    return {text, std::to_chars(text, text + sizeof text, n, std::chars_format::fixed, decimals).ptr};
}

bool isStatus(const std::string& s) { return s == "online" || s == "idle" || s == "dnd" || s == "invisible"; }

// Either writes all preferences, one per line, or reads one line. eachLine() describes the lines for both.
class Lines {
public:
    std::string written;
    int shareFormat = 0; // format number that was read

    void read(Prefs& p, const std::string& line) {
        size_t equals = line.find('=');
        if (equals == std::string::npos) return;
        // Never reset: an object that has read a line can't write any more, so each direction
        // needs its own.
        reading = true;
        key = line.substr(0, equals);
        value = trim(line.substr(equals + 1));
        eachLine(p);
    }

    // The names are those in existing files, so a renamed one loses its stored value. An unknown
    // name in a file is ignored, and a missing one leaves the value in `p` as it was.
    void eachLine(Prefs& p) {
        number("theme", p.theme, 0, 2);
        number("accent", p.accent, 0, 4);
        flag("game", p.game);
        flag("tray", p.tray);
        flag("notify", p.notify);
        flag("flash", p.flash);
        flag("idle", p.idle);
        flag("keep", p.keep);
        flag("sounds", p.sounds);
        status("status", p.status);
        decimal("insens", p.insens, -80, 0, 1);
        decimal("invol", p.invol, 0, 2);
        decimal("outvol", p.outvol, 0, 2);
        flag("ptt", p.ptt);
        // Not clamped like other numbers: 300 would become 255, a different key. The old key stays
        // instead.
        if (writeOrMatch("pttkey", std::to_string(p.pttkey)) && whole() >= 1 && whole() <= 255) p.pttkey = whole();
        flag("mute", p.mute);
        flag("deaf", p.deaf);
        oneOf("res", p.res, {480, 720, 1080});
        oneOf("fps", p.fps, {5, 10, 15, 30, 60});
        volumes("sfxv", p.sfxv);
        number("vkbps", p.vkbps, 24, 96);
        number("share", p.share, 0, 2);
        bits("sfx", p.sfx);
        decimal("sfxvol", p.sfxvol, 0, 1);
        number("dmmode", p.dmmode, 0, 2);
        number("srvmode", p.srvmode, 0, 2);
        flag("srvevery", p.srvevery);
        colour("ctheme", p.ctheme);
        colour("caccent", p.caccent);
        flag("anim", p.anim);
        decimal("vmvol", p.vmvol, 0, 2);
        decimal("vidvol", p.vidvol, 0, 2);
        // Writes the current format, but reads into shareFormat, so that readPrefs() can tell old
        // files.
        if (writeOrMatch("sharev", std::to_string(SHARE_FORMAT))) shareFormat = whole();
        flag("dev", p.dev);
        flag("plcode", p.plcode);
        ids("mchans", p.mchans);
        ids("mguilds", p.mguilds);
        ids("dmpeople", p.dmpeople);
        ids("srvlist", p.srvlist);
        text("indev", p.indev);
        text("outdev", p.outdev);
        text("gpuok", p.gpuok);
        shortcuts("binds", p);
        number("gmstatus", p.gmstatus, 0, 3);
        bits("gmmask", p.gmmask);
        status("gmprev", p.gmprev);
    }

private:
    // Writes the line, or returns true if it is the one being read.
    bool writeOrMatch(const char* name, const std::string& now) {
        if (!reading) written += std::string(name) + "=" + now + "\n";
        // False when writing, so the callers go no further and the preferences stay unchanged.
        return reading && key == name;
    }
    int whole() const { return (int)toI(value); }

    void number(const char* name, int& n, int low, int high) {
        if (writeOrMatch(name, std::to_string(n))) n = std::clamp(whole(), low, high);
    }
    void oneOf(const char* name, int& n, std::initializer_list<int> allowed) {
        if (!writeOrMatch(name, std::to_string(n))) return;
        if (std::find(allowed.begin(), allowed.end(), whole()) != allowed.end()) n = whole();
    }
    void bits(const char* name, int& n) {
        if (writeOrMatch(name, std::to_string(n))) n = whole() & 0xFF;
    }
    void colour(const char* name, int& rgb) {
        if (writeOrMatch(name, std::to_string(rgb))) rgb = whole() < 0 ? -1 : whole() & 0xFFFFFF;
    }
    void flag(const char* name, bool& on) {
        if (writeOrMatch(name, on ? "1" : "0")) on = whole() != 0;
    }
    void decimal(const char* name, float& n, float low, float high, int decimals = 2) {
        if (writeOrMatch(name, fixed(n, decimals))) n = std::clamp((float)toF(value), low, high);
    }
    void text(const char* name, std::string& s) {
        if (writeOrMatch(name, s)) s = value;
    }
    void status(const char* name, std::string& s) {
        if (writeOrMatch(name, s) && isStatus(value)) s = value;
    }
    void ids(const char* name, std::set<long long>& set) {
        if (!writeOrMatch(name, idsToCsv(set))) return;
        for (long long id : csvToIds(value)) set.insert(id);
    }
    void volumes(const char* name, float (&v)[7]) {
        std::string now;
        for (float volume : v) now += (now.empty() ? "" : ",") + fixed(volume, 2);
        if (!writeOrMatch(name, now)) return;
        std::vector<std::string> pieces = splitOn(value, ',');
        if (pieces.empty()) pieces = {""}; // counts as 0
        // Missing pieces keep their volume: "0.5,0.8" sets the first two and leaves the other
        // five.
        for (size_t i = 0; i < pieces.size() && i < std::size(v); i++)
            v[i] = std::clamp((float)toF(pieces[i]), 0.0f, 1.0f);
    }
    void shortcuts(const char* name, Prefs& p) {
        std::string now;
        for (int i = 0; i < 4; i++)
            now += (i ? "," : "") + std::to_string(p.bindVk[i]) + ":" + std::to_string(p.bindMods[i]);
        if (!writeOrMatch(name, now)) return;
        std::vector<std::string> pieces = splitOn(value, ',');
        for (size_t i = 0; i < pieces.size() && i < 4; i++) {
            size_t colon = pieces[i].find(':');
            if (colon == std::string::npos) continue;
            // Limited before the cast, so that a huge number can't wrap around. "300:19" gives the
            // key 255 and, from 19 & 15, the modifiers 3.
            p.bindVk[i] = (int)std::clamp(toI(pieces[i].substr(0, colon)), 0LL, 255LL);
            p.bindMods[i] = (int)(toI(pieces[i].substr(colon + 1)) & 15);
        }
    }

    bool reading = false;
    std::string key, value;
};

} // namespace

std::string prefsText(const Prefs& p) {
    Prefs copy = p;
    Lines lines;
    lines.eachLine(copy);
    return lines.written;
}

void readPrefs(const std::string& text, Prefs& p) {
    constexpr int NEWER_SOUNDS = 0x60; // groups of sounds that were added together with the line "sfxv"
    Lines lines;
    for (const std::string& line : splitOn(text, '\n')) lines.read(p, line);
    // The added line break lets the first line match, too. This must follow the loop, where the
    // line "sfx" would overwrite the bits: 0x1F becomes 0x7F here.
    if (("\n" + text).find("\nsfxv=") == std::string::npos) p.sfx |= NEWER_SOUNDS;
    if (lines.shareFormat >= SHARE_FORMAT) return;
    // Also reached without a "sharev" line, as shareFormat is then 0. The values just read have
    // the old meaning and are dropped.
    p.share = 2; // the default
    p.gpuok.clear();
}

// ---- the file ----

static std::wstring file() { return appDir() + L"\\settings.ini"; }

static bool unsaved = false;       // some changes are not being written yet
static std::future<bool> writing;  // the latest write
static bool writeFailed = false;   // the latest write failed: the next change and finishPrefs() try again
static bool failureUntold = false; // to the user
static bool unreadable = false; // settings.ini exists but couldn't be read at the start, so it must not be overwritten

static bool write(const std::string& text) { return !unreadable && writeFile(file(), text); }

void saveWaitingPrefs() {
    bool busy = writing.valid() && writing.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
    // get() empties the future, so each result is taken once. A failure doesn't set `unsaved`;
    // otherwise a full disk would be tried again at every call.
    if (writing.valid() && !busy) failureUntold = writeFailed = !writing.get();
    if (!unsaved || busy || GetCapture()) return; // with a captured mouse, a slider may still be moving
    unsaved = false;
    // The text is made here, before the task starts, so the task doesn't read g_prefs while it may
    // be changing.
    writing = onDisk([text = prefsText(g_prefs)] { return write(text); });
}

bool takePrefsFailure() { return std::exchange(failureUntold, false); }

void finishPrefs() {
    // Waits for the running write. Otherwise two writes could overlap in the same file, and the
    // older text might win.
    if (writing.valid()) writeFailed = !writing.get();
    if (unsaved || writeFailed) write(prefsText(g_prefs));
    unsaved = writeFailed = false;
}

void savePrefs() {
    // Comes before the text is made, so that changes the callback makes to g_prefs are saved, too.
    if (g_onPrefsChanged) g_onPrefsChanged();
    unsaved = true;
    saveWaitingPrefs();
}

void loadPrefs() {
    std::string text;
    // A missing file is normal and may be created. errno must be read right after readFile(),
    // before another call can change it.
    unreadable = !readFile(file(), text) && errno != ENOENT;
    // Without any text the defaults stay as they are, and the conversions for old files in
    // readPrefs() are skipped.
    if (!text.empty()) readPrefs(text, g_prefs);
}
