// Anti-aliased shapes and pictures: Gdiplus::Graphics over a device context or an image, paths, brushes, pens, images.
// Called by painters, and to decode and encode pictures; an object belongs to one thread at a time.
// Colours are 0xAARRGGBB and not premultiplied. A new Graphics draws without anti-aliasing until it is asked for.
#pragma once
#include <atomic>
#include <string>
#include <vector>

#include "platform/core.h"
#include "platform/gdi.h"

namespace Gdiplus {

typedef float REAL;
typedef uint32_t ARGB;
enum Status { Ok = 0, GenericError = 1, InvalidParameter = 2 };
enum SmoothingMode { SmoothingModeHighQuality = 2, SmoothingModeAntiAlias = 4 }; // any other: none
enum InterpolationMode { InterpolationModeDefault = 0, InterpolationModeNearestNeighbor = 5 };
enum FillMode { FillModeAlternate = 0, FillModeWinding = 1 };
enum DashStyle { DashStyleSolid = 0, DashStyleDash = 1 };
enum LineJoin { LineJoinMiter = 0, LineJoinRound = 2 };
enum LineCap { LineCapFlat = 0, LineCapRound = 2 };
enum DashCap { DashCapFlat = 0, DashCapRound = 2 };
enum RotateFlipType { RotateNoneFlipNone = 0, Rotate90FlipNone = 1, Rotate180FlipNone = 2, Rotate270FlipNone = 3 };
enum ImageLockMode { ImageLockModeRead = 1, ImageLockModeWrite = 2 };
enum : int {
    PixelFormat24bppRGB = 0x21808,
    PixelFormat32bppRGB = 0x22009,
    PixelFormat32bppARGB = 0x26200A,
    PixelFormat32bppPARGB = 0xE200B
};

struct PointF {
    REAL X = 0, Y = 0;
    PointF() = default;
    PointF(REAL x, REAL y) : X(x), Y(y) {}
};
struct Rect {
    int X = 0, Y = 0, Width = 0, Height = 0;
    Rect() = default;
    Rect(int x, int y, int w, int h) : X(x), Y(y), Width(w), Height(h) {}
};
struct RectF {
    REAL X = 0, Y = 0, Width = 0, Height = 0;
    RectF() = default;
    RectF(REAL x, REAL y, REAL w, REAL h) : X(x), Y(y), Width(w), Height(h) {}
};
class Color {
public:
    Color() = default;
    explicit Color(ARGB v) : v(v) {}
    Color(BYTE r, BYTE g, BYTE b) : Color(255, r, g, b) {}
    Color(BYTE a, BYTE r, BYTE g, BYTE b) : v(ARGB(a) << 24 | ARGB(r) << 16 | ARGB(g) << 8 | b) {}
    BYTE GetA() const { return BYTE(v >> 24); }
    BYTE GetR() const { return BYTE(v >> 16); }
    BYTE GetG() const { return BYTE(v >> 8); }
    BYTE GetB() const { return BYTE(v); }
    ARGB GetValue() const { return v; }

private:
    ARGB v = 0xFF000000;
};

// --- Brushes and pens -------------------------------------------------------------------------------------------

class Brush {
public:
    virtual ~Brush() = default;
    virtual void apply(cairo_t* cr) const = 0; // makes this brush cairo's source
};
class SolidBrush : public Brush {
public:
    explicit SolidBrush(const Color& c) : color(c) {}
    void apply(cairo_t* cr) const override;
    Color color;
};
class LinearGradientBrush : public Brush {
public:
    LinearGradientBrush(const PointF& from, const PointF& to, const Color& first, const Color& second)
        : from(from), to(to), colors{first, second}, positions{0, 1} {}
    Status SetInterpolationColors(const Color* colors, const REAL* positions, int count);
    void apply(cairo_t* cr) const override;
    PointF from, to;
    std::vector<Color> colors;
    std::vector<REAL> positions;
};
class Pen {
public:
    explicit Pen(const Color& c, REAL width = 1) : color(c), width(width) {}
    explicit Pen(const Brush* b, REAL width = 1) : color(255, 0, 0, 0), width(width), brush(b) {}
    Status SetDashStyle(DashStyle v) {
        dashStyle = v;
        return Ok;
    }
    Status SetLineJoin(LineJoin v) {
        lineJoin = v;
        return Ok;
    }
    Status SetDashCap(DashCap v) {
        dashCap = v;
        return Ok;
    }
    Status SetLineCap(LineCap ends) {
        lineCap = ends;
        return Ok;
    }
    void apply(cairo_t* cr) const;
    Color color;
    REAL width;
    DashStyle dashStyle = DashStyleSolid;
    LineJoin lineJoin = LineJoinMiter;
    LineCap lineCap = LineCapFlat;
    DashCap dashCap = DashCapFlat;
    const Brush* brush = nullptr; // not owned; used in place of the colour
};

// --- Paths ------------------------------------------------------------------------------------------------------

class GraphicsPath {
public:
    struct Op { // a call that made the path, and its arguments; path.cpp has the types
        int type;
        REAL v[8];
    };
    explicit GraphicsPath(FillMode mode = FillModeAlternate) : fillMode(mode) {}
    Status StartFigure() { // the next point begins a new figure
        figureOpen = 0;
        return Ok;
    }
    Status AddLine(REAL x1, REAL y1, REAL x2, REAL y2);
    Status AddLines(const PointF* points, int count);
    Status AddBezier(REAL x1, REAL y1, REAL x2, REAL y2, REAL x3, REAL y3, REAL x4, REAL y4);
    Status AddArc(REAL x, REAL y, REAL w, REAL h, REAL start, REAL sweep); // degrees, clockwise on the screen
    Status AddRectangle(const RectF& r);
    Status AddEllipse(REAL x, REAL y, REAL w, REAL h);
    Status AddPolygon(const PointF* points, int count);
    Status AddCurve(const PointF* points, int count, REAL tension = 0.5f);
    Status AddClosedCurve(const PointF* points, int count, REAL tension = 0.5f);
    Status CloseFigure();
    void replay(cairo_t* cr) const;
    std::vector<Op> ops;
    uint8_t figureOpen = 0;
    FillMode fillMode;

private:
    void lineTo(REAL x, REAL y);
};

// --- Pictures ---------------------------------------------------------------------------------------------------

struct BitmapData {
    UINT Width = 0, Height = 0;
    int Stride = 0, PixelFormat = 0;
    void* Scan0 = nullptr;
    UINT_PTR Reserved = 0;
};
class Bitmap;
class Image {
public:
    virtual ~Image();
    Image(const Image&) = delete;
    Image& operator=(const Image&) = delete;
    Bitmap* Clone() const;
    UINT GetWidth() const;
    UINT GetHeight() const;
    Status GetLastStatus() const { return Status(lastStatus); }
    UINT GetFrameCount() const { return frames.empty() ? 1 : UINT(frames.size()); }
    Status SelectActiveFrame(UINT index);
    Status RotateFlip(RotateFlipType type);

