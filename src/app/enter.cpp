// Ignores keys that the user can't mean, because something else has got the keyboard since the finger began to move.
//
// Enter and Esc act once for each press. Often they put something else under the same key: a dialog closes, and the
// composer with half a message has the keyboard again. A held key, or a finger that bounces, would send that.
//
// And text goes where the user has begun to type it, or nowhere. If an answer closes a form while the user is typing in
// it, the user notices that only some words later.
#include "app/shell.h"

#include <climits>
#include <ranges>

#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/view/select.h"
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

static unsigned g_keyTargetChangedAt = 0;              // tick of the last keyTargetChanged()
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

// ---- text for what had the keyboard before ----

// Keys that were pressed before these times are ignored. These ticks have 64 bits, so they never start again from 0.
static long long g_noticesAt = 0; // by then the user has noticed the last change of the target
static long long g_pausesAt = 0;  // the user has paused, if nothing more was typed by then
static long long g_leftAt = 0;    // the user went to another program; once the client is in front: LLONG_MAX

static long long tick64() { return (long long)GetTickCount64(); }

static bool isForOldTarget(DWORD pressedAt) {
    const int age = int(GetTickCount() - pressedAt);
    return tick64() - age < std::max(g_noticesAt, g_pausesAt);
}

void keyTargetChanged(bool expected) {
    constexpr int UNSEEN_MS = 1500;
    g_keyTargetChangedAt = GetTickCount();
    g_keysAtChange = g_keysPressed;
    g_noticesAt = expected ? 0 : tick64() + UNSEEN_MS;
}

// True if a click on this window may open something that gets the keyboard.
static bool mayOpen(const MSG& click) {
    if (!IsWindow(click.hwnd)) return true; // its click has closed this popup, such as a notice
    const auto popup = std::ranges::find(g_overlays, click.hwnd, &Overlay::hwnd);
    if (popup == g_overlays.end() || g_mousePress == MousePress::REFUSED) // what was there before may be meant
        return g_scr == Scr::Main && g_mo.kind == Mo::None;
    const Overlay& o = **popup;
    if (o.kind & OV_MENU || (o.kind & OV_CARD && !o.takesText)) return true; // it is still open
    const bool ofDesktop = GetWindowLongPtrW(o.hwnd, GWL_EXSTYLE) & WS_EX_TOPMOST;
    const int control = hitIndexAt(o.ctx, {GET_X_LPARAM(click.lParam), GET_Y_LPARAM(click.lParam)});
    return o.kind & OV_NOTICE && ofDesktop && control <= 0; // its ground, which leads to the message, or beside it
}

static bool isPressed(const UiCtx& ctx) { return ctx.mouseDown && ctx.pressed.click; }

// Returns the popup for which the user may be about to type, or null: the one on which the mouse button is down, else a
// card that has just opened or in which the user is writing. `writesIn` is the card in which the user was writing
// before the message `m`; it is updated.
static const Overlay* popupInUse(const MSG& m, const Overlay*& writesIn) {
    constexpr double LOOK_MS = 1000;
    const auto pressed = std::ranges::find_if(g_overlays, [](const Overlay* o) { return isPressed(o->ctx); });
    const auto takesText = std::ranges::find(g_overlays, true, &Overlay::takesText);
    const Overlay* card = takesText == g_overlays.end() ? nullptr : *takesText;
    const bool typed = m.message == WM_CHAR || m.message == WM_KEYDOWN;
    const bool writes = card && (typed || card == writesIn) && !lookUp(g_cardTexts, card->ownerId).empty();
    writesIn = writes ? card : nullptr;
    if (pressed != g_overlays.end()) return *pressed;
    // If that person's conversation is open, the composer is for the same person.
    const bool elsewhere = card && card->ownerId != channelOf(g_selChan).peer;
    return writes || (elsewhere && preciseMs() - card->openedAt < LOOK_MS) ? card : nullptr;
}

