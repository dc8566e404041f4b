// The layer's basic types, records and constants, under the names that the client is written against.
// Everything includes this; there is no logic here but a few one-line helpers.
// Widths are fixed: LONG, DWORD, UINT and BOOL are 32 bits, wchar_t is one 32-bit code point.
#pragma once
#include <cstddef>
#include <cstdint>

// These stay incomplete here, so the client can hold and compare handles but can't look inside
// them, and the compiler refuses an HDC where an HWND is due.
struct QvWnd;  // window.h
struct QvDC;   // gdi.h
struct QvGdi;  // gdi.h
struct QvWave; // audio.cpp
struct QvFind; // files.cpp

typedef uint8_t BYTE;
typedef uint16_t WORD;
typedef uint32_t DWORD;
// The same type as DWORD, so two overloads can't differ by these alone. The same goes for LONG and
// BOOL.
typedef uint32_t UINT;
typedef int32_t LONG;
// An integer, not a bool: any value but 0 counts as true, so test it as it is. A result of 2 is
// true, yet differs from TRUE.
typedef int32_t BOOL;
typedef int16_t SHORT;
typedef int64_t LONGLONG;
typedef uint64_t ULONGLONG;
typedef uint64_t UINT_PTR;
typedef int64_t INT_PTR;
typedef int64_t LONG_PTR;
typedef uint64_t DWORD_PTR;
// 64 bits wide, like LPARAM and LRESULT, so that a pointer passes through a message without losing
// its upper half.
typedef uint64_t WPARAM;
typedef int64_t LPARAM;
typedef int64_t LRESULT;
typedef uint32_t COLORREF; // 0x00BBGGRR
typedef uint16_t ATOM;

typedef QvWnd* HWND;
typedef QvDC* HDC;
// All seven names stand for one type, so the compiler doesn't notice a font passed as a brush.
typedef QvGdi *HGDIOBJ, *HBITMAP, *HBRUSH, *HFONT, *HRGN, *HICON, *HCURSOR;
typedef void *HANDLE, *HINSTANCE, *HMENU;
typedef uintptr_t HMONITOR; // the monitor's index + 1
typedef void* HDROP;        // a list of wide paths, released by DragFinish

typedef LRESULT (*WNDPROC)(HWND, UINT, WPARAM, LPARAM);
typedef void (*TIMERPROC)(HWND, UINT, UINT_PTR, DWORD);

#define CALLBACK
#define WINAPI
#ifndef TRUE // other libraries' headers define the two as well
#define TRUE 1
#define FALSE 0
#endif

// The initialisers make a plain local RECT all zero instead of undefined. Braces still fill it in
// the order left, top, right, bottom.
struct RECT {
    LONG left = 0, top = 0, right = 0, bottom = 0;
};
struct POINT {
    LONG x = 0, y = 0;
};
struct SIZE {
    LONG cx = 0, cy = 0;
};
typedef POINT POINTL;

struct MSG {
    HWND hwnd = nullptr;
    UINT message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
    DWORD time = 0;
    POINT pt;
};

// MSG takes 8 bytes for hwnd, 4 for message and 4 of padding, 8 each for wParam and lParam, 4 for
// time and 8 for pt. That makes 44, rounded up to 48. The last test stops a build where wchar_t
// has 16 bits.
static_assert(sizeof(RECT) == 16 && sizeof(MSG) == 48 && sizeof(wchar_t) == 4);

// --- Packing words and colours ----------------------------------------------------------------------------------

