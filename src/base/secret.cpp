#include "base/secret.h"

#include "base/text.h"
#include "platform/platform.h"

// A home at the other end of a network fails at times, and so does the key that lies there.
std::optional<std::string> loadSecret(const std::wstring& name) {
    std::string blob;
    if (!readFile(appDir() + L"\\" + name, blob)) return errno == ENOENT ? std::optional("") : std::nullopt;
    if (blob.empty()) return "";
    const std::optional<std::string> data = qv::unprotect(blob);
    if (data || sealed("").empty()) return data;
    return qv::unprotect(blob).value_or(""); // lost, unless the key has come back just now
}

std::string sealed(const std::string& data) { return qv::protect(data); }

bool saveSecret(const std::wstring& name, const std::string& data) {
    std::wstring path = appDir() + L"\\" + name;
    if (data.empty()) return DeleteFileW(path.c_str());
    const std::string blob = sealed(data);
    return !blob.empty() && writeFile(path, blob);
}
