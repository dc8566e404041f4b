#include "base/secret.h"

#include "base/text.h"
#include "platform/platform.h"

std::string loadSecret(const std::wstring& name) {
    std::string blob;
    if (!readFile(appDir() + L"\\" + name, blob) || blob.empty()) return "";
    return qv::unprotect(blob).value_or("");
}

std::string sealed(const std::string& data) { return qv::protect(data); }

bool saveSecret(const std::wstring& name, const std::string& data) {
    std::wstring path = appDir() + L"\\" + name;
    if (data.empty()) return DeleteFileW(path.c_str());
    const std::string blob = sealed(data);
    return !blob.empty() && writeFile(path, blob);
}
