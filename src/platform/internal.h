// What the layer's own files share and nobody else includes: SDL, cairo, pango, and the window layer's state.
// The state is made on first use and never destroyed, since detached threads may still post while the process ends.
#pragma once
#include <cairo.h>
#include <pango/pangocairo.h>
#include <SDL2/SDL.h>

#include <atomic>
#include <cmath>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <thread>
#include <variant>
#include <vector>

#include "platform/platform.h"

// --- environment.cpp --------------------------------------------------------------------------------------------

extern constinit thread_local DWORD t_lastError;
extern std::thread::id g_uiThread;

// --- files.cpp, sync.cpp, process.cpp ---------------------------------------------------------------------------

// A HANDLE points to a record that begins with its kind.
enum HandleTag : uint32_t {
    tagPipe = 0x5156B1BE,
    tagEvent = 0x5156EE01,
    tagMutex = 0x5156A7E8,
    tagProcess = 0x5156B0C5,
    tagFind = 0x46494E44
};
struct QvFile { // the end of a pipe
    uint32_t tag;
    int fd;
    bool standard = false; // standard input and output: never closed
};
QvFile* qv_file(HANDLE h);   // null unless h is one
uint32_t qv_tag(HANDLE h);   // 0 for null and INVALID_HANDLE_VALUE
BOOL qv_closeSync(HANDLE h); // the event and lock half of CloseHandle
BOOL qv_closeProcess(HANDLE h);
bool qv_processEnded(HANDLE h); // asks, never waits

namespace qv {
std::string configDir();  // for keys; both are empty when the system names none
std::string runtimeDir(); // for sockets and locks
} // namespace qv

// Programs of the desktop, found along PATH; the first argument is the name. The process id, or -1. No shell.
// Variables, as "NAME=value", take the place of ours.
int qv_spawn(const std::vector<std::string>& args, const std::vector<std::string>& variables = {});
// Its output comes in a pipe.
int qv_spawnReading(const std::vector<std::string>& args, int* readFd, const std::vector<std::string>& variables = {});
// Reads to the end of that pipe, closes it and waits for the program. Each time something came, and every 30 ms
// while nothing does, goOn is asked; when it says no, the program is stopped. Empty unless it ended with status 0.
std::string qv_readAll(int pid, int readFd, const std::function<bool(size_t soFar)>& goOn);

// --- startup.cpp ------------------------------------------------------------------------------------------------

struct QvTimer {
    QvWnd* hwnd;
    UINT_PTR id;
    UINT interval;
    ULONGLONG due;
    TIMERPROC callback;
};
struct QvHotKey {
    QvWnd* hwnd;
    int id;
    UINT modifiers, vk;
};

// Which modifiers (KMOD_...) and mouse buttons (SDL_BUTTON masks) were held when an input event happened.
struct QvHeld {
    uint16_t mods = 0;
    uint32_t buttons = 0;
    int clicks = 0; // in a row, with the last of these buttons
};

struct QvState {
    float ui = 1, scale = 1; // the interface scale; client pixels for each SDL screen point
    uint32_t wakeEvent = 0, notedEvent = 0, keyboardEvent = 0;
    std::atomic<bool> wakePending{false}; // a wake event lies in SDL's queue since the loop last looked
    std::map<std::wstring, WNDCLASSEXW> classes;
    std::deque<QvWnd> records; // also of windows that have ended: a stale handle can still be asked
    std::mutex winsMx;         // other threads read wins under it; the UI thread alone writes, and reads without it
    std::vector<QvWnd*> wins;  // live windows in the order of their making
    std::deque<QvWnd*> ended;  // the last ones; the records of older ones are used again
    std::mutex queueMx;
    // Input waits here as it came. It is translated when its turn comes: only then is it known which window has the
    // focus, since a click that comes before may move it.
    std::deque<std::variant<MSG, SDL_Event>> queue;
    std::deque<SDL_Event> noted; // for each notedEvent in the library's queue; interface thread only
    std::deque<MSG> translated;  // what the last event became; likewise
    std::set<QvWnd*> needPresent;
    std::map<QvWnd*, LPARAM> toldSize; // of top-level windows, by their last WM_SIZE: 0 after minimising
    QvWnd remoteWnd;                   // stands for the main window of another running instance
    unsigned long askedAt = 0;         // while a second start is heard: the X server's time when the user asked for it
    std::vector<QvTimer> timers;
    std::vector<QvHotKey> hotKeys;
    QvWnd *focus = nullptr, *hover = nullptr, *capture = nullptr, *painting = nullptr;
    bool mainShownOnce = false;
    HCURSOR cursor = nullptr;
    QvHeld held;         // as of the last event that was translated
    DWORD pressedAt = 0; // when it happened; 0 for other events than presses
    DWORD inputAt = 0;   // when the input happened that the client is handling; 0: it handles something else
    std::atomic<uint8_t> keys[256] = {};
    std::atomic<int> talkKey{0};
    std::atomic<bool> elsewhere{false}; // a QvElsewhere lives
    // Another program has the keyboard, if only because its menu is open or the screen is locked. Nothing counts as
    // held then, and after it what was held has to be pressed anew.
    std::atomic<bool> keyboardAway{false};
    std::atomic<uint32_t> staleButtons{0}; // SDL_BUTTON masks
    std::atomic<DWORD> lastInput{0};
    std::atomic<bool> quit{false};
    struct {
        QvWnd* over = nullptr; // takes no input, while all else goes on
        int pid = 0;           // whose it is; 0: the portal's
        DWORD since = 0;
        bool seen = false; // on this screen
    } dialog;              // of the desktop, which is open or on its way
};
QvState& qvs();
extern char qv_soundQueue[]; // a variable of our environment, which is nothing for the programs that we start
void qv_followScale();       // the desktop's may have changed
void qv_prepare();           // all that main() does before it hands over

