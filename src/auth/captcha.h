// The robot check: a picture of characters, asked for, shown and renewed.
// Called by the sign-in and register forms, goScreen, and the packet handlers that bring or refuse one.
// UI thread.
#pragma once
#include <memory>
#include <string>

#include "platform/platform.h"

// A new request clears neither id nor picture: the old picture stays until the next one arrives.
struct CaptchaPic {
    std::string id; // goes back to the service beside the answer
    std::unique_ptr<Gdiplus::Bitmap> pic;
    unsigned askedAt = 0; // GetTickCount
};
extern CaptchaPic g_cap;

// Nothing while offline. Empties the answer field, since an answer belongs to one picture.
void requestCaptcha();

// The picture row of a form, 84 high, with "New picture" beside it. Asks again by itself while no picture comes.
void drawCaptcha(int x, int y, int w);
