// A file of its own: the X library's names are those of the tests' windows.
#include "xpress.h"

#include <SDL_syswm.h>
#include <X11/Xutil.h>

static void tell(SDL_Window* window, int type, const char* types, unsigned held, Time at) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    SDL_GetWindowWMInfo(window, &info);
    SDL_SysWMmsg message = {};
    XKeyEvent& key = message.msg.x11.event.xkey;
    key.type = type;
    key.display = info.info.x11.display;
    key.keycode = XKeysymToKeycode(key.display, XStringToKeysym(types));
    key.state = held;
    key.time = at;
    SDL_Event e = {};
    e.type = SDL_SYSWMEVENT;
    e.syswm.msg = &message;
    SDL_PushEvent(&e);
}

void tellPress(SDL_Window* window, const char* types, XModifier modifier) {
    const unsigned held = modifier == XModifier::Control ? ControlMask
                          : modifier == XModifier::Alt   ? Mod1Mask
                                                         : Mod5Mask;
    tell(window, KeyPress, types, held, 0);
}

void tellKey(SDL_Window* window, const char* types, bool down, unsigned at) {
    tell(window, down ? KeyPress : KeyRelease, types, 0, at);
}
