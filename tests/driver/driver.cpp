/*
 * Finds a program's window by its process id, then sends it mouse and keyboard input through the
 * XTest extension and reads the screen where it stands. Positions relative to the window become
 * screen positions through place(), which asks the server anew each time. Clicks, drags and typed
 * keys first give the window the focus; scroll(), move() and hold() don't. Xlib queues requests,
 * so the public input methods end with XSync(). Callers check open() first, because the other
 * methods use the display without testing it. The two classes at the end each hold a connection of
 * their own, and closing it undoes their effect.
 */
#include "driver/driver.h"

#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>
#include <cairo.h>

#include <algorithm>
#include <map>
#include <sstream>
#include <vector>

static const int PATIENCE = 10000; // ms to wait for a busy desktop before acting anyway

struct Driver::Desk {
    Display* display = nullptr;
    Window root = 0, window = 0;
    std::map<KeySym, KeyCode> lent; // unused keys that were given characters missing on the keyboard

    struct Click {
        int x, y;
        std::chrono::steady_clock::time_point at;
    };
    std::vector<Click> clicks; // all with the left button

    struct Place {
        int x = 0, y = 0, width = 0, height = 0;
    };
    // The window's own x and y are relative to its parent, which may be a frame of the window
    // manager, so the position is translated to the root. A window that is gone gives all zeros.
    Place place() const {
        XWindowAttributes a;
        Window child;
        Place p;
        if (!XGetWindowAttributes(display, window, &a)) return p;
        p.width = a.width;
        p.height = a.height;
        XTranslateCoordinates(display, window, root, 0, 0, &p.x, &p.y, &child);
        return p;
    }
    // Cuts the rectangle to the screen, as XGetImage() fails for parts outside. The right edge is
    // taken before x is raised: x = -10 with width 100 gives 0 to 90. Returns null if nothing is
    // left; the caller destroys the image.
    XImage* picture(Place p) const {
        const int right = std::min(p.x + p.width, DisplayWidth(display, 0));
        const int bottom = std::min(p.y + p.height, DisplayHeight(display, 0));
        p.x = std::max(p.x, 0);
        p.y = std::max(p.y, 0);
        if (right <= p.x || bottom <= p.y) return nullptr;
        return XGetImage(display, root, p.x, p.y, unsigned(right - p.x), unsigned(bottom - p.y), AllPlanes, ZPixmap);
    }

    Window find(Window from, long pid) const;
    void tell(Window to, long mask, const char* type, long first, long second) const;
    bool onTop() const;
    bool covered() const;
    bool active() const;
    void activate() const;
    void key(KeySym symbol, bool down);
    KeyCode lend(KeySym symbol);
    // Only queues the press and the release; the caller has to sync.
    void button(unsigned number) {
        XTestFakeButtonEvent(display, number, True, 0);
        XTestFakeButtonEvent(display, number, False, 0);
    }
};

// --- Finding the window -----------------------------------------------------------------------------------------

static long pidOf(Display* display, Window w) { // returns 0 if the window doesn't say
    Atom type;
    int format;
    unsigned long count = 0, rest;
    unsigned char* data = nullptr;
    const Atom name = XInternAtom(display, "_NET_WM_PID", False);
    // Reads one item of 32 bits. Xlib hands such items over as longs, even where a long has 64
    // bits, hence the cast below. A property of another type leaves count at 0.
    if (XGetWindowProperty(display, w, name, 0, 1, False, XA_CARDINAL, &type, &format, &count, &rest, &data) != Success)
        return 0;
    const long pid = count == 1 ? *reinterpret_cast<long*>(data) : 0;
    if (data) XFree(data);
    return pid;
}

// Searches depth first and returns the first visible window with this pid, or 0. Windows with
// override_redirect, such as menus and tooltips, are skipped with everything inside them.
Window Driver::Desk::find(Window from, long pid) const { // searches inside the frames of the window manager, too
    XWindowAttributes a;
    if (from != root && (!XGetWindowAttributes(display, from, &a) || a.override_redirect)) return 0;
    if (from != root && a.map_state == IsViewable && pidOf(display, from) == pid) return from;
    Window ignored, *children = nullptr, found = 0;
    unsigned count = 0;
    if (!XQueryTree(display, from, &ignored, &ignored, &children, &count)) return 0;
    for (unsigned i = 0; i < count && !found; i++) found = find(children[i], pid);
    if (children) XFree(children);
    return found;
}

