// Monitors, what only the X server knows about windows, message boxes, and what replaces a tray.
#include <SDL_syswm.h>
#include <X11/Xutil.h>
#include <X11/extensions/Xrandr.h>
#include <X11/extensions/shape.h>
#include <sys/wait.h>

#include "platform/capture.h"
#include "platform/clipboard.h"
#include "platform/refresh.h"
#include "platform/xserver.h"

std::vector<unsigned long> qv_numbersOf(Display* display, Window w, const char* property) {
    Atom type = 0;
    int format = 0;
    unsigned long count = 0, more = 0;
    unsigned char* data = nullptr;
    XGetWindowProperty(display, w, XInternAtom(display, property, False), 0, 4096, False, AnyPropertyType, &type,
                       &format, &count, &more, &data);
    const auto* first = reinterpret_cast<const unsigned long*>(data);
    std::vector<unsigned long> numbers(first, first + (data && format == 32 ? count : 0));
    if (data) XFree(data);
    return numbers;
}

// --- Displays ---------------------------------------------------------------------------------------------------

// The current monitors. If there are none, one of a common size, so that windows can still be placed.
static std::vector<RECT> monitors() {
    std::vector<RECT> all = monitorLayout().monitors;
    if (all.empty()) all.push_back({0, 0, 1920, 1080});
    return all;
}

// Returns the part of a monitor that the desktop's panels leave free, as far as the desktop tells.
static RECT usableOf(const std::vector<RECT>& all, size_t which) {
    RECT monitor = all[which];
    static Display* const server = XOpenDisplay(nullptr);
    if (!server) return monitor;
    const Window root = DefaultRootWindow(server);
    const std::vector<unsigned long> areas = qv_numbersOf(server, root, "_NET_WORKAREA"), // four for each workspace
        current = qv_numbersOf(server, root, "_NET_CURRENT_DESKTOP");
    const size_t workspace = current.empty() ? 0 : current[0]; // -1 if none is open
    if (workspace >= areas.size() / 4) return monitor;
    const auto number = [&](size_t i) { return LONG(areas[workspace * 4 + i]); };
    const RECT area{number(0), number(1), number(0) + number(2), number(1) + number(3)};
    // The desktop names one area for all monitors, so a panel on one of them cuts off a strip of others, too. An edge
    // counts only for the monitor where that strip is the narrowest, and only if it is as narrow as a panel.
    const auto cut = [&](LONG RECT::*edge, int inward) { // inward: 1 if that is right or down, else -1
        const auto strip = [&](const RECT& r) { return inward * (area.*edge - r.*edge); };
        const LONG its = strip(monitor);
        const auto isNearer = [&](const RECT& r) { return strip(r) >= 0 && strip(r) < its; };
        if (its > 0 && its < 200 * qvs().uiScale && std::ranges::none_of(all, isNearer)) monitor.*edge = area.*edge;
    };
    cut(&RECT::left, 1);
    cut(&RECT::top, 1);
    cut(&RECT::right, -1);
    cut(&RECT::bottom, -1);
    return monitor;
}

BOOL SystemParametersInfoW(UINT action, UINT, void* out, UINT) {
    switch (action) {
    case SPI_GETWHEELSCROLLLINES: *static_cast<UINT*>(out) = 3; return TRUE;
    case SPI_GETCLIENTAREAANIMATION: *static_cast<BOOL*>(out) = TRUE; return TRUE;
    }
    return FALSE;
}

static int gap(int v, int from, int to) { return v < from ? from - v : v >= to ? v - to + 1 : 0; }

HMONITOR MonitorFromPoint(POINT p, DWORD) {
    const std::vector<RECT> all = monitors();
    const auto distance = [p](const RECT& r) { return gap(p.x, r.left, r.right) + gap(p.y, r.top, r.bottom); };
    return HMONITOR(std::ranges::min_element(all, {}, distance) - all.begin()) + 1;
}

HMONITOR MonitorFromWindow(HWND w, DWORD) {
    RECT r{};
    if (qv_alive(w)) GetWindowRect(qv_top(w), &r);
    return MonitorFromPoint({(r.left + r.right) / 2, (r.top + r.bottom) / 2}, 0);
}

