// Device contexts, bitmaps, brushes, regions, fonts and text, on cairo and pango.
// Painters come in with the HDC of BeginPaint or a memory DC; a DC and what is selected into it belong to one thread.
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
    enum Kind : int { font = 1, bitmap = 2, brush = 3, region = 5, icon = 6, cursor = 7 };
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
struct Rgn : QvGdi {
    Rgn(int l, int t, int r, int b, int cw = 0, int ch = 0)
        : QvGdi(region), left(l), top(t), right(r), bottom(b), cornerW(cw), cornerH(ch) {}
    int left, top, right, bottom, cornerW, cornerH;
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
    int ascent = 0, descent = 0, height = 0, aveCharWidth = 0; // of a measured one
};
Font* measured(Font* f); // the same font; asks for its heights at the first use
Font* defaultFont();
} // namespace qv

struct QvDC {
    cairo_t* cr = nullptr;
    cairo_surface_t* surface = nullptr; // not owned
    QvWnd* wnd = nullptr;
    uint8_t memory = 0;
    qv::Bitmap *bitmap = nullptr, *ownBitmap = nullptr;
    qv::Font* font = nullptr;
    COLORREF textColor = 0, bkColor = 0xFFFFFF, dcBrushColor = 0xFFFFFF;
    int bkMode = 2;
    int originX = 0, originY = 0;
    RECT clip; // the base clip, in surface pixels: what SelectClipRgn(dc, nullptr) returns to
    int saveDepth = 0;
    void bind(cairo_surface_t* target, int originX, int originY, RECT clip);
};

// --- Device contexts --------------------------------------------------------------------------------------------

enum : int { TRANSPARENT = 1, OPAQUE = 2, LOGPIXELSX = 88, LOGPIXELSY = 90, COLOR_HIGHLIGHT = 13 };
enum : int { NULL_BRUSH = 5, DEFAULT_GUI_FONT = 17, DC_BRUSH = 18, SIMPLEREGION = 2 };

HDC CreateCompatibleDC(HDC);
BOOL DeleteDC(HDC dc);
HGDIOBJ SelectObject(HDC dc, HGDIOBJ obj); // returns what was selected before
int SaveDC(HDC dc);
BOOL RestoreDC(HDC dc, int level);
int IntersectClipRect(HDC dc, int left, int top, int right, int bottom);
int SelectClipRgn(HDC dc, HRGN region); // replaces every clip made since the DC was bound
COLORREF SetTextColor(HDC dc, COLORREF c);
COLORREF SetBkColor(HDC dc, COLORREF c);
COLORREF SetDCBrushColor(HDC dc, COLORREF c);
int SetBkMode(HDC dc, int mode);
BOOL SetBrushOrgEx(HDC, int x, int y, POINT* old);
int GetDeviceCaps(HDC dc, int index);
DWORD GetSysColor(int index);
HDC qv_screenDC(); // the calling thread's own memory DC: what GetDC(nullptr) gives

// --- Making and drawing -----------------------------------------------------------------------------------------

enum : DWORD { SRCCOPY = 0xCC0020, BI_RGB = 0, BI_BITFIELDS = 3, DIB_RGB_COLORS = 0, DI_NORMAL = 3 };
enum : BYTE { AC_SRC_OVER = 0, AC_SRC_ALPHA = 1 };
struct BITMAP {
    LONG bmType, bmWidth, bmHeight, bmWidthBytes;
    WORD bmPlanes, bmBitsPixel;
    void* bmBits;
};
static_assert(sizeof(BITMAP) == 32);
struct BITMAPINFOHEADER {
    DWORD biSize = 40;
    LONG biWidth = 0, biHeight = 0;
    WORD biPlanes = 1, biBitCount = 32;
    DWORD biCompression = 0, biSizeImage = 0;
    LONG biXPelsPerMeter = 0, biYPelsPerMeter = 0;
    DWORD biClrUsed = 0, biClrImportant = 0;
};
struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    DWORD bmiColors[1] = {};
};
struct BLENDFUNCTION {
    BYTE BlendOp = 0, BlendFlags = 0, SourceConstantAlpha = 255, AlphaFormat = 0;
};