Driver::Driver(int pid, int patienceMs) : desk(std::make_unique<Desk>()) {
    desk->display = XOpenDisplay(nullptr);
    if (!desk->display) return;
    desk->root = DefaultRootWindow(desk->display);
    // Must come before the search: Xlib's default handler ends the process at the first error. The
    // handler applies to the whole process.
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; }); // ignored: windows may close while we ask
    eventually([&] { return (desk->window = desk->find(desk->root, pid)) != 0; }, patienceMs);
}

Driver::~Driver() {
    if (!desk->display) return;
    KeySym none = NoSymbol;
    // The keyboard mapping belongs to the server and would outlast this connection.
    for (auto [symbol, code] : desk->lent) XChangeKeyboardMapping(desk->display, code, 1, &none, 1);
    XCloseDisplay(desk->display);
}

bool Driver::hasKeyboard() const { return desk->active(); }

bool Driver::open() const {
    XWindowAttributes a;
    return desk->window && XGetWindowAttributes(desk->display, desk->window, &a) && a.map_state == IsViewable;
}

// The message is about the driven window, whoever receives it: the root for requests to the window
// manager, the window itself for its program.
void Driver::Desk::tell(Window to, long mask, const char* type, long first, long second) const {
    XEvent e = {};
    e.xclient.type = ClientMessage;
    e.xclient.window = window;
    e.xclient.message_type = XInternAtom(display, type, False);
    e.xclient.format = 32;
    e.xclient.data.l[0] = first;
    e.xclient.data.l[1] = second;
    XSendEvent(display, to, False, mask, &e);
    XSync(display, False);
}

// True if it is above all other windows that the window manager knows.
bool Driver::Desk::onTop() const {
    Atom type;
    int format;
    unsigned long count = 0, rest;
    unsigned char* data = nullptr;
    const Atom name = XInternAtom(display, "_NET_CLIENT_LIST_STACKING", False);
    if (XGetWindowProperty(display, root, name, 0, 1000, False, XA_WINDOW, &type, &format, &count, &rest, &data))
        return false;
    // The list runs from bottom to top. An empty one counts as on top, or activate() would wait in
    // vain under a window manager that doesn't keep it.
    const bool last = !count || reinterpret_cast<Window*>(data)[count - 1] == window;
    if (data) XFree(data);
    return last;
}

// True if another program's popup is under the pointer. A popup that fades out takes clicks until it is gone.
bool Driver::Desk::covered() const {
    Window ignored, top = 0;
    int x, y;
    unsigned buttons;
    // top is a direct child of the root: a popup, or a frame of the window manager. One without a
    // pid doesn't count as covering.
    XQueryPointer(display, root, &ignored, &top, &x, &y, &x, &y, &buttons);
    const long pid = top ? pidOf(display, top) : 0;
    return pid && pid != pidOf(display, window);
}

bool Driver::Desk::active() const {
    Window focus;
    int revert;
    XGetInputFocus(display, &focus, &revert);
    return focus == window;
}

void Driver::Desk::activate() const { // as a user's click does
    if (active()) return;
    // The 2 marks a direct action of the user, as from a taskbar; window managers may refuse the
    // focus to ordinary programs.
    tell(root, SubstructureNotifyMask | SubstructureRedirectMask, "_NET_ACTIVE_WINDOW", 2, CurrentTime);
    eventually([&] { return active() && onTop(); }, PATIENCE); // the window is raised after it gets the focus
}

// --- Mouse ------------------------------------------------------------------------------------------------------

void Driver::move(int x, int y) {
    const auto p = desk->place();
    XTestFakeMotionEvent(desk->display, -1, p.x + x, p.y + y, 0);
    XSync(desk->display, False);
}

void Driver::click(int x, int y, Button button) {
    constexpr std::chrono::milliseconds DOUBLE_CLICK(600); // more than the client's 500, which may get a click late
    desk->activate();
    move(x, y);
    // Only after move(), since covered() looks under the pointer.
    eventually([&] { return !desk->covered(); }, PATIENCE);
    if (button == left) { // waits, so two clicks at one place are not a double click, even with another one in between
        // Looks at all earlier clicks, not just the last: after clicks at A and B, another at A
        // still waits until 600 ms after the first. For old clicks sleep_until() returns at once.
        for (const Desk::Click& c : desk->clicks)
            if (std::abs(x - c.x) < 20 && std::abs(y - c.y) < 20) std::this_thread::sleep_until(c.at + DOUBLE_CLICK);
        desk->clicks.push_back({x, y, std::chrono::steady_clock::now()});
    }
    desk->button(button);
    XSync(desk->display, False);
}

