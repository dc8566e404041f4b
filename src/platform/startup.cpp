// What happens before the client's own start: text and signals, the desktop library, the scale.
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <langinfo.h>
#include <sys/shm.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <clocale>
#include <csignal>

#include "platform/internal.h"

// Faults of other people's libraries, not ours, for the sanitizers. SDL reads a few bytes past a text of its own when a
// key with an accent is let go, and never gives back what it asks of libpulse when a sound device comes; stacks end in
// its successor before they reach that. fontconfig links its records by distances in place of pointers, so that the
// leak checker takes live ones for lost; libdbus keeps a buffer. The thread checker does not see the locks of glib and
// of the text libraries.
#ifdef __SANITIZE_ADDRESS__
extern "C" const char* __asan_default_suppressions() { return "interceptor_via_lib:libSDL2\n"; }
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\nleak:libdbus\nleak:libpulse\nleak:libSDL3\n";
}
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }
#elif defined __SANITIZE_THREAD__
extern "C" const char* __tsan_default_suppressions() {
    return "called_from_lib:libSDL2\ncalled_from_lib:libglib\ncalled_from_lib:libfontconfig\n"
           "called_from_lib:libharfbuzz\ncalled_from_lib:libpangoft2\n";
}
#endif

// The desktop library shares a window's picture with the X server, and would with every account on this computer: it
// finds this function in place of the C library's. A server that is refused gets the picture over the connection.
extern "C" int shmget(key_t key, size_t size, int flags) noexcept {
    return int(syscall(SYS_shmget, key, size, flags & ~0177));
}

QvState& qvs() {
    static QvState* state = new QvState;
    return *state;
}

float qv_screenScale() { return qvs().ui; }

// Popups need places on the screen, which native Wayland refuses; and where the library finds no screen at all, it
// would draw on one that nobody sees. So it is X11 or nothing.
static void startVideo() {
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
    if (SDL_Init(SDL_INIT_TIMER | SDL_INIT_VIDEO | SDL_INIT_EVENTS) != 0) SDL_Init(SDL_INIT_TIMER | SDL_INIT_EVENTS);
}

// A variable of our environment, which has another value while this lives. Programs that we start later find their own.
struct Meanwhile {
    Meanwhile(const char* variable, const char* value) : name(variable) {
        if (const char* given = getenv(name)) before = given;
        setenv(name, value, 1);
    }
    ~Meanwhile() { before ? setenv(name, before->c_str(), 1) : unsetenv(name); }
    Meanwhile(const Meanwhile&) = delete;
    const char* name;
    std::optional<std::string> before;
};

// Input methods are our own work (inputmethod.h). The library would ask them as well, and lose half of what they say.
// So are accents (xevents.cpp): the X library drops those that don't go with the next letter, and the letter.
static void startVideoWithoutMethods() {
    Meanwhile module("SDL_IM_MODULE", "none"), modifiers("XMODIFIERS", "@im=none"),
        address("IBUS_ADDRESS", "/dev/null"), accents("XCOMPOSEFILE", "/dev/null");
    startVideo(); // without it no window can be made, which the shell reports
}

// The X library takes the encoding of what it types from the environment. Where that names no UTF-8 locale (plain C, or
// one that was never generated on this machine), é and € could not be typed.
static void startVideoInUtf8() {
    const bool utf8 = setlocale(LC_CTYPE, "") && strcmp(nl_langinfo(CODESET), "UTF-8") == 0;
    std::optional<Meanwhile> locale;
    if (!utf8) locale.emplace("LC_ALL", "C.UTF-8");
    startVideoWithoutMethods();
    setlocale(LC_CTYPE, "C.UTF-8");
}

