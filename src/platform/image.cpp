// Gdiplus::Image and Bitmap: pictures as cairo surfaces, their pixels, and drawing them.
#include "platform/internal.h"

#include <cmath>

#include "platform/pictures.h"

// Keeps each picture in a cairo surface and converts pixels only where they enter or leave it:
// storeRow() and premultiplied() on the way in, readRow() and plain() on the way out. Code that
// touches the words directly first flushes the surface, and after writing marks it dirty, since
// cairo may otherwise hold unfinished drawing or outdated copies. SetPixel(), RotateFlip() and a
// writing UnlockBits() also raise `changes`. DrawImage() stretches a part of a picture into a
// rectangle, from a ready scaled copy if it can get one. This total rises and falls with the
// surfaces that qv_newPicture() makes.
static std::atomic<size_t> g_pictureBytes{0};

size_t qv::pictureBytes() { return g_pictureBytes; }

// Counts the surface's bytes in pictureBytes() until it is destroyed.
static cairo_surface_t* counted(cairo_surface_t* s) {
    // Cairo finds user data by the key's address, so the key must be static; its content doesn't
    // matter.
    static const cairo_user_data_key_t key{};
    size_t bytes = size_t(cairo_image_surface_get_stride(s)) * cairo_image_surface_get_height(s);
    g_pictureBytes += bytes;
    // The byte count itself travels in the pointer, so nothing has to be allocated or freed. Cairo
    // calls the function when the last reference goes, not at each cairo_surface_destroy().
    cairo_surface_set_user_data(s, &key, (void*)bytes, [](void* gone) { g_pictureBytes -= size_t(gone); });
    return s;
}

// Returns null if the surface can't be made, where cairo would return a surface in an error state.
// The caller owns the reference.
cairo_surface_t* qv_newPicture(int w, int h) {
    cairo_surface_t* s = qv_newFrame(w, h);
    if (cairo_surface_status(s) == CAIRO_STATUS_SUCCESS) return counted(s);
    cairo_surface_destroy(s);
    return nullptr;
}

namespace Gdiplus {

namespace {

// Surfaces have premultiplied 0xAARRGGBB words. By whole rows, to be quick enough for frames of a shared screen.

uint32_t premultiplied(uint32_t p) {
    uint32_t a = p >> 24;
    if (a == 255) return p;
    // Half-transparent red, 0x80FF0000, becomes 0x80800000, as 255 * 128 / 255 is 128. The
    // division rounds down, so a channel never exceeds alpha.
    return a << 24 | (p >> 16 & 255) * a / 255 << 16 | (p >> 8 & 255) * a / 255 << 8 | (p & 255) * a / 255;
}

uint32_t plain(uint32_t p) {
    uint32_t a = p >> 24;
    // With alpha 0 there is nothing to divide by, and the colour is already lost.
    if (a == 0 || a == 255) return p;
    // Rounding makes the way back inexact: at alpha 128, a channel of 100 is stored as 50 and read
    // as 99. The limit of 255 keeps a channel that is larger than its alpha from spilling into the
    // next one.
    auto channel = [&](int shift) { return std::min((p >> shift & 255) * 255 / a, 255u) << shift; };
    return a << 24 | channel(16) | channel(8) | channel(0);
}

// Writes `n` pixels of the caller's layout as surface words. A 32-bit format that is neither RGB
// nor ARGB is copied unchanged, so its words must be premultiplied already.
void storeRow(uint32_t* to, const uint8_t* from, int n, int format) {
    if (format == PixelFormat24bppRGB) {
        for (int i = 0; i < n; i++, from += 3)
            to[i] = 0xFF000000u | uint32_t(from[2]) << 16 | uint32_t(from[1]) << 8 | from[0];
        return;
    }
    memcpy(to, from, size_t(n) * 4);
    if (format == PixelFormat32bppRGB)
        for (int i = 0; i < n; i++) to[i] |= 0xFF000000u;
    if (format == PixelFormat32bppARGB)
        for (int i = 0; i < n; i++) to[i] = premultiplied(to[i]);
}

void readRow(uint8_t* to, const uint32_t* from, int n, int format) {
    if (format == PixelFormat24bppRGB) {
        for (int i = 0; i < n; i++, to += 3) {
            // Only alpha is dropped here; the channels stay premultiplied. A half-transparent red
            // therefore reads as 128, as if it lay on black.
            to[0] = uint8_t(from[i]);
            to[1] = uint8_t(from[i] >> 8);
            to[2] = uint8_t(from[i] >> 16);
        }
        return;
    }
    for (int i = 0; i < n; i++, to += 4) {
        uint32_t p = from[i];
        if (format == PixelFormat32bppRGB) p |= 0xFF000000u;
        if (format == PixelFormat32bppARGB) p = plain(p);
        // The caller's row may start at any address, so the word is copied as bytes, not stored
        // through a uint32_t pointer.
        memcpy(to, &p, 4);
    }
}

uint32_t* rowOf(cairo_surface_t* s, int y) {
    // The stride counts bytes, so it is added before the cast to words. `y` isn't checked here.
    return reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(s) +
                                       ptrdiff_t(y) * cairo_image_surface_get_stride(s));
}

bool isOpaque(int format) { return format == PixelFormat24bppRGB || format == PixelFormat32bppRGB; }

} // namespace