constexpr COLORREF RGB(int r, int g, int b) {
    // Each part is cut to 8 bits so that it can't spill into its neighbour: 256 becomes 0 and -1
    // becomes 255. RGB(255, 128, 0) gives 0x0080FF, with red in the lowest byte.
    return COLORREF(uint8_t(r)) | COLORREF(uint8_t(g)) << 8 | COLORREF(uint8_t(b)) << 16;
}
constexpr int GetRValue(COLORREF c) { return c & 0xFF; }
// The shift binds tighter than the &, so 0x0080FF becomes 0x80, which is 128.
constexpr int GetGValue(COLORREF c) { return c >> 8 & 0xFF; }
constexpr int GetBValue(COLORREF c) { return c >> 16 & 0xFF; }
// Unsigned, so a coordinate of -5 comes out as 65531. Use GET_X_LPARAM and GET_Y_LPARAM where a
// value may be negative.
constexpr WORD LOWORD(uint64_t v) { return WORD(v); }
constexpr WORD HIWORD(uint64_t v) { return WORD(v >> 16); }
// Without the cut to 16 bits, a negative low half would fill the high half with ones. (-5, 10)
// gives 0xAFFFB. The upper 32 bits stay 0, even if high is negative.
constexpr LPARAM MAKELPARAM(int low, int high) { return LPARAM(uint32_t(high) << 16 | uint16_t(low)); }
constexpr WPARAM MAKEWPARAM(int low, int high) { return uint32_t(high) << 16 | uint16_t(low); }
// The cast to int16_t brings the sign back: 0xFFFB is -5 again. Only -32768 to 32767 survive the
// trip; 40000 would return as -25536.
constexpr int GET_X_LPARAM(LPARAM l) { return int16_t(l & 0xFFFF); }
constexpr int GET_Y_LPARAM(LPARAM l) { return int16_t(l >> 16 & 0xFFFF); }
// The sign tells the direction: a high word of 0xFF88 is -120, one notch backwards.
constexpr int GET_WHEEL_DELTA_WPARAM(WPARAM w) { return int16_t(w >> 16 & 0xFFFF); }
constexpr int GET_XBUTTON_WPARAM(WPARAM w) { return HIWORD(w); }

// --- Messages ---------------------------------------------------------------------------------------------------

enum : UINT {
    WM_NULL = 0x00,
    WM_CREATE = 0x01,
    WM_DESTROY = 0x02,
    WM_MOVE = 0x03,
    WM_SIZE = 0x05,
    WM_ACTIVATE = 0x06,
    WM_SETFOCUS = 0x07,
    WM_KILLFOCUS = 0x08,
    WM_SETREDRAW = 0x0B,
    WM_SETTEXT = 0x0C,
    WM_GETTEXT = 0x0D,
    WM_GETTEXTLENGTH = 0x0E,
    WM_PAINT = 0x0F,
    WM_CLOSE = 0x10,
    WM_ERASEBKGND = 0x14,
    WM_SETTINGCHANGE = 0x1A,
    WM_ACTIVATEAPP = 0x1C,
    WM_SETCURSOR = 0x20,
    WM_MOUSEACTIVATE = 0x21,
    WM_GETMINMAXINFO = 0x24,
    WM_SETFONT = 0x30,
    WM_GETFONT = 0x31,
    WM_COPYDATA = 0x4A,
    WM_CONTEXTMENU = 0x7B,
    WM_NCCREATE = 0x81,
    WM_KEYDOWN = 0x100,
    WM_KEYUP = 0x101,
    // wParam holds a whole code point, as wchar_t has 32 bits, so no character is split over two
    // messages. Control characters come this way too: typing.cpp posts a backspace for each
    // character it takes back.
    WM_CHAR = 0x102,
    WM_SYSKEYDOWN = 0x104,
    WM_SYSKEYUP = 0x105,
    WM_COMMAND = 0x111,
    WM_TIMER = 0x113,
    WM_VSCROLL = 0x115,
    WM_CTLCOLOREDIT = 0x133,
    WM_CTLCOLORSTATIC = 0x138,
    WM_MOUSEMOVE = 0x200,
    WM_LBUTTONDOWN = 0x201,
    WM_LBUTTONUP = 0x202,
    WM_LBUTTONDBLCLK = 0x203,
    WM_RBUTTONDOWN = 0x204,
    WM_RBUTTONUP = 0x205,
    WM_RBUTTONDBLCLK = 0x206,
    WM_MBUTTONDOWN = 0x207,
    WM_MBUTTONUP = 0x208,
    WM_MOUSEWHEEL = 0x20A,
    WM_XBUTTONDOWN = 0x20B,
    WM_XBUTTONUP = 0x20C,
    WM_MOUSEHWHEEL = 0x20E,
    WM_DROPFILES = 0x233,
    WM_MOUSELEAVE = 0x2A3,
    WM_DPICHANGED = 0x2E0,
    WM_CUT = 0x300,
    WM_COPY = 0x301,
    WM_PASTE = 0x302,
    WM_CLEAR = 0x303,
    WM_HOTKEY = 0x312,
    WM_APP = 0x8000
};