// Where desktops write how large they want things: among the X server's resources. 0 when they have not.
static double desktopDpi() {
    Display* display = XOpenDisplay(nullptr);
    if (!display) return 0;
    const char* resources = XResourceManagerString(display);
    const std::string lines = std::string("\n") + (resources ? resources : ""), key = "\nXft.dpi:";
    XCloseDisplay(display);
    const size_t at = lines.find(key);
    return at == std::string::npos ? 0 : strtod(lines.c_str() + at + key.size(), nullptr);
}

// The library can't draw into the windows of a desktop with 10 bits a colour. Ours are of the kind for translucent ones
// there, which has 8 bits everywhere.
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
    if (!sensible(scale)) scale = desktopDpi() / 96;
    return sensible(scale) ? float(scale) : 1;
}

void qv_followScale() {
    const float before = std::exchange(qvs().ui, interfaceScale());
    QvWnd* w = qv_mainWindow();
    const int dpi = qv_nearest(96 * qvs().ui);
    if (w && qvs().ui != before) PostMessageW(w, WM_DPICHANGED, MAKEWPARAM(dpi, dpi), LPARAM(&w->rect));
}

// How much sound the sound server holds for us. The library would have it hold 10 ms, and a busy machine leaves gaps.
char qv_soundQueue[] = "PULSE_LATENCY_MSEC=20";

static void qv_platformInit() {
    if (!getenv("PULSE_LATENCY_MSEC")) putenv(qv_soundQueue);
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_VIDEO_X11_XRANDR, "0"); // it would follow the monitors, and crash while all of them are off
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // a click on an inactive window also reaches it
    SDL_SetHint(SDL_HINT_MOUSE_DOUBLE_CLICK_RADIUS, "8"); // 32 by default: a click on the next word would mark it
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");        // see touch.cpp
    SDL_SetHint("SDL_PEN_TOUCH_EVENTS", "0");             // to the library's successor a pen is a mouse, and a finger
    SDL_SetHint(SDL_HINT_APP_NAME, "Quorvel");
    SDL_SetHint(SDL_HINT_AUDIO_DEVICE_APP_NAME, "Quorvel");
    SDL_SetHint(SDL_HINT_AUDIODRIVER, "pulseaudio,alsa"); // not PipeWire's own: soundserver.cpp can't ask there
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");  // frames go through shared memory
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0"); // so that SDL_QUIT only ever means a signal

    qv_noteStartup();

    QvState& s = qvs();
    avoidDeepColours();
    startVideoInUtf8();
    s.wakeEvent = SDL_RegisterEvents(3);
    s.notedEvent = s.wakeEvent + 1;
    s.keyboardEvent = s.wakeEvent + 2;

    s.ui = interfaceScale();
    // The X server's errors come late and are harmless, such as a wake-up for a popup that has just gone; by default
    // they end the program.
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
    // The screen has gone, as at a log-out. Threads are running, so an ordinary exit would abort.
    XSetIOErrorHandler([](Display*) -> int {
        // Another thread's connection has gone with it. The interface's own saves what the user writes.
        while (std::this_thread::get_id() != g_uiThread) pause();
        qvs().wakePending = true; // to wake somebody would need the screen, and end what is still being saved
        quick_exit(0);
    });

    SDL_SetEventFilter(qv_filterEvent, nullptr);
    SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE); // for the filter alone
    SDL_EventState(SDL_DROPFILE, SDL_ENABLE);
}

void qv_prepare() {
    // Characters only: numbers in files keep their decimal point whatever the user's language is.
    setlocale(LC_CTYPE, "C.UTF-8");
    signal(SIGPIPE, SIG_IGN);
    // Locks and pipes that we have inherited are ours alone: who keeps our clipboard outlives us, and would hold them.
    close_range(3, ~0U, CLOSE_RANGE_CLOEXEC);
    g_uiThread = std::this_thread::get_id();
    qv::program(); // an upgrade may come at any time
    qv_platformInit();
    // A terminal that closes ends the program as a log-out does.
    if (signal(SIGHUP, [](int) { raise(SIGTERM); }) == SIG_IGN) signal(SIGHUP, SIG_IGN);
}
