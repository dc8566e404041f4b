// The reward ad that earns Quor+: its state between the service's answers and the dialog.
// Called by the dispatcher (ad, ad_captcha, ad_done) and the dialog.
// UI thread.
#pragma once
#include <memory>
#include <string>

#include "modals/awaited.h"
#include "platform/platform.h"

struct AdState {
    std::string token;
    std::string title;
    std::string link;   // behind the picture
    std::string web;    // not empty: the ad is a page in the browser
    int secs = 15;      // to watch before it can be claimed
    bool house = false; // the service's own break
    unsigned openedAt = 0;
    std::shared_ptr<Gdiplus::Bitmap> pic;
    std::string capId;
    std::shared_ptr<Gdiplus::Bitmap> capPic;
    Awaited claiming; // the ad, or its reward
    std::wstring msg;
};
extern AdState g_ad;

struct AdWeb {
    std::wstring url;
    bool opened = false; // in the browser
};
extern AdWeb g_adWeb; // emptied when the dialog closes

void adWebStart(const std::wstring& url); // the page of a reward ad; opens only what isWebAddress allows
