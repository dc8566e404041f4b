// A file of its own: the X library's names are those of the tests' windows.
#include "xpress.h"

#include <SDL_syswm.h>
#include <X11/Xutil.h>

void tellPress(SDL_Window* window, const char* types, XModifier modifier) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    SDL_GetWindowWMInfo(window, &info);
    SDL_SysWMmsg message = {};
    XKeyEvent& press = message.msg.x11.event.xkey;
    press.type = KeyPress;
    press.display = info.info.x11.display;
    press.keycode = XKeysymToKeycode(press.display, XStringToKeysym(types));
    press.state = modifier == XModifier::Control ? ControlMask : modifier == XModifier::Alt ? Mod1Mask : Mod5Mask;
    SDL_Event e = {};
    e.type = SDL_SYSWMEVENT;
    e.syswm.msg = &message;
    SDL_PushEvent(&e);
}
