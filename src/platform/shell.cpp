// The files that are installed beside the program, and handing addresses and files to the desktop.
#include "platform/shell.h"

#include <sys/wait.h>

#include "platform/internal.h"

// --- Resources --------------------------------------------------------------------------------------------------

HRSRC FindResourceW(HMODULE, const wchar_t* name, const wchar_t*) {
    if (uintptr_t(name) <= 0xFFFF) return nullptr;
    const std::wstring_view asked = name;
    const std::string file = asked == L"EMOJIPACK" ? "emoji.pack" : asked == L"APPLOGO" ? "applogo.png" : "";
    if (file.empty()) return nullptr;
    for (const char* folder : {"/", "/../share/quorvel/", "/../Resources/"}) {
        FILE* f = fopen((qv::exeDir() + folder + file).c_str(), "rbe");
        if (!f) continue;
        // Never released: the callers keep pointers into it.
        static std::list<std::string>& loaded = *new std::list<std::string>;
        static std::mutex& mx = *new std::mutex;
        std::string bytes;
        std::vector<char> chunk(65536);
        for (size_t n; (n = fread(chunk.data(), 1, chunk.size(), f)) > 0;) bytes.append(chunk.data(), n);
        fclose(f);
        std::lock_guard lock(mx);
        return &loaded.emplace_back(std::move(bytes));
    }
    return nullptr;
}

static std::string* bytesOf(void* resource) { return static_cast<std::string*>(resource); }

HGLOBAL LoadResource(HMODULE, HRSRC resource) { return resource; }
DWORD SizeofResource(HMODULE, HRSRC resource) { return resource ? DWORD(bytesOf(resource)->size()) : 0; }
void* LockResource(HGLOBAL resource) { return resource ? bytesOf(resource)->data() : nullptr; }

// --- Opening with the desktop -----------------------------------------------------------------------------------

INT_PTR ShellExecuteW(HWND owner, const wchar_t*, const wchar_t* file, const wchar_t*, const wchar_t*, int) {
    if (!file) return 0;
    std::string target = qv::utf8(file);
    const bool address = target.find("://") != std::string::npos || target.starts_with("mailto:");
    if (!address) target = qv::fileOf(file);
    if (target.empty() || target[0] == '-') return 0; // the opener would take it for one of its options
    int pid = qv_spawn({"xdg-open", target});
    if (pid < 0) pid = qv_spawn({"open", target});
    if (pid < 0) return 0;
    std::thread([pid, owner] {
        constexpr ULONGLONG AT_ONCE = 15000; // a browser that ends badly after that had been open
        const ULONGLONG began = GetTickCount64();
        int status = 0;
        const bool failed = waitpid(pid, &status, 0) == pid && status && GetTickCount64() - began < AT_ONCE;
        if (failed && owner) PostMessageW(owner, QV_NOT_OPENED, 0, 0);
    }).detach();
    return 42;
}
