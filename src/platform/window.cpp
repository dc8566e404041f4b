// Window classes and the life of windows: making, showing, destroying, their attributes, focus and capture.
#include "platform/instance.h"
#include "platform/internal.h"
#include "platform/keyboard.h"
#include "platform/xserver.h"

// Keeps one record for each window, and gives only top-level windows a window of SDL; a child is
// just a record in its parent's list. CreateWindowExW takes a record, applies its class, enters it
// in the shared list and sends the creation messages. ShowWindow brings it to the screen.
// DestroyWindow ends it and queues the record, which newRecord() uses again much later. Window
// procedures run in the middle of these functions and may destroy the very window, so qv_alive()
// is asked again after such calls. Focus and capture are pointers in the state that qvs() returns.
void qv_setText(QvWnd* w, const wchar_t* text) {
    w->text = text ? text : L"";
    if (w->sdlWindow) SDL_SetWindowTitle(w->sdlWindow, qv::utf8(w->text).c_str());
}

static LRESULT call(QvWnd* w, UINT msg, WPARAM wParam, LPARAM lParam) { return w->proc(w, msg, wParam, lParam); }

bool qv_alive(QvWnd* w) { return w && w->live; }

// Follows parents, not owners: a popup is its own top, whoever owns it. Null gives null.
QvWnd* qv_top(QvWnd* w) {
    while (w && w->parent) w = w->parent;
    return w;
}

// Returns the oldest live window of the main class. One that is being destroyed still counts until
// its WM_DESTROY has been handled, because `live` is 2 until then.
QvWnd* qv_mainWindow() {
    for (QvWnd* w : qvs().wins)
        if (w->className == QV_MAIN_CLASS && qv_alive(w)) return w;
    return nullptr;
}

// --- Making -----------------------------------------------------------------------------------------------------

static LRESULT staticProc(HWND w, UINT msg, WPARAM wParam, LPARAM lParam) {
    return DefWindowProcW(w, msg, wParam, lParam);
}

static bool isEditClass(const std::wstring& name) {
    for (const wchar_t* known : {L"EDIT", L"RICHEDIT50W", L"RichEdit20W"})
        if (_wcsicmp(name.c_str(), known) == 0) return true;
    return false;
}

// Copies what the window needs from its class. A registered class goes before the built-in edit
// control, and an unknown name is no error: such a window gets the default procedure.
static void applyClass(QvWnd* w) {
    auto& classes = qvs().classes;
    auto found = classes.find(w->className);
    if (found != classes.end()) {
        w->proc = found->second.lpfnWndProc;
        w->dblClk = (found->second.style & CS_DBLCLKS) != 0;
        w->icon = found->second.hIcon;
    } else {
        w->proc = isEditClass(w->className) ? qv_editProc : staticProc;
        w->dblClk = 1;
    }
}

static void applyIcon(QvWnd* w) {
    const auto* icon = static_cast<const qv::Icon*>(w->icon);
    if (!icon) return;
    SDL_Surface* picture = SDL_CreateRGBSurfaceWithFormat(0, icon->width, icon->height, 32, SDL_PIXELFORMAT_ARGB8888);
    if (!picture) return;
    // Cairo may still hold drawing back; the pixels are complete only after the flush.
    cairo_surface_flush(icon->surface);
    const auto* from = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(icon->surface));
    std::transform(from, from + icon->width * icon->height, static_cast<uint32_t*>(picture->pixels), [](uint32_t p) {
        const uint32_t alpha = p >> 24; // the desktop expects colours that are not premultiplied
        // Divides a colour by its alpha: 64 at alpha 128 becomes 64 * 255 / 128 = 127. The limit
        // of 255 keeps a colour that is above its alpha from spilling into the next channel. At
        // alpha 0 this isn't called, which avoids a division by zero.
        const auto plain = [=](int shift) { return std::min((p >> shift & 255) * 255 / alpha, 255u) << shift; };
        return alpha ? alpha << 24 | plain(16) | plain(8) | plain(0) : 0;
    });
    SDL_SetWindowIcon(w->sdlWindow, picture);
    // SDL has made its own copy of the icon.
    SDL_FreeSurface(picture);
}

