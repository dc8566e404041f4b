// Keys that are nobody's: what stands under a key may have changed since the hand was on its way.
//
// Enter and Esc act once for each press. Much of what they do puts something else under the same key: a dialog ends and
// the composer has the keyboard again, with half a message in it. What a held key repeats, or a finger that bounces
// presses again, would act on that.
//
// And what is typed goes where it was begun, or nowhere. When an answer closes a form in which somebody is typing on,
// he sees it only some words later.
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

// ---- where the next key goes ----

static bool isField(HWND control) {
    return control && (control == g_plCodeWnd ||
                       std::ranges::any_of(g_f, [control](const EditSlot& f) { return f.hwnd == control; }));
}

Listener listener() {
    constexpr int ALL = OV_MENU | OV_PICKER;
    for (const Overlay* popup : g_overlays | std::views::reverse)
        if (popup->kind & ALL || (popup->kind & OV_CARD && popup->takesText)) return {.popup = popup};
    const bool dialog = g_mo.kind != Mo::None; // under which the composer waits
    const bool moves = g_focusField >= 0 && !(dialog && g_focusField == FIELD_COMPOSER);
    const HWND field = moves ? g_f[g_focusField].hwnd : GetFocus();
    if (dialog) return {.field = field, .dialog = g_mo.id, .thing = g_mo.roleSel};
    return {.field = field, .channel = lastingId(g_selChan), .thing = g_editing};
}

// ---- Enter and Esc ----

// The last press that acted.
static struct {
    int vk = 0; // 0 once another key or the mouse has been pressed
    unsigned at = 0;
    Listener to;
    std::wstring text; // of the field, before
} g_first;

static std::wstring letters(std::wstring text) {
    std::erase_if(text, iswspace); // the code box indents the new line
    return text;
}

// The held key breaks lines, perhaps in place of what was selected.
static bool breaksLines() {
    if (g_first.vk != VK_RETURN || !isField(g_first.to.field) || g_first.to != listener()) return false;
    const std::wstring now = controlText(g_first.to.field);
    const std::wstring before = letters(g_first.text), rest = letters(now);
    const auto head = std::mismatch(rest.begin(), rest.end(), before.begin(), before.end()).first - rest.begin();
    const auto tail = std::mismatch(rest.rbegin(), rest.rend(), before.rbegin(), before.rend()).first - rest.rbegin();
    return now != g_first.text && now.find(L'\r') != std::wstring::npos && size_t(head + tail) >= rest.size();
}

unsigned g_keyboardMovedAt = 0;
static unsigned g_keys = 0, g_keysThen = 0; // pressed so far, and until the keyboard moved

constexpr int BOUNCES = 450; // ms in which a finger does, and nobody has seen what is new

static bool isStray(int vk, bool held, unsigned at) {
    if (held) return !breaksLines();
    const Listener here = listener();
    const bool sameField = vk == VK_RETURN && isField(here.field) && here == g_first.to && !refusedSince(g_first.at);
    if (vk == g_first.vk && int(at - g_first.at) < BOUNCES && !sameField) return true;
    if (vk == VK_RETURN && g_keysThen == g_keys && int(at - g_keyboardMovedAt) < BOUNCES) return true;
    g_first = {vk, at, here, isField(here.field) ? controlText(here.field) : L""};
    return false;
}

// ---- who types on ----

static bool g_expected = true; // the last move
static bool g_deaf = false;    // until he pauses, or presses what he sees

static bool typesOn(unsigned at) {
    constexpr int PAUSE = 1000; // ms
    return g_deaf && int(at - g_wroteAt) < PAUSE;
}

void keyboardMoved(bool expected) {
    g_keyboardMovedAt = GetTickCount();
    g_keysThen = g_keys;
    g_expected = expected && !typesOn(g_keyboardMovedAt);
}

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
    constexpr int COMES = 5000; // ms in which desktops do it
    if (g_calledAt && int(GetTickCount() - g_calledAt) < COMES) keyboardMoved(false), windowCame();
    g_calledAt = 0;
}

// ---- all keys ----

bool strayKey(const MSG& m) {
    constexpr LPARAM REPEATED = 0x40000000;
    static bool stray = false; // what the key types goes the same way
    switch (m.message) {
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: {
        const int vk = int(m.wParam);
        if (vk == VK_SHIFT || vk == VK_CONTROL || vk == VK_MENU) return false;
        const bool menu = std::ranges::any_of(g_overlays, [](const Overlay* o) { return o->kind & OV_MENU; });
        if (vk == VK_SPACE && menu && m.lParam & REPEATED) return true; // it would turn the row on and off
        const bool once = vk == VK_RETURN || vk == VK_ESCAPE;
        stray = isStranded(m.time) || (once && isStray(vk, m.lParam & REPEATED, m.time));
        g_keys += !once;
        if (!once) g_first.vk = 0;
        return stray;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
        if (isField(m.hwnd)) g_pressedAt = m.time; // the others are told in ui/press
        g_first.vk = 0;
        break;
    case WM_CHAR:
        if (m.wParam > L' ') g_first.vk = 0; // ":" of a French keyboard comes without its key
        if (!isStranded(m.time)) return stray && (m.wParam == L'\r' || m.wParam == VK_ESCAPE);
        if (m.wParam >= L' ' || m.wParam == VK_BACK) g_wroteAt = m.time; // Esc, Enter and Tab are for what he sees
        return true;
    }
    return false;
}
