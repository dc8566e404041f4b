#include "app/unfinished.h"

#include "base/diskwork.h"
#include "base/mainwindow.h"
#include "base/secret.h"
#include "base/text.h"
#include "messages/composer/kept.h"
#include "net/session.h"
#include "plugins/canvas/lifecycle.h"
#include "plugins/plugins.h"
#include "store/prefs.h"
#include "store/records.h"

namespace {

struct Work {
    std::vector<Rec> texts;
    std::shared_ptr<const Rec> plugin; // null: none
    bool operator==(const Work&) const = default;
};

std::string g_account;               // whose work was fetched; nothing is written before
std::shared_ptr<const Work> g_known; // as it lies on the disk, or soon will
std::future<bool> g_writing;
std::shared_ptr<Pkt> g_fetched;
std::future<bool> g_fetching;

// The same number may be somebody else at another service.
std::string account() {
    std::string name = g_me.id ? g_net.host + " " + std::to_string(g_me.id) : "";
    std::ranges::replace_if(name, [](char c) { return c == '/' || c == '\\'; }, '_');
    return name;
}

std::wstring fileOf(const std::string& account) { return L"drafts " + W(account) + L".dat"; }

bool write(const std::string& account, const Work& work) {
    Pkt all{account, work.texts};
    if (work.plugin) all.records.push_back(*work.plugin);
    if (!all.records.empty()) return saveSecret(fileOf(account), encode(all).substr(4));
    saveSecret(fileOf(account), "");
    return true;
}

bool read(const std::string& account, Pkt& all) {
    const bool good = decode(loadSecret(fileOf(account)), all) && all.type == account;
    if (!good) all = {};
    PostMessageW(g_hwnd, WM_QV_NOTICE, NOTICE_UNFINISHED, 0);
    return good;
}

} // namespace

void fetchUnfinished() {
    if (g_account == account()) return;
    g_account.clear();
    g_fetched = std::make_shared<Pkt>();
    g_fetching = onDisk([account = account(), into = g_fetched] { return read(account, *into); });
}

void takeUnfinished() {
    if (!g_fetching.valid()) return;
    g_fetching.wait(); // the notice is the last thing that it does
    g_fetching = {};
    const std::vector<Rec> records = std::move(g_fetched->records);
    if (!g_me.id) return;
    g_account = account();
    g_known = std::make_shared<Work>(Work{records, nullptr});
    keptFromRecords(records);
    for (const Rec& record : records)
        if (rg(record, "k") == "plugin") plGoOnWith(record);
}

static bool diskIsBusy() {
    return g_writing.valid() && g_writing.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
}

static void saveNow() {
    const bool refused = g_writing.valid() && !diskIsBusy() && !g_writing.get();
    Work now;
    if (g_prefs.keep) now = {keptRecords(), plUnfinished()};
    if (now == *g_known && !refused) return;
    g_known = std::make_shared<Work>(std::move(now));
    g_writing = onDisk([account = g_account, work = g_known] { return write(account, *work); });
}

void saveUnfinished() {
    if (!g_account.empty() && !diskIsBusy()) saveNow();
}

void finishUnfinished() {
    if (g_account.empty()) return;
    plCodeChanged(); // the last letters count, too
    saveNow();
    g_account.clear();
}

void dropUnfinished() {
    if (!g_account.empty() || g_fetching.valid()) onDisk([account = account()] { return write(account, {}); });
    g_account.clear();
    g_fetching = {};
}