static bool makeSdlWindow(QvWnd* w, const RECT& r) {
    // Hidden at first, so that nothing appears before the creation messages have been handled;
    // ShowWindow shows it.
    Uint32 flags = SDL_WINDOW_HIDDEN;
    const bool popup = w->style & WS_POPUP;
    // A popup menu, but without SDL's flag for one: if SDL 2 is a layer over SDL 3, it would take its owner's keys.
    SDL_SetHint(SDL_HINT_X11_FORCE_OVERRIDE_REDIRECT, popup ? "1" : "0");
    // Hints are global and outlast this window, so both are set each time. Otherwise an ordinary
    // window made after a popup would be treated as a popup, too.
    SDL_SetHint(SDL_HINT_X11_WINDOW_TYPE, popup ? "_NET_WM_WINDOW_TYPE_POPUP_MENU" : "");
    if (popup) {
        flags |= SDL_WINDOW_BORDERLESS;
        if (w->exStyle & WS_EX_TOPMOST) flags |= SDL_WINDOW_ALWAYS_ON_TOP;
    } else {
        flags |= SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI;
    }
    float scale = qvs().pixelsPerPoint;
    // Callers count in pixels, SDL in points: at a scale of 1.5, a width of 300 becomes 200. A
    // side that would come to 0 becomes 1.
    auto place = [scale](LONG v) { return qv_nearest(v / scale); };
    auto side = [scale](LONG v) { return std::max(1, qv_nearest(v / scale)); };
    w->sdlWindow = SDL_CreateWindow(qv::utf8(w->text).c_str(), place(r.left), place(r.top), side(r.right - r.left),
                                    side(r.bottom - r.top), flags);
    if (!w->sdlWindow) return false;
    w->sdlId = SDL_GetWindowID(w->sdlWindow);
    applyIcon(w);
    if (w->exStyle & WS_EX_TRANSPARENT) qv_shapeInput(w);
    qv_syncFromSdl(w);
    return true;
}

// A second registration of a name replaces the first. Windows that exist already keep the
// procedure and icon that applyClass() copied.
ATOM RegisterClassExW(const WNDCLASSEXW* cls) {
    qvs().classes[cls->lpszClassName] = *cls;
    return 1;
}

// A handle is the address of a record, so a record that is used again would make an old handle
// look alive. Until 100 ended windows are waiting, each new window gets a fresh record; after
// that, the one that ended first is taken.
static QvWnd* newRecord() {
    constexpr size_t STALE = 100; // windows that ended last, of which there may still be handles
    auto& destroyed = qvs().destroyed;
    if (destroyed.size() < STALE) return &qvs().records.emplace_back();
    QvWnd* const oldest = destroyed.front();
    destroyed.pop_front();
    // Ends the record and builds it anew in the same place, which resets every field. It can't be
    // assigned to, because of its atomic members.
    std::destroy_at(oldest);
    return std::construct_at(oldest);
}

// Returns null if SDL can't make the window, if WM_CREATE is answered with -1, or if a handler
// destroys the window before this function ends.
HWND CreateWindowExW(DWORD exStyle, const wchar_t* className, const wchar_t* name, DWORD style, int x, int y, int width,
                     int height, HWND parent, HMENU menu, HINSTANCE instance, void* param) {
    QvState& s = qvs();
    QvWnd* w = newRecord();
    w->className = className ? className : L"";
    w->text = name ? name : L"";
    w->style = style;
    w->exStyle = exStyle;
    // As in Win32, the menu argument carries the id of a child.
    w->id = int(reinterpret_cast<intptr_t>(menu));
    applyClass(w);
    if (style & WS_CHILD) {
        w->parent = parent;
        w->rect = {x, y, x + width, y + height};
        if (parent) parent->children.push_back(w);
    } else {
        // An owner takes this window with it when it is destroyed, but has no part in its position
        // or visibility, as a parent has.
        w->owner = parent;
        // Without a place, in the middle of the first monitor.
        const RECT asked{x, y, x + width, y + height};
        // If x is CW_USEDEFAULT, y is ignored as well.
        if (!makeSdlWindow(w, x == CW_USEDEFAULT ? qv_middleOf(HMONITOR(1), width, height) : asked)) return nullptr;
    }
    {
        // Changes of the list take the lock. The loops in this file read it without: they run on
        // the UI thread, which also makes these changes.
        std::lock_guard lock(s.winsMx);
        s.wins.push_back(w);
    }
    // Must come before the messages, whose handlers may already show or destroy the window, and
    // before qv_mainWindow(), which skips windows that aren't alive.
    w->live = 1;
    if (w == qv_mainWindow()) qv_ipcListen(w);

    // The fields stand in Win32's order, height before width and y before x. The structure is gone
    // when this function returns, so handlers may not keep the pointer.
    CREATESTRUCTW create{param, instance, menu, parent, height, width, y, x, LONG(style), name, className, exStyle};
    LPARAM lParam = reinterpret_cast<LPARAM>(&create);
    call(w, WM_NCCREATE, 0, lParam);
    if (!qv_alive(w)) return nullptr;
    if (w->proc == qv_editProc) qv_editCreated(w);
    if (call(w, WM_CREATE, 0, lParam) == -1) {
        DestroyWindow(w);
        return nullptr;
    }
    if (!(style & (WS_CHILD | WS_POPUP)) && qv_alive(w)) qv_limitSize(w);
    if (w->sdlWindow) s.reportedSize[w] = qv_sizeOf(w);
    if (qv_alive(w)) call(w, WM_SIZE, 0, qv_sizeOf(w));
    if (style & WS_VISIBLE) ShowWindow(w, SW_SHOW);
    return qv_alive(w) ? w : nullptr;
}

