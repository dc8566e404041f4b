// Turns SDL's events into window messages, and chooses the window that gets them.
// Everything here runs inside GetMessageW, one event at a time, when all earlier ones have been handled.
#include <X11/keysym.h>

#include "platform/caret.h"
#include "platform/instance.h"
#include "platform/internal.h"

static QvWnd* windowOf(uint32_t sdlId) {
    for (QvWnd* w : qvs().wins)
        if (w->sdlId == sdlId && w->sdlWindow && qv_alive(w)) return w;
    return nullptr;
}

// --- Keys and characters ----------------------------------------------------------------------------------------

static bool g_skipText = false; // drop the last key's text: the key was a shortcut, or the input method uses it

static void postChar(UINT c) {
    HWND w = GetFocus();
    if (!w) w = GetForegroundWindow();
    if (w) qv_postInput(w, WM_CHAR, c, 1);
}

// Posts the characters for which SDL sends no text.
static void postSilentChar(int vk, const SDL_Keysym& key) {
    const bool control = key.mod & (KMOD_CTRL | KMOD_GUI) && !(key.mod & KMOD_ALT); // Ctrl+Alt is AltGr
    if (vk == VK_BACK || vk == VK_TAB || vk == VK_RETURN || vk == VK_ESCAPE) postChar(UINT(vk));
    else if (control && vk >= 'A' && vk <= 'Z') postChar(UINT(vk - 64)); // Ctrl+A is 1
    else if (control && (vk == VK_OEM_2 || key.unused & QV_TYPES_SLASH)) postChar(CHAR_CTRL_SLASH);
}

static int withoutSide(int vk) {
    switch (vk) {
    case VK_LSHIFT:
    case VK_RSHIFT: return VK_SHIFT;
    case VK_LCONTROL:
    case VK_RCONTROL: return VK_CONTROL;
    case VK_LMENU:
    case VK_RMENU: return VK_MENU;
    }
    return vk;
}

// "@" is AltGr+Q on German keyboards, also if Alt+Q is a shortcut.
static bool altGrWrites(const SDL_Keysym& key) {
    return key.unused & QV_TYPES_BY_ALTGR && !(key.mod & (KMOD_CTRL | KMOD_GUI));
}

bool qv_isModifier(const SDL_Keysym& key) {
    return key.scancode >= SDL_SCANCODE_LCTRL && key.scancode <= SDL_SCANCODE_RGUI;
}

bool qv_isShortcut(const SDL_Keysym& key) { return key.mod & (KMOD_CTRL | KMOD_GUI | KMOD_ALT) && !altGrWrites(key); }

// Returns true if the key or mouse button belongs to a shortcut: then it must do nothing else.
static bool postHotKey(int vk, uint16_t mods, bool repeat) {
    QvHotKey* key = qv_hotKeyFor(vk, mods);
    if (key && !repeat) qv_postInput(key->hwnd, WM_HOTKEY, WPARAM(key->id), MAKELPARAM(int(key->modifiers), vk));
    return key != nullptr;
}

// SDL also takes a press for a repetition if another program got the release before it.
static bool isRepeat(const SDL_KeyboardEvent& e) {
    return e.keysym.unused & QV_PRESSED_ELSEWHERE || (e.repeat && !(e.keysym.unused & QV_NEW_PRESS));
}

int qv_keyOf(const SDL_Keysym& key) { return withoutSide(qv_virtualKey(key.sym, key.scancode)); }

// Returns the key that a shortcut means. Signs may need Shift: on Russian keyboards "," is Shift and the key of ".".
static int shortcutOf(int vk, const SDL_Keysym& key) {
    if (vk < VK_OEM_1 || !(key.mod & (KMOD_CTRL | KMOD_GUI))) return vk; // no sign, or no shortcut
    const int typed = qv_virtualKey(SDL_Keycode(qv_symbolOf(key)), SDL_SCANCODE_UNKNOWN);
    return typed ? typed : vk;
}

