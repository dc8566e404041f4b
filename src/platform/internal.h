// What the layer's own files share and nobody else includes: SDL, cairo, pango, and the window layer's state.
// The state is never destroyed, because detached threads may still post messages while the process ends.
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

// A HANDLE points to a record that begins with its HandleTag.
enum HandleTag : uint32_t {
    tagPipe = 0x5156B1BE,
    tagEvent = 0x5156EE01,
    tagMutex = 0x5156A7E8,
    tagProcess = 0x5156B0C5,
    tagFind = 0x46494E44
};
struct QvFile { // one end of a pipe
    uint32_t tag;
    int fd;
    bool standard = false; // standard input and output: never closed
};
QvFile* qv_file(HANDLE h);   // null if h is no pipe
uint32_t qv_tag(HANDLE h);   // 0 for null and INVALID_HANDLE_VALUE
BOOL qv_closeSync(HANDLE h); // closes an event or a lock; FALSE if h is neither
BOOL qv_closeProcess(HANDLE h);
bool qv_processEnded(HANDLE h); // never waits

namespace qv {
std::string configDir();  // for keys; both are empty if the environment names no folder
std::string runtimeDir(); // for sockets and locks
} // namespace qv

// Starts a program without a shell: args[0] is its name, which is looked up in PATH. Returns the process id, or -1.
// `variables`, such as "NAME=value", replace those of our environment.
int qv_spawn(const std::vector<std::string>& args, const std::vector<std::string>& variables = {});
// The same, but the program's output can be read from `readFd`.
int qv_spawnReading(const std::vector<std::string>& args, int* readFd, const std::vector<std::string>& variables = {});
// Returns all of that output, closes the pipe and waits for the program's end. Calls goOn after each part, and every 30
// ms while nothing comes; if it returns false, the program is killed. Returns "" unless the exit status was 0.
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
    int clicks = 0; // number of clicks in a row, with the last of these buttons
};

struct QvState {
    float uiScale = 1, pixelsPerPoint = 1; // the interface scale; client pixels for each SDL screen point
    uint32_t wakeEvent = 0, pushedEvent = 0, keyboardEvent = 0; // types of our own SDL events
    std::atomic<bool> wakePending{false};                       // a wake event is in SDL's queue
    std::map<std::wstring, WNDCLASSEXW> classes;
    std::deque<QvWnd> records;    // also those of destroyed windows, so that a stale handle can be tested
    std::mutex winsMx;            // guards `wins`, which only the UI thread changes; it reads `wins` without the lock
    std::vector<QvWnd*> wins;     // live windows, the oldest first
    std::deque<QvWnd*> destroyed; // the windows destroyed last; records of earlier ones are reused
    std::mutex queueMx;
    // Messages and input events, in order. An event is translated into messages only when its turn comes, because an
    // earlier click may still move the focus.
    std::deque<std::variant<MSG, SDL_Event>> queue;
    std::deque<SDL_Event> pushed; // sent with qv_pushEvent(), one for each pushedEvent in SDL's queue; UI thread only
    std::deque<MSG> translated;   // the messages into which the last event was translated; UI thread only
    std::set<QvWnd*> needPresent; // top-level windows that GetDC has been called for since the last frame
    std::map<QvWnd*, LPARAM> reportedSize; // of top-level windows, as in their last WM_SIZE; 0 after minimising
    QvWnd remoteWnd;                       // stands for the main window of a client that already runs
    unsigned long askedAt = 0; // while a second start's request is handled: the X server's time when the user made it
    std::vector<QvTimer> timers;
    std::vector<QvHotKey> hotKeys;
    QvWnd *focus = nullptr, *hover = nullptr, *capture = nullptr, *painting = nullptr; // hover: under the pointer
    // Where the pointer was in a popup that was destroyed under it. Until the pointer moves, SDL still reports this
    // place, but for the window below.
    std::optional<POINT> lostPlace;
    bool mainShownOnce = false;
    HCURSOR cursor = nullptr;
    QvHeld held;                         // when the last translated event happened
    DWORD eventAt = 0;                   // its tick if a key was pressed, or a mouse button pressed or released; else 0
    DWORD inputAt = 0;                   // tick of the input that is being handled now; 0 if it is something else
    std::atomic<uint8_t> keys[256] = {}; // by virtual key: 1 while it is held
    std::atomic<int> talkKey{0};
    std::atomic<bool> inputPaused{false}; // a QvInputPause exists
    // Another program has the keyboard, perhaps only because its menu is open or the screen is locked. Until the
    // keyboard comes back nothing counts as held, and what is still held then has to be pressed again.
    std::atomic<bool> keyboardAway{false};
    std::atomic<uint32_t> staleButtons{0}; // SDL_BUTTON masks of the buttons that have to be pressed again
    std::atomic<DWORD> lastInput{0};       // tick; 0: none yet
    std::atomic<bool> quit{false};
    struct {
        QvWnd* owner = nullptr; // the window that takes no input until the dialog closes
        int pid = 0;            // the process that shows the dialog; 0: the portal does
        DWORD since = 0;
        bool seen = false; // the dialog has appeared on this screen
    } dialog;              // the desktop's dialog that is open or about to open
};
QvState& qvs();
extern char qv_soundQueue[]; // a variable of our environment that we don't pass on to programs
void qv_followScale();       // call when the desktop's scale may have changed
void qv_prepare();           // all that main() does before runProgram()

