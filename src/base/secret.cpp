#include "base/secret.h"

#include "base/text.h"
#include "platform/platform.h"

// The file, or the key for it, may be on a network drive that is unavailable now: then there is no value.
std::optional<std::string> loadSecret(const std::wstring& name) {
    std::string blob;
    if (!readFile(appDir() + L"\\" + name, blob)) return errno == ENOENT ? std::optional("") : std::nullopt;
    if (blob.empty()) return "";
    const std::optional<std::string> data = qv::unprotect(blob);
    if (data || sealed("").empty()) return data; // without the key, nothing can be encrypted either
    return qv::unprotect(blob).value_or("");     // the key may have come back just now; otherwise the data is lost
}

std::string sealed(const std::string& data) { return qv::protect(data); }

bool saveSecret(const std::wstring& name, const std::string& data) {
    std::wstring path = appDir() + L"\\" + name;
    if (data.empty()) return DeleteFileW(path.c_str());
    const std::string blob = sealed(data);
    return !blob.empty() && writeFile(path, blob);
}
