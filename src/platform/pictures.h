// The memory of pictures: one budget for all of them, and animations that are decoded to fit it.
// Whoever decodes or keeps what others sent comes in, from any thread.
// A file of a few hundred bytes can ask for gigabytes.
#pragma once
#include "platform/platform.h"

namespace qv {

constexpr size_t PICTURE_BUDGET = 256 << 20; // bytes; beyond it an animation is decoded as its first frame alone
size_t pictureBytes();                       // of all pictures that exist now

// A GIF whose frames, if there are several, are reduced to about `side` pixels. Yours to delete; null when unreadable.
Gdiplus::Bitmap* decodeGif(const std::string& bytes, int side);

} // namespace qv
