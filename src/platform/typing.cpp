// The unfinished word and the keys of the user's input method, which makes characters out of several keys, as for
// Korean. While a text field has the caret, the method gets each key first; but not in a password field, nor keys that
// are meant for no field. Accents are not its work: xevents.cpp puts them on their letters.
#include <X11/Xlib.h>

#include "platform/caret.h"
#include "platform/edit_internal.h"
#include "platform/inputmethod.h"

bool qv_takesText(const QvWnd* w) { return w && w->edit && !w->edit->readOnly; }

static int g_round = 0;          // how often the method has begun again; what it says about earlier words is ignored
static bool g_hasMethod = false; // the user runs an input method
static bool g_hangs = false;     // the method didn't answer in time, and gets no keys until it does
static QvWnd* g_field = nullptr; // the field whose keys the method gets
static std::optional<SDL_KeyboardEvent> g_pendingPress; // the press that the method looks at; all later input waits
static bool g_handedBack = false; // the method has handed that press back, so the client handles it

// ---- the unfinished word ----

// The word is in the field from its first letter on, and changes there. So a click, a key or sending the message finds
// all of it, whatever the method would do with it.
static std::wstring g_word;
static std::string g_lines;      // thickness of the line below each character
static size_t g_caret = 0;       // the method's caret is before this character
static std::wstring g_wordInBox; // the part of it that is in a box which the client draws itself

const std::wstring& qv_word() { return g_word; }
int qv_lineBelow(size_t at) { return at < g_lines.size() ? g_lines[at] : 1; }
size_t qv_caretInWord() { return g_caret; }

static void restartMethod(QvWnd* field) {
    if (qv_alive(g_field) && g_field->edit) g_field->edit->word.clear(); // the unfinished word becomes text
    g_wordInBox.clear();
    g_field = field;
    qv_beginMethod(++g_round, field);
}

void qv_endWord() {
    if (!g_wordInBox.empty() || (qv_alive(g_field) && g_field->edit && !g_field->edit->word.empty()))
        restartMethod(g_field);
}

static void write(const std::wstring& text) {
    QvWnd* w = g_field->edit ? g_field : GetFocus(); // a drawn box gets its characters from the focused window
    for (wchar_t c : text)
        if (w) qv_postInput(w, WM_CHAR, c, 1);
}

static void showWord(const std::wstring& word, const std::string& lines = {}, size_t caret = 0) {
    g_word = word;
    g_lines = lines;
    g_caret = caret;
    if (g_field->edit) return qv_postInput(g_field, QV_SHOW_WORD, 0, 0);
    write(std::wstring(g_wordInBox.size(), L'\b') + word); // deletes the word as it was before
    g_wordInBox = word;
}

// ---- the method follows the caret ----

HWND (*qv_drawnBox)() = [] { return HWND(nullptr); };
bool (*qv_ignoresKey)() = [] { return false; };
static std::tuple<int, int, int> g_place; // the caret's place, as last told to the method

static QvWnd* fieldWithCaret() {
    QvWnd* w = GetFocus();
    // Not keyboardAway: that is also set while the desktop takes the keyboard for a moment to check a key.
    if (!SDL_GetKeyboardFocus()) return nullptr;
    if (QvWnd* box = qv_drawnBox()) return box;
    return qv_takesText(w) && !(w->style & ES_PASSWORD) ? w : nullptr;
}

void qv_followCaret() {
    QvWnd* const field = fieldWithCaret();
    if (field) qv_startMethod();
    if (field != g_field) restartMethod(field);
}

void qv_tellCaret(QvWnd* w, const RECT& caret) {
    if (w != g_field) return;
    POINT p = {caret.left, caret.top};
    ClientToScreen(w, &p);
    const auto place = [](LONG pixels) { return int(float(pixels) / qvs().pixelsPerPoint); };
    const std::tuple now(place(p.x), place(p.y), place(caret.bottom - caret.top));
    if (std::exchange(g_place, now) != now) std::apply(qv_placeMethod, now);
}

void qv_tellDrawnCaret(const RECT& caret) {
    if (qv_alive(g_field) && !g_field->edit) qv_tellCaret(g_field, caret);
}

// ---- its keys ----

bool qv_askMethod(const SDL_KeyboardEvent& e) {
    qv_followCaret();
    const int vk = qv_keyOf(e.keysym);
    const bool talks = vk && vk == qvs().talkKey && qvs().keys[vk]; // its repeats write no letters
    if (!g_hasMethod || g_hangs || !g_field || talks || !qv_codeOf(e.keysym)) return false;
    const bool down = e.type == SDL_KEYDOWN;
    if (down && qv_ignoresKey()) return false; // otherwise its word would appear in the wrong field
    if (down) g_pendingPress = e;
    g_handedBack = false;
    // The method wants the kernel's code of the key, which is 8 less than the X server's.
    qv_sendToMethod({qv_symbolOf(e.keysym), qv_codeOf(e.keysym) - 8, qv_stateOf(e.keysym), down});
    return down; // the method also hears of a release, but that doesn't wait for it
}

bool qv_awaitsMethod() { return g_pendingPress.has_value(); }

static void hearAnswer(const QvSaid& said) {
    if (said.late) {
        g_hangs = true;
        restartMethod(g_field); // once the method has done that, it gets keys again
    }
    if (!g_pendingPress) return;
    const SDL_KeyboardEvent key = *std::exchange(g_pendingPress, {});
    qv_handleKey(key, said.kept && !g_handedBack);
}

// Handles a key that the method presses itself, or hands back.
static void hearKey(const QvMethodKey& key) {
    if (g_pendingPress && key.code + 8 == qv_codeOf(g_pendingPress->keysym)) { // 8: see qv_askMethod
        g_handedBack |= key.down;
        return;
    }
    const char* name = XKeysymToString(key.symbol);
    SDL_KeyboardEvent e = {};
    e.type = key.down ? SDL_KEYDOWN : SDL_KEYUP;
    e.windowID = GetFocus() ? qv_top(GetFocus())->sdlId : 0;
    e.keysym.sym = SDL_GetKeyFromName(name ? name : "");
    qv_handleKey(e, false);
}

void qv_hearMethod(const QvSaid& said) {
    if (said.what == QvSaid::answer) return hearAnswer(said);
    if (said.what == QvSaid::came || said.what == QvSaid::went) {
        g_hasMethod = said.what == QvSaid::came;
        g_hangs = false;
        g_place = {}; // so that a new method is told the place
        return restartMethod(g_field);
    }
    if (said.round != g_round || !qv_alive(g_field)) return;
    switch (said.what) {
    case QvSaid::began: g_hangs = false; break;
    case QvSaid::word: showWord(qv::wide(said.utf8), said.lines, said.caret); break;
    case QvSaid::text: // replaces the unfinished word
        showWord(L"");
        write(qv::wide(said.utf8));
        break;
    default: hearKey(said.pressed);
    }
}
