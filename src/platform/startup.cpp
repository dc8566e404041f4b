// What happens before the client starts: text and signals, SDL, the scale.
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <langinfo.h>
#include <sys/shm.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <clocale>
#include <csignal>

#include "platform/internal.h"

// Faults in other libraries, which the sanitizers should not report. SDL reads a few bytes past the end of a text of
// its own when a key with an accent is released, and doesn't free what it gets from libpulse when a sound device comes;
// over SDL 3, stacks end before libpulse. fontconfig links its records by distances, so the leak checker takes live
// ones for lost; libdbus keeps a buffer, and newlocale() the folders of LOCPATH. The thread checker doesn't see the
// locks of glib and the text libraries.
#ifdef __SANITIZE_ADDRESS__
extern "C" const char* __asan_default_suppressions() { return "interceptor_via_lib:libSDL2\n"; }
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\nleak:libdbus\nleak:libpulse\nleak:libSDL3\nleak:__argz_add_sep\n";
}
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }
#elif defined __SANITIZE_THREAD__
extern "C" const char* __tsan_default_suppressions() {
    return "called_from_lib:libSDL2\ncalled_from_lib:libglib\ncalled_from_lib:libfontconfig\n"
           "called_from_lib:libharfbuzz\ncalled_from_lib:libpangoft2\n";
}
#endif

// SDL shares a window's picture with the X server, and would with every account on this computer. This function
// replaces the C library's, and makes the memory private. An X server of another account gets it over the connection.
extern "C" int shmget(key_t key, size_t size, int flags) noexcept {
    return int(syscall(SYS_shmget, key, size, flags & ~0177));
}

QvState& qvs() {
    static QvState* state = new QvState;
    return *state;
}

float qv_screenScale() { return qvs().uiScale; }

// X11 only: native Wayland lets no popup choose its place, and without a screen SDL would draw on an invisible one.
static void startVideo() {
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
    if (SDL_Init(SDL_INIT_TIMER | SDL_INIT_VIDEO | SDL_INIT_EVENTS) != 0) SDL_Init(SDL_INIT_TIMER | SDL_INIT_EVENTS);
}

// Gives a variable of our environment another value while this exists. Programs that we start later find the old one.
struct Meanwhile {
    Meanwhile(const char* variable, const char* value) : name(variable) {
        if (const char* given = getenv(name)) before = given;
        setenv(name, value, 1);
    }
    ~Meanwhile() {
        if (before) setenv(name, before->c_str(), 1);
        else unsetenv(name);
    }
    Meanwhile(const Meanwhile&) = delete;
    const char* name;
    std::optional<std::string> before;
};

// We talk to input methods ourselves (inputmethod.h): SDL would also ask them, and lose half of what they say. We also
// put accents on letters (xevents.cpp): the X library drops an accent that doesn't fit the next letter, and the letter.
static void startVideoWithoutMethods() {
    Meanwhile module("SDL_IM_MODULE", "none"), modifiers("XMODIFIERS", "@im=none"),
        address("IBUS_ADDRESS", "/dev/null"), accents("XCOMPOSEFILE", "/dev/null");
    startVideo(); // if it fails no window can be made, which the client reports
}

// The X library takes the encoding of typed text from the environment. If that names no UTF-8 locale (plain C, or one
// that this machine doesn't have), é and € could not be typed.
static void startVideoInUtf8() {
    const bool utf8 = setlocale(LC_CTYPE, "") && strcmp(nl_langinfo(CODESET), "UTF-8") == 0;
    std::optional<Meanwhile> locale;
    if (!utf8) locale.emplace("LC_ALL", "C.UTF-8");
    startVideoWithoutMethods();
    setlocale(LC_CTYPE, "C.UTF-8");
}

// Returns the desktop's dots per inch from the X server's resources, which tell its scale; 0 if it has set none.
static double desktopDpi() {
    Display* display = XOpenDisplay(nullptr);
    if (!display) return 0;
    const char* resources = XResourceManagerString(display);
    const std::string lines = std::string("\n") + (resources ? resources : ""), key = "\nXft.dpi:";
    XCloseDisplay(display);
    const size_t at = lines.find(key);
    return at == std::string::npos ? 0 : strtod(lines.c_str() + at + key.size(), nullptr);
}

