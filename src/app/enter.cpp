// Ignores keys that the user can't mean for what has the keyboard now.
//
// Enter and Esc act once for each press. Often they put something else under the same key: a dialog closes, and the
// composer with half a message has the keyboard again. A held key, or a finger that bounces, would send that.
//
// And text goes where the user has begun to type it, or nowhere, see ignoreTyping (ui/writing.h).
#include "app/shell.h"

#include <ranges>

#include "messages/composer/send.h"
#include "modals/stack.h"
#include "plugins/canvas/codebox.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/press.h"
#include "ui/ui.h"
#include "ui/writing.h"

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

// ---- Enter and Esc ----

// The last press of Enter or Esc that was not ignored.
static struct {
    WPARAM vk = 0; // 0 once another key or the mouse has been pressed
    unsigned at = 0;
    KeyTarget to;
} g_press;

static bool enterBreaksLines(HWND field) {
    if (field == g_f[FIELD_COMPOSER].hwnd) return held(VK_SHIFT);
    const auto isThis = [field](const EditSlot& f) { return f.hwnd == field && f.multiline; };
    return field && (field == g_plCodeWnd || std::ranges::any_of(g_f, isThis));
}

// True for Enter or Esc if the key is held, or the finger has bounced.
static bool actsAgain(const MSG& m) {
    constexpr int BOUNCE_MS = 400;
    constexpr LPARAM REPEATED = 0x40000000;
    if (m.wParam != VK_RETURN && m.wParam != VK_ESCAPE) {
        g_press.vk = 0;
        return false;
    }
    const KeyTarget to = keyTarget();
    // In the same field a second Enter is meant: the first one has chosen a row or broken the line.
    const bool meant = m.wParam == VK_RETURN && to == g_press.to;
    if (m.lParam & REPEATED) return !meant || !enterBreaksLines(to.field);
    if (m.wParam == g_press.vk && int(m.time - g_press.at) < BOUNCE_MS && !meant) return true;
    g_press = {m.wParam, m.time, to};
    return false;
}

// ---- all keys ----

bool isUnmeantKey(const MSG& m) {
    static bool unmeant = false; // the last WM_KEYDOWN was ignored
    switch (m.message) {
    case WM_LBUTTONDOWN:
    case WM_RBUTTONDOWN: g_press.vk = 0; return false;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        if (m.wParam == VK_SHIFT || m.wParam == VK_CONTROL || m.wParam == VK_MENU) return false;
        return unmeant = (isTypingIgnored() && m.wParam != VK_ESCAPE) || actsAgain(m);
    case WM_CHAR:
        // Also ignores the Enter or Esc of an ignored WM_KEYDOWN. Other characters may have come without one.
        if (!isTypingIgnored()) return unmeant && (m.wParam == L'\r' || m.wParam == VK_ESCAPE);
        if (m.wParam >= L' ') ignoreTyping(); // until the user has paused
        return true;
    }
    return false;
}

// ---- links ----

static unsigned g_linkOpenedAt = 0;

void openedByLink() {
    g_linkOpenedAt = GetTickCount();
    ignoreTyping();
}

void broughtToFront() {
    constexpr int RAISE_MS = 5000; // desktops bring the window to the front within this time
    if (!g_linkOpenedAt || int(GetTickCount() - std::exchange(g_linkOpenedAt, 0)) >= RAISE_MS) return;
    windowCame();
    ignoreTyping();
}

void passKeyTime(int ms) {
    g_heedsFrom -= ms;
    g_press.at -= unsigned(ms);
}
