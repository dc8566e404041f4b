// Decodes pictures in the background, because a photograph takes longer than ten frames.
// Called on the UI thread when a picture has been loaded, by the main window, and at exit. The work is done on two
// other threads, so that ordinary pictures never wait for large ones.
#pragma once
#include <functional>
#include <memory>
#include <string>

#include "platform/pictures.h"

struct Decoded {
    std::string bytes;                      // as passed to decodePicture
    std::unique_ptr<Gdiplus::Bitmap> whole; // null: not a picture. A huge one is smaller than its file: qv::ShownAt
    std::unique_ptr<Gdiplus::Bitmap> small; // null for an animated picture, and without a `side`
    SIZE size{};                            // in the file, in pixels
};

constexpr int MOVING_SIDE = 600; // at scale 1: only the image viewer shows animations larger
constexpr int ICON_SIDE = 104;   // and nothing shows an avatar or the icon of a server or plugin larger

// `then` is called once, from deliverPictures. `side`: the longer side of `small` at most; 0: none is made.
void decodePicture(std::string bytes, int side, qv::ShownAt shown, std::function<void(Decoded&)> then);

void deliverPictures(); // passes on finished pictures; called by the main window for NOTICE_PICTURES
void stopPictures();    // ends the threads and drops all pictures that were not delivered yet
