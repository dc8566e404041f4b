// A small memory device context whose pixels can be read, for the drawing tests.
#pragma once
#include <gtest/gtest.h>

#include "platform/internal.h"

// Returns the pixels, for reading and writing. Marks them as changed, because cairo draws nothing from a surface that
// it considers empty.
inline uint32_t* pixelsOf(HBITMAP bitmap) {
    cairo_surface_t* surface = static_cast<qv::Bitmap*>(bitmap)->surface;
    cairo_surface_flush(surface);
    cairo_surface_mark_dirty(surface);
    return reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(surface));
}

struct Canvas {
    Canvas(int w, int h)
        : w(w), h(h), dc(CreateCompatibleDC(nullptr)), bitmap(CreateCompatibleBitmap(dc, w, h)),
          pixels(pixelsOf(bitmap)) {
        SelectObject(dc, bitmap);
        SetBkMode(dc, TRANSPARENT);
    }
    ~Canvas() {
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    Canvas(const Canvas&) = delete;

    uint32_t at(int x, int y) const { return pixels[y * w + x]; } // premultiplied 0xAARRGGBB
    void clear(COLORREF c) {
        RECT all{0, 0, w, h};
        SetDCBrushColor(dc, c);
        FillRect(dc, &all, GetStockObject(DC_BRUSH));
    }
    // Returns the smallest rectangle with all pixels that differ from the background; empty if there are none.
    RECT ink(uint32_t background = 0) const {
        RECT r{w, h, 0, 0};
        for (int y = 0; y < h; y++)
            for (int x = 0; x < w; x++)
                if (at(x, y) != background)
                    r = {std::min(r.left, x), std::min(r.top, y), std::max(r.right, x + 1), std::max(r.bottom, y + 1)};
        return r;
    }
    std::vector<uint32_t> copy() const { return {pixels, pixels + w * h}; }

    int w, h;
    HDC dc;
    HBITMAP bitmap;
    uint32_t* pixels;
};