// Returns what a key of the keypad does if NumLock is off; else 0.
static int keypadMove(const SDL_Keysym& key) {
    constexpr int MOVES[] = {VK_HOME, VK_LEFT, VK_UP, VK_RIGHT,  VK_DOWN,  VK_PRIOR,
                             VK_NEXT, VK_END,  0,     VK_INSERT, VK_DELETE}; // in the order of X's keysyms
    const uint32_t i = qv_symbolOf(key) - XK_KP_Home;
    return i < std::size(MOVES) ? MOVES[i] : 0;
}

void qv_handleKey(const SDL_KeyboardEvent& e, bool keptByMethod) {
    QvState& s = qvs();
    const uint16_t mods = s.held.mods = e.keysym.mod;
    const bool down = e.type == SDL_KEYDOWN, repeat = isRepeat(e);
    QvWnd* top = windowOf(e.windowID);
    const int sided = qv_virtualKey(e.keysym.sym, e.keysym.scancode), vk = withoutSide(sided);
    g_skipText = keptByMethod || (mods & (KMOD_CTRL | KMOD_GUI) && !(mods & KMOD_ALT));
    if (keptByMethod) return;
    if (down && !qv_isModifier(e.keysym)) qv_endWord();
    // On a French keyboard "/" is Shift and the key of ":", which has no virtual key.
    if (top && !vk && down) postSilentChar(vk, e.keysym);
    if (!top || !vk) return;
    const bool talksOrTypes = qv_talkTypes(e.keysym); // then talk.cpp decides when the key counts as held
    const int moves = keypadMove(e.keysym);
    static int heldAs[256] = {}; // by virtual key: what it was when pressed, as Shift or NumLock may change meanwhile
    if (down && !repeat) heldAs[vk] = moves ? moves : vk;
    s.keys[sided] = s.keys[vk] = s.keys[heldAs[vk]] =
        down && !(e.keysym.unused & QV_PRESSED_ELSEWHERE) && !talksOrTypes;

    // On the keypad, a shortcut may have been chosen with NumLock or without.
    if (down && !altGrWrites(e.keysym) && (postHotKey(vk, mods, repeat) || postHotKey(moves, mods, repeat))) {
        g_skipText = true;
        return;
    }

    QvWnd* focus = GetFocus();
    QvWnd* target = focus && qv_top(focus) == top ? focus : top;
    const bool alt = mods & KMOD_ALT;
    LPARAM lParam = 1 | LPARAM(e.keysym.scancode & 0xFF) << 16; // 1: once. Highest bits: released; was down before
    if (!down) lParam |= 0xC0000000;
    else if (repeat) lParam |= 0x40000000;
    const int told = moves ? moves : down ? shortcutOf(vk, e.keysym) : vk;
    qv_postInput(target, down ? alt ? WM_SYSKEYDOWN : WM_KEYDOWN : alt ? WM_SYSKEYUP : WM_KEYUP, WPARAM(told), lParam);
    if (down) postSilentChar(vk, e.keysym);
}

// True if the key types a letter, a sign or a blank.
static bool writes(const SDL_Keysym& key) {
    const int vk = qv_keyOf(key); // 0 for ":" of a French keyboard
    return key.unused & QV_TYPES && !qv_isModifier(key) && !qv_isShortcut(key) &&
           (!vk || (vk >= VK_SPACE && vk != VK_DELETE));
}

static void onKey(const SDL_KeyboardEvent& e) {
    const bool down = e.type == SDL_KEYDOWN, repeat = isRepeat(e);
    const int vk = qv_keyOf(e.keysym);
    if (QvWnd* focus = GetFocus(); down && focus && !focus->edit && writes(e.keysym))
        SendMessageW(focus, QV_WRITES, 0, 0);
    if (vk && down && qv_talkTypes(e.keysym) && !qv_isShortcut(e.keysym) && (repeat || qvs().keys[vk])) {
        g_skipText = true; // it is held to talk, and must not write
        return;
    }
    if (vk) {
        if (down) qv_notePress(e.keysym, repeat);
        else qv_noteRelease(e.keysym);
    }
    if (!qv_askMethod(e)) qv_handleKey(e, false);
}

