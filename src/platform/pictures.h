// The memory of pictures: one budget for all of them, and decoding that keeps within it.
// Whoever decodes or keeps what others sent comes in, from any thread.
// A file of a few hundred bytes can ask for gigabytes.
#pragma once
#include "platform/platform.h"

namespace qv {

constexpr size_t PICTURE_BUDGET = 256 << 20; // bytes; beyond it an animation is decoded as its first frame alone
size_t pictureBytes();                       // of all pictures that exist now

// Pixels of the longer side at which a picture will be shown; 0 for as many as can be afforded.
struct ShownAt {
    int still = 0;  // a huge picture is shrunk while it is read, to no less than this
    int moving = 0; // the frames of an animation are reduced to about this
};

struct Picture {
    std::unique_ptr<Gdiplus::Bitmap> bitmap; // null when the file is unreadable
    SIZE size{};                             // in the file
};

Picture decodeWithinBudget(const std::string& bytes, ShownAt shown);

} // namespace qv
