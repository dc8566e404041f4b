// Brings the desktop library up and fixes the two scales.
#include "platform/internal.h"

QvState& qvs() {
    static QvState* state = new QvState;
    return *state;
}

float qv_screenScale() { return qvs().ui; }

static bool startVideo() {
    constexpr Uint32 systems = SDL_INIT_TIMER | SDL_INIT_VIDEO | SDL_INIT_EVENTS;
    // Popups need places on the screen, which native Wayland refuses: its X server is used wherever there is one.
    const char* display = getenv("DISPLAY");
    if (display && *display) {
        SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
        if (SDL_Init(systems) == 0) return true;
        SDL_ResetHint(SDL_HINT_VIDEODRIVER);
    }
    if (SDL_Init(systems) == 0) return true;
    if (!getenv("SDL_VIDEODRIVER")) return false;
    unsetenv("SDL_VIDEODRIVER");
    return SDL_Init(systems) == 0;
}

static float scaleFromEnvironment() {
    const char* text = getenv("QUORVEL_SCALE");
    double value = text ? strtod(text, nullptr) : 0;
    return value >= 0.5 && value <= 4 ? float(value) : 1;
}

static float measuredDensity() {
    SDL_Window* probe = SDL_CreateWindow("", 0, 0, 100, 100, SDL_WINDOW_HIDDEN | SDL_WINDOW_ALLOW_HIGHDPI);
    if (!probe) return 0;
    int width = 100, height = 100;
    SDL_GetWindowSizeInPixels(probe, &width, &height);
    SDL_DestroyWindow(probe);
    return std::max(1.f, width / 100.f);
}

void qv_platformInit() {
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1"); // a click on an inactive window also reaches it
    SDL_SetHint(SDL_HINT_APP_NAME, "Quorvel");
    SDL_SetHint(SDL_HINT_AUDIO_DEVICE_APP_NAME, "Quorvel");
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0"); // frames go through shared memory
    SDL_SetHint(SDL_HINT_IME_INTERNAL_EDITING, "1");
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0"); // so that SDL_QUIT only ever means a signal

    QvState& s = qvs();
    startVideo(); // without it no window can be made, which the shell reports
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    s.wakeEvent = SDL_RegisterEvents(1);

    s.ui = scaleFromEnvironment();
    const char* driver = SDL_GetCurrentVideoDriver();
    // X11 knows no pixel density: a probe would always read 1 and hide what the user asked for.
    float density = driver && strcmp(driver, "x11") == 0 ? 0 : measuredDensity();
    if (density > 0) s.ui = s.scale = density;

    SDL_StartTextInput();
    SDL_EventState(SDL_DROPFILE, SDL_ENABLE);
}