static void onText(const SDL_TextInputEvent& e) {
    if (e.windowID == QV_NO_KEY) qv_endWord(); // the input method hasn't seen this text
    if (g_skipText && e.windowID != QV_NO_KEY) return;
    for (wchar_t c : qv::wide(e.text)) postChar(UINT(c));
}

// --- Mouse ------------------------------------------------------------------------------------------------------

namespace {
struct Target {
    QvWnd* w;
    POINT at; // in that window, but may be outside it while it has the capture
};
} // namespace

// Returns the pointer's place in `top`, in pixels, when SDL reports it at `x`, `y`.
static POINT inPixels(QvWnd* top, int x, int y) {
    if (!top) return {};
    auto& lost = qvs().lostPlace;
    if (lost && (lost->x != x || lost->y != y)) lost.reset();
    POINT p{qv_nearest(x * top->pixelRatio), qv_nearest(y * top->pixelRatio)};
    if (lost && GetCursorPos(&p)) ScreenToClient(top, &p);
    return p;
}

static Target underMouse(QvWnd* top, POINT p) {
    QvWnd* w = top;
    for (size_t i = w->children.size(); i-- > 0;) {
        QvWnd* child = w->children[i];
        if (!child->visible || !qv_alive(child) || !PtInRect(&child->rect, p)) continue;
        w = child;
        p = {p.x - child->rect.left, p.y - child->rect.top};
        i = w->children.size(); // goes on with its children
    }
    return {w, p};
}

// Returns the owner of a window that lets clicks through, and converts the place.
static QvWnd* behind(QvWnd* top, POINT* p) {
    QvWnd* owner = qv_alive(top->owner) ? qv_top(top->owner) : nullptr;
    if (owner) *p = {p->x + top->rect.left - owner->rect.left, p->y + top->rect.top - owner->rect.top};
    return owner;
}

// A window with the capture gets all events. While the pointer is outside it, SDL reports another window, or none.
static Target targetOf(QvWnd* top, POINT p) {
    if (QvWnd* capture = GetCapture(); qv_alive(capture)) {
        if (top) ClientToScreen(top, &p);
        else GetCursorPos(&p);
        ScreenToClient(capture, &p);
        return {capture, p};
    }
    while (top && top->exStyle & WS_EX_TRANSPARENT) top = behind(top, &p);
    return top ? underMouse(top, p) : Target{nullptr, p};
}

static int keyFlags() {
    const QvHeld& held = qvs().held;
    auto flag = [](bool on, UINT bit) { return on ? int(bit) : 0; };
    return flag(held.buttons & SDL_BUTTON_LMASK, MK_LBUTTON) | flag(held.buttons & SDL_BUTTON_RMASK, MK_RBUTTON) |
           flag(held.buttons & SDL_BUTTON_MMASK, MK_MBUTTON) | flag(held.mods & KMOD_SHIFT, MK_SHIFT) |
           flag(held.mods & (KMOD_CTRL | KMOD_GUI), MK_CONTROL);
}

static void setHover(QvWnd* w) {
    QvWnd* before = std::exchange(qvs().hover, w);
    if (before == w || !qv_alive(before) || !before->leaveArmed) return;
    before->leaveArmed = 0;
    qv_postInput(before, WM_MOUSELEAVE, 0, 0);
}

static void onMove(QvWnd* top, const SDL_MouseMotionEvent& e) {
    qvs().held.buttons = e.state;
    const Target t = targetOf(top, inPixels(top, e.x, e.y));
    if (!t.w) return;
    setHover(t.w);
    qv_postInput(t.w, WM_SETCURSOR, reinterpret_cast<WPARAM>(t.w), MAKELPARAM(HTCLIENT, WM_MOUSEMOVE));
    qv_postInput(t.w, WM_MOUSEMOVE, WPARAM(keyFlags()), MAKELPARAM(t.at.x, t.at.y));
}