// Children end first, then owned windows, then w itself, so their handlers still find w alive. A
// call for w from within its own destruction returns FALSE.
BOOL DestroyWindow(HWND w) {
    if (!qv_alive(w) || w->live == 2) return FALSE; // 2: it is already being destroyed
    QvState& s = qvs();
    w->live = 2;
    // Loops over copies, since each call removes its window from the original list. An entry that
    // has ended meanwhile is harmless: its record still exists, and the call returns FALSE.
    for (QvWnd* child : std::vector(w->children)) DestroyWindow(child);
    for (QvWnd* other : std::vector(s.wins))
        if (other->owner == w) DestroyWindow(other);
    call(w, WM_DESTROY, 0, 0);

    // Only now, so that the WM_DESTROY handler could still use the window.
    w->live = 0;
    qv_ipcStop(w);
    // Cleared directly, not by SetFocus(): the ended window gets no WM_KILLFOCUS.
    if (s.focus == w) s.focus = nullptr;
    if (s.hover == w) {
        int x, y;
        SDL_GetMouseState(&x, &y);
        if (w->style & WS_POPUP) s.lostPlace = {x, y};
        s.hover = nullptr;
    }
    if (s.capture == w) ReleaseCapture();
    if (w->parent) {
        std::erase(w->parent->children, w);
        // w still knows its parent, though it has left the parent's list, so qv_top() finds the
        // window above.
        qv_childMoved(qv_top(w));
    }
    if (w->sdlWindow) qv_endSdlWindow(w);
    qv_releaseSurfaces(w);
    {
        std::lock_guard lock(s.winsMx);
        std::erase(s.wins, w);
    }
    s.destroyed.push_back(w);
    // From here on, everything that still names w is removed. Its address will belong to another
    // window one day, which would inherit what is left.
    s.needPresent.erase(w);
    s.reportedSize.erase(w);
    std::erase_if(s.hotKeys, [w](const QvHotKey& key) { return key.hwnd == w; });
    qv_dropMessages(w);
    qv_killTimers(w);
    return TRUE;
}

