// Bringing a window to the front, and the keyboard with it. Window managers let that happen only when the user has just
// asked for it: a request tells the X server's time, and one from before his last key or click is refused. So the old
// time that the desktop library would tell leaves him typing into the other program.
#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>

#include "platform/internal.h"

// The server tells the time only with an event, here of a window that is there for nothing else.
static Time serverTime(Display* display) {
    const Window clock =
        XCreateWindow(display, DefaultRootWindow(display), -1, -1, 1, 1, 0, 0, InputOnly, nullptr, 0, nullptr);
    XSelectInput(display, clock, PropertyChangeMask);
    XChangeProperty(display, clock, XA_WM_NAME, XA_STRING, 8, PropModeAppend, nullptr, 0);
    XSync(display, False); // the event comes before the answer to this
    XEvent e;
    const Time now = XCheckWindowEvent(display, clock, PropertyChangeMask, &e) ? e.xproperty.time : CurrentTime;
    XDestroyWindow(display, clock);
    return now;
}

static void tellWindowManager(Display* display, Window about, const char* what, std::initializer_list<long> details) {
    XEvent e = {};
    e.xclient.type = ClientMessage;
    e.xclient.window = about;
    e.xclient.message_type = XInternAtom(display, what, False);
    e.xclient.format = 32;
    std::ranges::copy(details, e.xclient.data.l);
    XSendEvent(display, DefaultRootWindow(display), False, SubstructureNotifyMask | SubstructureRedirectMask, &e);
    XFlush(display);
}

// Openbox does not open it for a window that comes forward. XFCE would give the keyboard to another window there.
static void showWorkspaceOf(Display* display, Window w, Time asked) {
    XTextProperty number = {}; // reads any kind
    XGetTextProperty(display, w, &number, XInternAtom(display, "_NET_WM_DESKTOP", False));
    const int workspace = number.nitems ? int(*reinterpret_cast<long*>(number.value)) : -1; // -1: on all of them
    if (number.value) XFree(number.value);
    if (workspace < 0) return;
    tellWindowManager(display, DefaultRootWindow(display), "_NET_CURRENT_DESKTOP", {workspace, long(asked)});
}

void qv_bringForward(QvWnd* w) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(w->sdlWindow, &info) || info.subsystem != SDL_SYSWM_X11) return;
    Display* const display = info.info.x11.display;
    constexpr long BY_THE_USER = 2; // KWin leaves the workspace for nothing less
    const Time asked = qvs().askedAt ? qvs().askedAt : serverTime(display);
    XRaiseWindow(display, info.info.x11.window); // for desks without a window manager
    if (qv_windowManager() == "Openbox") showWorkspaceOf(display, info.info.x11.window, asked);
    tellWindowManager(display, info.info.x11.window, "_NET_ACTIVE_WINDOW", {BY_THE_USER, long(asked)});
}

// ---- how this start looks to the desktop ----

static std::string g_startup; // its name there

void qv_noteStartup() {
    constexpr const char* NAME = "DESKTOP_STARTUP_ID";
    if (const char* id = getenv(NAME)) g_startup = id;
    unsetenv(NAME); // a browser that we open is a start of its own
}

unsigned long qv_startedAt() {
    const size_t at = g_startup.rfind("_TIME");
    return at == std::string::npos ? 0 : strtoul(g_startup.c_str() + at + 5, nullptr, 10);
}

// Closes the connection.
static void tellOfStart(Display* display, std::string text) {
    constexpr size_t PART = 20; // bytes in one event
    text += '\0';
    const Window root = DefaultRootWindow(display),
                 sender = XCreateWindow(display, root, -1, -1, 1, 1, 0, 0, InputOnly, nullptr, 0, nullptr);
    XEvent e = {};
    e.xclient.type = ClientMessage;
    e.xclient.window = sender;
    e.xclient.format = 8;
    for (size_t i = 0; i < text.size(); i += PART) {
        e.xclient.message_type = XInternAtom(display, i ? "_NET_STARTUP_INFO" : "_NET_STARTUP_INFO_BEGIN", False);
        memset(e.xclient.data.b, 0, PART);
        text.copy(e.xclient.data.b, PART, i);
        XSendEvent(display, root, False, PropertyChangeMask, &e);
    }
    XSync(display, False);
    XCloseDisplay(display);
}

void qv_endStartup() {
    Display* const display = g_startup.empty() ? nullptr : XOpenDisplay(nullptr);
    if (!display) return;
    std::string text = "remove: ID=";
    for (char c : std::exchange(g_startup, {})) text += strchr(" \"\\", c) ? std::string{'\\', c} : std::string{c};
    tellOfStart(display, text);
}

std::vector<std::string> qv_announceStart() {
    Display* const display = getenv("WAYLAND_DISPLAY") ? XOpenDisplay(nullptr) : nullptr;
    if (!display) return {};
    const std::string id = "quorvel_TIME" + std::to_string(serverTime(display));
    tellOfStart(display, "new: ID=" + id + " NAME=xdg-open SCREEN=0");
    return {"DESKTOP_STARTUP_ID=" + id, "XDG_ACTIVATION_TOKEN=" + id};
}
