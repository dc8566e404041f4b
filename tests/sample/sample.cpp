// A window with shapes, texts, a button, a text field and a menu. Prints a line for each event.
#include <cstdio>
#include <string>

#include "platform/instance.h"
#include "platform/internal.h"

// Opens a main window whose procedure turns messages into lines on standard output. Mouse position
// and typed text live in file-level variables: windowProc changes them and invalidates the window,
// and the WM_PAINT that follows lets paint() read them. Releasing the right button opens a popup
// with a procedure of its own, which prints the pressed row and destroys itself. main registers
// both window classes before it creates a window, then dispatches messages until WM_DESTROY posts
// the quit message.
static std::wstring g_typed;
// Outside the button, so it isn't highlighted before the mouse first moves.
static POINT g_mouse{-1, -1};
static HWND g_menu = nullptr, g_field = nullptr;
// Painting, highlight and click test share this rectangle. PtInRect leaves out the right and
// bottom edges: x 239 is inside, 240 isn't.
static const RECT button{40, 300, 240, 348};
static const COLORREF fieldColour = RGB(0x12, 0x14, 0x19);

static void tell(const std::string& line) {
    puts(line.c_str());
    // Output to a pipe is buffered, so without this a reading program would get the lines late.
    fflush(stdout);
}

static void fill(HDC dc, RECT r, COLORREF c) {
    HBRUSH brush = CreateSolidBrush(c);
    FillRect(dc, &r, brush);
    DeleteObject(brush);
}

static void fillRound(HDC dc, const RECT& r, float radius, COLORREF c) {
    Gdiplus::Graphics g(dc);
    g.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
    const float x = float(r.left), y = float(r.top), w = float(r.right - r.left), h = float(r.bottom - r.top),
                d = 2 * radius;
    Gdiplus::GraphicsPath path;
    // Angles run clockwise from the right, so 180 to 270 is the top left corner. GDI+ joins
    // successive arcs with straight lines, and CloseFigure adds the left edge.
    path.AddArc(x, y, d, d, 180, 90);
    path.AddArc(x + w - d, y, d, d, 270, 90);
    path.AddArc(x + w - d, y + h - d, d, d, 0, 90);
    path.AddArc(x, y + h - d, d, d, 90, 90);
    path.CloseFigure();
    Gdiplus::SolidBrush brush(Gdiplus::Color(255, BYTE(GetRValue(c)), BYTE(GetGValue(c)), BYTE(GetBValue(c))));
    g.FillPath(&brush, &path);
}

