// Decoding pictures beside the interface's thread: a photograph takes longer than ten frames.
// Called by whoever receives a picture from the service, the main window, and the shutdown.
// UI thread. The work is done on two others: ordinary pictures never wait for those that take long.
#pragma once
#include <functional>
#include <memory>
#include <string>

#include "platform/pictures.h"

struct Decoded {
    std::string bytes;                      // as they were handed in
    std::unique_ptr<Gdiplus::Bitmap> whole; // null: they are no picture. A huge one is not whole: see qv::ShownAt
    std::unique_ptr<Gdiplus::Bitmap> small; // null for a picture that moves, and when no side was given
    SIZE size{};                            // in the file
};

constexpr int MOVING_SIDE = 600; // at scale 1: outside the image viewer no animation is shown larger
constexpr int ICON_SIDE = 104;   // nor an avatar (largest in the full profile) or the icon of a server or plugin

// `then` is called once, from takePictures. `side`: what `small` measures at most, 0 for none.
void decodePicture(std::string bytes, int side, qv::ShownAt shown, std::function<void(Decoded&)> then);

void takePictures(); // hands over what is ready; the main window is told with NOTICE_PICTURES
void stopPictures(); // ends the threads without their pictures, and forgets what waits
