// Input methods that only speak X's own protocol, such as uim. The X library may wait for a method as long as it likes,
// and for ever if one ends at the wrong time. So all of this runs on a thread of its own (inputmethod.cpp). If that
// hangs, another one takes over; so each thread has its own connection.
#include <X11/Xutil.h>
#include <glib-unix.h>
#include <poll.h>

#include <clocale>
#include <set>

#include "platform/inputmethod.h"
#include "platform/internal.h"

static thread_local Display* g_display = nullptr;
static thread_local XIM g_method = nullptr;
static thread_local XIC g_input = nullptr;
static thread_local Atom g_running = 0;  // the root window's property that lists the running methods
static thread_local Window g_window = 0; // never shown; the method needs a window to belong to

// ---- the unfinished word ----

struct XWord {
    std::wstring text;
    size_t caret = 0; // the number of characters before it
    bool operator==(const XWord&) const = default;
};
static thread_local XWord g_word, g_told; // g_told: as last reported to the UI thread

static void tellWord() {
    if (std::exchange(g_told, g_word) == g_word) return;
    qv_postSaid({.what = QvSaid::word, .utf8 = qv::utf8(g_word.text), .caret = g_word.caret});
}

static void drawWord(XIC, XPointer, XPointer given) {
    const auto& change = *reinterpret_cast<XIMPreeditDrawCallbackStruct*>(given);
    const size_t first = std::min(size_t(std::max(change.chg_first, 0)), g_word.text.size());
    std::wstring added;
    if (const XIMText* text = change.text; text && text->string.multi_byte)
        added = text->encoding_is_wchar ? text->string.wide_char : qv::wide(text->string.multi_byte);
    g_word.text.replace(first, size_t(std::max(change.chg_length, 0)), added);
    g_word.caret = size_t(std::max(change.caret, 0));
}

static int beginWord(XIC, XPointer, XPointer) { return -1; } // of any length
static void endWord(XIC, XPointer, XPointer) { g_word = {}; }
static void moveInWord(XIC, XPointer, XPointer given) {
    const auto& move = *reinterpret_cast<XIMPreeditCaretCallbackStruct*>(given);
    if (move.direction == XIMAbsolutePosition) g_word.caret = size_t(std::max(move.position, 0));
}

// ---- connecting to the method ----

// Sets the user's locale while this exists: the X library reads the user's language from it, and some methods speak no
// other. Elsewhere the client has none, so that upper and lower case are the same everywhere.
struct UsersLocale {
    UsersLocale() { setlocale(LC_CTYPE, ""); }
    ~UsersLocale() { setlocale(LC_CTYPE, "C.UTF-8"); }
    UsersLocale(const UsersLocale&) = delete;
};

static void open() {
    if (g_input) return;
    const UsersLocale locale;
    g_method = XOpenIM(g_display, nullptr, nullptr, nullptr);
    if (!g_method) return;
    XIMCallback gone = {nullptr, [](XIM, XPointer, XPointer) {
                            g_input = nullptr; // the X library has freed it
                            qv_haveXMethod(false);
                        }};
    XSetIMValues(g_method, XNDestroyCallback, &gone, nullptr);
    XIMCallback begin = {nullptr, XIMProc(reinterpret_cast<void (*)()>(beginWord))}, end = {nullptr, XIMProc(endWord)},
                draw = {nullptr, XIMProc(drawWord)}, move = {nullptr, XIMProc(moveInWord)};
    void* word = XVaCreateNestedList(0, XNPreeditStartCallback, &begin, XNPreeditDoneCallback, &end,
                                     XNPreeditDrawCallback, &draw, XNPreeditCaretCallback, &move, nullptr);
    // Best is a method that lets us draw the unfinished word. Others show it themselves, or not at all.
    for (const XIMStyle style : {XIMPreeditCallbacks | XIMStatusNothing, XIMPreeditNothing | XIMStatusNothing})
        if (!g_input)
            g_input = XCreateIC(g_method, XNInputStyle, style, XNClientWindow, g_window, XNFocusWindow, g_window,
                                style & XIMPreeditCallbacks ? XNPreeditAttributes : nullptr, word, nullptr);
    XFree(word);
    if (g_input) qv_haveXMethod(true);
}

bool qv_wantsXMethod() {
    const char* given = getenv("XMODIFIERS");
    const std::string name = given ? given : "", key = "@im=";
    if (name.find(key) == name.npos || name.ends_with(key)) return false;
    for (const char* other : {"ibus", "fcitx", "none", "local"}) // they speak ibus's protocol, or are no methods
        if (name.find(key + other) != name.npos) return false;
    return true;
}

// ---- its keys ----