// Returns whether the window was visible before, not whether the call succeeded.
BOOL ShowWindow(HWND w, int cmd) {
    if (!qv_alive(w)) return 0;
    // A visible window is not shown again: if it is on another workspace, SDL would wait for it, perhaps in vain.
    const BOOL before = w->visible, popup = w->style & WS_POPUP;
    if (!w->sdlWindow) {
        // A child has no window of SDL: any command but SW_HIDE just makes it visible.
        w->visible = cmd != SW_HIDE;
        if (w->visible != before) qv_childMoved(qv_top(w));
        return before;
    }
    switch (cmd) {
    case SW_HIDE:
        w->visible = 0;
        SDL_HideWindow(w->sdlWindow);
        qv_releaseSurfaces(w);
        break;
    case SW_SHOWMINIMIZED:
    // Leaves `visible` as it is: a minimised window still counts as visible, and IsIconic() relies
    // on that.
    case SW_MINIMIZE: SDL_MinimizeWindow(w->sdlWindow); break;
    case SW_SHOWMAXIMIZED:
    case SW_RESTORE:
        w->visible = 1;
        if (!before) SDL_ShowWindow(w->sdlWindow);
        if (cmd == SW_RESTORE) SDL_RestoreWindow(w->sdlWindow);
        else SDL_MaximizeWindow(w->sdlWindow);
        break;
    default:
        w->visible = 1;
        if (!before) {
            if (popup) qv_showPopup(w);
            else SDL_ShowWindow(w->sdlWindow);
        }
        // A popup doesn't reach the exchange, so it can't use up the one raise that is meant for
        // the first ordinary window.
        if (!popup && !std::exchange(qvs().mainShownOnce, true)) { // the program has just started
            SDL_RaiseWindow(w->sdlWindow);
            qv_endStartup();
        }
    }
    if (w->visible) {
        qv_syncFromSdl(w);
        // The surfaces were released if the window was hidden, so all of it is painted again.
        w->needPaint = 1;
    }
    return before;
}

// --- Questions and attributes -----------------------------------------------------------------------------------

BOOL IsWindow(HWND w) { return qv_alive(w); }

// A child is visible only if all its parents are. Owners don't matter.
BOOL IsWindowVisible(HWND w) {
    if (!qv_alive(w)) return FALSE;
    for (; w; w = w->parent)
        if (!w->visible) return FALSE;
    return TRUE;
}

static bool hasSdlFlag(QvWnd* w, Uint32 flag) {
    return qv_alive(w) && w->sdlWindow && SDL_GetWindowFlags(w->sdlWindow) & flag;
}
bool qv_isMapped(QvWnd* w) { return hasSdlFlag(w, SDL_WINDOW_SHOWN) && !hasSdlFlag(w, SDL_WINDOW_MINIMIZED); }
// SDL remembers only one of "minimised" and "maximised", and counts a window on another workspace as minimised.
BOOL IsIconic(HWND w) {
    return qv_alive(w) && w->sdlWindow && w->visible && !qv_isMapped(w) && qv_isInState(w, "_NET_WM_STATE_HIDDEN");
}
BOOL IsZoomed(HWND w) { return hasSdlFlag(w, SDL_WINDOW_MAXIMIZED); }

HWND GetParent(HWND w) { return !w ? nullptr : w->parent ? w->parent : w->owner; }

LONG_PTR GetWindowLongPtrW(HWND w, int index) {
    if (!w) return 0;
    switch (index) {
    case GWLP_WNDPROC: return reinterpret_cast<LONG_PTR>(w->proc);
    case GWLP_ID: return w->id;
    case GWL_STYLE: return w->style;
    case GWL_EXSTYLE: return w->exStyle;
    case GWLP_USERDATA: return w->userData;
    }
    return 0;
}

// Mostly changes the record alone: a new style doesn't alter the window that SDL has made. The old
// value is returned, so that a new window procedure can pass messages on to the one it replaces.
LONG_PTR SetWindowLongPtrW(HWND w, int index, LONG_PTR value) {
    LONG_PTR before = GetWindowLongPtrW(w, index);
    if (!w) return 0;
    switch (index) {
    case GWLP_WNDPROC: w->proc = reinterpret_cast<WNDPROC>(value); break;
    case GWLP_ID: w->id = int(value); break;
    case GWL_STYLE: w->style = DWORD(value); break;
    case GWL_EXSTYLE:
        w->exStyle = DWORD(value);
        // Called whatever the new value is, since WS_EX_TRANSPARENT may have been removed just
        // now.
        if (w->sdlWindow) qv_shapeInput(w);
        break;
    case GWLP_USERDATA: w->userData = value; break;
    }
    return before;
}

BOOL SetWindowTextW(HWND w, const wchar_t* text) {
    if (!w) return FALSE;
    // An edit control handles its text itself, by message; `text` in the record serves the other
    // windows.
    if (w->edit) return BOOL(SendMessageW(w, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text)));
    qv_setText(w, text);
    return TRUE;
}

