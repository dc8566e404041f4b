// The desktop library's questions about screens, answered here for the whole test program.
#include "ui/screens.h"

#include <SDL.h>
#include <dlfcn.h>

static bool g_two = false;
TwoScreens::TwoScreens() { g_two = true; }
TwoScreens::~TwoScreens() { g_two = false; }

template <class Function>
static Function real(Function, const char* name) {
    return (Function)dlsym(RTLD_NEXT, name);
}

static int half(int i, int bar, SDL_Rect* r) {
    *r = {i * TwoScreens::WIDTH, 0, TwoScreens::WIDTH, TwoScreens::HEIGHT - (i ? bar : 0)};
    return 0;
}

extern "C" {
int SDL_GetNumVideoDisplays() { return g_two ? 2 : real(SDL_GetNumVideoDisplays, "SDL_GetNumVideoDisplays")(); }
int SDL_GetDisplayBounds(int i, SDL_Rect* r) {
    return g_two ? half(i, 0, r) : real(SDL_GetDisplayBounds, "SDL_GetDisplayBounds")(i, r);
}
int SDL_GetDisplayUsableBounds(int i, SDL_Rect* r) {
    return g_two ? half(i, TwoScreens::TASKBAR, r)
                 : real(SDL_GetDisplayUsableBounds, "SDL_GetDisplayUsableBounds")(i, r);
}
}
