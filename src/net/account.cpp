// The stored sign-in, update offers, and addresses that lead out of the client.
#include "net/account.h"

#include <algorithm>
#include <climits>

#include "app/countries.h"
#include "app/modal.h"
#include "app/session.h"
#include "app/text.h"
#include "modals/ad.h"
#include "net/session.h"
#include "ui/window.h"

// ---- the stored sign-in ----

static std::wstring tokenHostFile() { return appDir() + L"\\session.host"; }

// Whoever issued the token on disk. Only the built-in service is not written down.
static std::string tokenHost() {
    std::string host;
    return readFile(tokenHostFile(), host) ? trim(host) : SERVICE_HOST;
}

static bool tokenIsHere() { return lowerAscii(tokenHost()) == lowerAscii(g_net.host); }

// Another host's token reads as none, so that sendResume() doesn't load it for this host.
std::string storedToken() { return tokenIsHere() ? loadSecret(L"session.dat") : ""; }

void storeToken(const std::string& token) {
    if (!tokenIsHere()) {
        // In this order no moment leaves one host's token beside another host's name.
        saveSecret(L"session.dat", "");
        // Without the new name, the new token would pass for the previous host's, so it isn't
        // stored either.
        if (!writeFile(tokenHostFile(), g_net.host)) return;
    }
    saveSecret(L"session.dat", token);
}

void dropStoredToken() {
    // Another host's token stays on disk.
    if (tokenIsHere()) saveSecret(L"session.dat", "");
}

bool sendResume() {
    if (g_token.empty()) g_token = storedToken();
    if (g_token.empty()) return false;
    g_net.send(Pkt{"resume", {}}.s("token", g_token));
    return true;
}

// ---- updates ----

void readUpdateFields(const Pkt& p) {
    // Without the limit, the cast could wrap: 4294967297 would become 1.
    int build = (int)std::min<long long>(toI(p.g("uv")), INT_MAX);
    std::string url = p.g("uurl");
    // Packets without an offer end here too, since an empty address fails the test.
    if (build <= CLIENT_BUILD || p.g("uos").empty() || !url.starts_with("https://") || !isWebAddress(url)) return;
    // If the same build is offered again, whatever isn't set below keeps its value.
    if (build != g_upd.build) g_upd = {};
    g_upd.build = build;
    g_upd.url = url;
    g_upd.size = toI(p.g("us"));
    g_upd.hash = p.g("uh");
    g_upd.notes = W(p.g("un"));
    g_upd.requiredFrom = toI(p.g("uf"));
    g_upd.required = p.g("req") == "1";
    if (!g_upd.required) return;
    // The variant is set even if the dialog is already open, so an offer on screen can become a
    // required one.
    if (g_mo.kind != Mo::Update) openModal(Mo::Update);
    g_mo.variant = 1;
}

void updateCleanup(std::wstring path) {
    const int TRIES = 120; // a minute
    for (int i = 0; i < TRIES; i++) {
        // Windows can't delete a program that still runs, hence the repeated attempts. They block
        // the calling thread.
        Sleep(500);
        if (DeleteFileW(path.c_str()) || GetLastError() == ERROR_FILE_NOT_FOUND) return;
    }
    // A null target with this flag means deletion at the next restart, which needs administrator
    // rights.
    MoveFileExW(path.c_str(), nullptr, MOVEFILE_DELAY_UNTIL_REBOOT);
}

// ---- addresses and places ----

bool isWebAddress(const std::string& url) {
    std::string start = lowerAscii(url.substr(0, 8));
    size_t scheme = start == "https://" ? 8 : start.starts_with("http://") ? 7 : 0;
    return scheme && url.size() > scheme &&
           std::none_of(url.begin(), url.end(), [](unsigned char c) { return c <= ' ' || c == 0x7F; });
}

void adWebStart(const std::wstring& url) {
    // "open" would also start programs and files, so other addresses must stop here.
    if (!isWebAddress(U(url))) return;
    g_adWeb = {url, true};
    ShellExecuteW(nullptr, L"open", url.c_str(), nullptr, nullptr, 1);
    repaint();
}

int localCountry() {
    int row = countryByIso(qv::systemCountry());
    return row >= 0 ? row : countryByIso("US");
}
