#include "modals/ad.h"

#include "base/mainwindow.h"
#include "base/text.h"
#include "store/account.h"

AdWeb g_adWeb;

void adWebStart(const std::wstring& url) {
    if (!isWebAddress(U(url))) return;
    g_adWeb = {url, true};
    ShellExecuteW(nullptr, L"open", url.c_str(), nullptr, nullptr, 1);
    repaint();
}
