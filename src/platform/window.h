// Windows, messages, the loop, timers, painting, input state, displays, message boxes, the tray.
// Called by app/ and ui/. UI thread only, except for PostMessageW, SendMessageW, InvalidateRect, GetAsyncKeyState and
// RegisterWindowMessageW, which any thread may call.
#pragma once
#include <atomic>
#include <string>
#include <vector>

#include "platform/gdi.h"
#include "platform/types.h"

struct SDL_Window;
struct Edit; // the edit control's state, edit.h

// The record of a window. Not used again until long after the window's end, so that a stale handle can be tested.
struct QvWnd {
    std::wstring className;
    WNDPROC proc = nullptr;
    LONG_PTR userData = 0;
    DWORD style = 0, exStyle = 0;
    int id = 0;
    QvWnd *parent = nullptr, *owner = nullptr;
    std::vector<QvWnd*> children; // each one is above those before it
    RECT rect;                    // top-level: on the screen; child: in its parent
    uint8_t visible = 0;
    std::atomic<uint8_t> live{0};      // 0 before it is made and after its end, 2 while it ends. Any thread may read it
    std::atomic<uint8_t> needPaint{1}; // 1: all of it, 2: a part. Any thread may set it
    uint8_t needCompose = 0;           // paint 1: all children, 2: only those that touch `stale`
    RECT stale;
    uint8_t leaveArmed = 0, redraw = 1; // leaveArmed: WM_MOUSELEAVE is wanted. redraw: 0 while it must not be painted
    std::wstring text;
    HFONT font = nullptr;
    uint8_t alpha = 255, dblClk = 0; // dblClk: gets WM_LBUTTONDBLCLK, instead of a second WM_LBUTTONDOWN
    SDL_Window* sdlWindow = nullptr;
    uint32_t sdlId = 0;
    float pixelRatio = 1;               // the window's pixels for each of SDL's points
    cairo_surface_t* surface = nullptr; // the frame, with the children on it
    uint8_t uncovered = 1;              // the screen may have lost a part of the window's picture
    Edit* edit = nullptr;
    HICON icon = nullptr;
    DWORD gotFocusAt = 0; // tick at which it last got the keyboard
};

// --- The loop ---------------------------------------------------------------------------------------------------

BOOL GetMessageW(MSG* msg, HWND filter, UINT min, UINT max); // FALSE ends the loop
BOOL TranslateMessage(const MSG* msg);
LRESULT DispatchMessageW(const MSG* msg);
BOOL PostMessageW(HWND w, UINT msg, WPARAM wParam, LPARAM lParam);
void PostQuitMessage(int code);
LRESULT SendMessageW(HWND w, UINT msg, WPARAM wParam, LPARAM lParam); // from another thread it waits for the UI thread
BOOL SendMessageTimeoutW(HWND w, UINT msg, WPARAM wParam, LPARAM lParam, UINT flags, UINT timeout, DWORD_PTR* result);
UINT RegisterWindowMessageW(const wchar_t* name); // returns the same number for a name in every process
UINT_PTR SetTimer(HWND w, UINT_PTR id, UINT ms, TIMERPROC callback); // repeats WM_TIMER; never calls the callback
BOOL KillTimer(HWND w, UINT_PTR id);
LRESULT CallWindowProcW(WNDPROC proc, HWND w, UINT msg, WPARAM wParam, LPARAM lParam);
LRESULT DefWindowProcW(HWND w, UINT msg, WPARAM wParam, LPARAM lParam);

// --- Windows ----------------------------------------------------------------------------------------------------

ATOM RegisterClassExW(const WNDCLASSEXW* cls);
HWND CreateWindowExW(DWORD exStyle, const wchar_t* className, const wchar_t* name, DWORD style, int x, int y, int w,
                     int h, HWND parent, HMENU menu, HINSTANCE instance, void* param);
BOOL DestroyWindow(HWND w);
BOOL ShowWindow(HWND w, int cmd);
BOOL IsWindow(HWND w);
BOOL IsWindowVisible(HWND w);
BOOL IsIconic(HWND w);
BOOL IsZoomed(HWND w);
HWND GetParent(HWND w);
HWND FindWindowW(const wchar_t* className, const wchar_t* name); // or the client that already runs: instance.h
LONG_PTR GetWindowLongPtrW(HWND w, int index);
LONG_PTR SetWindowLongPtrW(HWND w, int index, LONG_PTR value);
BOOL SetWindowTextW(HWND w, const wchar_t* text);
int GetWindowTextW(HWND w, wchar_t* buffer, int capacity);
int GetWindowTextLengthW(HWND w);
bool qv_alive(QvWnd* w);
QvWnd* qv_top(QvWnd* w); // the top-level window that w is in
float qv_screenScale();  // the interface scale, from the desktop or QUORVEL_SCALE

