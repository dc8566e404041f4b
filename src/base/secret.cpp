#include "base/secret.h"

#include "base/text.h"
#include "platform/platform.h"

std::string loadSecret(const std::wstring& name) {
    std::string blob;
    if (!readFile(appDir() + L"\\" + name, blob) || blob.empty()) return "";
    DATA_BLOB in{(DWORD)blob.size(), (BYTE*)blob.data()}, out;
    if (!CryptUnprotectData(&in, nullptr, nullptr, nullptr, nullptr, CRYPTPROTECT_UI_FORBIDDEN, &out)) return "";
    std::string secret((const char*)out.pbData, out.cbData);
    explicit_bzero(out.pbData, out.cbData);
    LocalFree(out.pbData);
    return secret;
}

std::string sealed(const std::string& data) {
    DATA_BLOB in{(DWORD)data.size(), (BYTE*)data.data()}, out;
    if (!CryptProtectData(&in, L"Quorvel", nullptr, nullptr, nullptr, CRYPTPROTECT_UI_FORBIDDEN, &out)) return "";
    std::string blob((const char*)out.pbData, out.cbData);
    LocalFree(out.pbData);
    return blob;
}

bool saveSecret(const std::wstring& name, const std::string& data) {
    std::wstring path = appDir() + L"\\" + name;
    if (data.empty()) return DeleteFileW(path.c_str());
    const std::string blob = sealed(data);
    return !blob.empty() && writeFile(path, blob);
}