static std::string textOf(XKeyEvent& e) {
    std::string text(64, 0);
    KeySym symbol;
    Status status = 0;
    int length = Xutf8LookupString(g_input, &e, text.data(), int(text.size()), &symbol, &status);
    if (status == XBufferOverflow) {
        text.resize(size_t(length));
        length = Xutf8LookupString(g_input, &e, text.data(), int(text.size()), &symbol, &status);
    }
    text.resize(status == XLookupChars || status == XLookupBoth ? size_t(length) : 0);
    return text;
}

constexpr unsigned NO_KEY = 8; // a code that no keyboard has

// Reads all events. Returns the codes of the keys that the method has handed back. The X library returns the last part
// of a text first. The text replaces the unfinished word, so it is passed on before the next word.
static std::set<unsigned> hear() {
    std::set<unsigned> back;
    std::string text;
    while (XPending(g_display)) {
        XEvent e;
        XNextEvent(g_display, &e);
        if (e.type == PropertyNotify && e.xproperty.atom == g_running) open();
        if (XFilterEvent(&e, None) || e.type != KeyPress || !g_input) continue;
        if (e.xkey.keycode) back.insert(e.xkey.keycode);
        else text.insert(0, textOf(e.xkey)); // no key: a part of a finished text
    }
    if (!text.empty()) qv_postSaid({.what = QvSaid::text, .utf8 = text});
    if (!text.empty()) g_told = {};
    tellWord();
    return back;
}

// At a log-in the method may start after us, and it may be restarted later.
void qv_findXMethod(GMainContext* thread) {
    const UsersLocale locale;
    g_display = XOpenDisplay(nullptr);
    if (!g_display || !XSetLocaleModifiers("")) return;
    g_window = XCreateSimpleWindow(g_display, DefaultRootWindow(g_display), 0, 0, 1, 1, 0, 0, 0);
    g_running = XInternAtom(g_display, "XIM_SERVERS", False);
    XSelectInput(g_display, DefaultRootWindow(g_display), PropertyChangeMask);
    open();
    GSource* source = g_unix_fd_source_new(ConnectionNumber(g_display), G_IO_IN);
    const GUnixFDSourceFunc unasked = [](gint, GIOCondition, gpointer) -> gboolean { // as after a click on a suggestion
        hear();
        return G_SOURCE_CONTINUE;
    };
    g_source_set_callback(source, G_SOURCE_FUNC(unasked), nullptr, nullptr);
    g_source_attach(source, thread);
    hear(); // the X library may have read more than it needed
}

static bool filtered(unsigned code, unsigned state) { // true: the method has the key, but may hand it back later
    XEvent e = {};
    e.xkey = {.type = KeyPress, .display = g_display, .window = g_window, .root = DefaultRootWindow(g_display)};
    e.xkey.state = state;
    e.xkey.keycode = code;
    e.xkey.same_screen = True;
    return XFilterEvent(&e, None);
}

// If uim gets another key while it is still reporting a word, it and the X library can wait for each other for ever. So
// this reads everything first: that a word begins, then the word.
static void readOut() {
    for (int i = 0; i < 2 && g_input; i++) XSetICValues(g_input, XNFocusWindow, g_window, nullptr); // waits for "done"
}

// Some methods answer immediately, others later; but what they make of a key always comes before they hand back the
// next one. So a second key, which no keyboard has, shows when the first one is done.
bool qv_pressForXMethod(const QvMethodKey& key) {
    constexpr int SILENCE_MS = 50;      // after that, the method has used the second key, too
    const unsigned code = key.code + 8; // the X server's numbers are 8 higher than the kernel's
    if (!g_input || !filtered(code, key.state)) return false;
    std::set<unsigned> back = hear(); // not after readOut(): new X libraries would then send the method its own text
    readOut();
    back.merge(hear());
    if (back.count(code) || !g_input || !filtered(NO_KEY, 0)) return !back.count(code);
    pollfd connection = {ConnectionNumber(g_display), POLLIN, 0};
    do back.merge(hear());
    while (!back.count(NO_KEY) && poll(&connection, 1, SILENCE_MS) > 0);
    return !back.count(code);
}

void qv_beginXMethod(bool reads) {
    if (!g_input) return;
    if (char* rest = Xutf8ResetIC(g_input)) XFree(rest);
    g_word = g_told = {};
    if (reads) XSetICFocus(g_input);
    else XUnsetICFocus(g_input);
    XFlush(g_display);
}

void qv_placeXMethod(int x, int y) {
    if (!g_input) return;
    XPoint spot = {short(x), short(y)};
    void* place = XVaCreateNestedList(0, XNSpotLocation, &spot, nullptr);
    XSetICValues(g_input, XNPreeditAttributes, place, nullptr);
    XFree(place);
    XFlush(g_display);
}