// The edit control's messages.
enum : UINT {
    EM_GETSEL = 0xB0,
    EM_SETSEL = 0xB1,
    EM_GETLINECOUNT = 0xBA,
    EM_LINEINDEX = 0xBB,
    EM_LINELENGTH = 0xC1,
    EM_REPLACESEL = 0xC2,
    EM_SETLIMITTEXT = 0xC5,
    EM_CANUNDO = 0xC6,
    EM_UNDO = 0xC7,
    EM_SETPASSWORDCHAR = 0xCC,
    EM_EMPTYUNDOBUFFER = 0xCD,
    EM_GETFIRSTVISIBLELINE = 0xCE,
    EM_POSFROMCHAR = 0xD6,
    // From 0x400 on, Win32 leaves the numbers to each window class, so the same number can mean
    // something else to a window that isn't an edit control.
    EM_EXGETSEL = 0x434,
    EM_EXLIMITTEXT = 0x435,
    EM_EXLINEFROMCHAR = 0x436,
    EM_EXSETSEL = 0x437,
    EM_SETEVENTMASK = 0x445,
    EM_FINDTEXTEXW = 0x47C,
    EM_SETUNDOLIMIT = 0x452,
    EM_SETTEXTMODE = 0x459,
    EM_GETSCROLLPOS = 0x4DD,
    EM_SETCUEBANNER = 0x1501,
    EM_GETCUEBANNER = 0x1502
};
// The EN_ codes are not messages, though EN_CHANGE has the number of WM_CUT. In Win32 they come in
// the high word of WM_COMMAND's wParam. ENM_CHANGE is a bit for EM_SETEVENTMASK.
enum : UINT { EN_SETFOCUS = 0x100, EN_KILLFOCUS = 0x200, EN_CHANGE = 0x300, ENM_CHANGE = 1 };
enum : DWORD {
    // These share one style word with the WS_ bits below. They keep to the lower 16 bits and the
    // WS_ bits to the upper 16, so both can be combined.
    ES_MULTILINE = 0x0004,
    ES_PASSWORD = 0x0020,
    ES_AUTOVSCROLL = 0x0040,
    ES_AUTOHSCROLL = 0x0080,
    ES_NOHIDESEL = 0x0100,
    ES_READONLY = 0x0800,
    ES_WANTRETURN = 0x1000,
    ES_NUMBER = 0x2000
};

// --- Windows ----------------------------------------------------------------------------------------------------

enum : DWORD {
    WS_POPUP = 0x80000000,
    WS_CHILD = 0x40000000,
    WS_VISIBLE = 0x10000000,
    WS_CLIPCHILDREN = 0x02000000,
    // Two bits, so a test with & alone is also true if just one of them is set.
    WS_CAPTION = 0x00C00000,
    WS_VSCROLL = 0x00200000,
    WS_SYSMENU = 0x00080000,
    WS_THICKFRAME = 0x00040000,
    WS_MINIMIZEBOX = 0x00020000,
    WS_MAXIMIZEBOX = 0x00010000,
    WS_OVERLAPPEDWINDOW = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX,
    // The WS_EX_ bits belong in the extended style. In the plain one they would mean something
    // else: WS_EX_LAYERED has the value of WS_SYSMENU.
    WS_EX_TOPMOST = 0x8,
    WS_EX_TRANSPARENT = 0x20,
    WS_EX_TOOLWINDOW = 0x80,
    WS_EX_LAYERED = 0x80000,
    WS_EX_NOACTIVATE = 0x08000000
};
enum : UINT { CS_DBLCLKS = 8 };
enum : int { GWLP_WNDPROC = -4, GWLP_ID = -12, GWL_STYLE = -16, GWL_EXSTYLE = -20, GWLP_USERDATA = -21 };
enum : int {
    // Values, not bits: SW_SHOWMAXIMIZED is 3 and would pass a & test for SW_SHOWMINIMIZED.
    // Compare with ==.
    SW_HIDE = 0,
    SW_SHOWNORMAL = 1,
    SW_SHOWMINIMIZED = 2,
    SW_SHOWMAXIMIZED = 3,
    SW_SHOWNOACTIVATE = 4,
    SW_SHOW = 5,
    SW_MINIMIZE = 6,
    SW_RESTORE = 9
};
enum : UINT {
    SWP_NOSIZE = 0x1,
    SWP_NOMOVE = 0x2,
    SWP_NOZORDER = 0x4,
    SWP_NOACTIVATE = 0x10,
    SWP_SHOWWINDOW = 0x40,
    SWP_HIDEWINDOW = 0x80
};
inline const HWND HWND_TOP = nullptr;
// A marker that points to no window, like the next one: compare it, but never follow it.
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(intptr_t(-1));
inline const HWND HWND_NOTOPMOST = reinterpret_cast<HWND>(intptr_t(-2));
constexpr int CW_USEDEFAULT = int(0x80000000);
enum : UINT { SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2, WA_INACTIVE = 0, WA_ACTIVE = 1 };
enum : int { HTCLIENT = 1, MA_ACTIVATE = 1, MA_NOACTIVATE = 3 };
enum : UINT { RDW_INVALIDATE = 1, RDW_ALLCHILDREN = 0x80, RDW_UPDATENOW = 0x100 };
enum : DWORD { LWA_ALPHA = 2 };
enum : DWORD { FLASHW_TRAY = 2, FLASHW_ALL = 3, FLASHW_TIMERNOFG = 12 };
enum : UINT { SMTO_ABORTIFHUNG = 2 };

