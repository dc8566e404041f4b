// An attachment's file: its record, the blurred preview that comes with the message, and saving it.
// Comes in here: every kind of attachment, the image viewer, the message menu.
// UI thread.
#pragma once
#include <string>

#include "net/caches.h"
#include "net/messages.h"

Att findAtt(const std::string& fid); // a copy from any loaded message; all empty when there is none

// The smoothed preview, made once for each download record, which owns it; null when there is none.
Gdiplus::Bitmap* tinyFor(const Att& att, Dl& dl);
Gdiplus::Bitmap* smoothTiny(Gdiplus::Bitmap* picture); // the caller owns the result
void drawBlurred(Gdiplus::Bitmap* smoothed, RECT r);

// Asks for a place, then writes what is loaded or downloads straight into that file.
void saveAttachment(const Att& att);
