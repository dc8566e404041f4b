// My own data on its way to the screen or into a file: addresses half hidden, texts saved where the user wants them.
#include "settings/settings.h"

#include "messages/view/previews.h"

std::wstring maskEmail(const std::wstring& address) {
    size_t at = address.find(L'@');
    return at == std::wstring::npos ? L"***" : address.substr(0, at > 0) + L"***" + address.substr(at);
}

void saveExport(const std::string& text, const wchar_t* defaultName) { saveBytes(defaultName, text); }