struct WNDCLASSEXW {
    UINT style = 0;
    WNDPROC lpfnWndProc = nullptr;
    HICON hIcon = nullptr;
    const wchar_t* lpszClassName = nullptr;
};
struct CREATESTRUCTW {
    // Unlike the structs around it, this one has no initialisers, so a local one needs {} to start
    // at zero.
    void* lpCreateParams;
    HINSTANCE hInstance;
    HMENU hMenu;
    HWND hwndParent;
    // Height comes before width and y before x, which matters when the struct is filled by
    // position.
    int cy, cx, y, x;
    LONG style;
    const wchar_t *lpszName, *lpszClass;
    DWORD dwExStyle;
};
struct MINMAXINFO {
    POINT ptMinTrackSize;
};
struct PAINTSTRUCT {
    HDC hdc = nullptr;
    RECT rcPaint;
};
struct FLASHWINFO {
    UINT cbSize = 0;
    HWND hwnd = nullptr;
    DWORD dwFlags = 0;
    UINT uCount = 0;
    DWORD dwTimeout = 0;
};
struct COPYDATASTRUCT {
    UINT_PTR dwData = 0;
    // Counts bytes, not characters: three wide characters take 12.
    DWORD cbData = 0;
    void* lpData = nullptr;
};
struct TRACKMOUSEEVENT {
    DWORD cbSize = 0, dwFlags = 0;
    HWND hwndTrack = nullptr;
    DWORD dwHoverTime = 0;
};
struct LASTINPUTINFO {
    UINT cbSize = 0;
    DWORD dwTime = 0;
};
struct MONITORINFO {
    DWORD cbSize = 0;
    RECT rcMonitor, rcWork;
    DWORD dwFlags = 0;
};

// --- Input ------------------------------------------------------------------------------------------------------

enum : int {
    // Mouse buttons and keys share one range of numbers, so both can index the same table. 0 is no
    // key; typing.cpp relies on that.
    VK_LBUTTON = 1,
    VK_RBUTTON = 2,
    VK_MBUTTON = 4,
    VK_XBUTTON1 = 5,
    VK_XBUTTON2 = 6,
    VK_BACK = 8,
    VK_TAB = 9,
    VK_RETURN = 13,
    VK_SHIFT = 0x10,
    VK_CONTROL = 0x11,
    VK_MENU = 0x12,
    VK_PAUSE = 0x13,
    VK_CAPITAL = 0x14,
    VK_ESCAPE = 0x1B,
    VK_SPACE = 0x20,
    VK_PRIOR = 0x21,
    VK_NEXT = 0x22,
    VK_END = 0x23,
    VK_HOME = 0x24,
    VK_LEFT = 0x25,
    VK_UP = 0x26,
    VK_RIGHT = 0x27,
    VK_DOWN = 0x28,
    VK_SNAPSHOT = 0x2C,
    VK_INSERT = 0x2D,
    VK_DELETE = 0x2E,
    VK_LWIN = 0x5B,
    VK_RWIN = 0x5C,
    VK_APPS = 0x5D,
    VK_NUMPAD0 = 0x60,
    VK_NUMPAD1 = 0x61,
    VK_NUMPAD9 = 0x69,
    VK_MULTIPLY = 0x6A,
    VK_ADD = 0x6B,
    VK_SUBTRACT = 0x6D,
    VK_DECIMAL = 0x6E,
    VK_DIVIDE = 0x6F,
    // The function keys follow one another, so the key Fn is VK_F1 + n - 1: F12 is 0x70 + 11 =
    // 0x7B.
    VK_F1 = 0x70,
    VK_F3 = 0x72,
    VK_F5 = 0x74,
    VK_F11 = 0x7A,
    VK_F12 = 0x7B,
    VK_F24 = 0x87,
    VK_NUMLOCK = 0x90,
    VK_SCROLL = 0x91,
    VK_LSHIFT = 0xA0,
    VK_RSHIFT = 0xA1,
    VK_LCONTROL = 0xA2,
    VK_RCONTROL = 0xA3,
    VK_LMENU = 0xA4,
    VK_RMENU = 0xA5,
    VK_OEM_1 = 0xBA,
    VK_OEM_PLUS = 0xBB,
    VK_OEM_COMMA = 0xBC,
    VK_OEM_MINUS = 0xBD,
    VK_OEM_PERIOD = 0xBE,
    VK_OEM_2 = 0xBF,
    VK_OEM_3 = 0xC0,
    VK_OEM_4 = 0xDB,
    VK_OEM_5 = 0xDC,
    VK_OEM_6 = 0xDD,
    VK_OEM_7 = 0xDE
};