static void onButton(QvWnd* top, const SDL_MouseButtonEvent& e) {
    if (e.button < 1 || e.button > 5) return;
    const bool down = e.type == SDL_MOUSEBUTTONDOWN;
    if (down && top) qv_keepDrag(top);
    qvs().staleButtons &= ~SDL_BUTTON(e.button);
    uint32_t& buttons = qvs().held.buttons;
    buttons = down ? buttons | SDL_BUTTON(e.button) : buttons & ~SDL_BUTTON(e.button);
    qvs().held.clicks = e.clicks;

    const Target t = targetOf(top, inPixels(top, e.x, e.y));
    if (!t.w) return;
    static const int keys[] = {VK_LBUTTON, VK_MBUTTON, VK_RBUTTON, VK_XBUTTON1, VK_XBUTTON2};
    if (down && postHotKey(keys[e.button - 1], qvs().held.mods, false)) return;

    static const UINT pressed[] = {WM_LBUTTONDOWN, WM_MBUTTONDOWN, WM_RBUTTONDOWN, WM_XBUTTONDOWN, WM_XBUTTONDOWN};
    static const UINT released[] = {WM_LBUTTONUP, WM_MBUTTONUP, WM_RBUTTONUP, WM_XBUTTONUP, WM_XBUTTONUP};
    UINT msg = (down ? pressed : released)[e.button - 1];
    const bool second = e.clicks >= 2 && e.clicks % 2 == 0; // a triple click is down, double-click, down
    if (msg == WM_LBUTTONDOWN && second && t.w->dblClk) msg = WM_LBUTTONDBLCLK;
    const int extra = e.button > 3 ? e.button - 3 : 0; // which of the two side buttons
    qv_postInput(t.w, msg, MAKEWPARAM(keyFlags(), extra), MAKELPARAM(t.at.x, t.at.y));
}

static void onWheel(QvWnd* top, const SDL_MouseWheelEvent& e) {
    const auto lost = qvs().lostPlace;
    POINT p = inPixels(top, e.mouseX, e.mouseY);
    qvs().lostPlace = lost; // the next click may still have that place
    const LPARAM onScreen = MAKELPARAM(p.x + top->rect.left, p.y + top->rect.top);
    while (top && top->exStyle & WS_EX_TRANSPARENT) top = behind(top, &p);
    if (!top) return;
    QvWnd* w = underMouse(top, p).w;
    const float sign = e.direction == SDL_MOUSEWHEEL_FLIPPED ? -1 : 1;
    static float restY = 0, restX = 0; // not sent yet: two fingers on a touchpad move in small steps
    auto turn = [&](UINT msg, float notches, float& rest) {
        rest += sign * notches * 120; // 120 for a notch
        const int whole = qv_nearest(rest);
        rest -= float(whole);
        if (whole) qv_postInput(w, msg, MAKEWPARAM(keyFlags(), whole), onScreen);
    };
    turn(WM_MOUSEWHEEL, e.preciseY, restY);
    turn(WM_MOUSEHWHEEL, e.preciseX, restX);
}

BOOL TrackMouseEvent(TRACKMOUSEEVENT* t) {
    if (t && qv_alive(t->hwndTrack)) t->hwndTrack->leaveArmed = (t->dwFlags & TME_LEAVE) != 0;
    return TRUE;
}

// --- Windows ----------------------------------------------------------------------------------------------------

// Compares with the size in the window's last WM_SIZE, not with its record: that also changes when the window is moved
// or shown, and desktops restore a minimised window without reporting its size.
static void tellSize(QvWnd* w) {
    if (!qv_isMapped(w) || std::exchange(qvs().reportedSize[w], qv_sizeOf(w)) == qv_sizeOf(w)) return;
    w->needPaint = 1;
    qv_postInput(w, WM_SIZE, IsZoomed(w) ? SIZE_MAXIMIZED : SIZE_RESTORED, qv_sizeOf(w));
}

static void onMinimised(QvWnd* w) {
    qvs().reportedSize[w] = 0;
    qv_releaseSurfaces(w);
    qv_postInput(w, WM_SIZE, SIZE_MINIMIZED, 0);
}

