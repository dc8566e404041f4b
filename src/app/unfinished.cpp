#include "app/unfinished.h"

#include <filesystem>
#include <set>

#include "app/roof.h"
#include "base/diskwork.h"
#include "base/mainwindow.h"
#include "base/secret.h"
#include "base/text.h"
#include "messages/composer/drafts.h"
#include "messages/composer/recorder.h"
#include "net/session.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/plugins.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ui.h"

namespace {

struct Work {
    std::vector<Rec> texts;
    std::shared_ptr<const Rec> plugin; // null if there is none
    bool operator==(const Work&) const = default;
};

std::string g_account;               // whose work has been read; nothing is written before
std::shared_ptr<const Work> g_saved; // what the disk has or will soon have; null: only the work of an earlier run
std::vector<Rec> g_unrestored;       // texts whose files could not be restored; they wait for the next run
std::future<bool> g_writing;
std::shared_ptr<Pkt> g_fetched;
std::future<bool> g_fetching;

// Names the account's files. Another service may use the same number, and several computers the same home folder.
std::string account() {
    std::string name = g_me.id ? g_net.host + " " + std::to_string(g_me.id) + " " + qv::computer() : "";
    std::ranges::replace_if(
        name, [](char c) { return c == '/' || c == '\\'; }, '_');
    return name;
}

const char* const UNRESTORED = "later"; // kind ("k") of a text whose files could not be restored

std::wstring fileOf(const std::string& account) { return L"drafts " + W(account) + L".dat"; }

// ---- pasted pictures and voice messages ----
// They lie in a temporary folder that is deleted after this run. So an encrypted copy of each is kept beside the texts.

// Names the copy after the two folders above the file, which stand for the run and the file.
std::wstring copyOf(const std::string& account, const std::filesystem::path& path) {
    const std::filesystem::path folder = path.parent_path(), run = folder.parent_path();
    return L"drafts " + W(account + " " + run.filename().string() + " " + folder.filename().string()) + L".dat";
}

// Makes the copies that don't exist yet. `copies` gets the names of all that are needed.
bool keepCopies(const std::string& account, const std::vector<Rec>& texts, std::set<std::wstring>& copies) {
    bool good = true;
    for (const Rec& text : texts)
        for (const auto& [key, path] : text) {
            if (!key.starts_with("file")) continue;
            const std::string tempDir = qv::tempDir();
            const std::wstring copy = copyOf(account, path);
            std::string bytes;
            const bool there = GetFileAttributesW((appDir() + L"\\" + copy).c_str()) != INVALID_FILE_ATTRIBUTES;
            if (!there && !tempDir.empty() && path.starts_with(tempDir + "/") && readFile(W(path), bytes))
                good &= saveSecret(copy, bytes);
            copies.insert(copy);
        }
    return good;
}

void deleteCopiesExcept(const std::set<std::wstring>& copies, const std::string& account) {
    WIN32_FIND_DATAW found;
    const HANDLE search = FindFirstFileW((appDir() + L"\\drafts *").c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return;
    do {
        const std::wstring name = found.cFileName;
        if (name.starts_with(L"drafts " + W(account) + L" ") && !copies.count(name)) saveSecret(name, ""); // deletes it
    } while (FindNextFileW(search, &found));
    FindClose(search);
}

// Writes the copy into the temporary folder of this run, and changes `path` to that file. The last two folders keep
// their names, so copyOf() still finds the copy.
bool restoreFile(const std::string& account, std::string& path) {
    const std::optional<std::string> bytes = loadSecret(copyOf(account, path));
    const std::string tempDir = qv::tempDir();
    if (bytes == "") return true; // there is no copy, because it is the user's own file
    if (!bytes || tempDir.empty()) return false;
    const std::filesystem::path old = path, folder = old.parent_path(), run = folder.parent_path();
    const std::filesystem::path now = tempDir / run.filename() / folder.filename() / old.filename();
    std::error_code none;
    std::filesystem::create_directories(now.parent_path(), none);
    if (!writeFile(W(now.string()), *bytes)) return false;
    path = now.string();
    return true;
}

// ---- the disk's thread ----

// Earlier versions left the computer out of the name.
std::wstring oldFileOf(const std::string& account) { return fileOf(account.substr(0, account.rfind(' '))); }

bool write(const std::string& account, const Work& work) {
    std::set<std::wstring> copies;
    bool good = keepCopies(account, work.texts, copies);
    Pkt all{account, work.texts};
    if (work.plugin) all.records.push_back(*work.plugin);
    const std::string data = all.records.empty() ? "" : encode(all).substr(4); // without the length in front
    good &= saveSecret(fileOf(account), data) || data.empty(); // without data: there may be no file to delete
    if (good) deleteCopiesExcept(copies, account);
    if (good) saveSecret(oldFileOf(account), ""); // deletes it
    return good;
}

// Reads the account's work, whose type is the account, and restores its files. False if that isn't possible now.
bool read(std::string account, Pkt& all) {
    const auto newest = loadSecret(fileOf(account)), old = loadSecret(oldFileOf(account));
    bool good = decode(newest.value_or(""), all) && all.type == account;
    if (!good) {
        good = decode(old.value_or(""), all) && account.starts_with(all.type + ' ');
        if (good) account = all.type; // its files' copies have the old name, too
    }
    if (!good) all = {};
    for (Rec& text : all.records) {
        std::string& kind = text["k"];
        if (kind == "plugin" || kind == "card") continue; // no files; "card": typed on a profile card
        bool whole = true;
        for (auto& [key, path] : text)
            if (key.starts_with("file")) whole &= restoreFile(account, path);
        kind = whole ? "text" : UNRESTORED;
    }
    PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_UNFINISHED, 0);
    return newest && old;
}

} // namespace

