// Where the program, the user's data and this run's temporary files are.
#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <climits>
#include <filesystem>
#include <fstream>

#include "platform/internal.h"

constinit thread_local DWORD t_lastError = 0;
std::thread::id g_uiThread;

DWORD GetLastError() { return t_lastError; }

static std::string variable(const char* name) {
    const char* value = getenv(name);
    return value ? value : "";
}

static std::string firstOf(std::string value, const char* otherwise) { return value.empty() ? otherwise : value; }

// --- Places -----------------------------------------------------------------------------------------------------

// Read only once: after an upgrade the system adds "(deleted)" to the path.
const std::string& qv::program() {
    static const std::string& path = *new std::string([] {
        char buffer[PATH_MAX];
        const ssize_t length = readlink("/proc/self/exe", buffer, sizeof buffer);
        return std::string(buffer, size_t(std::max<ssize_t>(length, 0)));
    }());
    return path;
}

std::string qv::computer() {
    std::string name;
    std::getline(std::ifstream("/etc/machine-id"), name);
    char host[HOST_NAME_MAX + 1] = "";
    if (name.empty() && gethostname(host, sizeof host - 1) == 0) name = host;
    return name;
}

std::string qv::path(const std::wstring& path) {
    std::string out = utf8(path);
    std::replace(out.begin(), out.end(), '\\', '/');
    return out;
}

std::string qv::fileOf(const wchar_t* text) { return path(text); }

std::string qv::exeDir() {
    const size_t slash = program().rfind('/');
    return slash == std::string::npos ? "." : program().substr(0, slash);
}

// A second client beside the user's own gets its home folder from QUORVEL_HOME; programs that it starts don't.
static std::string ownHome() { return variable("QUORVEL_HOME"); }
static std::string home() { return firstOf(ownHome(), variable("HOME").c_str()); }

std::string qv::runtimeDir() { return firstOf(ownHome(), variable("XDG_RUNTIME_DIR").c_str()); }

std::string qv::configDir() {
    const std::string config = variable("XDG_CONFIG_HOME");
    if (ownHome().empty() && config.starts_with('/')) return config;
    return home().starts_with('/') ? home() + "/.config" : "";
}

std::string qv::dataDir() {
    std::string home = ::home();
    if (home.empty()) {
        passwd record = {}, *found = nullptr;
        char buffer[4096];
        if (getpwuid_r(getuid(), &record, buffer, sizeof buffer, &found) == 0 && found) home = record.pw_dir;
    }
    return firstOf(home, "/tmp") + "/Library/Application Support";
}

std::string qv::systemCountry() {
    const auto upper = [](char c) { return c >= 'A' && c <= 'Z'; };
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const std::string value = variable(name);
        const size_t at = value.find('_');
        if (at != std::string::npos && at + 2 < value.size() && upper(value[at + 1]) && upper(value[at + 2]))
            return value.substr(at + 1, 2); // "AT" of "de_AT.UTF-8"
    }
    return "";
}

// Locks a temporary folder until the returned descriptor is closed, or the process ends; -1 if it can't. So a folder
// without a lock was left by a killed run.
static int lockFolder(const std::string& path, int how) {
    const int folder = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (folder >= 0 && flock(folder, how) == 0) return folder;
    if (folder >= 0) close(folder);
    return -1;
}

static const char* const TEMP_NAME = "quorvel-files-";
static std::filesystem::path tempRoot() { return firstOf(variable("TMPDIR"), "/tmp"); }

void qv::clearOldTempDirs() {
    std::error_code none;
    for (const auto& entry : std::filesystem::directory_iterator(tempRoot(), none)) {
        const std::string path = entry.path().string();
        struct stat st;
        if (!entry.path().filename().string().starts_with(TEMP_NAME)) continue;
        if (lstat(path.c_str(), &st) || st.st_uid != getuid()) continue;
        const int folder = lockFolder(path, LOCK_EX | LOCK_NB);
        if (folder < 0) continue;
        std::filesystem::remove_all(path, none);
        close(folder);
    }
}

std::string qv::tempDir() {
    static std::mutex& mx = *new std::mutex;
    static std::string& folder = *new std::string;
    std::lock_guard lock(mx);
    // A clean-up of old files may have removed the folder; then anybody could have made another one with that name.
    struct stat st;
    if (!folder.empty() && lstat(folder.c_str(), &st) == 0 && S_ISDIR(st.st_mode) && st.st_uid == getuid())
        return folder;
    const bool first = folder.empty();
    for (int tries = 0; tries < 3; tries++) { // another run may remove it before it is locked
        std::string name = tempRoot() / (std::string(TEMP_NAME) + "XXXXXX");
        folder = mkdtemp(name.data()) ? name : "";
        if (folder.empty() || (lockFolder(folder, LOCK_SH) >= 0 && lstat(folder.c_str(), &st) == 0)) break;
    }
    if (first && !folder.empty()) {
        auto remove = [] {
            std::error_code ignored;
            std::lock_guard lock(mx);
            if (!folder.empty()) std::filesystem::remove_all(folder, ignored);
        };
        atexit(remove);
        at_quick_exit(remove);
    }
    return folder;
}
