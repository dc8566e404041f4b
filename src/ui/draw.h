// Draws shapes and pictures into the frame that is being painted.
// Called by every painter between beginFrame and endFrame. UI thread only, except for decoding and copying pictures.
// Coordinates are physical pixels of the client area: scale lengths with px() or g_dpi first.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "platform/platform.h"

extern HDC g_dc;               // the buffer of the window that is being painted
extern Gdiplus::Graphics* g_g; // the same, anti-aliased

// Without round corners: these are fast.
void fillRect(const RECT& r, COLORREF c);
void hline(int x1, int x2, int y, COLORREF c);
void blendRect(const RECT& r, COLORREF c, unsigned char a);

void fillR(const RECT& r, float radius, COLORREF c, unsigned char a = 255);
void fillRF(float x, float y, float w, float h, float radius, COLORREF c);
void strokeR(const RECT& r, float radius, COLORREF c, float width = 1, unsigned char a = 255);
void dashedR(const RECT& r, float radius, COLORREF c, float width = 1);
void fillCircle(float cx, float cy, float radius, COLORREF c, unsigned char a = 255);
void shadow(const RECT& r, float radius, int size, unsigned char a); // to be drawn before its element
void roundPath(Gdiplus::GraphicsPath& p, float x, float y, float w, float h, float r);

inline Gdiplus::Color argb(unsigned char a, COLORREF c) {
    return Gdiplus::Color(a, c & 0xFF, c >> 8 & 0xFF, c >> 16 & 0xFF);
}

// While it exists, nothing is drawn outside this rectangle. The last Clip must be destroyed first.
class Clip {
public:
    explicit Clip(const RECT& r);
    ~Clip();
    Clip(const Clip&) = delete;
    Clip& operator=(const Clip&) = delete;

private:
    HDC dc;
    int level;
};

// Pictures
Gdiplus::Bitmap* bitmapFromBytes(const std::string& bytes); // PNG, GIF or JPEG; null if unreadable; the caller owns it
// Returns the picture with the file id `key`. Null until it has been loaded: the first call requests it. The caller
// doesn't own it. `large`: it is more than an avatar or an icon.
Gdiplus::Bitmap* imageFor(const std::string& key, bool large = false);
void drawImageShape(Gdiplus::Bitmap* b, int x, int y, int size, float radius); // radius below 0: a circle

struct AnimInfo {
    int frames = 1;
    std::vector<int> delays; // milliseconds
    int total = 0;
    int current = 0;
    unsigned number = 0; // Bitmap::number, because another picture may have got the same address
};
extern std::map<Gdiplus::Bitmap*, AnimInfo> g_anim;
void animFrame(Gdiplus::Bitmap* b); // selects the frame to draw now, if the picture is animated

// Returns a copy whose longer side is at most n pixels, never enlarged; the caller owns it. Null for an empty picture.
Gdiplus::Bitmap* screenCopy(Gdiplus::Bitmap* picture, int n);
