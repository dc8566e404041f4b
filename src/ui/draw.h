// Shapes and pictures, drawn into the frame that is being painted.
// Called by every painter between beginFrame and endFrame. UI thread only, but for decoding, copying and encoding.
// Coordinates are physical pixels of the client area: scale lengths with px() or g_dpi first.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "platform/platform.h"

extern HDC g_dc;               // picture of the window being painted
extern Gdiplus::Graphics* g_g; // the same, anti-aliased

// Opaque and without a radius: the cheap ones.
void fillRect(const RECT& r, COLORREF c);
void hline(int x1, int x2, int y, COLORREF c);
void blendRect(const RECT& r, COLORREF c, unsigned char a);

void fillR(const RECT& r, float radius, COLORREF c, unsigned char a = 255);
void fillRF(float x, float y, float w, float h, float radius, COLORREF c);
void strokeR(const RECT& r, float radius, COLORREF c, float width = 1, unsigned char a = 255);
void dashedR(const RECT& r, float radius, COLORREF c, float width = 1);
void fillCircle(float cx, float cy, float radius, COLORREF c, unsigned char a = 255);
void shadow(const RECT& r, float radius, int size, unsigned char a); // draw it before the element
void roundPath(Gdiplus::GraphicsPath& p, float x, float y, float w, float h, float r);

inline Gdiplus::Color argb(unsigned char a, COLORREF c) {
    return Gdiplus::Color(a, c & 0xFF, c >> 8 & 0xFF, c >> 16 & 0xFF);
}

// Keeps everything drawn inside a rectangle, text and shapes, while it lives. Clips nest strictly.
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
Gdiplus::Bitmap* bitmapFromBytes(const std::string& bytes); // PNG, GIF or JPEG; yours to delete, null when unreadable
// Null until it has arrived: the first call asks for it. Not yours. `large`: it is more than an avatar or an icon.
Gdiplus::Bitmap* imageFor(const std::string& key, bool large = false);
void drawImageShape(Gdiplus::Bitmap* b, int x, int y, int size, float radius); // radius below 0: a circle

struct AnimInfo {
    int frames = 1;
    std::vector<int> delays; // milliseconds
    int total = 0;
    int current = 0;
    unsigned number = 0; // of the picture: another one may have taken its address
};
extern std::map<Gdiplus::Bitmap*, AnimInfo> g_anim;
void animFrame(Gdiplus::Bitmap* b); // selects the frame that is due; call it before drawing a picture that may move

// A copy whose longer side is at most n pixels, never enlarged; the caller owns it. Null for an empty picture.
Gdiplus::Bitmap* screenCopy(Gdiplus::Bitmap* picture, int n);
