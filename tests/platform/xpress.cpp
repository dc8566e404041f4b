// In a file of its own, because the X library uses the same names as the tests' windows.
#include "xpress.h"

#include <SDL_syswm.h>
#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/extensions/XInput2.h>
#include <X11/extensions/Xrandr.h>
#include <dlfcn.h>

// Feeds made-up X events to the client through SDL's queue, and talks to the real X server about
// window properties, workspaces and monitors. Imitated input ends in the one-argument `tell`,
// which pushes an SDL_SYSWMEVENT; keys travel as core X events, buttons, fingers and wheel steps
// as XInput2 cookies. A cookie's data points to locals of the function that sends it, so it is
// valid only until `tell` returns. Functions that take a window get its X connection through
// `onX11`. `tellStep` also relies on the replaced XIQueryDevice, which describes the touchpad that
// the step names as its source.
static auto onX11(SDL_Window* window) {
    SDL_SysWMinfo info;
    // SDL reads this version to learn which layout of the struct the caller was built with, so it
    // must be set before the call.
    SDL_VERSION(&info.version);
    SDL_GetWindowWMInfo(window, &info);
    return info.info.x11;
}

static void tell(SDL_SysWMmsg* message) {
    SDL_Event e = {};
    e.type = SDL_SYSWMEVENT;
    e.syswm.msg = message;
    SDL_PushEvent(&e);
}

static void tell(SDL_Window* window, int type, unsigned code, unsigned held, Time at) {
    SDL_SysWMmsg message = {};
    XKeyEvent& key = message.msg.x11.event.xkey;
    key.type = type;
    key.display = onX11(window).display;
    key.keycode = code;
    key.state = held;
    key.time = at;
    tell(&message);
}

// Goes from name to symbol to key code, so the code follows the server's current keyboard map. A
// name that X does not know, or a symbol that no key types, gives 0.
static unsigned codeOf(SDL_Window* window, const char* types) {
    return XKeysymToKeycode(onX11(window).display, XStringToKeysym(types));
}

// The modifier is only a bit in the event's state: no press of the modifier key itself is sent,
// and no release follows. Any value other than Control and Alt counts as AltGr, Mod5.
void tellPress(SDL_Window* window, const char* types, XModifier modifier) {
    const unsigned held = modifier == XModifier::Control ? ControlMask
                          : modifier == XModifier::Alt   ? Mod1Mask
                                                         : Mod5Mask;
    tell(window, KeyPress, codeOf(window, types), held, 0);
}

void tellKey(SDL_Window* window, const char* types, bool down, unsigned at) {
    tell(window, down ? KeyPress : KeyRelease, codeOf(window, types), 0, at);
}

void tellKey(SDL_Window* window, int code, int layout, bool down, unsigned at) {
    // The layout is stored in bits 13 and 14 of the state, above the modifiers: layout 1 gives
    // 0x2000. Only 0 to 3 fit; 4 would become 0 again.
    tell(window, down ? KeyPress : KeyRelease, unsigned(code), XkbBuildCoreState(0, unsigned(layout)), at);
}

static void tellDevice(int type, unsigned at, int button = Button1) {
    XIDeviceEvent its = {};
    its.detail = button;
    its.time = at;
    SDL_SysWMmsg message = {};
    // Xlib fills `data` when a client calls XGetEventData; here it is already in place.
    message.msg.x11.event.xcookie = {.type = GenericEvent, .evtype = type, .data = &its};
    tell(&message);
}

void tellButton(bool down, unsigned at, int number) {
    tellDevice(down ? XI_ButtonPress : XI_ButtonRelease, at, number);
}
// The server reports raw events whichever window the pointer is over. No XI_ButtonRelease goes
// with this one, so the raw event is the only sign that the button is up.
void tellReleaseElsewhere(int number) {
    XIRawEvent release = {};
    release.detail = number;
    SDL_SysWMmsg message = {};
    message.msg.x11.event.xcookie = {.type = GenericEvent, .evtype = XI_RawButtonRelease, .data = &release};
    tell(&message);
}
// The button's default of 1 ends up in `detail`, which for touches is the touch's number: begin
// and end therefore belong to the same finger.
void tellFinger(bool down, unsigned at) { tellDevice(down ? XI_TouchBegin : XI_TouchEnd, at); }

// Replaces the X library's function: the test's screen has no device that reports small steps. SDL 3 calls it, too, and
// needs the true answer about the other devices.
static constexpr int TOUCHPAD = 1000;
// Describes two scroll axes, valuator 2 across and 3 along, where a movement of 15 is one notch.
// `tellStep` must use the same numbers. The objects are static, so that XIFreeDeviceInfo can
// recognise them by their address.
static XIDeviceInfo* theTouchpad() {
    static XIScrollClassInfo across = {XIScrollClass, 0, 2, XIScrollTypeHorizontal, 15, 0},
                             along = {XIScrollClass, 0, 3, XIScrollTypeVertical, 15, 0};
    static XIAnyClassInfo* classes[] = {reinterpret_cast<XIAnyClassInfo*>(&across),
                                        reinterpret_cast<XIAnyClassInfo*>(&along)};
    static XIDeviceInfo touchpad = {.num_classes = 2, .classes = classes};
    return &touchpad;
}
XIDeviceInfo* XIQueryDevice(Display* display, int device, int* count) {
    // The name in `__func__` finds the next definition after this one, the library's own. It works
    // because the header gives the function C linkage, so its symbol is its plain name.
    static const auto ask = reinterpret_cast<decltype(&XIQueryDevice)>(dlsym(RTLD_NEXT, __func__));
    if (device != TOUCHPAD) return ask(display, device, count);
    *count = 1;
    return theTouchpad();
}
void XIFreeDeviceInfo(XIDeviceInfo* info) {
    static const auto release = reinterpret_cast<decltype(&XIFreeDeviceInfo)>(dlsym(RTLD_NEXT, __func__));
    // The touchpad was never allocated, so the library must not free it.
    if (info != theTouchpad()) release(info);
}