// --- Image ------------------------------------------------------------------------------------------------------

Image::~Image() {
    cairo_surface_destroy(surface);
    // The shown surface may also be one of the frames. SelectActiveFrame() took a reference of its
    // own for it, so both calls are due.
    for (cairo_surface_t* f : frames) cairo_surface_destroy(f);
}

// Copies the shown frame only. Without a surface the size is 0 x 0, which the constructor raises
// to 1 x 1. The caller owns the copy.
Bitmap* Image::Clone() const {
    auto* copy = new Bitmap(int(GetWidth()), int(GetHeight()));
    qv_copyPixels(copy->surface, surface);
    return copy;
}

UINT Image::GetWidth() const { return surface ? UINT(cairo_image_surface_get_width(surface)) : 0; }
UINT Image::GetHeight() const { return surface ? UINT(cairo_image_surface_get_height(surface)) : 0; }

Status Image::SelectActiveFrame(UINT index) {
    if (index >= frames.size()) return index ? InvalidParameter : Ok; // a still picture has frame 0 only
    activeFrame = index;
    cairo_surface_destroy(surface);
    // Shares the frame and doesn't copy it, so SetPixel() and UnlockBits() change the stored frame
    // too. The reference held by `frames` keeps it alive even if the same frame is selected again.
    surface = cairo_surface_reference(frames[index]);
    return Ok;
}

Status Image::RotateFlip(RotateFlipType type) {
    if (!surface || type <= RotateNoneFlipNone || type > Rotate270FlipNone) return Ok;
    const int w = int(GetWidth()), h = int(GetHeight()), width = type == Rotate180FlipNone ? w : h;
    cairo_surface_t* turned = qv_newPicture(width, type == Rotate180FlipNone ? h : w);
    if (!turned) return Ok;
    cairo_surface_flush(surface);
    // Turns a place in the old picture into an index in the new one, counted from its first pixel,
    // which relies on rows without padding. For a 3 x 2 picture turned by 90 degrees, `width` is
    // 2: (0, 0) goes to (1, 0), index 1, and (1, 0) goes to (1, 1), index 3.
    const auto placeOf = [=](int x, int y) {
        const int toX[] = {x, h - 1 - y, w - 1 - x, y}, toY[] = {y, x, h - 1 - y, w - 1 - x}; // by `type`
        return ptrdiff_t(toY[type]) * width + toX[type];
    };
    // Constant for the whole picture, so the inner loop only adds: `width` for 90 degrees, -1 for
    // 180 and -`width` for 270.
    const ptrdiff_t step = placeOf(1, 0) - placeOf(0, 0); // between the new places of neighbours in a row
    for (int y = 0; y < h; y++) {
        const uint32_t* row = rowOf(surface, y);
        uint32_t* to = rowOf(turned, 0);
        for (ptrdiff_t x = 0, place = placeOf(0, y); x < w; x++, place += step) to[place] = row[x];
    }
    cairo_surface_mark_dirty(turned);
    cairo_surface_destroy(surface);
    surface = turned;
    changes++;
    return Ok;
}

// --- Bitmap -----------------------------------------------------------------------------------------------------

Bitmap::Bitmap(int w, int h, int format) {
    surface = qv_newPicture(std::max(w, 1), std::max(h, 1));
    // A failed bitmap still gets a surface, of one pixel; callers learn of the failure from
    // `lastStatus`.
    if (!surface) {
        surface = qv_newPicture(1, 1);
        lastStatus = GenericError;
        return;
    }
    if (!isOpaque(format)) return;
    opaque = 1;
    Graphics(this).Clear(Color(255, 0, 0, 0));
}

Bitmap::Bitmap(int w, int h, int stride, int format, unsigned char* scan0) : Bitmap(w, h, format) {
    // After a failure the surface has one pixel, and storing `w` x `h` pixels would write past its
    // end.
    if (!scan0 || lastStatus || w < 1) return;
    cairo_surface_flush(surface);
    // The rows are copied, so `scan0` isn't needed afterwards. A negative stride works if `scan0`
    // points to the top row.
    for (int y = 0; y < h; y++) storeRow(rowOf(surface, y), scan0 + ptrdiff_t(y) * stride, w, format);
    cairo_surface_mark_dirty(surface);
}

