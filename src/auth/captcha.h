// The robot check: requests a picture of characters, and shows it.
// Called by the sign-in and register forms, goScreen, and the handlers of the service's answers. UI thread.
#pragma once
#include <memory>
#include <string>

#include "platform/platform.h"

// A new request keeps the id and the picture until the next picture arrives.
struct CaptchaPic {
    std::string id; // sent to the service with the user's answer
    std::unique_ptr<Gdiplus::Bitmap> pic;
    unsigned askedAt = 0; // tick of the last request
};
extern CaptchaPic g_cap;

// Requests a new picture and empties the answer field, as an answer belongs to one picture. Does nothing while offline.
void requestCaptcha();

// Draws the picture with a "New picture" button beside it, 76 high at scale 1. Requests it again if none has arrived.
void drawCaptcha(int x, int y, int w);
