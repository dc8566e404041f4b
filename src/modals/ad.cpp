#include "modals/ad.h"

#include "base/mainwindow.h"
#include "base/text.h"
#include "store/account.h"
#include "ui/browser.h"

AdState g_ad;
AdWeb g_adWeb;

void adWebStart(const std::wstring& url) {
    if (!isWebAddress(U(url))) return;
    g_adWeb = {url, true};
    openInBrowser(url);
    repaint();
}