void fetchUnfinished() {
    if (g_account == account()) return; // read already, before the connection was lost
    g_account.clear();
    g_fetched = std::make_shared<Pkt>();
    g_fetching = onDisk([account = account(), into = g_fetched] { return read(account, *into); });
}

void takeUnfinished() {
    if (!g_fetching.valid()) return;
    if (!g_fetching.get()) return; // the file is not overwritten, and saveUnfinished() tries again
    const std::vector<Rec> records = std::move(g_fetched->records);
    if (!g_me.id) return; // the user has signed out since
    g_account = account();
    g_saved = nullptr;
    g_unrestored.clear();
    unsentFromRecords(records);
    for (const Rec& record : records) {
        if (rg(record, "k") == "plugin") plReopenUnfinished(record);
        if (rg(record, "k") == UNRESTORED) g_unrestored.push_back(record);
    }
}

static bool diskIsBusy() {
    return g_writing.valid() && g_writing.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
}

static void saveNow() {
    static bool told = false;
    const bool hasEnded = g_writing.valid() && !diskIsBusy(), refused = hasEnded && !g_writing.get(); // the last write
    if (hasEnded && std::exchange(told, refused) < refused) // not again until a save has succeeded
        toastErr(L"Your unfinished work couldn't be saved. Is the disk full?");
    Work now; // stays empty if the user doesn't stay signed in here
    if (g_prefs.keep) now = {unsentRecords(), plUnfinished()};
    if (g_prefs.keep) now.texts.insert(now.texts.end(), g_unrestored.begin(), g_unrestored.end());
    if (g_saved && now == *g_saved && !refused) return;
    g_saved = std::make_shared<Work>(std::move(now));
    g_writing = onDisk([account = g_account, work = g_saved] { return write(account, *work); });
}

void saveUnfinished() {
    if (g_account.empty() && g_scr == Scr::Main && !g_fetching.valid()) fetchUnfinished(); // reading has failed before
    if (!g_account.empty() && !diskIsBusy()) saveNow();
}

void finishUnfinished() {
    if (g_account.empty()) return;
    leaveVoiceMessage(false); // a recording becomes a draft, without a notice
    plCodeChanged();          // includes the last letters
    saveNow();
    g_account.clear();
}

void dropUnfinished() {
    if (g_me.id) onDisk([account = account()] { return write(account, {}); });
    g_account.clear();
    g_fetching = {};
}
