// Decodes pictures within limits: one amount of memory for all of them, and a time for each. A file of a few hundred
// bytes can ask for gigabytes, and for hours.
// Called to decode or keep pictures that others have sent. Any thread.
#pragma once
#include <stop_token>

#include "platform/platform.h"

namespace qv {

constexpr size_t PICTURE_BUDGET = 256 << 20; // bytes; beyond that, only the first frame of an animation is decoded
size_t pictureBytes();                       // memory used by all pictures that exist now

// Pixels of the longer side at which a picture will be shown; 0 for as many as can be afforded.
struct ShownAt {
    int still = 0;  // a huge picture is shrunk while it is read, to no less than this
    int moving = 0; // the frames of an animation are reduced to about this
};

#ifdef __SANITIZE_ADDRESS__
constexpr double PICTURE_SECONDS = 40; // the same work takes ten times as long
#else
constexpr double PICTURE_SECONDS = 4;
#endif

// Limits the time that this thread spends on a picture, to a multiple of what the largest ordinary ones take. Decoders
// call spent() at each row, and give up if the time is over or the result is no longer needed.
class Effort {
public:
    explicit Effort(std::stop_token stop = {}, double seconds = PICTURE_SECONDS);
    bool spent();
    bool wasSpent() const { return over; }

private:
    std::stop_token stop;
    int64_t end;
    unsigned asked = 0;
    bool over = false;
};

struct Picture {
    std::unique_ptr<Gdiplus::Bitmap> bitmap; // null when the file is unreadable
    SIZE size{};                             // in the file
    bool cutShort = false;                   // the time was over; an animation may still have its first frames
};

Picture decodeWithinBudget(const std::string& bytes, ShownAt shown, Effort effort = Effort());

std::string encodePng(const Gdiplus::Image& picture);
std::string encodeJpeg(const Gdiplus::Image& picture, int quality); // on white. Both return "" if they fail

// A camera stores what its sensor saw, and as a number how it was held: 1 upright, 3 upside down, 6 and 8 on its side,
// the others for mirrored pictures; from 5 on width and height change places. Decoded pictures are upright.
constexpr int UPRIGHT = 1, SIDEWAYS = 5;
int cameraOrientation(const std::string& jpeg);
std::string encodeLikeCamera(const Gdiplus::Bitmap& upright, int held, int quality); // a JPEG like the camera's

} // namespace qv
