// Ignores keys that the user can't mean, because something else has got the keyboard since the finger began to move.
//
// Enter and Esc act once for each press. Often they put something else under the same key: a dialog closes, and the
// composer with half a message has the keyboard again. A held key, or a finger that bounces, would send that.
//
// And text goes where the user has begun to type it, or nowhere. If an answer closes a form while the user is typing in
// it, the user notices that only some words later.
#include "app/shell.h"

#include <ranges>

#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "plugins/canvas/codebox.h"
#include "store/records.h"
#include "ui/control.h"
#include "ui/press.h"
#include "ui/ui.h"
#include "ui/writing.h"

// ---- what receives the next key ----

static bool isField(HWND control) {
    return control && (control == g_plCodeWnd ||
                       std::ranges::any_of(g_f, [control](const EditSlot& f) { return f.hwnd == control; }));
}

KeyTarget keyTarget() {
    constexpr int TAKE_ALL_KEYS = OV_MENU | OV_PICKER;
    for (const Overlay* popup : g_overlays | std::views::reverse)
        if (popup->kind & TAKE_ALL_KEYS || (popup->kind & OV_CARD && popup->takesText)) return {.popup = popup};
    const bool dialog = g_mo.kind != Mo::None;
    const bool moves = g_focusField >= 0 && !(dialog && g_focusField == FIELD_COMPOSER); // a dialog keeps the keyboard
    const HWND field = moves ? g_f[g_focusField].hwnd : GetFocus();
    if (dialog) return {.field = field, .dialog = g_mo.id, .thing = g_mo.roleSel};
    return {.field = field, .channel = lastingId(g_selChan), .thing = g_editing};
}

bool cardHasText() {
    return std::ranges::any_of(
        g_overlays, [](const Overlay* o) { return o->takesText && !lookUp(g_cardTexts, o->ownerId).empty(); });
}

// ---- Enter and Esc ----

// The last press of Enter or Esc that was not ignored.
static struct {
    int vk = 0; // 0 once another key or the mouse has been pressed
    unsigned at = 0;
    KeyTarget to;
    std::wstring text; // of the field, before that press
} g_press;

static std::wstring withoutBlanks(std::wstring text) {
    std::erase_if(text, iswspace); // the code box indents new lines
    return text;
}

// True if the held key is an Enter that only breaks lines in its field: apart from blanks the text is the same as
// before the press, or lacks a part that was selected, which the first line break has replaced.
static bool breaksLines() {
    if (g_press.vk != VK_RETURN || !isField(g_press.to.field) || g_press.to != keyTarget()) return false;
    const std::wstring now = controlText(g_press.to.field);
    const std::wstring before = withoutBlanks(g_press.text), rest = withoutBlanks(now);
    const auto head = std::mismatch(rest.begin(), rest.end(), before.begin(), before.end()).first - rest.begin();
    const auto tail = std::mismatch(rest.rbegin(), rest.rend(), before.rbegin(), before.rend()).first - rest.rbegin();
    return now != g_press.text && now.find(L'\r') != std::wstring::npos && size_t(head + tail) >= rest.size();
}

unsigned g_keyTargetChangedAt = 0;
static unsigned g_keysPressed = 0, g_keysAtChange = 0; // without Enter and Esc; so far, and at the last change

constexpr int BOUNCE_MS = 450; // in this time a finger may bounce, and nobody has noticed a change

static bool isAccidental(int vk, bool held, unsigned at) {
    if (held) return !breaksLines();
    const KeyTarget here = keyTarget();
    // In the same text field a second Enter is meant: the first one has chosen a row or broken the line. But if a
    // request was refused since, it would remove the reason before the user has read it.
    const bool sameField = vk == VK_RETURN && isField(here.field) && here == g_press.to && !refusedSince(g_press.at);
    if (vk == g_press.vk && int(at - g_press.at) < BOUNCE_MS && !sameField) return true;
    // Nothing was typed since the change, so this Enter is still meant for what had the keyboard before.
    if (vk == VK_RETURN && g_keysAtChange == g_keysPressed && int(at - g_keyTargetChangedAt) < BOUNCE_MS) return true;
    g_press = {vk, at, here, isField(here.field) ? controlText(here.field) : L""};
    return false;
}

// ---- the user is still typing after the target has changed ----

static bool g_knowsTarget = true;    // since its last change the user has waited for it, clicked or paused
static bool g_ignoresTyping = false; // keys do nothing until the user pauses or clicks

