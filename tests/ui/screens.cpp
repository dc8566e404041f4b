// Replaces the X server's answers about its screens for the whole test program.
#include "ui/screens.h"

#include <X11/Xatom.h>
#include <X11/extensions/Xrandr.h>
#include <dlfcn.h>

static XRRMonitorInfo g_screens[2];
static bool g_two = false;

// Sets or deletes the usable area. The desktop names one area for all screens.
static void tellUsable(bool known) {
    Display* display = XOpenDisplay(nullptr);
    // Without a display the fake screen list still takes effect; only the usable area stays as it
    // was.
    if (!display) return;
    const Window root = DefaultRootWindow(display);
    const Atom name = XInternAtom(display, "_NET_WORKAREA", False);
    // Left, top, width and height: 0, 0, 1600, 960. Xlib takes data of format 32 as an array of
    // long, even where long has 64 bits, so the type must not be changed to int.
    const long area[] = {0, 0, 2 * TwoScreens::WIDTH, TwoScreens::HEIGHT - TwoScreens::TASKBAR};
    if (known) XChangeProperty(display, root, name, XA_CARDINAL, 32, PropModeReplace, (const unsigned char*)area, 4);
    else XDeleteProperty(display, root, name);
    XCloseDisplay(display);
}

TwoScreens::TwoScreens() {
    for (int i = 0; i < 2; i++) {
        g_screens[i].x = i * WIDTH;
        g_screens[i].width = WIDTH;
        g_screens[i].height = i ? SECOND : HEIGHT;
    }
    g_two = true;
    tellUsable(true);
}

TwoScreens::~TwoScreens() {
    g_two = false;
    tellUsable(false);
}

extern "C" {
XRRMonitorInfo* XRRGetMonitors(Display* display, Window window, Bool active, int* count) {
    // RTLD_NEXT finds the definition that comes after this one in the search order, the library's
    // own; a plain call would end up here again.
    static const auto real = (decltype(&XRRGetMonitors))dlsym(RTLD_NEXT, "XRRGetMonitors");
    if (!g_two) return real(display, window, active, count);
    *count = 2;
    return g_screens;
}

void XRRFreeMonitors(XRRMonitorInfo* monitors) {
    static const auto real = (decltype(&XRRFreeMonitors))dlsym(RTLD_NEXT, "XRRFreeMonitors");
    // Compares the pointer, not g_two, because a list handed out earlier may be freed after
    // ~TwoScreens. The static array must not reach the real function.
    if (monitors != g_screens) real(monitors);
}
}