BOOL GetMonitorInfoW(HMONITOR m, MONITORINFO* out) {
    const std::vector<RECT> all = monitors();
    const size_t which = std::min(size_t(m) - 1, all.size() - 1); // the monitor may have gone
    out->rcMonitor = all[which];
    out->rcWork = usableOf(all, which);
    out->dwFlags = m == 1 ? DWORD(MONITORINFOF_PRIMARY) : 0; // the first one is the primary monitor
    return TRUE;
}

RECT qv_middleOf(HMONITOR m, LONG w, LONG h) {
    MONITORINFO its;
    GetMonitorInfoW(m, &its);
    const RECT& area = its.rcWork;
    // Leaves room for a title bar at either end: some desktops put it above the place that we ask for, others below.
    const LONG margin = LONG(40 * qvs().uiScale);
    w = std::min(w, area.right - area.left - margin);
    h = std::min(h, area.bottom - area.top - 2 * margin);
    const LONG x = (area.left + area.right - w) / 2, y = (area.top + area.bottom - h) / 2;
    return {x, y, x + w, y + h};
}

// --- What only the X server knows --------------------------------------------------------------------------------

QvX11 qv_onX11(QvWnd* w) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    const bool known = w->sdlWindow && SDL_GetWindowWMInfo(w->sdlWindow, &info) && info.subsystem == SDL_SYSWM_X11;
    return known ? QvX11{info.info.x11.display, info.info.x11.window} : QvX11{};
}

unsigned long qv_x11Window(QvWnd* w) { return qv_alive(w) ? qv_onX11(qv_top(w)).window : 0; }

bool qv_showDialog(QvWnd* over, int pid) {
    const auto [display, owner] = qv_alive(over) ? qv_onX11(qv_top(over)) : QvX11{};
    if (!display) return false;
    const Window root = DefaultRootWindow(display);
    // Weston keeps no list of its windows, and looks for a window's owner only when the window appears.
    std::vector<Window> windows = qv_numbersOf(display, root, "_NET_CLIENT_LIST");
    const bool listed = !windows.empty();
    if (!listed) windows = qv_numbersOf(display, root, "_NET_ACTIVE_WINDOW");
    const auto itsOwn = [&](Window w) {
        return qv_numbersOf(display, w, "_NET_WM_PID") == std::vector{(unsigned long)pid} ||
               qv_numbersOf(display, w, "WM_TRANSIENT_FOR") == std::vector{owner};
    };
    const auto newest = std::find_if(windows.rbegin(), windows.rend(), itsOwn);
    if (newest == windows.rend()) return false;
    if (qv_numbersOf(display, *newest, "WM_TRANSIENT_FOR").empty()) {
        XSetTransientForHint(display, *newest, owner);
        if (!listed) {
            XUnmapWindow(display, *newest);
            XMapWindow(display, *newest);
        }
    }
    constexpr long BY_THE_USER = 2; // as a task bar does
    qv_tellWindowManager(display, *newest, "_NET_ACTIVE_WINDOW", {BY_THE_USER});
    return true;
}

void qv_limitSize(QvWnd* w) {
    constexpr LONG PROJECTOR_W = 1024, PROJECTOR_H = 768;
    MINMAXINFO info = {};
    w->proc(w, WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&info));
    SDL_SetWindowMinimumSize(w->sdlWindow, std::min(info.ptMinTrackSize.x, PROJECTOR_W / 2),
                             std::min(info.ptMinTrackSize.y, PROJECTOR_H / 2));
}

int qv::refreshRate(HWND w) {
    constexpr DWORD EVERY_MS = 5000; // the server may be far away
    static DWORD askedAt = 0;
    static int rate = 60;
    Display* const display = GetTickCount() - askedAt >= EVERY_MS && qv_alive(w) ? qv_onX11(w).display : nullptr;
    if (!display) return rate;
    askedAt = GetTickCount();
    const POINT middle{(w->rect.left + w->rect.right) / 2, (w->rect.top + w->rect.bottom) / 2};
    XRRScreenResources* all = XRRGetScreenResourcesCurrent(display, DefaultRootWindow(display));
    for (int i = 0; all && i < all->ncrtc; i++) {
        XRRCrtcInfo* its = XRRGetCrtcInfo(display, all, all->crtcs[i]);
        if (!its) continue;
        const RECT place{its->x, its->y, its->x + int(its->width), its->y + int(its->height)};
        for (const XRRModeInfo* mode = all->modes; mode < all->modes + all->nmode; mode++) {
            const float pixels = float(mode->hTotal) * float(mode->vTotal); // of a frame, with the invisible margin
            if (mode->id == its->mode && PtInRect(&place, middle) && pixels > 0 && float(mode->dotClock) > pixels)
                rate = qv_nearest(float(mode->dotClock) / pixels);
        }
        XRRFreeCrtcInfo(its);
    }
    if (all) XRRFreeScreenResources(all);
    return rate;
}

