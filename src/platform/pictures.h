// What pictures may cost: one budget of memory for all of them, one of time for each, and decoding within both.
// Called by whoever decodes or keeps what others sent, from any thread.
// A file of a few hundred bytes can ask for gigabytes, and for hours.
#pragma once
#include <stop_token>

#include "platform/platform.h"

namespace qv {

constexpr size_t PICTURE_BUDGET = 256 << 20; // bytes; beyond it an animation is decoded as its first frame alone
size_t pictureBytes();                       // of all pictures that exist now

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

// The time that this thread may spend on a picture, whatever the file holds: a multiple of what the largest ordinary
// ones take. Every decoder asks at each row, and gives up when it is spent or nobody waits any more.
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
    bool cutShort = false;                   // the time was spent; an animation may still have its first frames
};

Picture decodeWithinBudget(const std::string& bytes, ShownAt shown, Effort effort = Effort());

std::string encodePng(const Gdiplus::Image& picture);
std::string encodeJpeg(const Gdiplus::Image& picture, int quality); // over white. Both are empty when it fails

// A camera stores what its sensor saw, and with it how it was held, as a number: 1 upright, 3 upside down, 6 and 8 on
// its side, the others for mirrored pictures; from 5 on width and height change places. Decoded pictures are upright.
constexpr int UPRIGHT = 1, SIDEWAYS = 5;
int heldAs(const std::string& jpeg);
std::string asStored(const Gdiplus::Bitmap& upright, int held, int quality); // a JPEG like the camera's

} // namespace qv