static void onWindow(QvWnd* w, const SDL_WindowEvent& e) {
    const bool popup = w->style & WS_POPUP; // a popup keeps the size that we gave it
    if (!popup || e.event == SDL_WINDOWEVENT_MOVED) qv_syncFromSdl(w);
    switch (e.event) {
    case SDL_WINDOWEVENT_SHOWN:
    case SDL_WINDOWEVENT_RESTORED:
    case SDL_WINDOWEVENT_SIZE_CHANGED:
    case SDL_WINDOWEVENT_EXPOSED: w->needPaint = w->uncovered = 1; break;
    case SDL_WINDOWEVENT_MOVED: qv_postInput(w, WM_MOVE, 0, MAKELPARAM(w->rect.left, w->rect.top)); break;
    case SDL_WINDOWEVENT_MINIMIZED:
        if (!popup) onMinimised(w);
        break;
    case SDL_WINDOWEVENT_LEAVE:
        if (qv_top(qvs().hover) == w) setHover(nullptr);
        break;
    case SDL_WINDOWEVENT_FOCUS_GAINED:
    case SDL_WINDOWEVENT_FOCUS_LOST: {
        if (popup) break;
        const WPARAM active = e.event == SDL_WINDOWEVENT_FOCUS_GAINED ? WA_ACTIVE : WA_INACTIVE;
        if (active) {
            w->gotFocusAt = GetTickCount();
            qv_keepDrag(w);
        }
        qv_postInput(w, WM_ACTIVATE, active, 0);
        qv_postInput(w, WM_ACTIVATEAPP, active, 0);
        for (QvWnd* other : qvs().wins)
            if (other->owner == w) qv_stackPopup(other);
        break;
    }
    case SDL_WINDOWEVENT_CLOSE: qv_postInput(w, WM_CLOSE, 0, 0); break;
    }
    if (!popup) {
        tellSize(w);
        qv_placeMayChange(w);
    }
}

// --- Dropped files ----------------------------------------------------------------------------------------------

static std::vector<std::wstring>* filesOf(HDROP drop) { return static_cast<std::vector<std::wstring>*>(drop); }

static void onDrop(const SDL_DropEvent& e) {
    static struct {
        std::vector<std::wstring> files;
        bool isText = false;
    } dropped; // what has been dropped since SDL_DROPBEGIN
    if (e.type == SDL_DROPBEGIN) dropped = {};
    if (e.type == SDL_DROPTEXT) dropped.isText = true;
    if (e.type == SDL_DROPFILE && e.file) dropped.files.push_back(qv::wide(e.file));
    if (e.type == SDL_DROPFILE || e.type == SDL_DROPTEXT) SDL_free(e.file); // for other events it may be no pointer
    if (e.type != SDL_DROPCOMPLETE) return;

    QvWnd* w = windowOf(e.windowID);
    if (!w) w = qv_mainWindow();
    if (!w || w == qvs().dialog.owner || dropped.isText) return;
    // Also without files: then what was dropped is not on this computer.
    auto* files = new std::vector(std::move(dropped.files));
    qv_postInput(w, WM_DROPFILES, reinterpret_cast<WPARAM>(files), 0);
}

UINT DragQueryFileW(HDROP drop, UINT index, wchar_t* buffer, UINT capacity) {
    if (!drop) return 0;
    const auto& files = *filesOf(drop);
    if (index == 0xFFFFFFFF) return UINT(files.size());
    if (index >= files.size()) return 0;
    const UINT length = UINT(files[index].size());
    if (!buffer || !capacity) return length;
    qv::copyText(buffer, capacity, files[index]);
    return std::min(length, capacity - 1);
}

void DragFinish(HDROP drop) { delete filesOf(drop); }
void DragAcceptFiles(HWND, BOOL) {}

// --- All events -------------------------------------------------------------------------------------------------

static bool isWindowEvent(const SDL_Event& e, int kind) { return e.type == SDL_WINDOWEVENT && e.window.event == kind; }

// True if the event is for this window. Keys always are, and the mouse passes through some popups.
static bool isFor(const QvWnd* wanted, const SDL_Event& e) {
    const bool mouse = e.type >= SDL_MOUSEMOTION && e.type <= SDL_MOUSEWHEEL;
    if (!mouse && e.type != SDL_WINDOWEVENT) return true;
    const QvWnd* w = windowOf(mouse ? e.motion.windowID : e.window.windowID);
    while (mouse && w && w->exStyle & WS_EX_TRANSPARENT) w = w->owner;
    return w == wanted;
}

