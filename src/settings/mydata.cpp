// My own data on its way to the screen or into a file: addresses half hidden, texts saved where the user wants them.
#include "settings/settings.h"

#include "base/text.h"
#include "ui/theme.h"
#include "ui/toasts.h"
#include "ui/window.h"

std::wstring maskEmail(const std::wstring& address) {
    size_t at = address.find(L'@');
    return at == std::wstring::npos ? L"***" : address.substr(0, at > 0) + L"***" + address.substr(at);
}

void saveExport(const std::string& text, const wchar_t* defaultName) {
    wchar_t path[4096];
    qv::copyText(path, std::size(path), defaultName);
    OPENFILENAMEW ask;
    ask.lStructSize = sizeof ask;
    ask.hwndOwner = g_hwnd;
    ask.lpstrFilter = L"All files\0*.*\0";
    ask.lpstrFile = path;
    ask.nMaxFile = (DWORD)std::size(path);
    ask.Flags = OFN_OVERWRITEPROMPT | OFN_PATHMUSTEXIST;
    if (!GetSaveFileNameW(&ask)) return;
    if (writeFile(path, text)) toast(L"Saved", path, GREEN, Ic::Download, 4500);
    else toastErr(L"Couldn't write that file.");
}