static bool keepsTyping(unsigned at) {
    constexpr int PAUSE_MS = 1000;
    return g_ignoresTyping && int(at - g_wroteAt) < PAUSE_MS;
}

void keyTargetChanged(bool expected) {
    g_keyTargetChangedAt = GetTickCount();
    g_keysAtChange = g_keysPressed;
    // While typing is being ignored, the user has not noticed the change before this one.
    g_knowsTarget = expected && !keepsTyping(g_keyTargetChangedAt);
}

// True if the key is meant for what had the keyboard before.
static bool isForOldTarget(unsigned at) {
    constexpr int UNSEEN_MS = 1500;
    g_ignoresTyping = !g_knowsTarget && (int(at - g_keyTargetChangedAt) < UNSEEN_MS || keepsTyping(at));
    g_knowsTarget = !g_ignoresTyping;
    return g_ignoresTyping;
}

void notePress(const MSG& m) {
    if (m.message != WM_LBUTTONDOWN && m.message != WM_LBUTTONDBLCLK) return;
    if (!std::exchange(g_pressRefused, false)) {
        g_knowsTarget = true;
        return;
    }
    const POINT p{GET_X_LPARAM(m.lParam), GET_Y_LPARAM(m.lParam)};
    auto isList = [p](const ScrollArea& a) { // of conversations, or of people, whose cards take text
        return (a.id <= SCROLL_SIDEBAR || a.id == SCROLL_MEMBERS) && PtInRect(&a.rect, p);
    };
    // The cross of a notice opens nothing, nor do the notices inside the window.
    auto isNotice = [&m, p](const Overlay* o) {
        const bool ofDesktop = GetWindowLongPtrW(o->hwnd, GWL_EXSTYLE) & WS_EX_TOPMOST;
        return o->hwnd == m.hwnd && o->kind & OV_NOTICE && ofDesktop && !hitIndexAt(o->ctx, p); // 0: its ground
    };
    const bool opens = m.hwnd == g_hwnd ? g_mo.kind == Mo::None && std::ranges::any_of(g_scrollAreas, isList)
                                        : std::ranges::any_of(g_overlays, isNotice);
    if (opens) keyTargetChanged(false);
}

static unsigned g_linkOpenedAt = 0;

void openedByLink() {
    g_linkOpenedAt = GetTickCount();
    keyTargetChanged(false);
}

void broughtToFront() {
    constexpr int RAISE_MS = 5000; // desktops bring the window to the front within this time
    if (g_linkOpenedAt && int(GetTickCount() - g_linkOpenedAt) < RAISE_MS) {
        keyTargetChanged(false);
        windowCame();
    }
    g_linkOpenedAt = 0;
}

// ---- all keys ----

bool isUnmeantKey(const MSG& m) {
    constexpr LPARAM REPEATED = 0x40000000;
    static bool unmeant = false; // the last WM_KEYDOWN was ignored
    switch (m.message) {
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: {
        const int vk = int(m.wParam);
        if (vk == VK_SHIFT || vk == VK_CONTROL || vk == VK_MENU) return false;
        const bool menu = std::ranges::any_of(g_overlays, [](const Overlay* o) { return o->kind & OV_MENU; });
        if (vk == VK_SPACE && menu && m.lParam & REPEATED) return true; // it would switch the row on and off
        const bool once = vk == VK_RETURN || vk == VK_ESCAPE;
        unmeant = isForOldTarget(m.time) || (once && isAccidental(vk, m.lParam & REPEATED, m.time));
        g_keysPressed += !once;
        if (!once) g_press.vk = 0;
        return unmeant;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
        if (isField(m.hwnd)) { // ui/press decides about the other presses
            g_pressedAt = m.time;
            g_knowsTarget = true;
        }
        g_press.vk = 0;
        break;
    case WM_CHAR:
        if (m.wParam > L' ') g_press.vk = 0; // some come without a WM_KEYDOWN: ":" of a French keyboard
        // Also ignores the Enter or Esc of an ignored WM_KEYDOWN. Other characters may have come without one.
        if (!isForOldTarget(m.time)) return unmeant && (m.wParam == L'\r' || m.wParam == VK_ESCAPE);
        // Esc, Enter and Tab don't count as typing: the user presses them for what is visible.
        if (m.wParam >= L' ' || m.wParam == VK_BACK) g_wroteAt = m.time;
        return true;
    }
    return false;
}
