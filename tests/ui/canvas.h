// A picture to paint into without a window: sets up what a frame has and reads pixels back.
// Used by tests and benchmarks of painting, one at a time.
#pragma once
#include <memory>

#include "ui/draw.h"
#include "ui/frame.h"

class Canvas {
public:
    Canvas(int w, int h, COLORREF background = 0xFFFFFF) : w(w), h(h) {
        dc = CreateCompatibleDC(nullptr);
        bitmap = CreateCompatibleBitmap(nullptr, w, h);
        SelectObject(dc, bitmap);
        g_dc = dc;
        g = std::make_unique<Gdiplus::Graphics>(dc);
        g->SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
        g_g = g.get();
        fillRect({0, 0, w, h}, background);
    }
    ~Canvas() {
        g.reset();
        g_g = nullptr;
        g_dc = nullptr;
        DeleteDC(dc);
        DeleteObject(bitmap);
    }

    COLORREF at(int x, int y) const {
        Gdiplus::Color c;
        Gdiplus::Bitmap(bitmap, nullptr).GetPixel(x, y, &c);
        return RGB(c.GetR(), c.GetG(), c.GetB());
    }
    // Returns the number of pixels inside the rectangle that do not have this colour.
    int others(const RECT& r, COLORREF colour) const {
        Gdiplus::Bitmap picture(bitmap, nullptr);
        int n = 0;
        for (int y = r.top; y < r.bottom; y++)
            for (int x = r.left; x < r.right; x++) {
                Gdiplus::Color c;
                picture.GetPixel(x, y, &c);
                n += RGB(c.GetR(), c.GetG(), c.GetB()) != colour;
            }
        return n;
    }

    int w, h;
    HDC dc;
    HBITMAP bitmap;
    std::unique_ptr<Gdiplus::Graphics> g;
};