BOOL SetWindowPos(HWND w, HWND after, int x, int y, int cx, int cy, UINT flags);
BOOL GetClientRect(HWND w, RECT* r);
BOOL GetWindowRect(HWND w, RECT* r);
BOOL ClientToScreen(HWND w, POINT* p);
BOOL ScreenToClient(HWND w, POINT* p);
BOOL SetLayeredWindowAttributes(HWND w, COLORREF key, BYTE alpha, DWORD flags);
std::string qv_windowManager(); // the window manager's name; empty if there is none
bool qv_blends(QvWnd* w);       // false if the desktop shows every window opaque, whatever its alpha
BOOL FlashWindowEx(FLASHWINFO* info);
BOOL FlashWindow(HWND w, BOOL invert);
HWND GetForegroundWindow();
BOOL SetForegroundWindow(HWND w);
HWND SetFocus(HWND w);
HWND GetFocus();
HWND SetCapture(HWND w);
BOOL ReleaseCapture();
HWND GetCapture();

// --- Painting ---------------------------------------------------------------------------------------------------

BOOL InvalidateRect(HWND w, const RECT* part, BOOL erase); // `part` is ignored for a child
BOOL RedrawWindow(HWND w, const RECT*, HRGN, UINT flags);
BOOL UpdateWindow(HWND w);
HDC BeginPaint(HWND w, PAINTSTRUCT* ps);
BOOL EndPaint(HWND w, const PAINTSTRUCT* ps);
HDC GetDC(HWND w);
int ReleaseDC(HWND w, HDC dc);

// --- Keyboard, mouse, drops -------------------------------------------------------------------------------------

SHORT GetKeyState(int vk); // as it was when the input that is being handled happened; GetAsyncKeyState: as it is now
bool qv_byUser();          // true while the user's input is handled, and not a timer or another thread's message
SHORT GetAsyncKeyState(int vk);
// Sets the push-to-talk key, 0 for none; any thread. In a text field it may type as well: there it counts as held only
// after a moment, and then its letter is removed.
void qv_talkWith(int vk);
bool qv_mayTalk(); // true while that key may still turn out to be held, which removes the last letter
UINT MapVirtualKeyW(UINT code, UINT type);
int GetKeyNameTextW(LONG key, wchar_t* buffer, int capacity);
BOOL GetLastInputInfo(LASTINPUTINFO* out); // tick of the user's last input, in any program
BOOL TrackMouseEvent(TRACKMOUSEEVENT* t);
// Returns FALSE, as there are no global hotkeys. But pressed in one of our windows, the keys send WM_HOTKEY.
BOOL RegisterHotKey(HWND w, int id, UINT modifiers, UINT vk);
BOOL UnregisterHotKey(HWND w, int id);
HCURSOR LoadCursorW(HINSTANCE, const wchar_t* name);
HCURSOR SetCursor(HCURSOR cursor);
BOOL GetCursorPos(POINT* p);
UINT DragQueryFileW(HDROP drop, UINT index, wchar_t* buffer, UINT capacity);
void DragFinish(HDROP drop);
void DragAcceptFiles(HWND w, BOOL accept);

// --- Displays, boxes, tray --------------------------------------------------------------------------------------

BOOL SystemParametersInfoW(UINT action, UINT, void* out, UINT);
HMONITOR MonitorFromPoint(POINT p, DWORD flags);
HMONITOR MonitorFromWindow(HWND w, DWORD flags);
BOOL GetMonitorInfoW(HMONITOR m, MONITORINFO* out);
int MessageBoxW(HWND owner, const wchar_t* text, const wchar_t* caption, UINT type);
BOOL MessageBeep(UINT type);
BOOL Shell_NotifyIconW(DWORD msg, NOTIFYICONDATAW* data); // no tray here: adding an icon minimises the window
HMENU CreatePopupMenu();
BOOL AppendMenuW(HMENU menu, UINT flags, UINT_PTR id, const wchar_t* text);
int TrackPopupMenu(HMENU menu, UINT flags, int x, int y, int reserved, HWND w, const RECT*); // no menus here: returns 0
BOOL DestroyMenu(HMENU menu);
DWORD GetWindowThreadProcessId(HWND w, DWORD* pid);
BOOL AllowSetForegroundWindow(DWORD pid);
