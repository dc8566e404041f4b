// Reads the screen from the X server, and quickly turns its pictures into JPEG and back. Knows where the monitors are.
// Called by screen sharing, and by the platform layer itself; platform.h doesn't include this header.
// Any thread, but a reader belongs to the thread that made it.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/pictures.h"

// Rows of blue, green, red and an unused byte, without gaps, in memory that belongs to somebody else.
struct Pixels {
    uint8_t* data = nullptr;
    int width = 0, height = 0;

    size_t bytes() const { return size_t(width) * 4 * size_t(height); }
};

// False without an X server, and under Xwayland, which has no picture of the whole screen.
bool screenIsReadable();

// Where the monitors are on the X server's screen.
struct MonitorLayout {
    std::vector<RECT> monitors;       // in screen pixels, the primary one first
    int mark = 0;                     // a hash of the monitors' names, places and sizes
    int order = 0;                    // the same, but it also changes when another monitor becomes the primary one
    std::vector<unsigned long> names; // X atoms, in the order of `monitors`; empty if the server knows no monitors
};
MonitorLayout monitorLayout(); // UI thread. The current one; SDL would not notice a change

class ScreenReader {
public:
    // The area is in screen pixels; what lies outside the screen is left out. `layoutMark` is the MonitorLayout::mark
    // for which the area was chosen; 0 stands for the mark at the first reading.
    explicit ScreenReader(RECT area, int layoutMark = 0);
    ~ScreenReader();

    // Follows the monitor if its place or resolution changes: then the pictures get another size.
    // TOUCHED: only a few rows changed, as by a caret or clock. REARRANGED: the area may now show another monitor.
    enum Result { FAILED, REARRANGED, SAME, TOUCHED, CHANGED };
    Result read();          // compares with the reading before; the first one is CHANGED
    Pixels picture() const; // of the last reading; valid until the next one

private:
    struct Server;
    Result readArea();
    bool follow(const MonitorLayout& now);
    RECT area;
    int layoutMark;
    MonitorLayout layout; // at the last reading
    std::unique_ptr<Server> server;
};

void resizePixels(const Pixels& from, const Pixels& to);
std::string encodeFrame(const Pixels& picture, int quality); // a JPEG; empty on failure

// Returns the largest size with the picture's proportions that fits into the box; each side has at least one pixel.
SIZE fitInto(SIZE picture, SIZE box);

// Decodes a frame that somebody else has sent, and fits it into the box. Returns null if it is cut off, has a side of
// more than 8192 pixels, or has several scans: such a file can be small and cost seconds and hundreds of megabytes.
std::unique_ptr<Gdiplus::Bitmap> decodeFrame(const std::string& jpeg, SIZE box, qv::Effort effort = qv::Effort());