void Driver::doubleClick(int x, int y) {
    click(x, y);
    std::this_thread::sleep_for(std::chrono::milliseconds(5)); // the client ignores a second press within 1 ms
    // Goes past click(), whose wait would pull the two presses apart.
    desk->button(left);
    XSync(desk->display, False);
}

void Driver::hold(Button button, bool down) {
    XTestFakeButtonEvent(desk->display, button, down, 0);
    XSync(desk->display, False);
}

void Driver::drag(int x1, int y1, int x2, int y2) {
    desk->activate();
    move(x1, y1);
    hold(left, true);
    const int steps = 10;
    for (int i = 1; i <= steps; i++) {
        // Multiplies before dividing, so the last step lands exactly on the target: from 0 to 55
        // it goes 5, 11, 16 and so on to 55.
        move(x1 + (x2 - x1) * i / steps, y1 + (y2 - y1) * i / steps);
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    hold(left, false);
}

void Driver::scroll(int x, int y, int notches) {
    move(x, y);
    // X reports the wheel as buttons: 4 is up, 5 is down, one click for each notch.
    for (int i = 0; i < std::abs(notches); i++) desk->button(notches > 0 ? 4 : 5);
    XSync(desk->display, False);
}

// --- Keyboard ---------------------------------------------------------------------------------------------------

KeyCode Driver::Desk::lend(KeySym symbol) {
    if (auto known = lent.find(symbol); known != lent.end()) return known->second;
    int first, last;
    XDisplayKeycodes(display, &first, &last);
    for (int code = last; code >= first; code--) {
        bool used = std::any_of(lent.begin(), lent.end(), [&](auto& l) { return l.second == code; });
        for (int level = 0; level < 4; level++)
            used |= XkbKeycodeToKeysym(display, KeyCode(code), 0, level) != NoSymbol;
        if (used) continue;
        // The same symbol with and without Shift, so a held Shift doesn't change it.
        KeySym both[] = {symbol, symbol};
        XChangeKeyboardMapping(display, code, 2, both, 1);
        XSync(display, False);
        return lent[symbol] = KeyCode(code);
    }
    return 0;
}

// Waits 3 ms before pressing a key: a key that is pressed again within 2 ms counts as held, so Ctrl would stay down.
void Driver::Desk::key(KeySym symbol, bool down) {
    auto move = [this](KeyCode code, bool down) { XTestFakeKeyEvent(display, code, down, down ? 3 : 0); };
    KeyCode code = XKeysymToKeycode(display, symbol);
    // On a US keyboard "a" is plain, while "A" is the second level of the same key and needs Shift
    // around it. Symbols on neither level, such as those behind AltGr, get a lent key.
    const bool plain = code && XkbKeycodeToKeysym(display, code, 0, 0) == symbol;
    const bool shifted = !plain && code && XkbKeycodeToKeysym(display, code, 0, 1) == symbol;
    if (!plain && !shifted) code = lend(symbol);
    const KeyCode shift = XKeysymToKeycode(display, XK_Shift_L);
    if (shifted && down) move(shift, true);
    move(code, down);
    if (shifted && !down) move(shift, false);
}

static KeySym symbolOf(const std::string& name) {
    static const std::map<std::string, KeySym> shorter = {
        {"ctrl", XK_Control_L}, {"shift", XK_Shift_L}, {"alt", XK_Alt_L}, {"altgr", XK_ISO_Level3_Shift}};
    if (auto found = shorter.find(name); found != shorter.end()) return found->second;
    return XStringToKeysym(name.c_str());
}

void Driver::hold(const std::string& key, bool down) {
    desk->key(symbolOf(key), down);
    XSync(desk->display, False);
}

void Driver::press(const std::string& keys) {
    std::vector<KeySym> symbols;
    std::stringstream parts(keys);
    // "ctrl+a" presses Ctrl, then a, and releases them in reverse. As "+" separates the names, the
    // plus key itself is written "plus".
    for (std::string part; std::getline(parts, part, '+');) symbols.push_back(symbolOf(part));
    desk->activate();
    for (KeySym symbol : symbols) desk->key(symbol, true);
    std::reverse(symbols.begin(), symbols.end());
    for (KeySym symbol : symbols) desk->key(symbol, false);
    XSync(desk->display, False);
}

void Driver::type(const std::string& text) {
    desk->activate();
    for (size_t i = 0; i < text.size();) {
        const unsigned char lead = static_cast<unsigned char>(text[i]);
        const int more = lead < 0xC0 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
        // Keeps the lead byte's share of the character: for C3 A9 that is 3, and 3 << 6 | 0x29
        // gives 0xE9, "é".
        KeySym c = more ? lead & (0x3F >> more) : lead;
        for (int k = 1; k <= more && i + k < text.size(); k++) c = c << 6 | (text[i + k] & 0x3F);
        i += size_t(more) + 1;
        // Latin-1 characters are their own key symbols; others are the code point plus 0x1000000,
        // so U+20AC becomes 0x10020AC.
        const KeySym symbol = c == '\n' ? XK_Return : c == '\t' ? XK_Tab : c < 0x100 ? c : c | 0x1000000;
        desk->key(symbol, true);
        desk->key(symbol, false);
    }
    XSync(desk->display, False);
}

// --- The window -------------------------------------------------------------------------------------------------

int Driver::width() const { return desk->place().width; }
int Driver::height() const { return desk->place().height; }

void Driver::resize(int width, int height) {
    // The window manager may handle this later or choose another size, so width() can still give
    // the old one afterwards.
    XResizeWindow(desk->display, desk->window, unsigned(width), unsigned(height));
    XSync(desk->display, False);
}

void Driver::close() {
    const Atom close = XInternAtom(desk->display, "WM_DELETE_WINDOW", False);
    desk->tell(desk->window, NoEventMask, "WM_PROTOCOLS", long(close), CurrentTime);
}

// --- Pictures ---------------------------------------------------------------------------------------------------

uint32_t Driver::pixel(int x, int y) const {
    const auto p = desk->place();
    XImage* image = desk->picture({p.x + x, p.y + y, 1, 1});
    // Off the screen the answer is 0, the same as for black.
    if (!image) return 0;
    uint32_t colour = uint32_t(XGetPixel(image, 0, 0)) & 0xFFFFFF;
    if (image->depth == 30) { // 10 bits per colour
        const unsigned long deep = XGetPixel(image, 0, 0);
        // Takes the upper 8 of the 10 bits of each colour, so 0x3FFFFFFF becomes 0xFFFFFF.
        colour = uint32_t((deep >> 22 & 255) << 16 | (deep >> 12 & 255) << 8 | (deep >> 2 & 255));
    }
    XDestroyImage(image);
    return colour;
}

size_t Driver::look(int x, int y, int width, int height) const {
    const auto p = desk->place();
    XImage* image = desk->picture({p.x + x, p.y + y, width, height});
    if (!image) return 0;
    const std::string_view bytes(image->data, size_t(image->bytes_per_line) * size_t(image->height));
    // Compare these numbers only within one run: std::hash needn't give the same result in
    // another.
    const size_t number = std::hash<std::string_view>()(bytes);
    XDestroyImage(image);
    return number;
}

bool Driver::save(const std::string& png) const {
    XImage* image = desk->picture(desk->place());
    if (!image) return false;
    // The surface uses the image's pixels without copying them, so the image has to be destroyed
    // last.
    cairo_surface_t* surface = cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(image->data), image->depth == 30 ? CAIRO_FORMAT_RGB30 : CAIRO_FORMAT_RGB24,
        image->width, image->height, image->bytes_per_line);
    const bool saved = cairo_surface_write_to_png(surface, png.c_str()) == CAIRO_STATUS_SUCCESS;
    cairo_surface_destroy(surface);
    XDestroyImage(image);
    return saved;
}

