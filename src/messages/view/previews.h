// An attachment's file: its record, the blurred preview that comes with the message, and saving it.
// Called by every kind of attachment, the image viewer, the message menu.
// UI thread.
#pragma once
#include <functional>
#include <string>

#include "store/caches.h"
#include "store/messages.h"

Att findAtt(const std::string& fid); // a copy from any loaded message; all empty when there is none

// The smoothed preview, made once for each download record, which owns it; null when there is none.
Gdiplus::Bitmap* tinyFor(const Att& att, Dl& dl);
Gdiplus::Bitmap* smoothTiny(Gdiplus::Bitmap* picture); // the caller owns the result
void drawBlurred(Gdiplus::Bitmap* smoothed, RECT r);

// Fills the rectangle: a picture of another shape loses what does not fit, but is never distorted.
void drawFilling(Gdiplus::Bitmap* picture, RECT r, float opacity = 1);

// Its sender told another shape: only the file says that the photo is to be turned.
bool standsOtherwise(const Att& att, const Gdiplus::Bitmap* picture);

// In the place of a picture that isn't there: it shimmers while the picture `comes`, and keeps still when it never
// will.
void drawMissing(const RECT& r, float radius, bool comes);

// What is drawn while it lives stays inside rounded corners.
class RoundClip {
public:
    RoundClip(RECT r, float radius);
    ~RoundClip();
    RoundClip(const RoundClip&) = delete;
    RoundClip& operator=(const RoundClip&) = delete;

private:
    UINT state;
};

// Each asks for a place. An attachment that is not loaded is downloaded straight into that file.
void saveAttachment(const Att& att);
void saveBytes(const std::wstring& name, const std::string& bytes, qv::For whom, std::function<void()> saved = {});
void tellSaved(const wchar_t* title, const qv::NewFile& file); // it has taken its place