void qv::roundOff(HWND w, int radius) {
    const auto [display, window] = qv_onX11(w);
    if (!display) return;
    const int width = w->rect.right - w->rect.left, height = w->rect.bottom - w->rect.top;
    std::vector<XRectangle> lines;
    for (int y = 0; y < height; y++) {
        const float up = std::max(radius - std::min(y, height - 1 - y) - 0.5f, 0.f); // from the corner's centre
        const int in = qv_nearest(radius - std::sqrt(radius * radius - up * up));
        lines.push_back({short(in), short(y), (unsigned short)(width - 2 * in), 1});
    }
    XShapeCombineRectangles(display, window, ShapeBounding, 0, 0, lines.data(), int(lines.size()), ShapeSet, YXBanded);
}

// The X server must know it, too: a click on a tooltip that closes at that moment would be lost with its window.
void qv_shapeInput(QvWnd* w) {
    const auto [display, window] = qv_onX11(w);
    if (!display) return;
    if (w->exStyle & WS_EX_TRANSPARENT)
        XShapeCombineRectangles(display, window, ShapeInput, 0, 0, nullptr, 0, ShapeSet, Unsorted);
    else XShapeCombineMask(display, window, ShapeInput, 0, 0, None, ShapeSet);
}

static Display* connection() { // SDL's; null if there is no window yet
    for (QvWnd* w : qvs().wins)
        if (Display* display = qv_onX11(w).display) return display;
    return nullptr;
}

// SDL only knows where the pointer last was in our windows.
BOOL GetCursorPos(POINT* p) {
    int x = 0, y = 0, ignored;
    unsigned held;
    Window root, child;
    if (Display* display = connection())
        XQueryPointer(display, DefaultRootWindow(display), &root, &child, &x, &y, &ignored, &ignored, &held);
    *p = {qv_nearest(x * qvs().pixelsPerPoint), qv_nearest(y * qvs().pixelsPerPoint)};
    return TRUE;
}

// Over SDL's connection, so that what SDL has just copied counts.
unsigned long qv_clipboardOwner() {
    Display* const display = connection();
    return display ? XGetSelectionOwner(display, XInternAtom(display, "CLIPBOARD", False)) : 0;
}

bool qv_blends(QvWnd* w) {
    Display* const display = qv_alive(w) ? qv_onX11(w).display : nullptr;
    // The program that blends windows owns this name.
    return !display || XGetSelectionOwner(display, XInternAtom(display, "_NET_WM_CM_S0", False));
}

bool qv_isInState(QvWnd* w, const char* state) {
    const auto [display, window] = qv_onX11(w);
    return display &&
           std::ranges::count(qv_numbersOf(display, window, "_NET_WM_STATE"), XInternAtom(display, state, False));
}

std::string qv_windowManager() {
    Display* const display = connection();
    if (!display) return "";
    const std::vector<Window> its = qv_numbersOf(display, DefaultRootWindow(display), "_NET_SUPPORTING_WM_CHECK");
    XTextProperty name = {};
    if (!its.empty()) XGetTextProperty(display, its[0], &name, XInternAtom(display, "_NET_WM_NAME", False));
    const std::string text(reinterpret_cast<char*>(name.value), name.value ? name.nitems : 0);
    if (name.value) XFree(name.value);
    return text;
}

static Window frameOf(Display* display, Window w) { // window managers put a window into one of their own
    for (Window root = 0, parent = 0, *children = nullptr;; w = parent) {
        unsigned count = 0;
        if (!XQueryTree(display, w, &root, &parent, &children, &count)) return w;
        if (children) XFree(children);
        if (!parent || parent == root) return w;
    }
}

void qv_showPopup(QvWnd* w) {
    const auto [display, window] = qv_onX11(w);
    if (!display) return;
    XMapRaised(display, window);
    XSync(display, False);
    SDL_PumpEvents(); // now SDL knows that it shows
    qv_stackPopup(w);
}