// --- window.cpp, placement.cpp ----------------------------------------------------------------------------------

inline int qv_nearest(float v) { return int(std::lround(v)); }
inline LPARAM qv_sizeOf(const QvWnd* w) {
    return MAKELPARAM(w->rect.right - w->rect.left, w->rect.bottom - w->rect.top);
}
void qv_setText(QvWnd* w, const wchar_t* text); // sets the window's text and its title bar
void qv_syncFromSdl(QvWnd* w);                  // reads the window's place, size and pixelRatio
POINT qv_screenOrigin(QvWnd* w);                // the screen position of its top-left corner
// If the window's monitor has gone, moves the window to another one, which not every window manager does. Moves it back
// when the monitor returns, unless the user has moved the window since.
void qv_keepInSight(QvWnd* main);
constexpr UINT_PTR QV_SIGHT_TIMER = 0x516E;
// Calls qv_keepInSight after a second, so that the window manager acts first.
inline void qv_placeMayChange(QvWnd* main) { SetTimer(main, QV_SIGHT_TIMER, 1000, nullptr); }
bool qv_isMapped(QvWnd* w); // neither hidden nor minimised, nor on another workspace
QvWnd* qv_mainWindow();     // the window of the class QV_MAIN_CLASS (instance.h), or null
// Shows a popup without giving it the keyboard, as SDL would if no window manager ran at the program's start.
void qv_showPopup(QvWnd* w);
void qv_endSdlWindow(QvWnd* w); // also frees its colormap, which SDL would leave in the X server
// Puts a popup on top; but while another program is in front, just above the popup's owner, so that it doesn't cover
// that program. Window managers don't do this for popups.
void qv_stackPopup(QvWnd* w);

// --- display.cpp ------------------------------------------------------------------------------------------------

unsigned long qv_x11Window(QvWnd* w); // the X server's number of its top-level window, or 0
// Sets the minimum size, at most half of a projector's width and height: desktops move a window to a smaller monitor by
// themselves, where a part would be out of sight. Call it before the window shows, since SDL also raises it.
void qv_limitSize(QvWnd* w);
RECT qv_middleOf(HMONITOR m, LONG w, LONG h); // where such a window is in the middle of the monitor; smaller if need be
bool qv_isInState(QvWnd* w, const char* state); // as the window manager says, such as "_NET_WM_STATE_HIDDEN"
// Brings the newest window that belongs to process `pid` or is a dialog of `over` to the front, and makes it a dialog
// of `over`, so that desktops keep it above. Returns false while there is none.
bool qv_showDialog(QvWnd* over, int pid);

// --- front.cpp --------------------------------------------------------------------------------------------------

void qv_bringForward(QvWnd* w); // gives it the keyboard, too; also if it is minimised or on another workspace
void qv_noteStartup();          // reads what the desktop tells a program that it starts
unsigned long qv_startedAt();   // the X server's time when the user started this program; 0 if unknown
void qv_endStartup();           // tells the desktop that the program has started: until then it shows that
// For how many milliseconds nobody has touched keyboard or mouse, in any program. ~0: unknown, or not GNOME.
unsigned qv_untouchedOnGnome();
// Announces to the desktop that we start a program, and returns environment variables for it. Without them GNOME on
// Wayland leaves the program's window behind ours.
std::vector<std::string> qv_announceStart();

// --- loop.cpp ---------------------------------------------------------------------------------------------------

