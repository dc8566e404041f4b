// Device contexts, bitmaps, brushes, regions, fonts and text, on cairo and pango.
// Called by painters with the HDC of BeginPaint or a memory DC; a DC and what is selected into it belong to one thread.
// GDI colours are opaque COLORREFs; every surface is 32-bit premultiplied ARGB, rows top-down.
#pragma once
#include <string>

#include "platform/types.h"

typedef struct _cairo cairo_t;
typedef struct _cairo_surface cairo_surface_t;
typedef struct _PangoFontDescription PangoFontDescription;
typedef struct _PangoLayout PangoLayout;

// --- Objects ----------------------------------------------------------------------------------------------------

struct QvGdi { // what every HBITMAP, HBRUSH, HFONT, HRGN, HICON and HCURSOR points to
    enum Kind : int { font = 1, bitmap = 2, brush = 3, icon = 6, cursor = 7 };
    explicit QvGdi(int kind) : kind(kind) {}
    virtual ~QvGdi() = default;
    QvGdi(const QvGdi&) = delete;
    QvGdi& operator=(const QvGdi&) = delete;
    int kind;
    uint8_t stock = 0; // DeleteObject leaves stock objects alone
};

namespace qv {
struct Bitmap : QvGdi {
    Bitmap(int w, int h); // transparent; sides below 1 become 1
    ~Bitmap() override;
    cairo_surface_t* surface;
    int width, height;
};
struct Brush : QvGdi {
    explicit Brush(COLORREF c = 0) : QvGdi(brush), color(c) {}
    ~Brush() override;
    COLORREF color;
    uint8_t isNull = 0, useDcColor = 0;
    Bitmap* pattern = nullptr;
};
struct Icon : QvGdi {
    Icon(cairo_surface_t* owned, int w, int h) : QvGdi(icon), surface(owned), width(w), height(h) {}
    ~Icon() override;
    cairo_surface_t* surface;
    int width, height;
};
struct Font : QvGdi {
    Font();
    ~Font() override;
    const uint32_t number; // never used twice, unlike the address
    PangoFontDescription* desc = nullptr;
    int pixelSize = 12, weight = 400;
    uint8_t italic = 0, underline = 0;
    std::wstring face;
    int ascent = 0, descent = 0, height = 0; // 0 until measured() is called
};
Font* measured(Font* f); // returns the same font, with its heights
Font* defaultFont();
bool hasFont(const wchar_t* face);
} // namespace qv

struct QvDC {
    cairo_t* cr = nullptr;
    cairo_surface_t* surface = nullptr; // not owned
    QvWnd* wnd = nullptr;
    uint8_t memory = 0;
    qv::Bitmap *bitmap = nullptr, *ownBitmap = nullptr; // of a memory DC: the selected one, and the one from the start
    qv::Font* font = nullptr;
    COLORREF textColor = 0, bkColor = 0xFFFFFF, dcBrushColor = 0xFFFFFF;
    int bkMode = 2; // OPAQUE
    int originX = 0, originY = 0;
    int saveDepth = 0;
    void bind(cairo_surface_t* target, int originX, int originY, RECT clip); // the clip is in the target's pixels
};

// --- Device contexts --------------------------------------------------------------------------------------------

enum : int { TRANSPARENT = 1, OPAQUE = 2, NULL_BRUSH = 5, DC_BRUSH = 18 };
constexpr COLORREF SELECTED_TEXT = 0xFF8B3D; // background of selected text

HDC CreateCompatibleDC(HDC);
BOOL DeleteDC(HDC dc);
HGDIOBJ SelectObject(HDC dc, HGDIOBJ obj); // returns what was selected before
int SaveDC(HDC dc);
BOOL RestoreDC(HDC dc, int level);
void IntersectClipRect(HDC dc, int left, int top, int right, int bottom);
COLORREF SetTextColor(HDC dc, COLORREF c);
COLORREF SetBkColor(HDC dc, COLORREF c);
COLORREF SetDCBrushColor(HDC dc, COLORREF c);
int SetBkMode(HDC dc, int mode);
BOOL SetBrushOrgEx(HDC, int x, int y, POINT* old);
HDC qv_screenDC(); // a memory DC of the calling thread; GetDC(nullptr) returns it

// --- Making and drawing -----------------------------------------------------------------------------------------

enum : DWORD { SRCCOPY = 0xCC0020 };

HBITMAP CreateCompatibleBitmap(HDC, int w, int h);
HBRUSH CreateSolidBrush(COLORREF c);
HBRUSH CreatePatternBrush(HBITMAP bitmap); // takes a copy of the bitmap
HGDIOBJ GetStockObject(int id);
BOOL DeleteObject(HGDIOBJ obj);

// Replaces pixels, alpha included.
int FillRect(HDC dc, const RECT* r, HBRUSH brush);
BOOL BitBlt(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy, DWORD rop); // copies, whatever `rop` is
BOOL AlphaBlend(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy, int sw, int sh, BYTE opacity);

// --- Fonts and text ---------------------------------------------------------------------------------------------

enum : UINT {
    DT_CENTER = 0x1,
    DT_RIGHT = 0x2,
    DT_VCENTER = 0x4,
    DT_BOTTOM = 0x8,
    DT_WORDBREAK = 0x10,
    DT_SINGLELINE = 0x20,
    DT_NOCLIP = 0x100,
    DT_CALCRECT = 0x400,
    DT_NOPREFIX = 0x800,
    DT_EDITCONTROL = 0x2000,
    DT_END_ELLIPSIS = 0x8000,
    DT_WORD_ELLIPSIS = 0x40000
};

// A negative height is the size in pixels; a positive one is the line's height.
HFONT CreateFontW(int height, int weight, const wchar_t* face, bool italic = false, bool underline = false);
void qv_forgetFont(qv::Font* font); // drops the texts that are kept as measured or laid out with it

BOOL GetTextExtentPoint32W(HDC dc, const wchar_t* text, int count, SIZE* out); // cached
BOOL GetTextExtentExPointW(HDC dc, const wchar_t* text, int count, int maxExtent, int* fit, int* dx, SIZE* out);
BOOL TextOutW(HDC dc, int x, int y, const wchar_t* text, int count);
int DrawTextW(HDC dc, const wchar_t* text, int count, RECT* r, UINT format); // returns the text's height
