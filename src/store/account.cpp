// The stored sign-in, updates, and checks of addresses.
#include "store/account.h"

#include "base/diskwork.h"
#include "base/secret.h"
#include "base/text.h"
#include "net/session.h"
#include "net/trust.h"
#include "platform/newfile.h"
#include "platform/platform.h"
#include "store/countries.h"

bool g_gifsOn = false, g_gifKlipy = false, g_tosNeed = false;
std::string g_token;
MaintState g_mt;
UpdState g_upd;

// ---- the stored sign-in ----

static std::wstring tokenHostFile() { return appDir() + L"\\session.host"; }

// Returns the host that issued the token on disk. Without the file it is the built-in service.
static std::string tokenHost() {
    std::string host;
    return readFile(tokenHostFile(), host) ? trim(host) : SERVICE_HOST;
}

static bool tokenIsHere() { return lowerAscii(tokenHost()) == lowerAscii(g_net.host); }

std::string storedToken() { return tokenIsHere() ? loadSecret(L"session.dat").value_or("") : ""; }

// The old token is deleted only after both new files are written, so a full disk doesn't lose it. In this order a crash
// never leaves the token of one host beside the name of another.
static bool storeForNewHost(const std::string& token) {
    const std::wstring path = appDir() + L"\\session.dat";
    const std::string blob = sealed(token);
    qv::NewFile file(path), host(tokenHostFile());
    const bool written = !blob.empty() && file.write(blob) && host.write(g_net.host) && file.sync() && host.sync();
    if (!written) return false;
    DeleteFileW(path.c_str());
    return host.takePlace() && file.takePlace();
}

bool storeToken(const std::string& token) {
    return tokenIsHere() ? saveSecret(L"session.dat", token) : storeForNewHost(token);
}

void dropStoredToken() {
    if (tokenIsHere()) saveSecret(L"session.dat", "");
}

static std::future<bool> storing;  // the latest attempt to store the token
static bool storingFailed = false; // finishSignIn() tries again

void keepSignIn() {
    storing = onDisk([token = g_token] { return storeToken(token); });
}

void forgetSignIn() {
    storing = {};
    storingFailed = false;
    onDisk([] {
        dropStoredToken();
        return true;
    });
}

bool takeSignInFailure() {
    const bool done = storing.valid() && storing.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    if (done) storingFailed = !storing.get();
    return done && storingFailed;
}

void finishSignIn() {
    if (takeSignInFailure() || storingFailed) keepSignIn();
    finishPin();
}

bool sendResume() {
    static bool wasRead = false; // read it only once: after a sign-out, a slow disk may not have deleted it yet
    if (!std::exchange(wasRead, true) && g_token.empty()) g_token = storedToken();
    if (g_token.empty()) return false;
    g_net.send(Pkt{"resume", {}}.s("token", g_token));
    return true;
}

// ---- updates ----

void updateCleanup(std::wstring path) {
    const int TRIES = 120; // a minute
    for (int i = 0; i < TRIES; i++) {
        Sleep(500);
        if (DeleteFileW(path.c_str()) || GetLastError() == ERROR_FILE_NOT_FOUND) return;
    }
    MoveFileExW(path.c_str(), nullptr, MOVEFILE_DELAY_UNTIL_REBOOT);
}

// ---- addresses and countries ----

bool isWebAddress(const std::string& url) {
    std::string start = lowerAscii(url.substr(0, 8));
    size_t scheme = start == "https://" ? 8 : start.starts_with("http://") ? 7 : 0;
    return scheme && url.size() > scheme &&
           std::none_of(url.begin(), url.end(), [](unsigned char c) { return c <= ' ' || c == 0x7F; });
}

int localCountry() {
    int row = countryByIso(qv::systemCountry());
    return row >= 0 ? row : countryByIso("US");
}