    const uint32_t number = ++counter;    // never used twice, unlike the address
    cairo_surface_t* surface = nullptr;   // the picture; of an animation, the active frame
    std::vector<cairo_surface_t*> frames; // empty unless it is an animation
    std::vector<int> delays;              // hundredths of a second
    UINT activeFrame = 0, lastStatus = 0;
    uint8_t opaque = 0;
    uint32_t changes = 0; // counts changes of the pixels; after one, scaled copies are made again
    int drawers = 0;      // Graphics objects that draw on it now; the image must outlive them
protected:
    Image() = default;
    static inline std::atomic<uint32_t> counter{0};
};
class Bitmap : public Image {
public:
    Bitmap(int w, int h, int format = PixelFormat32bppARGB);
    Bitmap(int w, int h, int stride, int format, unsigned char* scan0); // copies the pixels
    Bitmap(HBITMAP bitmap, void* palette);
    using Image::Clone;
    Bitmap* Clone(int x, int y, int w, int h, int format) const;
    Status GetPixel(int x, int y, Color* out) const;
    Status SetPixel(int x, int y, const Color& c);
    Status LockBits(const Rect* r, UINT flags, int format, BitmapData* out);
    Status UnlockBits(BitmapData* data);
    Status GetHICON(HICON* out) const;

private:
    std::vector<unsigned char> lockBuffer;
    Rect lockRect;
    UINT lockFlags = 0;
    int lockFormat = 0;
};

// --- Drawing ----------------------------------------------------------------------------------------------------

class Graphics {
public:
    explicit Graphics(HDC dc);
    explicit Graphics(Image* image);
    ~Graphics(); // restores the state of the device context
    Graphics(const Graphics&) = delete;
    Graphics& operator=(const Graphics&) = delete;

    Status SetSmoothingMode(SmoothingMode mode);
    Status SetInterpolationMode(InterpolationMode mode) {
        interpolationMode = mode;
        return Ok;
    }
    Status Clear(const Color& c);
    UINT Save();
    Status Restore(UINT token);
    Status SetClip(const RectF& r); // clips add up: until Restore the visible part only gets smaller
    Status SetClip(const GraphicsPath* path);
    Status TranslateTransform(REAL dx, REAL dy);
    Status ScaleTransform(REAL sx, REAL sy);
    Status RotateTransform(REAL degrees);
    void Flush();

    Status FillRectangle(const Brush* b, REAL x, REAL y, REAL w, REAL h);
    Status FillRectangle(const Brush* b, const RectF& r) { return FillRectangle(b, r.X, r.Y, r.Width, r.Height); }
    Status FillRectangle(const Brush* b, int x, int y, int w, int h) {
        return FillRectangle(b, REAL(x), REAL(y), REAL(w), REAL(h));
    }
    Status FillEllipse(const Brush* b, REAL x, REAL y, REAL w, REAL h);
    Status DrawEllipse(const Pen* p, REAL x, REAL y, REAL w, REAL h);
    Status DrawLine(const Pen* p, REAL x1, REAL y1, REAL x2, REAL y2);
    Status DrawLines(const Pen* p, const PointF* points, int count);
    Status DrawArc(const Pen* p, REAL x, REAL y, REAL w, REAL h, REAL start, REAL sweep);
    Status FillPolygon(const Brush* b, const PointF* points, int count);
    Status FillPath(const Brush* b, const GraphicsPath* path);
    Status DrawPath(const Pen* p, const GraphicsPath* path);

    Status DrawImage(Image* i, int x, int y);
    Status DrawImage(Image* i, REAL x, REAL y, REAL w, REAL h) { return DrawImage(i, RectF(x, y, w, h)); }
    Status DrawImage(Image* i, const RectF& dst);
    // Draws a part of the picture. With `ink` it draws only the picture's shape, filled with that brush.
    Status DrawImage(Image* i, const RectF& dst, const RectF& src, REAL opacity = 1, const Brush* ink = nullptr);

    cairo_t* cr = nullptr;
    uint8_t onImage = 0;
    QvDC* dc = nullptr;
    Image* image = nullptr;
    InterpolationMode interpolationMode = InterpolationModeDefault;
    std::vector<int> saves;
    int saveDepth = 0;

private:
};

} // namespace Gdiplus

namespace qv {
// Returns a new square picture of an emoji. One that has no colours of its own gets `color`.
Gdiplus::Bitmap* emojiBitmap(const std::wstring& text, int size, COLORREF color);
} // namespace qv