// Messages of the layer's own. REMOTE_SEND: from another thread; REMOTE_DATA: from a second start of the program.
enum : UINT { QV_REMOTE_SEND = 0xBF00, QV_REMOTE_DATA, QV_SHOW_WORD, QV_DIALOG_ENDED, QV_METHOD_SAID };
void qv_wake(); // makes a waiting loop look at the queue and repaint windows; any thread
void qv_postInput(QvWnd* w, UINT msg, WPARAM wParam, LPARAM lParam); // adds a message to `translated`
void qv_dropMessages(QvWnd* w); // empties the messages to a window; the loop skips empty ones
bool qv_takeEvents();           // moves SDL's events into the queue; true if a window was uncovered
void qv_dropInput();            // drops the presses, characters and wheel turns that are in the queue
// True for such an event, and for the release of a mouse button that isn't in `held`, because its press was dropped.
// The release of a button that is in `held` removes it from there.
bool qv_isNewInput(const SDL_Event& e, uint32_t* held);
void qv_killTimers(QvWnd* w);

// --- typing.cpp -------------------------------------------------------------------------------------------------

bool qv_takesText(const QvWnd* w);               // a text field that is not read-only
void qv_followCaret();                           // tells the input method which field has the caret now
void qv_tellCaret(QvWnd* w, const RECT& caret);  // where the caret is in w: the method shows its suggestions below
bool qv_askMethod(const SDL_KeyboardEvent& key); // true: the method has the key, and its answer calls qv_handleKey
bool qv_awaitsMethod();                          // true while the method has not answered
const std::wstring& qv_word();                   // the method's unfinished word
int qv_lineBelow(size_t at);                     // thickness of the line below a character of that word
size_t qv_caretInWord();                         // the caret shows before this character of it
void qv_endWord(); // the unfinished word becomes text, because of input that the method didn't get

// --- talk.cpp ---------------------------------------------------------------------------------------------------

constexpr UINT_PTR QV_TAP_TIMER = 0xCAFF;              // timer of the window in which the push-to-talk key was pressed
bool qv_talkTypes(const SDL_Keysym& key);              // it is the push-to-talk key, and also types a letter here
void qv_notePress(const SDL_Keysym& key, bool repeat); // call for each key, also one that the input method uses
void qv_noteRelease(const SDL_Keysym& key);
void qv_heldToTalk(); // the push-to-talk key is held, so it talks and types no letter

// --- touch.cpp --------------------------------------------------------------------------------------------------

bool qv_followFinger(const SDL_Event& e); // true for an event of a finger, which is replaced by mouse events

// --- input.cpp, keys.cpp, xevents.cpp ---------------------------------------------------------------------------

void qv_translate(const SDL_Event& e); // into messages, which are added to `translated`
void qv_handleKey(const SDL_KeyboardEvent& e, bool keptByMethod);
int qv_keyOf(const SDL_Keysym& key); // the virtual key, the same for the left and the right one
bool qv_isModifier(const SDL_Keysym& key);
bool qv_isShortcut(const SDL_Keysym& key);
int qv_virtualKey(SDL_Keycode symbol, SDL_Scancode place); // 0 if there is none
QvHotKey* qv_hotKeyFor(int vk, uint16_t mods);

// What the X server says about a key is stored in SDL_Keysym::unused: these flags, the key's code and the state.
constexpr Uint32 QV_TYPES_SLASH = 1, QV_TYPES_BY_ALTGR = 2, QV_NEW_PRESS = 4, QV_PRESSED_ELSEWHERE = 8, QV_TYPES = 16;
inline Uint32 qv_codeOf(const SDL_Keysym& key) { return key.unused >> 8 & 0xFF; } // 0: unknown
inline Uint32 qv_stateOf(const SDL_Keysym& key) { return key.unused >> 16; }
uint32_t qv_symbolOf(const SDL_Keysym& key); // the X11 keysym that it types
constexpr Uint32 QV_NO_KEY = ~0u;            // windowID of a typed text that belongs to no key event
int qv_filterEvent(void*, SDL_Event* e);     // called by SDL for each event; 0 drops it
// Sends an event of ours through SDL's queue, unchanged also where SDL 2 is a layer over SDL 3. UI thread only.
void qv_pushEvent(const SDL_Event& e);
void qv_keyboardMoved(bool here); // another program has taken the keyboard, or returned it
// Lets a drag leave the window. SDL lets go of the mouse when the window gets the keyboard, which a press in a window
// behind another one brings it. Called after a press, and when the window has the keyboard.
void qv_keepDrag(QvWnd* w);