void qv_endSdlWindow(QvWnd* w) {
    const auto [display, window] = qv_onX11(w);
    XWindowAttributes its;
    const bool known = display && XGetWindowAttributes(display, window, &its);
    SDL_DestroyWindow(std::exchange(w->sdlWindow, nullptr));
    if (known && its.colormap != DefaultColormapOfScreen(its.screen)) XFreeColormap(display, its.colormap);
}

void qv_stackPopup(QvWnd* w) {
    if (w->exStyle & WS_EX_TOPMOST || !w->visible || !qv_alive(w->owner)) return; // topmost: covers other programs, too
    const auto [display, popup] = qv_onX11(w);
    const Window owner = qv_onX11(w->owner).window;
    if (!display || !owner) return;
    const bool inFront = SDL_GetWindowFlags(w->owner->sdlWindow) & SDL_WINDOW_INPUT_FOCUS;
    XWindowChanges place = {};
    place.stack_mode = Above;
    if (!inFront) place.sibling = frameOf(display, owner);
    XConfigureWindow(display, popup, inFront ? CWStackMode : CWStackMode | CWSibling, &place);
    XFlush(display);
}

// --- Message boxes ----------------------------------------------------------------------------------------------

// Asks with a program of the desktop, in the desktop's look and language. Returns 0 if there is no such program. Waits
// for the answer, so call it only while the client has no window: that would stand still.
static int askOnDesktop(const std::string& message, const std::string& title, bool yesNo) {
    const std::vector<std::string> programs[] = {
        {"zenity", yesNo ? "--question" : "--info", "--no-markup", "--no-wrap", "--title=" + title,
         "--text=" + message},
        {"kdialog", "--title=" + title, yesNo ? "--yesno" : "--msgbox", message}};
    for (const auto& program : programs) {
        const int pid = qv_spawn(program);
        int status = -1;
        if (pid > 0 && waitpid(pid, &status, 0) == pid) return !yesNo ? IDOK : status ? IDNO : IDYES;
    }
    return 0;
}

int MessageBoxW(HWND owner, const wchar_t* text, const wchar_t* caption, UINT type) {
    SDL_Window* over = qv_alive(owner) ? qv_top(owner)->sdlWindow : nullptr;
    const std::string message = qv::utf8(text ? text : L""), title = qv::utf8(caption ? caption : L"Quorvel");
    const QvInputPause noInput;
    if (const int answer = over ? 0 : askOnDesktop(message, title, type & MB_YESNO)) return answer;
    if (!(type & MB_YESNO)) {
        Uint32 kind = type & MB_ICONERROR ? SDL_MESSAGEBOX_ERROR : SDL_MESSAGEBOX_INFORMATION;
        SDL_ShowSimpleMessageBox(kind, title.c_str(), message.c_str(), over);
        return IDOK;
    }
    const SDL_MessageBoxButtonData buttons[] = {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, IDYES, "Yes"},
                                                {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, IDNO, "No"}};
    const SDL_MessageBoxData box{SDL_MESSAGEBOX_WARNING, over, title.c_str(), message.c_str(), 2, buttons, nullptr};
    int pressed = IDNO;
    return SDL_ShowMessageBox(&box, &pressed) == 0 && pressed == IDYES ? IDYES : IDNO;
}

BOOL MessageBeep(UINT) { return TRUE; }

// --- Tray and menus ---------------------------------------------------------------------------------------------

BOOL Shell_NotifyIconW(DWORD msg, NOTIFYICONDATAW* data) {
    if (msg != NIM_ADD || !data || !qv_alive(data->hWnd) || !data->hWnd->sdlWindow) return TRUE;
    ShowWindow(data->hWnd, SW_SHOW);
    SDL_MinimizeWindow(data->hWnd->sdlWindow);
    return TRUE;
}

HMENU CreatePopupMenu() { return reinterpret_cast<HMENU>(1); }
BOOL AppendMenuW(HMENU, UINT, UINT_PTR, const wchar_t*) { return TRUE; }
int TrackPopupMenu(HMENU, UINT, int, int, int, HWND, const RECT*) { return 0; }
BOOL DestroyMenu(HMENU) { return TRUE; }

// --- Calls without a counterpart here ---------------------------------------------------------------------------

DWORD GetWindowThreadProcessId(HWND, DWORD* pid) {
    if (pid) *pid = 1;
    return 1;
}
BOOL AllowSetForegroundWindow(DWORD) { return TRUE; }
