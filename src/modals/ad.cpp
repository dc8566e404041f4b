#include "modals/ad.h"

#include "base/exitorder.h"
#include "base/mainwindow.h"
#include "base/text.h"
#include "store/account.h"
#include "ui/browser.h"

[[gnu::init_priority(FORMS)]] AdState g_ad;

AdWeb g_adWeb;

void adWebStart(const std::wstring& url) {
    if (!isWebAddress(U(url))) return;
    g_adWeb = {url, true};
    openInBrowser(url);
    repaint();
}
