// What happens before the client's own start: text and signals, the desktop library, the two scales.
#include <X11/Xlib.h>
#include <langinfo.h>

#include <clocale>
#include <csignal>

#include "platform/internal.h"

// Faults of other people's libraries, not ours, for the sanitizers. SDL reads a few bytes past a text of its own when a
// key with an accent is let go. fontconfig links its records by distances in place of pointers, so that the leak
// checker takes live ones for lost; libdbus keeps a buffer. The thread checker does not see the locks of glib and of
// the text libraries.
#ifdef __SANITIZE_ADDRESS__
extern "C" const char* __asan_default_suppressions() { return "interceptor_via_lib:libSDL2\n"; }
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig\nleak:libdbus\n"; }
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }
#elif defined __SANITIZE_THREAD__
extern "C" const char* __tsan_default_suppressions() {
    return "called_from_lib:libSDL2\ncalled_from_lib:libglib\ncalled_from_lib:libfontconfig\n"
           "called_from_lib:libharfbuzz\ncalled_from_lib:libpangoft2\n";
}
#endif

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

// Accents are typed by thousands of rules, which the X library reads at every start, unless it is given a folder for
// what it made of them.
static void startVideoWithKeptRules() {
    constexpr const char* FOLDER = "XCOMPOSECACHE";
    if (getenv(FOLDER)) return void(startVideo());
    wchar_t caches[4096];
    const DWORD length = GetEnvironmentVariableW(L"LOCALAPPDATA", caches, 4096);
    const std::wstring folder = std::wstring(caches, length < 4096 ? length : 0) + L"/Quorvel";
    CreateDirectoryW(folder.c_str(), nullptr);
    setenv(FOLDER, qv::utf8(folder).c_str(), 1);
    startVideo();     // without it no window can be made, which the shell reports
    unsetenv(FOLDER); // nothing for the programs that open our links
}

// The X server's input method takes its encoding from the environment. Where that names no UTF-8 locale (plain C, or
// one that was never generated on this machine), é and € could not be typed.
static void startVideoInUtf8() {
    const bool utf8 = setlocale(LC_CTYPE, "") && strcmp(nl_langinfo(CODESET), "UTF-8") == 0;
    const char* given = getenv("LC_ALL");
    const std::string before = given ? given : "";
    if (!utf8) setenv("LC_ALL", "C.UTF-8", 1);
    startVideoWithKeptRules();
    if (!utf8 && given) setenv("LC_ALL", before.c_str(), 1);
    if (!utf8 && !given) unsetenv("LC_ALL");
    setlocale(LC_CTYPE, "C.UTF-8");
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
    startVideoInUtf8();
    s.wakeEvent = SDL_RegisterEvents(1);

    s.ui = scaleFromEnvironment();
    const char* driver = SDL_GetCurrentVideoDriver();
    if (driver && strcmp(driver, "x11") == 0) {
        // X11 knows no pixel density: a probe would always read 1 and hide what the user asked for.
        // Its errors come late and are harmless, such as a wake-up for a popup that has just gone; by default they end
        // the program.
        XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
        // The screen has gone, as at a log-out. Threads are running, so an ordinary exit would abort.
        XSetIOErrorHandler([](Display*) -> int { quick_exit(0); });
    } else if (float density = measuredDensity(); density > 0) {
        s.ui = s.scale = density;
    }

    SDL_StartTextInput();
    SDL_EventState(SDL_DROPFILE, SDL_ENABLE);
}

void qv_prepare(int argc, char** argv) {
    // Characters only: numbers in files keep their decimal point whatever the user's language is.
    setlocale(LC_CTYPE, "C.UTF-8");
    signal(SIGPIPE, SIG_IGN);
    g_uiThread = std::this_thread::get_id();
    qv_readArguments(argc, argv);
    qv_platformInit();
}