// --- window.cpp, placement.cpp ----------------------------------------------------------------------------------

inline int qv_nearest(float v) { return int(std::lround(v)); }
inline LPARAM qv_sizeOf(const QvWnd* w) {
    return MAKELPARAM(w->rect.right - w->rect.left, w->rect.bottom - w->rect.top);
}
void qv_setText(QvWnd* w, const wchar_t* text); // the record's text and the title
void qv_syncFromSdl(QvWnd* w);
POINT qv_screenOrigin(QvWnd* w);
// Moves the window into sight when its monitor has gone, as not every window manager does, and back when the monitor is
// there again, unless the user has moved the window meanwhile.
void qv_keepInSight(QvWnd* main);
constexpr UINT_PTR QV_SIGHT_TIMER = 0x516E;
// Calls qv_keepInSight after a second: the window manager's turn is first.
inline void qv_placeMayChange(QvWnd* main) { SetTimer(main, QV_SIGHT_TIMER, 1000, nullptr); }
bool qv_isMapped(QvWnd* w); // neither hidden nor minimised, nor on a workspace that is not shown
QvWnd* qv_mainWindow();     // the window of the class QV_MAIN_CLASS (instance.h), or null
// The library gives each window that it shows the keyboard when there was no window manager at the program's start, as
// there may be none yet when the desktop starts it. Whoever has the keyboard keeps it.
void qv_showPopup(QvWnd* w);
void qv_endSdlWindow(QvWnd* w); // with its colormap, which the library would leave in the X server
// No window manager looks after popups, so they would cover whatever program the user has gone to. Until their owner is
// in front again they lie just above it.
void qv_stackPopup(QvWnd* w);

// --- display.cpp ------------------------------------------------------------------------------------------------

unsigned long qv_x11Window(QvWnd* w); // the number by which other programs know its top-level window, or 0
// Desktops fit a window into the next monitor before we hear of it, and one that may not get so small ends up partly
// out of sight. So it may always be a quarter of a projector's picture. Before it shows: the library also raises the
// window.
void qv_limitSize(QvWnd* w);
RECT qv_middleOf(HMONITOR m, LONG w, LONG h);   // the place there for a window of that size, or a smaller one
bool qv_isInState(QvWnd* w, const char* state); // as the window manager says, such as "_NET_WM_STATE_HIDDEN"
// Brings the newest window of another process to the front, as a dialog of ours, which desktops keep above it. False
// while there is none.
bool qv_showDialog(QvWnd* over, int pid);

// --- front.cpp --------------------------------------------------------------------------------------------------

void qv_bringForward(QvWnd* w); // with the keyboard, also when it is minimised or on another workspace
void qv_noteStartup();          // what the desktop has told this start of itself
unsigned long qv_startedAt();   // the X server's time when the user asked for it; 0 when nobody knows
void qv_endStartup();           // the desktop shows that something starts until it hears this
// For how many milliseconds nobody has touched anything, Wayland programs included. ~0: not GNOME, or not known yet.
unsigned qv_untouchedOnGnome();
// Of a program that we start next: variables for it. Without them GNOME on Wayland leaves its window behind ours.
std::vector<std::string> qv_announceStart();