// WM_CHAR for Ctrl and the key that types "/", which is a different one in each keyboard layout
constexpr wchar_t CHAR_CTRL_SLASH = 0x1F;
// These bits don't match the MOD_ ones below: 8 is Ctrl here but the Windows key there.
enum : UINT { MK_LBUTTON = 1, MK_RBUTTON = 2, MK_SHIFT = 4, MK_CONTROL = 8, MK_MBUTTON = 0x10 };
enum : UINT { MOD_ALT = 1, MOD_CONTROL = 2, MOD_SHIFT = 4, MOD_WIN = 8, MOD_NOREPEAT = 0x4000 };
enum : DWORD { TME_LEAVE = 2 };
// A number in the guise of a string pointer, like those below. There is no text behind it, so it
// may be compared but not read.
inline const wchar_t* const IDC_ARROW = reinterpret_cast<const wchar_t*>(32512);
inline const wchar_t* const IDC_IBEAM = reinterpret_cast<const wchar_t*>(32513);
inline const wchar_t* const IDC_WAIT = reinterpret_cast<const wchar_t*>(32514);
inline const wchar_t* const IDC_SIZEWE = reinterpret_cast<const wchar_t*>(32644);
inline const wchar_t* const IDC_SIZENS = reinterpret_cast<const wchar_t*>(32645);
inline const wchar_t* const IDC_SIZEALL = reinterpret_cast<const wchar_t*>(32646);
inline const wchar_t* const IDC_NO = reinterpret_cast<const wchar_t*>(32648);
inline const wchar_t* const IDC_HAND = reinterpret_cast<const wchar_t*>(32649);

// --- Screen, boxes, tray ----------------------------------------------------------------------------------------

enum : UINT { SPI_GETWHEELSCROLLLINES = 0x68, SPI_GETCLIENTAREAANIMATION = 0x1042 };
enum : DWORD { MONITOR_DEFAULTTONEAREST = 2, MONITORINFOF_PRIMARY = 1 };
// The icons are values within one hex digit: MB_ICONEXCLAMATION contains the bit of MB_ICONERROR,
// so mask with 0xF0 and compare.
enum : UINT { MB_OK = 0, MB_YESNO = 4, MB_ICONERROR = 0x10, MB_ICONEXCLAMATION = 0x30, MB_ICONINFORMATION = 0x40 };
enum : int { IDOK = 1, IDYES = 6, IDNO = 7 };
enum : DWORD { NIM_ADD = 0, NIM_DELETE = 2, NIF_MESSAGE = 1, NIF_ICON = 2, NIF_TIP = 4 };
enum : UINT {
    MF_STRING = 0,
    MF_CHECKED = 8,
    MF_SEPARATOR = 0x800,
    TPM_RIGHTBUTTON = 2,
    TPM_NONOTIFY = 0x80,
    TPM_RETURNCMD = 0x100
};
struct NOTIFYICONDATAW {
    DWORD cbSize = 0;
    HWND hWnd = nullptr;
    UINT uID = 0, uFlags = 0, uCallbackMessage = 0;
    HICON hIcon = nullptr;
    // Room for 127 characters and the closing zero. It takes 512 bytes, so a size in bytes is not
    // a count of characters.
    wchar_t szTip[128] = {};
};
