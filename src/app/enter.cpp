// Ignores keys that the user can't mean, because something else has got the keyboard since the finger began to move.
//
// Enter and Esc act once for each press. Often they put something else under the same key: a dialog closes, and the
// composer with half a message has the keyboard again. A held key that repeats, or a finger that bounces, would send
// it.
//
// And text goes where the user has begun to type it, or nowhere. If an answer closes a form while the user is typing in
// it, the user notices that only some words later.
#include "app/shell.h"

#include <ranges>

#include "messages/composer/send.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "plugins/canvas/codebox.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "ui/control.h"
#include "ui/press.h"
#include "ui/ui.h"
#include "ui/writing.h"

// ---- what receives the next key ----

static bool isField(HWND control) {
    return control && (control == g_plCodeWnd ||
                       std::ranges::any_of(g_f, [control](const EditSlot& f) { return f.hwnd == control; }));
}

Listener listener() {
    constexpr int ALL = OV_MENU | OV_PICKER;
    for (const Overlay* popup : g_overlays | std::views::reverse)
        if (popup->kind & ALL || (popup->kind & OV_CARD && popup->takesText)) return {.popup = popup};
    const bool dialog = g_mo.kind != Mo::None;
    const bool moves = g_focusField >= 0 && !(dialog && g_focusField == FIELD_COMPOSER); // the composer has to wait
    const HWND field = moves ? g_f[g_focusField].hwnd : GetFocus();
    if (dialog) return {.field = field, .dialog = g_mo.id, .thing = g_mo.roleSel};
    return {.field = field, .channel = lastingId(g_selChan), .thing = g_editing};
}

// ---- Enter and Esc ----

// The last press of Enter or Esc that was not ignored.
static struct {
    int vk = 0; // 0 once another key or the mouse has been pressed
    unsigned at = 0;
    Listener to;
    std::wstring text; // of the field, before that press
} g_first;

static std::wstring letters(std::wstring text) {
    std::erase_if(text, iswspace); // the code box indents new lines
    return text;
}

// True if the held key is an Enter that only breaks lines in its field. The first one may have replaced selected text.
static bool breaksLines() {
    if (g_first.vk != VK_RETURN || !isField(g_first.to.field) || g_first.to != listener()) return false;
    const std::wstring now = controlText(g_first.to.field);
    const std::wstring before = letters(g_first.text), rest = letters(now);
    const auto head = std::mismatch(rest.begin(), rest.end(), before.begin(), before.end()).first - rest.begin();
    const auto tail = std::mismatch(rest.rbegin(), rest.rend(), before.rbegin(), before.rend()).first - rest.rbegin();
    return now != g_first.text && now.find(L'\r') != std::wstring::npos && size_t(head + tail) >= rest.size();
}

unsigned g_keyboardMovedAt = 0;
static unsigned g_keys = 0, g_keysThen = 0; // number of keys pressed so far, and when the keyboard moved last

constexpr int BOUNCES = 450; // ms in which a finger may bounce, and in which nobody has noticed a change

static bool isStray(int vk, bool held, unsigned at) {
    if (held) return !breaksLines();
    const Listener here = listener();
    const bool sameField = vk == VK_RETURN && isField(here.field) && here == g_first.to && !refusedSince(g_first.at);
    if (vk == g_first.vk && int(at - g_first.at) < BOUNCES && !sameField) return true;
    if (vk == VK_RETURN && g_keysThen == g_keys && int(at - g_keyboardMovedAt) < BOUNCES) return true;
    g_first = {vk, at, here, isField(here.field) ? controlText(here.field) : L""};
    return false;
}

// ---- typing on after the keyboard has moved ----

static bool g_expected = true; // the user was waiting for the last move of the keyboard
static bool g_deaf = false;    // keys do nothing until the user pauses or clicks

static bool typesOn(unsigned at) {
    constexpr int PAUSE = 1000; // ms
    return g_deaf && int(at - g_wroteAt) < PAUSE;
}

void keyboardMoved(bool expected) {
    g_keyboardMovedAt = GetTickCount();
    g_keysThen = g_keys;
    g_expected = expected && !typesOn(g_keyboardMovedAt);
}

// True if the key is meant for what had the keyboard before.
static bool isStranded(unsigned at) {
    constexpr int UNSEEN = 1500; // ms
    const bool looksUp = g_expected || int(g_pressedAt - g_keyboardMovedAt) > 0;
    g_deaf = !looksUp && (int(at - g_keyboardMovedAt) < UNSEEN || typesOn(at));
    return g_deaf;
}

static unsigned g_calledAt = 0;

void calledByLink() {
    g_calledAt = GetTickCount();
    keyboardMoved(false);
}

void broughtToFront() {
    constexpr int COMES = 5000; // ms within which desktops bring it to the front
    if (g_calledAt && int(GetTickCount() - g_calledAt) < COMES) keyboardMoved(false), windowCame();
    g_calledAt = 0;
}

// ---- all keys ----

bool strayKey(const MSG& m) {
    constexpr LPARAM REPEATED = 0x40000000;
    static bool stray = false; // the last key was ignored: so is the character that it types
    switch (m.message) {
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: {
        const int vk = int(m.wParam);
        if (vk == VK_SHIFT || vk == VK_CONTROL || vk == VK_MENU) return false;
        const bool menu = std::ranges::any_of(g_overlays, [](const Overlay* o) { return o->kind & OV_MENU; });
        if (vk == VK_SPACE && menu && m.lParam & REPEATED) return true; // it would switch the row on and off
        const bool once = vk == VK_RETURN || vk == VK_ESCAPE;
        stray = isStranded(m.time) || (once && isStray(vk, m.lParam & REPEATED, m.time));
        g_keys += !once;
        if (!once) g_first.vk = 0;
        return stray;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
        if (isField(m.hwnd)) g_pressedAt = m.time; // the other presses are noted by ui/press
        g_first.vk = 0;
        break;
    case WM_CHAR:
        if (m.wParam > L' ') g_first.vk = 0; // on a French keyboard ":" comes without its key
        if (!isStranded(m.time)) return stray && (m.wParam == L'\r' || m.wParam == VK_ESCAPE);
        // Esc, Enter and Tab don't count as typing on: the user presses them for what is visible.
        if (m.wParam >= L' ' || m.wParam == VK_BACK) g_wroteAt = m.time;
        return true;
    }
    return false;
}