// SDL can't draw into windows with 10 bits a colour, as some desktops have them. There our windows use the format for
// translucent windows, which always has 8 bits.
static void avoidDeepColours() {
    Display* display = XOpenDisplay(nullptr);
    if (!display) return;
    const int screen = DefaultScreen(display);
    XVisualInfo kind;
    if (DefaultDepth(display, screen) > 24 && XMatchVisualInfo(display, screen, 32, TrueColor, &kind))
        SDL_SetHint(SDL_HINT_VIDEO_X11_WINDOW_VISUALID, std::to_string(kind.visualid).c_str());
    XCloseDisplay(display);
}

static float interfaceScale() {
    const auto sensible = [](double scale) { return scale >= 0.5 && scale <= 4; };
    const char* asked = getenv("QUORVEL_SCALE");
    double scale = asked ? strtod(asked, nullptr) : 0;
    if (!sensible(scale)) scale = desktopDpi() / 96; // 96 dots per inch are scale 1
    return sensible(scale) ? float(scale) : 1;
}

void qv_followScale() {
    const float before = std::exchange(qvs().uiScale, interfaceScale());
    QvWnd* w = qv_mainWindow();
    const int dpi = qv_nearest(96 * qvs().uiScale);
    if (w && qvs().uiScale != before) PostMessageW(w, WM_DPICHANGED, MAKEWPARAM(dpi, dpi), LPARAM(&w->rect));
}

// How much sound the sound server keeps ready for us. With SDL's 10 ms there would be gaps on a busy machine.
char qv_soundQueue[] = "PULSE_LATENCY_MSEC=20";

static void qv_platformInit() {
    if (!getenv("PULSE_LATENCY_MSEC")) putenv(qv_soundQueue);
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0"); // else the desktop stops blending windows
    SDL_SetHint(SDL_HINT_VIDEO_X11_XRANDR, "0"); // SDL would follow the monitors, and crash while all of them are off
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // a click on an inactive window also reaches it
    SDL_SetHint(SDL_HINT_MOUSE_DOUBLE_CLICK_RADIUS, "8"); // pixels; by default 32, which reaches the next word
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");        // see touch.cpp
    SDL_SetHint("SDL_PEN_TOUCH_EVENTS", "0");             // for SDL 3 a pen is a mouse, and also a finger
    SDL_SetHint(SDL_HINT_APP_NAME, "Quorvel");
    SDL_SetHint(SDL_HINT_AUDIO_DEVICE_APP_NAME, "Quorvel");
    SDL_SetHint(SDL_HINT_AUDIODRIVER, "pulseaudio,alsa"); // not PipeWire's own, which soundserver.cpp can't ask
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");  // frames go through shared memory
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0"); // so that SDL_QUIT always means a signal

    qv_noteStartup();

    QvState& s = qvs();
    avoidDeepColours();
    startVideoInUtf8();
    s.wakeEvent = SDL_RegisterEvents(3);
    s.pushedEvent = s.wakeEvent + 1;
    s.keyboardEvent = s.wakeEvent + 2;

    s.uiScale = interfaceScale();
    // The X server's errors come late and are harmless, as for a closed popup; by default they end the program.
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
    // The X server has gone, as at a log-out. Threads are running, so an ordinary exit would abort.
    XSetIOErrorHandler([](Display*) -> int {
        // Other threads may notice it first. Only the UI thread may end the program: the client then saves its texts.
        while (std::this_thread::get_id() != g_uiThread) pause();
        qvs().wakePending = true; // no more wake-ups: they would fail, and end the program while it saves
        quick_exit(0);
    });

    SDL_SetEventFilter(qv_filterEvent, nullptr);
    SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE); // for qv_filterEvent only
    SDL_EventState(SDL_DROPFILE, SDL_ENABLE);
}

void qv_prepare() {
    // Characters only: numbers in files keep their decimal point whatever the user's language is.
    setlocale(LC_CTYPE, "C.UTF-8");
    signal(SIGPIPE, SIG_IGN);
    // Closes inherited locks and pipes in programs that we start: one of them keeps our clipboard after our end.
    close_range(3, ~0U, CLOSE_RANGE_CLOEXEC);
    g_uiThread = std::this_thread::get_id();
    qv::program(); // reads the path before an upgrade changes it
    qv_platformInit();
    // When its terminal closes, the program ends as at a log-out, unless it was started with nohup.
    if (signal(SIGHUP, [](int) { raise(SIGTERM); }) == SIG_IGN) signal(SIGHUP, SIG_IGN);
}