int GetWindowTextW(HWND w, wchar_t* buffer, int capacity) {
    if (!w || capacity <= 0) return 0;
    if (w->edit) return int(SendMessageW(w, WM_GETTEXT, WPARAM(capacity), reinterpret_cast<LPARAM>(buffer)));
    qv::copyText(buffer, size_t(capacity), w->text);
    // One place is kept for the final zero: with a capacity of 5, a text of 10 characters gives 4.
    return int(std::min(w->text.size(), size_t(capacity) - 1));
}

int GetWindowTextLengthW(HWND w) {
    if (!w) return 0;
    return w->edit ? int(SendMessageW(w, WM_GETTEXTLENGTH, 0, 0)) : int(w->text.size());
}

BOOL SetLayeredWindowAttributes(HWND w, COLORREF, BYTE alpha, DWORD) {
    if (!qv_alive(w) || !w->sdlWindow) return FALSE;
    w->alpha = alpha;
    // Turns 0 to 255 into 0 to 1. The colour key and the flags are ignored, so the alpha applies
    // in any case.
    SDL_SetWindowOpacity(w->sdlWindow, alpha / 255.f);
    return TRUE;
}

// Some window managers crash if a window asks for attention right after it got the keyboard: two timers blink its
// frame then, and one of them goes on when the frame has gone.
BOOL FlashWindowEx(FLASHWINFO* info) {
    constexpr DWORD PAUSE_MS = 1000;
    if (!info || !qv_alive(info->hwnd) || !info->hwnd->sdlWindow) return TRUE;
    // GNOME has no task bar. It would show a notice, "Quorvel is ready", beside ours.
    if (info->dwFlags && qv_windowManager() == "GNOME Shell") return TRUE;
    // No flags means stop. Otherwise a window that got the keyboard 500 ms ago doesn't flash, and
    // one that got it 1500 ms ago does. The unsigned difference stays right when the tick count
    // wraps.
    if (!info->dwFlags) SDL_FlashWindow(info->hwnd->sdlWindow, SDL_FLASH_CANCEL);
    else if (GetTickCount() - info->hwnd->gotFocusAt > PAUSE_MS)
        SDL_FlashWindow(info->hwnd->sdlWindow, SDL_FLASH_UNTIL_FOCUSED);
    return TRUE;
}

BOOL FlashWindow(HWND w, BOOL) {
    FLASHWINFO info{sizeof(FLASHWINFO), w, FLASHW_ALL};
    return FlashWindowEx(&info);
}

// --- Focus and capture ------------------------------------------------------------------------------------------

HWND GetForegroundWindow() {
    // Null while another program has the keyboard.
    SDL_Window* front = SDL_GetKeyboardFocus();
    if (!front) return nullptr;
    for (QvWnd* w : qvs().wins)
        if (w->sdlWindow == front && qv_alive(w)) return w;
    return nullptr;
}

bool qv::keyboardIsTaken() { return qvs().keyboardAway; }

// Returns TRUE even for a child or an ended window, where it does nothing.
BOOL SetForegroundWindow(HWND w) {
    if (!qv_alive(w) || !w->sdlWindow) return TRUE;
    ShowWindow(w, SW_SHOW);
    qv_bringForward(w);
    return TRUE;
}

HWND SetFocus(HWND w) {
    QvState& s = qvs();
    QvWnd* before = s.focus;
    if (w == before || (w && !qv_alive(w))) return before;
    // Set before the messages, so that their handlers already see the new focus. The WM_KILLFOCUS
    // handler may destroy w, so w is tested again before it gets WM_SETFOCUS. With a null w, only
    // the old window is told.
    s.focus = w;
    if (qv_alive(before)) call(before, WM_KILLFOCUS, reinterpret_cast<WPARAM>(w), 0);
    if (qv_alive(w)) call(w, WM_SETFOCUS, reinterpret_cast<WPARAM>(before), 0);
    return before;
}

HWND GetFocus() { return qv_alive(qvs().focus) ? qvs().focus : nullptr; }

// Only notes the window: SDL captures the pointer while a mouse button is held. Asking SDL for it would end a touch.
HWND SetCapture(HWND w) { return std::exchange(qvs().capture, w); }

// Ends the capture whichever window has it, and sends no message about it.
BOOL ReleaseCapture() {
    SetCapture(nullptr);
    return TRUE;
}

HWND GetCapture() { return qvs().capture; }