static void write(HDC dc, const std::wstring& text, RECT r, int size, COLORREF c, UINT format = 0) {
    HFONT font = CreateFontW(-size, 500, L"Segoe UI");
    HGDIOBJ before = SelectObject(dc, font);
    SetTextColor(dc, c);
    // DT_VCENTER works only together with DT_SINGLELINE. DT_NOPREFIX keeps an ampersand in typed
    // text visible.
    DrawTextW(dc, text.c_str(), -1, &r, format | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
    // A font must not be deleted while a device context still has it selected.
    SelectObject(dc, before);
    DeleteObject(font);
}

static void paint(HWND w) {
    PAINTSTRUCT ps;
    HDC dc = BeginPaint(w, &ps);
    RECT all = ps.rcPaint;
    SetBkMode(dc, TRANSPARENT);
    fill(dc, all, RGB(0x1C, 0x1F, 0x26));
    fill(dc, {0, 0, all.right, 64}, RGB(0x2A, 0x2E, 0x38));
    write(dc, L"A window of the platform layer", {24, 0, all.right, 64}, 20, RGB(0xF0, 0xF2, 0xF5));
    const COLORREF colours[] = {RGB(0xFF, 0x5D, 0x5D), RGB(0xF2, 0xB8, 0x4B), RGB(0x38, 0xC9, 0x8A),
                                RGB(0x5B, 0x8D, 0xEF)};
    // For i = 2 this is a square from x 260 to 350 with radius 28. The last radius, 40, still
    // fits: its arcs are 80 wide in a square of 90.
    for (int i = 0; i < 4; i++) fillRound(dc, {40 + i * 110, 100, 130 + i * 110, 190}, float(4 + i * 12), colours[i]);
    write(dc, L"Typed: " + g_typed, {40, 220, all.right, 260}, 18, RGB(0xC8, 0xCD, 0xD6));
    fillRound(dc, button, 10, PtInRect(&button, g_mouse) ? RGB(0x6C, 0x9B, 0xF4) : RGB(0x4A, 0x7B, 0xDE));
    write(dc, L"Press me", button, 16, RGB(255, 255, 255), DT_CENTER);
    // The box around the edit control, which covers x 54 to 426 and y 402 to 424 inside it.
    fillRound(dc, {40, 390, 440, 434}, 10, fieldColour);
    EndPaint(w, &ps);
}

// --- A menu, made as in the client: a popup that doesn't take the focus ---------------------------------------------

static LRESULT menuProc(HWND w, UINT msg, WPARAM wParam, LPARAM lParam) {
    if (msg == WM_PAINT) {
        PAINTSTRUCT ps;
        HDC dc = BeginPaint(w, &ps);
        SetBkMode(dc, TRANSPARENT);
        fill(dc, ps.rcPaint, RGB(0x38, 0x3D, 0x4A));
        write(dc, L"Copy", {16, 0, 200, 40}, 16, RGB(0xF0, 0xF2, 0xF5));
        write(dc, L"Delete", {16, 40, 200, 80}, 16, RGB(0xFF, 0x5D, 0x5D));
        EndPaint(w, &ps);
        return 0;
    }
    if (msg == WM_LBUTTONDOWN) {
        // Rows are 40 high: y 0 to 39 prints "menu 0" (Copy), 40 to 79 "menu 1" (Delete).
        tell("menu " + std::to_string(GET_Y_LPARAM(lParam) / 40));
        // Forgotten before it is destroyed, so openMenu doesn't destroy the same handle again.
        g_menu = nullptr;
        DestroyWindow(w);
        return 0;
    }
    return DefWindowProcW(w, msg, wParam, lParam);
}

static void openMenu(HWND owner, POINT at) {
    if (g_menu) DestroyWindow(g_menu);
    // A popup is placed in screen coordinates, but the mouse message gave client coordinates.
    ClientToScreen(owner, &at);
    g_menu = CreateWindowExW(WS_EX_TOPMOST | WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE, L"SampleMenu", L"", WS_POPUP, at.x,
                             at.y, 180, 80, owner, nullptr, nullptr, nullptr);
    ShowWindow(g_menu, SW_SHOWNOACTIVATE);
}

static void makeField(HWND w) {
    g_field = CreateWindowExW(0, L"EDIT", L"", WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL, 54, 402, 372, 22, w, nullptr,
                              nullptr, nullptr);
    // WM_SETFONT doesn't hand over ownership, so the font is made once and kept as long as the
    // control may draw with it.
    static HFONT font = CreateFontW(-16, 400, L"Segoe UI");
    SendMessageW(g_field, WM_SETFONT, reinterpret_cast<WPARAM>(font), TRUE);
    SendMessageW(g_field, EM_SETCUEBANNER, TRUE, reinterpret_cast<LPARAM>(L"Write something"));
}

// --- The window -------------------------------------------------------------------------------------------------

static LRESULT windowProc(HWND w, UINT msg, WPARAM wParam, LPARAM lParam) {
    // Other messages carry something else in lParam; for WM_SIZE the two halves are width and
    // height.
    const POINT at{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
    const std::string place = std::to_string(at.x) + " " + std::to_string(at.y);
    switch (msg) {
    case WM_CREATE: makeField(w); return 0;
    case WM_CTLCOLOREDIT: {
        // The control paints with this brush after the return, so it is kept instead of being made
        // for each message.
        static HBRUSH brush = CreateSolidBrush(fieldColour);
        SetTextColor(reinterpret_cast<HDC>(wParam), RGB(0xF0, 0xF2, 0xF5));
        SetBkColor(reinterpret_cast<HDC>(wParam), fieldColour);
        return reinterpret_cast<LRESULT>(brush);
    }
    case WM_COMMAND:
        if (HIWORD(wParam) == EN_CHANGE) {
            wchar_t text[200];
            GetWindowTextW(g_field, text, 200);
            tell("field " + qv::utf8(text));
        }
        return 0;
    case WM_PAINT: paint(w); return 0;
    case WM_SIZE: tell("size " + place); return 0;
    case WM_ACTIVATE: tell(wParam ? "active" : "inactive"); return 0;
    case WM_MOUSEMOVE:
        g_mouse = at;
        InvalidateRect(w, nullptr, FALSE);
        return 0;
    case WM_LBUTTONDOWN:
        // Takes the focus back from the edit field, so that typed characters arrive here again.
        SetFocus(w);
        tell(PtInRect(&button, at) ? "button" : "click " + place);
        return 0;
    // Sent instead of a second WM_LBUTTONDOWN because the class has CS_DBLCLKS.
    case WM_LBUTTONDBLCLK: tell("double " + place); return 0;
    case WM_RBUTTONUP: openMenu(w, at); return 0;
    case WM_MOUSEWHEEL: tell("wheel " + std::to_string(GET_WHEEL_DELTA_WPARAM(wParam))); return 0;
    case WM_CHAR:
        // 8 is backspace. Other control characters aren't added to the text, but are printed as
        // numbers, such as "char 13" for Enter.
        if (wParam == 8 && !g_typed.empty()) g_typed.pop_back();
        else if (wParam >= 32) g_typed += wchar_t(wParam);
        tell("char " + (wParam >= 32 ? qv::utf8(std::wstring(1, wchar_t(wParam))) : std::to_string(wParam)));
        InvalidateRect(w, nullptr, FALSE);
        return 0;
    // Leaves the switch, so that DefWindowProcW destroys the window and WM_DESTROY follows.
    case WM_CLOSE: tell("close " + std::to_string(wParam)); break;
    case WM_DESTROY: PostQuitMessage(0); return 0;
    }
    return DefWindowProcW(w, msg, wParam, lParam);
}

int main(int argc, char** argv) {
    qv_prepare();
    WNDCLASSEXW cls;
    cls.style = CS_DBLCLKS;
    cls.lpfnWndProc = windowProc;
    cls.lpszClassName = QV_MAIN_CLASS;
    RegisterClassExW(&cls);
    cls.lpfnWndProc = menuProc;
    cls.lpszClassName = L"SampleMenu";
    RegisterClassExW(&cls);
    HWND w = CreateWindowExW(0, QV_MAIN_CLASS, L"Sample", WS_OVERLAPPEDWINDOW | WS_VISIBLE, CW_USEDEFAULT,
                             CW_USEDEFAULT, 900, 600, nullptr, nullptr, nullptr, nullptr);
    if (!w) return 1;
    MSG msg;
    while (GetMessageW(&msg, nullptr, 0, 0)) {
        // Makes the WM_CHAR messages out of key presses.
        TranslateMessage(&msg);
        DispatchMessageW(&msg);
    }
    return 0;
}