void reviewKeyTarget(const MSG& m) {
    static const Overlay *inUse = nullptr, *writesIn = nullptr;
    const Overlay* const before = std::exchange(inUse, popupInUse(m, writesIn));
    switch (m.message) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK:
        if (g_mousePress == MousePress::COUNTS) g_noticesAt = g_pausesAt = 0;
        [[fallthrough]];
    case WM_LBUTTONUP:
    case WM_RBUTTONUP: // a long tap may have been a click
        if (std::exchange(g_clickMissed, false) && mayOpen(m)) {
            g_choices++;
            keyTargetChanged(false);
        }
        return;
    case WM_ACTIVATE:
        // What has changed while another program was in front, or just before, is news when the user comes back.
        if (LOWORD(m.wParam) == WA_INACTIVE) {
            g_leftAt = tick64();
        } else {
            if (std::max(g_noticesAt, g_pausesAt) > g_leftAt) keyTargetChanged(false);
            g_leftAt = LLONG_MAX;
        }
        return;
    }
    // A card closes by the wheel, by moving the window, or because the user looks at another program. Then the rest of
    // its text is not for the channel.
    const bool byHand = (m.message >= WM_KEYDOWN && m.message <= WM_SYSKEYUP) ||
                        (m.message >= WM_LBUTTONDOWN && m.message < WM_MOUSEWHEEL);
    if (before && !byHand && !std::ranges::count(g_overlays, before)) keyTargetChanged(false);
}

void passKeyTime(int ms) {
    g_keyTargetChangedAt -= unsigned(ms);
    g_noticesAt -= ms;
    g_pausesAt -= ms;
    if (g_leftAt < LLONG_MAX) g_leftAt -= ms;
}

static unsigned g_linkOpenedAt = 0;

void openedByLink() {
    g_linkOpenedAt = GetTickCount();
    keyTargetChanged(false);
}

void broughtToFront() {
    constexpr int RAISE_MS = 5000; // desktops bring the window to the front within this time
    if (g_linkOpenedAt && int(GetTickCount() - g_linkOpenedAt) < RAISE_MS) windowCame();
    g_linkOpenedAt = 0;
}

// ---- all keys ----

// True while the mouse button is down on a control. Fast hands type before its release, which may open something: a
// letter must not get into the composer then.
static bool isClicking() {
    const auto clicksIn = [](const Overlay* popup) { return isPressed(popup->ctx) && GetCapture() == popup->hwnd; };
    return (isPressed(g_mainCtx) && !g_drag.active) || std::ranges::any_of(g_overlays, clicksIn);
}

bool ignoresLetters(DWORD pressedAt) { return isClicking() || isForOldTarget(pressedAt); }

bool isUnmeantKey(const MSG& m) {
    constexpr LPARAM REPEATED = 0x40000000;
    static bool unmeant = false; // the last WM_KEYDOWN was ignored
    switch (m.message) {
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: {
        const int vk = int(m.wParam);
        if (vk == VK_SHIFT || vk == VK_CONTROL || vk == VK_MENU) return false;
        const bool looks = vk == 'F' || (vk == 'C' && g_selOn); // chooses another target, or has seen the selection
        if (held(VK_CONTROL) && looks) g_noticesAt = g_pausesAt = 0;
        const bool menu = std::ranges::any_of(g_overlays, [](const Overlay* o) { return o->kind & OV_MENU; });
        if (vk == VK_SPACE && menu && m.lParam & REPEATED) return true; // it would switch the row on and off
        const bool once = vk == VK_RETURN || vk == VK_ESCAPE;
        const bool closesMenu = menu && vk == VK_ESCAPE;
        const bool sends = vk == VK_RETURN && !unmeant; // sends what was typed before the click
        unmeant = (!closesMenu && ((isClicking() && !sends) || isForOldTarget(m.time))) ||
                  (once && isAccidental(vk, m.lParam & REPEATED, m.time));
        g_keysPressed += !once;
        g_choices += !once && !unmeant && !(m.lParam & REPEATED);
        if (!once) g_press.vk = 0;
        return unmeant;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
        g_press.vk = 0;
        if (!isField(m.hwnd)) break; // ui/press decides about these
        if (isSecondHalf()) return true;
        g_pressedAt = m.time;
        g_choices++;
        break;
    case WM_CHAR:
        if (m.wParam > L' ') g_press.vk = 0; // some come without a WM_KEYDOWN: ":" of a French keyboard
        // Also ignores the Enter or Esc of an ignored WM_KEYDOWN. Other characters may have come without one.
        if (isClicking() && (m.wParam != L'\r' || unmeant)) return true;
        if (!isForOldTarget(m.time)) return unmeant && (m.wParam == L'\r' || m.wParam == VK_ESCAPE);
        // Esc, Enter and Tab don't count as typing: the user presses them for what is visible.
        if (m.wParam < L' ' && m.wParam != VK_BACK) return true;
        g_wroteAt = m.time;
        g_pausesAt = tick64() + SENTENCE_MS;
        return true;
    }
    return false;
}
