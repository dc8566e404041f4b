// Moving pictures of the screen: reading them from the X server, and the quick way into JPEG and out again.
// Called by screen sharing, and nobody else; platform.h leaves this header out.
// Any thread; a reader belongs to the thread that made it.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/pictures.h"

// Rows of blue, green, red and an unused byte, without gaps, in memory that somebody else owns.
struct Pixels {
    uint8_t* data = nullptr;
    int width = 0, height = 0;

    size_t bytes() const { return size_t(width) * 4 * size_t(height); }
};

// False without an X server, and under one that only lends its windows to a Wayland desktop.
bool screenIsReadable();

// How the monitors stand on the X server's screen.
struct MonitorLayout {
    std::vector<RECT> monitors; // in screen pixels, the primary one first
    int mark = 0;               // another one for other names, places or sizes,
    int order = 0;              // and here also when another one is the primary one
};
MonitorLayout monitorLayout(); // UI thread. As it is now: the desktop library keeps what it found at the start

class ScreenReader {
public:
    // In screen pixels; what lies outside the screen is left out. The area means something in that layout only.
    // Without one the first reading's counts.
    explicit ScreenReader(RECT area, int layoutMark = 0);
    ~ScreenReader();

    // TOUCHED: in a few rows only, as by a caret or a clock. REARRANGED: the picture may be that of another monitor.
    enum Result { FAILED, REARRANGED, SAME, TOUCHED, CHANGED };
    Result read();          // compared with the reading before; the first one is CHANGED
    Pixels picture() const; // of the last reading, until the next

private:
    struct Server;
    Result readArea();
    RECT area;
    int layoutMark;
    std::unique_ptr<Server> server;
};

void resizePixels(const Pixels& from, const Pixels& to);
std::string encodeFrame(const Pixels& picture, int quality); // a JPEG; empty on failure

// The largest size of that shape inside the box, at least one pixel each way.
SIZE fitInto(SIZE picture, SIZE box);

// A JPEG from outside, fitted into the box. Null for anything but a whole picture of one scan and at most 8192 pixels
// a side: with several scans a small file can cost seconds and hundreds of megabytes.
std::unique_ptr<Gdiplus::Bitmap> decodeFrame(const std::string& jpeg, SIZE box, qv::Effort effort = qv::Effort());