HBITMAP CreateCompatibleBitmap(HDC, int w, int h);
HBITMAP CreateDIBSection(HDC, const BITMAPINFO* info, UINT usage, void** bits, HANDLE section, DWORD offset);
HBRUSH CreateSolidBrush(COLORREF c);
HBRUSH CreatePatternBrush(HBITMAP bitmap); // takes a copy of the bitmap
HGDIOBJ GetStockObject(int id);
int GetObjectW(HGDIOBJ obj, int size, void* out);
BOOL DeleteObject(HGDIOBJ obj);

int FillRect(HDC dc, const RECT* r, HBRUSH brush); // replaces pixels, alpha included
COLORREF SetPixel(HDC dc, int x, int y, COLORREF c);
BOOL BitBlt(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy, DWORD rop); // always copies
BOOL AlphaBlend(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy, int sw, int sh, BLENDFUNCTION blend);
int SetDIBitsToDevice(HDC dc, int x, int y, DWORD w, DWORD h, int sx, int sy, UINT start, UINT lines, const void* bits,
                      const BITMAPINFO* info, UINT usage);

// --- Fonts and text ---------------------------------------------------------------------------------------------

enum : UINT {
    DT_LEFT = 0,
    DT_TOP = 0,
    DT_CENTER = 0x1,
    DT_RIGHT = 0x2,
    DT_VCENTER = 0x4,
    DT_BOTTOM = 0x8,
    DT_WORDBREAK = 0x10,
    DT_SINGLELINE = 0x20,
    DT_EXPANDTABS = 0x40,
    DT_NOCLIP = 0x100,
    DT_CALCRECT = 0x400,
    DT_NOPREFIX = 0x800,
    DT_EDITCONTROL = 0x2000,
    DT_PATH_ELLIPSIS = 0x4000,
    DT_END_ELLIPSIS = 0x8000,
    DT_MODIFYSTRING = 0x10000,
    DT_RTLREADING = 0x20000,
    DT_WORD_ELLIPSIS = 0x40000,
    DT_HIDEPREFIX = 0x100000
};
enum : DWORD {
    FW_NORMAL = 400,
    DEFAULT_CHARSET = 1,
    OUT_TT_PRECIS = 4,
    CLIP_DEFAULT_PRECIS = 0,
    CLEARTYPE_QUALITY = 5,
    TRUETYPE_FONTTYPE = 4,
    FR_PRIVATE = 0x10
};
struct LOGFONTW {
    LONG lfHeight = 0, lfWidth = 0, lfEscapement = 0, lfOrientation = 0, lfWeight = 0;
    BYTE lfItalic = 0, lfUnderline = 0, lfStrikeOut = 0, lfCharSet = 0, lfOutPrecision = 0, lfClipPrecision = 0,
         lfQuality = 0, lfPitchAndFamily = 0;
    wchar_t lfFaceName[32] = {};
};
struct TEXTMETRICW {
    LONG tmHeight, tmAscent, tmDescent, tmInternalLeading, tmExternalLeading, tmAveCharWidth, tmMaxCharWidth, tmWeight,
        tmOverhang, tmDigitizedAspectX, tmDigitizedAspectY;
    wchar_t tmFirstChar, tmLastChar, tmDefaultChar, tmBreakChar;
    BYTE tmItalic, tmUnderlined, tmStruckOut, tmPitchAndFamily, tmCharSet;
};
typedef int (*FONTENUMPROCW)(const LOGFONTW*, const TEXTMETRICW*, DWORD, LPARAM);

// A negative height is the size in pixels; a positive one is the line's height.
HFONT CreateFontW(int height, int width, int escapement, int orientation, int weight, DWORD italic, DWORD underline,
                  DWORD strikeOut, DWORD charSet, DWORD outPrecision, DWORD clipPrecision, DWORD quality, DWORD pitch,
                  const wchar_t* face);
int EnumFontFamiliesExW(HDC, LOGFONTW* font, FONTENUMPROCW callback, LPARAM data, DWORD flags);
void qv_forgetFont(qv::Font* font); // drops what was measured and laid out with it

BOOL GetTextMetricsW(HDC dc, TEXTMETRICW* out);
BOOL GetTextExtentPoint32W(HDC dc, const wchar_t* text, int count, SIZE* out); // cached
BOOL GetTextExtentExPointW(HDC dc, const wchar_t* text, int count, int maxExtent, int* fit, int* dx, SIZE* out);
BOOL TextOutW(HDC dc, int x, int y, const wchar_t* text, int count);
int DrawTextW(HDC dc, const wchar_t* text, int count, RECT* r, UINT format); // returns the text's height