Bitmap::Bitmap(HBITMAP handle, void*)
    : Bitmap(handle ? static_cast<qv::Bitmap*>(handle)->width : 1,
             handle ? static_cast<qv::Bitmap*>(handle)->height : 1) {
    if (handle) qv_copyPixels(surface, static_cast<qv::Bitmap*>(handle)->surface);
}

Bitmap* Bitmap::Clone(int x, int y, int w, int h, int format) const {
    auto* part = new Bitmap(w, h, format);
    qv_copyPixels(part->surface, surface, -x, -y);
    return part;
}

Status Bitmap::GetPixel(int x, int y, Color* out) const {
    // Without a surface the size is 0 x 0, so this also turns away every place then.
    if (x < 0 || y < 0 || x >= int(GetWidth()) || y >= int(GetHeight())) return InvalidParameter;
    cairo_surface_flush(surface);
    *out = Color(plain(rowOf(surface, y)[x]));
    return Ok;
}

Status Bitmap::SetPixel(int x, int y, const Color& c) {
    if (x < 0 || y < 0 || x >= int(GetWidth()) || y >= int(GetHeight())) return InvalidParameter;
    cairo_surface_flush(surface);
    rowOf(surface, y)[x] = premultiplied(c.GetValue());
    cairo_surface_mark_dirty(surface);
    changes++;
    return Ok;
}

// Hands out a copy of the rectangle, not the surface's own memory; what the caller writes there
// reaches the picture in UnlockBits(). The lock's fields describe one lock at a time.
Status Bitmap::LockBits(const Rect* wanted, UINT flags, int format, BitmapData* out) {
    int w = int(GetWidth()), h = int(GetHeight());
    Rect r = wanted ? *wanted : Rect(0, 0, w, h);
    // Subtracting instead of adding X and Width avoids an overflow with huge values.
    if (r.X < 0 || r.Y < 0 || r.Width < 1 || r.Height < 1 || r.Width > w - r.X || r.Height > h - r.Y)
        return InvalidParameter;
    // Rows are padded to a multiple of four bytes: five 24-bit pixels take 15 bytes, and (15 + 3)
    // & ~3 gives 16.
    int stride = (r.Width * (format == PixelFormat24bppRGB ? 3 : 4) + 3) & ~3;
    // Without ImageLockModeRead the caller gets zeros, not the picture, and what it leaves
    // unwritten is stored as zeros.
    lockBuffer.assign(size_t(stride) * r.Height, 0);
    lockRect = r;
    lockFlags = flags;
    lockFormat = format;
    if (flags & ImageLockModeRead) {
        cairo_surface_flush(surface);
        for (int y = 0; y < r.Height; y++)
            readRow(&lockBuffer[size_t(y) * stride], rowOf(surface, r.Y + y) + r.X, r.Width, format);
    }
    *out = {UINT(r.Width), UINT(r.Height), stride, format, lockBuffer.data(), 0};
    return Ok;
}

Status Bitmap::UnlockBits(BitmapData* data) {
    // The address and stride come from the caller's `data`, but the rectangle and format from
    // LockBits(). After a lock without ImageLockModeWrite, changes in the buffer are dropped.
    if (lockFlags & ImageLockModeWrite) {
        cairo_surface_flush(surface);
        auto* from = static_cast<const uint8_t*>(data->Scan0);
        for (int y = 0; y < lockRect.Height; y++)
            storeRow(rowOf(surface, lockRect.Y + y) + lockRect.X, from + ptrdiff_t(y) * data->Stride, lockRect.Width,
                     lockFormat);
        cairo_surface_mark_dirty(surface);
        changes++;
    }
    // Swapping with an empty vector frees the memory, which clear() would keep. From here on, a
    // Scan0 that points into the buffer is invalid.
    std::vector<unsigned char>().swap(lockBuffer);
    lockFlags = 0;
    return Ok;
}

Status Bitmap::GetHICON(HICON* out) const {
    int w = int(GetWidth()), h = int(GetHeight());
    // Made without qv_newPicture(), so pictureBytes() doesn't count it. The icon has its own
    // pixels, and later changes to the bitmap don't show in it.
    cairo_surface_t* copy = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, w, h);
    qv_copyPixels(copy, surface);
    *out = new qv::Icon(copy, w, h);
    return Ok;
}

// --- Drawing ----------------------------------------------------------------------------------------------------

