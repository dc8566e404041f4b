// Brings a window to the front and gives it the keyboard. Window managers allow that only if the user has just asked
// for it: a request contains the X server's time, and is refused if that is before the user's last key or click. SDL
// would send an old time, and the user would go on typing into the other program.
#include <X11/Xatom.h>

#include "platform/xserver.h"

// Returns the X server's time. The server only tells it with an event, here about a window made for that.
static Time serverTime(Display* display) {
    const Window clock =
        XCreateWindow(display, DefaultRootWindow(display), -1, -1, 1, 1, 0, 0, InputOnly, nullptr, 0, nullptr);
    XSelectInput(display, clock, PropertyChangeMask);
    XChangeProperty(display, clock, XA_WM_NAME, XA_STRING, 8, PropModeAppend, nullptr, 0);
    XSync(display, False); // returns when the event has come
    XEvent e;
    const Time now = XCheckWindowEvent(display, clock, PropertyChangeMask, &e) ? e.xproperty.time : CurrentTime;
    XDestroyWindow(display, clock);
    return now;
}

void qv_tellWindowManager(Display* display, Window about, const char* what, std::initializer_list<long> details) {
    XEvent e = {};
    e.xclient.type = ClientMessage;
    e.xclient.window = about;
    e.xclient.message_type = XInternAtom(display, what, False);
    e.xclient.format = 32;
    std::ranges::copy(details, e.xclient.data.l);
    XSendEvent(display, DefaultRootWindow(display), False, SubstructureNotifyMask | SubstructureRedirectMask, &e);
    XFlush(display);
}

// Switches to the window's workspace, which Openbox doesn't do when a window comes to the front. Not on other desktops:
// XFCE would give the keyboard to another window there.
static void showWorkspaceOf(Display* display, Window w, Time asked) {
    const std::vector<unsigned long> number = qv_numbersOf(display, w, "_NET_WM_DESKTOP");
    const int workspace = number.empty() ? -1 : int(number[0]); // -1: on all of them
    if (workspace < 0) return;
    qv_tellWindowManager(display, DefaultRootWindow(display), "_NET_CURRENT_DESKTOP", {workspace, long(asked)});
}

void qv_bringForward(QvWnd* w) {
    const auto [display, window] = qv_onX11(w);
    if (!display) return;
    constexpr long BY_THE_USER = 2; // otherwise KWin doesn't switch to the window's workspace
    const Time asked = qvs().askedAt ? qvs().askedAt : serverTime(display);
    XRaiseWindow(display, window); // for screens without a window manager
    if (qv_windowManager() == "Openbox") showWorkspaceOf(display, window, asked);
    qv_tellWindowManager(display, window, "_NET_ACTIVE_WINDOW", {BY_THE_USER, long(asked)});
}

// ---- what the desktop knows about the start of a program ----

static std::string g_startup; // the desktop's id for the start of this program

void qv_noteStartup() {
    constexpr const char* NAME = "DESKTOP_STARTUP_ID";
    if (const char* id = getenv(NAME)) g_startup = id;
    unsetenv(NAME); // programs that we start must not get our id
}

unsigned long qv_startedAt() {
    const size_t at = g_startup.rfind("_TIME");
    return at == std::string::npos ? 0 : strtoul(g_startup.c_str() + at + 5, nullptr, 10);
}

// Sends a message about a start to the desktop, and closes the connection.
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