// True if the user has waited at our window for the dialog, and it won't appear any more.
static bool isDialogMissing() {
    constexpr int PATIENCE_MS = 3000;
    const auto& dialog = qvs().dialog;
    const DWORD waited = std::min(GetTickCount() - dialog.since, GetTickCount() - dialog.owner->gotFocusAt);
    if (waited <= PATIENCE_MS) return false;
    // The portal may show a Wayland window, of which the X server knows nothing. Some dialogs take long to appear; once
    // our window gets the keyboard back, it may cover the dialog.
    const bool mayStillCome = int(dialog.owner->gotFocusAt - dialog.since) <= 0 && waited < 5 * PATIENCE_MS;
    const bool mayBeWayland = !dialog.pid && getenv("WAYLAND_DISPLAY");
    return !mayBeWayland || (!mayStillCome && GetForegroundWindow() == dialog.owner);
}

// True if the event must not reach its window, because a dialog is open over it. When the user comes to that window,
// clicks or presses Esc, the dialog is brought to the front. Until the dialog has appeared, the user can go on typing.
// If it doesn't appear, since the desktop shows it on another screen, Esc, a click or closing the window withdraws it.
static bool staysOut(const SDL_Event& e) {
    auto& dialog = qvs().dialog;
    if (!qv_alive(dialog.owner) || !isFor(dialog.owner, e)) return false;
    uint32_t held = qvs().held.buttons;
    const bool isNew = qv_isNewInput(e, &held);
    const bool closes = isWindowEvent(e, SDL_WINDOWEVENT_CLOSE);
    const bool escapes = e.type == SDL_KEYDOWN && e.key.keysym.sym == SDLK_ESCAPE;
    const bool withdraws = closes || escapes || (e.type == SDL_MOUSEBUTTONUP && isNew);
    if (withdraws || isWindowEvent(e, SDL_WINDOWEVENT_FOCUS_GAINED))
        dialog.seen |= qv_showDialog(dialog.owner, dialog.pid);
    if (!dialog.seen) {
        if (withdraws && isDialogMissing()) dialog.owner = nullptr;
        if (e.type == SDL_TEXTINPUT || (e.type == SDL_KEYDOWN && !escapes)) return false;
    }
    return closes || e.type == SDL_MOUSEMOTION || isNew;
}

void qv_translate(const SDL_Event& e) {
    if (e.type == qvs().keyboardEvent) return qv_keyboardMoved(e.user.code);
    if (e.type >= SDL_KEYDOWN && e.type <= SDL_MOUSEWHEEL) qvs().lastInput = GetTickCount();
    if (staysOut(e)) return;
    const bool click = e.type == SDL_MOUSEBUTTONDOWN || e.type == SDL_MOUSEBUTTONUP;
    qvs().eventAt = click || e.type == SDL_KEYDOWN ? e.common.timestamp : 0;
    if (e.type == SDL_MOUSEBUTTONDOWN) {
        qv_heldToTalk(); // a click decides that the key is held
        qv_endWord();
    }
    QvWnd* w = nullptr;
    switch (e.type) {
    case SDL_QUIT: // only a signal causes this, as at a log-out: end the program, not just its window
        if ((w = qv_mainWindow())) qv_postInput(w, WM_CLOSE, QV_CLOSE_ENDING, 0);
        break;
    case SDL_WINDOWEVENT:
        if ((w = windowOf(e.window.windowID))) onWindow(w, e.window);
        break;
    case SDL_KEYDOWN:
    case SDL_KEYUP: onKey(e.key); break;
    case SDL_TEXTINPUT: onText(e.text); break;
    case SDL_MOUSEMOTION: onMove(windowOf(e.motion.windowID), e.motion); break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: onButton(windowOf(e.button.windowID), e.button); break;
    case SDL_MOUSEWHEEL:
        if ((w = windowOf(e.wheel.windowID))) onWheel(w, e.wheel);
        break;
    case SDL_DROPBEGIN:
    case SDL_DROPFILE:
    case SDL_DROPTEXT:
    case SDL_DROPCOMPLETE: onDrop(e.drop); break;
    }
}