Status Graphics::DrawImage(Image* i, const RectF& dst, const RectF& src, REAL opacity, const Brush* ink) {
    const double dx = dst.X, dy = dst.Y, dw = dst.Width, dh = dst.Height;
    double sx = src.X, sy = src.Y, sw = src.Width, sh = src.Height;
    // Below a hundredth of a pixel there is nothing to see, and the transform could not be inverted.
    if (!i || !i->surface || !(dw > 0.01 && dh > 0.01 && sw > 0 && sh > 0)) return Ok;
    bool nearest = interpolationMode == InterpolationModeNearestNeighbor;
    // From 100 to 70 pixels counts as reduced, from 100 to 80 doesn't. Bilinear filtering looks at
    // neighbouring pixels only and would skip some in a strong reduction.
    bool reduced = dw < 0.75 * sw || dh < 0.75 * sh;
    cairo_surface_flush(i->surface);
    cairo_surface_t* scaled = nullptr;
    auto whole = [](double v) { return v == std::floor(v); }; // at a fraction of a pixel, a scaled copy would blur
    if (!nearest && (dw != sw || dh != sh) && whole(dx) && whole(dy) && whole(dw) && whole(dh) && qv_wholePixels(cr))
        scaled = qv_scaledPicture(*i, sx, sy, sw, sh, int(dw), int(dh));
    if (scaled) {
        // The scaled copy holds just the wanted part at its final size, so the drawing below
        // starts at its corner with a scale of 1.
        sx = sy = 0;
        sw = dw;
        sh = dh;
    }

    cairo_save(cr);
    // cairo_save() doesn't cover the path, and a leftover one would become part of the clip.
    cairo_new_path(cr);
    cairo_rectangle(cr, dx, dy, dw, dh);
    cairo_clip(cr);
    // A source place s lands at dx + (s - sx) * dw / sw. With dx 10, dw 50, sx 20 and sw 100,
    // place 40 lands at 20.
    cairo_translate(cr, dx, dy);
    cairo_scale(cr, dw / sw, dh / sh);
    cairo_set_source_surface(cr, scaled ? scaled : i->surface, -sx, -sy);
    // The source pattern holds its own reference, and cairo ignores null here.
    cairo_surface_destroy(scaled);
    cairo_pattern_t* p = cairo_get_source(cr);
    cairo_pattern_set_extend(p, CAIRO_EXTEND_PAD); // so that the edges don't fade
    cairo_pattern_set_filter(p, nearest ? CAIRO_FILTER_NEAREST : reduced ? CAIRO_FILTER_GOOD : CAIRO_FILTER_BILINEAR);

    if (ink) {
        // Draws only the picture's alpha into a group, then uses it as a stencil for the brush:
        // the picture gives the shape, `ink` the colour. The brush is applied after the group is
        // popped, as the picture must be the source while the group is painted.
        cairo_push_group_with_content(cr, CAIRO_CONTENT_ALPHA);
        cairo_paint_with_alpha(cr, opacity);
        cairo_pattern_t* shape = cairo_pop_group(cr);
        ink->apply(cr);
        cairo_mask(cr, shape);
        cairo_pattern_destroy(shape);
    } else {
        cairo_paint_with_alpha(cr, opacity);
    }
    cairo_restore(cr);
    return Ok;
}

Status Graphics::DrawImage(Image* i, int x, int y) {
    return i ? DrawImage(i, RectF(x, y, i->GetWidth(), i->GetHeight())) : InvalidParameter;
}

Status Graphics::DrawImage(Image* i, const RectF& dst) {
    return i ? DrawImage(i, dst, RectF(0, 0, i->GetWidth(), i->GetHeight())) : InvalidParameter;
}

} // namespace Gdiplus

Gdiplus::Bitmap* qv::emojiBitmap(const std::wstring& text, int size, COLORREF color) {
    size = std::max(size, 1);
    auto* picture = new Gdiplus::Bitmap(size, size);
    PangoLayout* layout = pango_layout_new(qv_fontContext());
    PangoFontDescription* font = pango_font_description_from_string("Apple Color Emoji");
    pango_font_description_set_absolute_size(font, size * 0.74 * PANGO_SCALE); // an emoji is wider than its font's size
    pango_layout_set_font_description(layout, font);
    std::string bytes = qv::utf8(text);
    pango_layout_set_text(layout, bytes.data(), int(bytes.size()));
    int w, h;
    pango_layout_get_size(layout, &w, &h);
    cairo_t* cr = cairo_create(picture->surface);
    // Pango measures in units of 1/PANGO_SCALE pixel. In a picture of 100 pixels, a layout 90
    // pixels wide starts at 5; one that is wider than the picture starts at a negative place and
    // is cut on both sides.
    qv_showLayout(cr, layout, (size - w / double(PANGO_SCALE)) * 0.5, (size - h / double(PANGO_SCALE)) * 0.5, color);
    cairo_destroy(cr);
    cairo_surface_flush(picture->surface);
    pango_font_description_free(font);
    g_object_unref(layout);
    return picture;
}