// --- loop.cpp ---------------------------------------------------------------------------------------------------

enum : UINT { QV_REMOTE_SEND = 0xBF00, QV_REMOTE_DATA, QV_SHOW_WORD, QV_DIALOG_ENDED, QV_METHOD_SAID };
void qv_wake(); // lets a waiting loop look at the queue and at the windows' marks; any thread
void qv_postInput(QvWnd* w, UINT msg, WPARAM wParam, LPARAM lParam); // for the translation, which runs in the loop
void qv_dropMessages(QvWnd* w);
bool qv_takeEvents(); // from the desktop into the queue; true when a window was uncovered
void qv_dropInput();  // the presses, characters and turns of the wheel that still wait
bool qv_beginsAnew(const SDL_Event& e, uint32_t* held); // it is one of those; held: the buttons, which it may change
void qv_killTimers(QvWnd* w);

// --- typing.cpp -------------------------------------------------------------------------------------------------

bool qv_takesText(const QvWnd* w);               // a text field that can be written in
void qv_followCaret();                           // the input method goes where it stands
void qv_tellCaret(QvWnd* w, const RECT& caret);  // in its client area: the method's proposals lie below
bool qv_askMethod(const SDL_KeyboardEvent& key); // true: its answer leads to qv_handleKey
bool qv_methodDecides();                         // and has not answered yet
const std::wstring& qv_word();                   // what the method has not finished
int qv_lineBelow(size_t at);                     // how thick, below a character of it
void qv_endWord(); // with a press that was not for the method: what stands there is text now

// --- talk.cpp ---------------------------------------------------------------------------------------------------

constexpr UINT_PTR QV_TAP_TIMER = 0xCAFF;              // of the text field in which the key to talk was pressed
bool qv_talkTypes(const SDL_Keysym& key);              // it is the key to talk, and types here
void qv_notePress(const SDL_Keysym& key, bool repeat); // of any key, also one that the input method keeps for itself
void qv_noteRelease(const SDL_Keysym& key);
void qv_heldToTalk(); // the undecided press was no tap

// --- touch.cpp --------------------------------------------------------------------------------------------------

bool qv_followFinger(const SDL_Event& e); // true: it is one's, and what that does comes as events of the mouse

// --- input.cpp, keys.cpp, xevents.cpp ---------------------------------------------------------------------------

void qv_translate(const SDL_Event& e);
void qv_handleKey(const SDL_KeyboardEvent& e, bool keptByMethod);
int qv_keyOf(const SDL_Keysym& key); // the virtual key, whichever side it lies on
bool qv_isModifier(const SDL_Keysym& key);
bool qv_isShortcut(const SDL_Keysym& key);
int qv_virtualKey(SDL_Keycode symbol, SDL_Scancode place); // 0: none
QvHotKey* qv_hotKeyFor(int vk, uint16_t mods);

// What the X server says of a key travels in a member of its event that the desktop library does not use.
constexpr Uint32 QV_TYPES_SLASH = 1, QV_TYPES_BY_ALTGR = 2, QV_NEW_PRESS = 4, QV_PRESSED_ELSEWHERE = 8, QV_TYPES = 16;
inline Uint32 qv_codeOf(const SDL_Keysym& key) { return key.unused >> 8 & 0xFF; } // 0: the X server said nothing of it
inline Uint32 qv_stateOf(const SDL_Keysym& key) { return key.unused >> 16; }
uint32_t qv_symbolOf(const SDL_Keysym& key); // X's name of what it types
constexpr Uint32 QV_NO_KEY = ~0u;            // the window of a text that no key event belongs to
int qv_filterEvent(void*, SDL_Event* e);     // called by the desktop library for each event; 0 drops it
// Through the library's queue, which a layer over its successor would not pass on as it is; interface thread only.
void qv_pushEvent(const SDL_Event& e);
void qv_keyboardMoved(bool here);
// Lets a drag leave the window. SDL lets go of the mouse when the window gets the keyboard, which a press in a window
// behind another one brings it. Called after a press, and when the window has the keyboard.
void qv_keepDrag(QvWnd* w);

// Lives while the interface thread waits for a window that is none of the client's. Nothing counts as held then, since
// nobody would notice it being let go: with push to talk a whole room would go on listening.
struct QvElsewhere {
    QvElsewhere();
    ~QvElsewhere();
    QvElsewhere(const QvElsewhere&) = delete;
};

