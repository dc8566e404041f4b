/*
 * Hands an address to the shell and stores it first, so that a notice about a failure, even a
 * later one, can name it.
 */
#include "ui/browser.h"

#include "base/mainwindow.h"
#include "base/text.h"
#include "store/account.h"
#include "ui/toasts.h"

static std::wstring g_lastAddress;

void openInBrowser(const std::wstring& address) {
    constexpr int LEAST_SUCCESS = 33; // ShellExecuteW returns at least this on success
    g_lastAddress = address;
    const auto open = [&] { return ShellExecuteW(g_hwnd, L"open", address.c_str(), nullptr, nullptr, SW_SHOWNORMAL); };
    // An address that the check refuses never reaches the shell, but gives the same notice.
    if (!isWebAddress(U(address)) || open() < LEAST_SUCCESS) sayNothingOpened();
}

void sayNothingOpened() { toastErr(L"Your browser didn't open. The address is " + g_lastAddress); }