void tellStep(SDL_Window* window, double notchesRight, double notchesDown, int x, int y, unsigned at) {
    // The bits select valuators 2 and 3, and `moved` holds one value for each set bit, in that
    // order. Half a notch down is thus 0 and 7.5.
    unsigned char mask[] = {1 << 2 | 1 << 3};
    double moved[] = {notchesRight * 15, notchesDown * 15};
    XIRawEvent step = {.time = at, .sourceid = TOUCHPAD, .valuators = {1, mask, moved}};
    XIDeviceEvent motion = {.time = at, .event = onX11(window).window, .event_x = double(x), .event_y = double(y)};
    SDL_SysWMmsg message = {};
    // The raw event carries the distance and the plain one the position in the window. Both have
    // the same time, and the raw one goes first.
    for (const auto& [type, data] : {std::pair<int, void*>(XI_RawMotion, &step), {XI_Motion, &motion}}) {
        message.msg.x11.event.xcookie = {.type = GenericEvent, .evtype = type, .data = data};
        tell(&message);
    }
}

// By convention the root window's property holds the number of a window that belongs to the window
// manager, and that window bears the manager's name. A manager that follows this must be running.
void nameWindowManager(SDL_Window* any, const std::string& name) {
    Display* display = onX11(any).display;
    Atom type;
    int format;
    unsigned long count, rest;
    unsigned char* window = nullptr;
    XGetWindowProperty(display, DefaultRootWindow(display), XInternAtom(display, "_NET_SUPPORTING_WM_CHECK", False), 0,
                       1, False, AnyPropertyType, &type, &format, &count, &rest, &window);
    // Xlib hands out 32-bit properties as an array of longs, the size of a Window, so the number
    // can be read directly.
    XChangeProperty(display, *reinterpret_cast<Window*>(window), XInternAtom(display, "_NET_WM_NAME", False),
                    XInternAtom(display, "UTF8_STRING", False), 8, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(name.data()), int(name.size()));
    XFree(window);
}

bool isUrgent(SDL_Window* window) {
    XWMHints* hints = XGetWMHints(onX11(window).display, onX11(window).window);
    // A window that has never set its hints gives null, which counts as not urgent.
    const bool urgent = hints && hints->flags & XUrgencyHint;
    if (hints) XFree(hints);
    return urgent;
}

void openWorkspace(SDL_Window* any, int number) {
    Display* display = onX11(any).display;
    XEvent e = {};
    e.xclient = {.type = ClientMessage, .window = DefaultRootWindow(display), .format = 32};
    e.xclient.message_type = XInternAtom(display, "_NET_CURRENT_DESKTOP", False);
    e.xclient.data.l[0] = number;
    // The window manager listens on the root window with these masks; other masks would not reach
    // it.
    XSendEvent(display, e.xclient.window, False, SubstructureNotifyMask | SubstructureRedirectMask, &e);
    XFlush(display);
}

// Leaves the server's real outputs alone and only sends the client one notice of disconnection for
// each of them.
void loseMonitors(SDL_Window* any) {
    Display* display = onX11(any).display;
    int base, ignored;
    // The server assigns the extension's event numbers when it starts, so the type is counted from
    // `base`.
    XRRQueryExtension(display, &base, &ignored);
    XRRScreenResources* all = XRRGetScreenResources(display, DefaultRootWindow(display));
    XRROutputChangeNotifyEvent lost = {.type = base + RRNotify, .display = display, .window = onX11(any).window};
    lost.subtype = RRNotify_OutputChange;
    lost.connection = RR_Disconnected;
    for (int i = 0; i < all->noutput; i++) {
        lost.output = all->outputs[i];
        // With an empty mask, the event goes to the client that created the window, whatever it
        // has selected.
        XSendEvent(display, lost.window, False, 0, reinterpret_cast<XEvent*>(&lost));
    }
    XRRFreeScreenResources(all);
    XSync(display, False);
}

// Replaces the whole property: resources that `lines` leaves out are gone. The sync returns once
// the server has handled the change.
void setResources(SDL_Window* any, const char* lines) {
    Display* display = onX11(any).display;
    XChangeProperty(display, DefaultRootWindow(display), XA_RESOURCE_MANAGER, XA_STRING, 8, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(lines), int(strlen(lines)));
    XSync(display, False);
}

void setMonitor(SDL_Window* any, int width, int height) {
    Display* display = onX11(any).display;
    const Window root = DefaultRootWindow(display);
    XRRMonitorInfo info = {};
    info.name = XInternAtom(display, "another", False);
    info.width = width;
    info.height = height;
    XRRScreenResources* all = XRRGetScreenResources(display, root);
    info.noutput = 1;
    // Borrowed from `all`, which is therefore freed only after the monitor is set. Claiming this
    // output is what displaces its automatic monitor.
    info.outputs = all->outputs;
    if (width) XRRSetMonitor(display, root, &info);
    else XRRDeleteMonitor(display, root, info.name);
    XRRFreeScreenResources(all);
    XSync(display, False);
}
