// How long nobody has touched the keyboard or the mouse, in any program.
#include <X11/Xlib.h>
#include <X11/extensions/sync.h>

#include "platform/internal.h"
#include "platform/keyboard.h"

static XSyncCounter idleTime(Display* display) {
    int major, minor, count = 0;
    if (!display || !XSyncQueryExtension(display, &major, &minor) || !XSyncInitialize(display, &major, &minor))
        return None;
    XSyncSystemCounter* all = XSyncListSystemCounters(display, &count);
    XSyncCounter found = None;
    for (int i = 0; i < count; i++)
        if (!strcmp(all[i].name, "IDLETIME")) found = all[i].counter;
    XSyncFreeSystemCounterList(all);
    return found;
}

unsigned qv::untouchedFor() {
    static Display* const display = XOpenDisplay(nullptr);
    static const XSyncCounter counter = idleTime(display);
    const unsigned onGnome = qv_untouchedOnGnome(); // under Wayland, the X server notices only what X programs get
    XSyncValue ms;
    if (!counter || !XSyncQueryCounter(display, counter, &ms) || XSyncValueHigh32(ms)) return onGnome; // over 49 days
    return std::min<unsigned>(onGnome, XSyncValueLow32(ms));
}