// --- The desktop ------------------------------------------------------------------------------------------------

Translucency::Translucency() : display(XOpenDisplay(nullptr)) {
    Display* d = static_cast<Display*>(display);
    if (!d) return;
    const Window owner = XCreateSimpleWindow(d, DefaultRootWindow(d), 0, 0, 1, 1, 0, 0, 0);
    // Programs take an owner of this selection as the sign of a running compositor on screen 0.
    // The owner window is never shown; it goes with the connection, and the selection with it.
    XSetSelectionOwner(d, XInternAtom(d, "_NET_WM_CM_S0", False), owner, CurrentTime);
    XSync(d, False);
}

Translucency::~Translucency() {
    if (display) XCloseDisplay(static_cast<Display*>(display));
}

KeyboardGrab::KeyboardGrab() : display(XOpenDisplay(nullptr)) {
    Display* d = static_cast<Display*>(display);
    // With False, keys are reported to this connection alone, which never reads them. The server
    // ends the grab when the connection closes.
    if (d) XGrabKeyboard(d, DefaultRootWindow(d), False, GrabModeAsync, GrabModeAsync, CurrentTime);
    if (d) XSync(d, False);
}

KeyboardGrab::~KeyboardGrab() {
    if (display) XCloseDisplay(static_cast<Display*>(display));
}
