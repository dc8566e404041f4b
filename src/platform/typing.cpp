// Where characters come from. The user's input method makes them out of several keys, as for Korean; it is asked only
// while a text field has the caret. Passwords, and keys that are meant for no field, go past it. Accents are not its
// work: the X library puts them on their letters.
#include <SDL_syswm.h>
#include <X11/Xlib.h>

#include "platform/edit_internal.h"

static bool g_past = false;     // the method is not asked
static XIC g_reading = nullptr; // what a key types by itself
static std::string g_typed;     // by a press that is not reported yet

bool qv_takesText(const QvWnd* w) { return w && w->edit && !w->edit->readOnly; }

// ---- the word that is not finished ----

// It stands in the field from its first letter on, and changes there. So a click, a key or a message that is sent finds
// it whole, whatever the method would do with it.
static std::wstring g_word;  // as the method last told it
static std::wstring g_ended; // as it was when we ended it
static bool g_late = false;  // since then no key has gone to the method: what it says is about that word

bool qv_isLate() { return g_late; }

void qv_noteWord(const SDL_TextEditingEvent& part) { // long ones come in parts
    if (part.start <= 0) g_word.clear();
    g_word += qv::wide(part.text);
}

const std::wstring& qv_word() { return g_word; }

static void end(QvWnd* field) {
    if (!qv_alive(field) || !field->edit || field->edit->word.empty()) return;
    g_ended = std::exchange(field->edit->word, {});
    qvs().beginsAnew = g_late = true;
}

void qv_endWord() {
    g_ended.clear();
    end(GetFocus());
}

bool qv_endedBefore(const char* text) {
    const bool late = !g_ended.empty() && g_ended == qv::wide(text);
    if (late) g_ended.clear();
    return late;
}

// ---- with the method, and past it ----

// Reads keys without the method; the desktop library writes nothing then.
void qv_openReading(QvWnd* w) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (g_reading || !SDL_GetWindowWMInfo(w->sdlWindow, &info)) return;
    constexpr const char* ACCENTS = "XCOMPOSEFILE"; // the desktop library has read them already
    const char* given = getenv(ACCENTS);
    const std::string rules = given ? given : "";
    setenv(ACCENTS, "/dev/null", 1);
    XSetLocaleModifiers("@im=none");
    if (const XIM keys = XOpenIM(info.info.x11.display, nullptr, nullptr, nullptr))
        g_reading = XCreateIC(keys, XNInputStyle, XIMPreeditNothing | XIMStatusNothing, XNClientWindow,
                              info.info.x11.window, nullptr);
    XSetLocaleModifiers(""); // the user's own again; what stood there before may be nothing at all
    given ? setenv(ACCENTS, rules.c_str(), 1) : unsetenv(ACCENTS);
}

void qv_followCaret() {
    static QvWnd* before = nullptr;
    const bool talks = qvs().talkKey && qvs().keys[qvs().talkKey]; // its repeats are no letters for the method
    const bool writes = qv_takesText(GetFocus()) && !(GetFocus()->style & ES_PASSWORD) && !talks;
    QvWnd* const field = writes ? GetFocus() : nullptr;
    if (field != before) end(before);
    if (!std::exchange(qvs().beginsAnew, false) && field == before) return;
    before = field;
    g_past = !field;
    SDL_StopTextInput(); // what was begun in another field does not go on here
    SDL_StartTextInput();
}

// ---- in the filter of events ----

static void send(const std::string& text) {
    SDL_Event e = {};
    e.type = qvs().textEvent;
    text.copy(e.text.text, sizeof e.text.text - 1);
    SDL_PeepEvents(&e, 1, SDL_ADDEVENT, 0, 0);
}

void qv_readKey(const SDL_Event& told) {
    XEvent x = told.syswm.msg->msg.x11.event;
    if (!g_typed.empty()) send(std::exchange(g_typed, {})); // by a key that the desktop library does not know
    if (x.type != KeyPress && x.type != KeyRelease) return;
    // The desktop library asks the method only while its text events are on. Without them it writes nothing, and it
    // alone knows which letter an accent has made of two keys; that comes with no key at all.
    const bool asks = !g_past || !x.xkey.keycode;
    if (g_past) SDL_EventState(SDL_TEXTINPUT, asks ? SDL_ENABLE : SDL_DISABLE);
    if (x.type != KeyPress) return;
    if (asks) g_late = false;
    if (asks || !g_reading) return;
    char text[sizeof(SDL_TextInputEvent::text)];
    KeySym symbol;
    Status status;
    const int length = Xutf8LookupString(g_reading, &x.xkey, text, sizeof text - 1, &symbol, &status);
    const bool any = status == XLookupChars || status == XLookupBoth;
    if (any && length && uint8_t(*text) >= ' ' && *text != 127) g_typed.assign(text, size_t(length));
}

bool qv_sendTyped(const SDL_Event& key) {
    if (g_typed.empty()) return false;
    SDL_PeepEvents(const_cast<SDL_Event*>(&key), 1, SDL_ADDEVENT, 0, 0);
    send(std::exchange(g_typed, {}));
    return true;
}