// --- paint.cpp --------------------------------------------------------------------------------------------------

void qv_paintNow(QvWnd* top);
void qv_present(QvWnd* top);
void qv_releaseSurfaces(QvWnd* top);
void qv_childMoved(QvWnd* top); // or has come or gone: what lay there is painted anew, unless it is being painted
cairo_surface_t* qv_newFrame(int w, int h); // ARGB32, transparent. Any thread
void qv_dropSpareSheets();                  // memory that waits for further frames; any thread

// --- instance.cpp -----------------------------------------------------------------------------------------------

void qv_ipcListen(QvWnd* main); // when the main window is made
void qv_ipcStop(QvWnd* w);      // when the main window ends; for others it does nothing
bool qv_ipcSend(const std::string& text);
void qv_ipcHear(QvWnd* main, std::string text); // what a second start has sent; interface thread

// A thread's own T. It ends with the thread, but for the interface thread's, which globals may still need at exit.
template <typename T>
T& qv_perThread() {
    struct Holder {
        T* own = new T;
        ~Holder() {
            if (std::this_thread::get_id() != g_uiThread) delete own;
        }
    };
    thread_local Holder holder;
    return *holder.own;
}

// --- gdi.cpp ----------------------------------------------------------------------------------------------------

inline void qv_source(cairo_t* cr, COLORREF c) {
    cairo_set_source_rgb(cr, GetRValue(c) / 255.0, GetGValue(c) / 255.0, GetBValue(c) / 255.0);
}
// The whole of one surface onto another, with its top-left corner at (x, y).
void qv_copyPixels(cairo_surface_t* to, cairo_surface_t* from, int x = 0, int y = 0);

// --- fonts.cpp, text.cpp, glyphs.cpp ----------------------------------------------------------------------------

PangoContext* qv_fontContext(); // the calling thread's own, with a font map of its own
namespace qv {
PangoLayout* layoutFor(cairo_t*, Font* f); // the calling thread's one layout, reset
}
std::wstring qv_cleanText(const wchar_t* text, size_t count, bool singleLine);

// A laid-out text as pixels, where (0, 0) is the layout's top-left corner.
struct QvTextPicture {
    QvTextPicture() = default;
    QvTextPicture(const QvTextPicture&) = delete;
    QvTextPicture& operator=(const QvTextPicture&) = delete;
    ~QvTextPicture();
    void make(PangoLayout* layout, bool underline, const RECT* limit = nullptr, // nothing outside the limit
              const qv::Font* even = nullptr);                                  // lines exactly as high as this font
    void draw(cairo_t* cr, int x, int y, COLORREF c) const;                     // for wholePixels(cr) only
    cairo_surface_t *mask = nullptr, *colours = nullptr; // the glyphs' shapes; emoji, which bring their colours
    RECT r;                                              // where both lie
};
bool qv_wholePixels(cairo_t* cr); // the transform only moves, and by whole pixels

// Draws a layout with its top-left corner at (x, y). Everything that shows text uses this or the pictures above, and
// not pango's own drawing: there each glyph lands on a whole pixel, and letters stand unevenly.
void qv_showLayout(cairo_t* cr, PangoLayout* layout, double x, double y, COLORREF c, bool underline = false,
                   const qv::Font* even = nullptr);

// --- shapes.cpp -------------------------------------------------------------------------------------------------

// Fills a path with a brush, or strokes it with a pen, through a kept mask; changes the context's source and transform.
// False: nothing was drawn, and it has to be done directly.
bool qv_drawShape(cairo_t* cr, const Gdiplus::GraphicsPath& path, const Gdiplus::Brush* brush, const Gdiplus::Pen* pen);

// --- scaling.cpp ------------------------------------------------------------------------------------------------

// A part of a picture in another size, kept for the next frame; yours to release. Null: to be drawn directly.
cairo_surface_t* qv_scaledPicture(const Gdiplus::Image& image, double x, double y, double w, double h, int toW,
                                  int toH);

// --- image.cpp, codecs.cpp, jpeg.cpp ----------------------------------------------------------------------------

// Fills a new image from a whole file; false leaves it without a surface.
bool decodeInto(Gdiplus::Image* image, const std::string& bytes);
cairo_surface_t* qv_newPicture(int w, int h); // ARGB32, transparent; null when cairo cannot make it
