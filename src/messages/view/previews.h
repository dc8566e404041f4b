// An attachment's file: finding it, the blurred preview that comes with the message, and saving it.
// Called by every kind of attachment, the image viewer and the message menu. UI thread.
#pragma once
#include <functional>
#include <string>

#include "store/caches.h"
#include "store/messages.h"

Att findAtt(const std::string& fid); // a copy from any loaded message; empty if there is none

// Returns the blurred preview, or null. It is made once for each download record, which owns it.
Gdiplus::Bitmap* tinyFor(const Att& att, Dl& dl);
Gdiplus::Bitmap* smoothTiny(Gdiplus::Bitmap* picture); // the caller owns the result
void drawBlurred(Gdiplus::Bitmap* smoothed, RECT r);

// Fills the rectangle without distorting the picture: what does not fit is cut off.
void drawFilling(Gdiplus::Bitmap* picture, RECT r, float opacity = 1);

// Draws the whole picture in the middle of the rectangle without distorting it.
void drawWhole(Gdiplus::Bitmap* picture, RECT r, float opacity = 1);

// True if the sender's client gave width and height the other way round, because the photo is stored lying on its side.
bool standsOtherwise(const Att& att, const Gdiplus::Bitmap* picture);

// Drawn instead of a picture that isn't loaded. It shimmers if the picture `comes`; otherwise it can't be loaded.
void drawMissing(const RECT& r, float radius, bool comes);

// Clips everything that is drawn during its lifetime to a rectangle with round corners.
class RoundClip {
public:
    RoundClip(RECT r, float radius);
    ~RoundClip();
    RoundClip(const RoundClip&) = delete;
    RoundClip& operator=(const RoundClip&) = delete;

private:
    UINT state;
};

// These ask the user for a place. An attachment that is not loaded is downloaded straight into that file.
void saveAttachment(const Att& att);
void saveBytes(const std::wstring& name, const std::string& bytes, qv::For whom, std::function<void()> saved = {});
void tellSaved(const wchar_t* title, const qv::NewFile& file); // shows a notice with the file's place and name