// Exists while the UI thread waits for a window of another program. Nothing counts as held meanwhile, because nobody
// would notice a release: with push to talk, a whole room would go on listening.
struct QvInputPause {
    QvInputPause();
    ~QvInputPause();
    QvInputPause(const QvInputPause&) = delete;
};

// --- paint.cpp --------------------------------------------------------------------------------------------------

void qv_paintNow(QvWnd* top);
void qv_present(QvWnd* top);
void qv_releaseSurfaces(QvWnd* top);
void qv_childMoved(QvWnd* top);             // a child has moved, come or gone: repaints all, unless that is happening
cairo_surface_t* qv_newFrame(int w, int h); // ARGB32, transparent. Any thread
void qv_dropSpareSheets();                  // frees memory that is kept for further frames; any thread

// --- instance.cpp -----------------------------------------------------------------------------------------------

void qv_ipcListen(QvWnd* main);                 // call when the main window is made
void qv_ipcStop(QvWnd* w);                      // call when a window ends; does nothing for others than the main window
bool qv_ipcSend(const std::string& text);       // to the client that already runs; false if there is none
void qv_ipcHear(QvWnd* main, std::string text); // handles what a second start has sent; UI thread

// The calling thread's own T, destroyed with it. The UI thread's never is, since globals may need it at exit.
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
// Copies all of one surface onto another, with its top-left corner at (x, y).
void qv_copyPixels(cairo_surface_t* to, cairo_surface_t* from, int x = 0, int y = 0);

// --- fonts.cpp, text.cpp, glyphs.cpp ----------------------------------------------------------------------------

PangoContext* qv_fontContext(); // the calling thread's own, with a font map of its own
namespace qv {
PangoLayout* layoutFor(cairo_t*, Font* f); // the calling thread's one layout, reset
}
// Replaces control characters, and in a single line also line breaks; the number of characters stays the same.
std::wstring qv_cleanText(const wchar_t* text, size_t count, bool singleLine);

// A laid-out text as pixels, where (0, 0) is the layout's top-left corner.
struct QvTextPicture {
    QvTextPicture() = default;
    QvTextPicture(const QvTextPicture&) = delete;
    QvTextPicture& operator=(const QvTextPicture&) = delete;
    ~QvTextPicture();
    void make(PangoLayout* layout, bool underline, const RECT* limit = nullptr, // leaves out what is outside the limit
              const qv::Font* even = nullptr);              // makes all lines exactly as high as this font
    void draw(cairo_t* cr, int x, int y, COLORREF c) const; // only if qv_wholePixels(cr)
    cairo_surface_t *mask = nullptr, *colours = nullptr;    // mask: the letters' shapes; colours: emoji
    RECT r;                                                 // their place, relative to the layout
};
bool qv_wholePixels(cairo_t* cr); // true if the transform only moves by whole pixels

// Draws a layout with its top-left corner at (x, y). Use this or QvTextPicture for all text: pango's own drawing puts
// each glyph on a whole pixel, so that letters are spaced unevenly.
void qv_showLayout(cairo_t* cr, PangoLayout* layout, double x, double y, COLORREF c, bool underline = false,
                   const qv::Font* even = nullptr);

// --- shapes.cpp -------------------------------------------------------------------------------------------------

// Fills a path with a brush, or strokes it with a pen, through a kept mask; changes the context's source and transform.
// Returns false if it has drawn nothing: then draw directly.
bool qv_drawShape(cairo_t* cr, const Gdiplus::GraphicsPath& path, const Gdiplus::Brush* brush, const Gdiplus::Pen* pen);

// --- scaling.cpp ------------------------------------------------------------------------------------------------

// A part of a picture in another size, kept for the next frame; the caller releases it. Null: draw it directly.
cairo_surface_t* qv_scaledPicture(const Gdiplus::Image& image, double x, double y, double w, double h, int toW,
                                  int toH);

// --- image.cpp, codecs.cpp, jpeg.cpp ----------------------------------------------------------------------------

// Decodes a whole file into a new image. Returns false if that fails; then the image has no surface.
bool decodeInto(Gdiplus::Image* image, const std::string& bytes);
cairo_surface_t* qv_newPicture(int w, int h); // ARGB32, transparent; null if cairo can't make it
