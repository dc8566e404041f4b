// Reads the files that are installed with the program, and opens addresses and files with the desktop.
#include "platform/shell.h"

#include <sys/wait.h>

#include <fstream>

#include "platform/internal.h"

std::string qv::installedFile(const std::string& name) {
    // Where a build, an installation and an application bundle have them.
    for (const char* folder : {"/", "/../share/quorvel/", "/../Resources/"}) {
        std::ifstream file(exeDir() + folder + name, std::ios::binary | std::ios::ate);
        if (!file) continue;
        std::string bytes(size_t(file.tellg()), '\0');
        file.seekg(0).read(bytes.data(), std::streamsize(bytes.size()));
        return bytes;
    }
    return "";
}

// --- Opening with the desktop -----------------------------------------------------------------------------------

INT_PTR ShellExecuteW(HWND owner, const wchar_t*, const wchar_t* file, const wchar_t*, const wchar_t*, int) {
    if (!file) return 0;
    std::string target = qv::utf8(file);
    const bool address = target.find("://") != std::string::npos || target.starts_with("mailto:");
    if (!address) target = qv::fileOf(file);
    if (target.empty() || target[0] == '-') return 0; // xdg-open would take it for an option
    const std::vector<std::string> variables = qv_announceStart();
    int pid = qv_spawn({"xdg-open", target}, variables);
    if (pid < 0) pid = qv_spawn({"open", target}, variables);
    if (pid < 0) return 0;
    std::thread([pid, owner] {
        constexpr ULONGLONG START_MS = 15000; // a browser that fails later than this had been open
        const ULONGLONG began = GetTickCount64();
        int status = 0;
        const bool failed = waitpid(pid, &status, 0) == pid && status && GetTickCount64() - began < START_MS;
        if (failed && owner) PostMessageW(owner, QV_NOT_OPENED, 0, 0);
    }).detach();
    return 42; // above 32: success
}
