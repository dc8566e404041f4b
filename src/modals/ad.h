// The reward ad that earns Quor+. The handlers of "ad", "ad_captcha" and "ad_done" fill this state, its dialog shows
// it. UI thread.
#pragma once
#include <memory>
#include <string>

#include "modals/awaited.h"
#include "platform/platform.h"

struct AdState {
    std::string token;
    std::string title;
    std::string link;      // opens by a click on the picture
    std::string web;       // address if the ad is a page in the browser, otherwise empty
    int secs = 15;         // how long to watch before the reward can be claimed
    bool house = false;    // the service's own ad
    unsigned openedAt = 0; // tick from which `secs` count
    std::shared_ptr<Gdiplus::Bitmap> pic;
    std::string capId;                       // id of capPic
    std::shared_ptr<Gdiplus::Bitmap> capPic; // picture of characters that the user types to claim the reward
    Awaited claiming;                        // the ad or its reward was requested, and hasn't come yet
    std::wstring msg;                        // error line
};
extern AdState g_ad;

struct AdWeb {
    std::wstring url;
    bool opened = false; // in the browser
};
extern AdWeb g_adWeb; // emptied when the dialog closes

void adWebStart(const std::wstring& url); // opens the page of a reward ad, if isWebAddress allows the address
