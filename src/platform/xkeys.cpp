// What the X server knows and the desktop library does not tell: which character a key types, whether the press was
// ours, when another program has taken the keyboard, and whether anybody is at the desk at all. All of the library's
// events pass here first.
#include <SDL_syswm.h>
#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/extensions/XInput2.h>
#include <X11/extensions/sync.h>
#include <xkbcommon/xkbcommon-compose.h>

#include "platform/internal.h"
#include "platform/keyboard.h"

// By key code. A key that was down when the keyboard came to us was pressed in another program: it repeats here until
// it is let go, and none of that is a press of ours.
static struct {
    bool elsewhere[256] = {}, down[256] = {};
    Time releasedAt[256] = {};
    int last = 0;          // pressed here, modifiers aside
    bool arriving = false; // the map of the keys that are down follows the focus
} g_keys;

// A key that repeats is "released" and "pressed" in the same moment, or only pressed again. It stops when another one
// goes down: programs that type write a whole line in one moment.
static bool repeats(const XKeyEvent& e) {
    const int key = e.keycode & 0xFF;
    const bool another = g_keys.last && g_keys.last != key;
    return !another && (g_keys.down[key] || g_keys.releasedAt[key] == e.time);
}

// German keyboards have "/" on Shift+7, where key events name the plain 7.
static Uint32 typed(XKeyEvent e) {
    const bool altGr = e.state & Mod5Mask; // the right Alt key where it chooses characters
    e.state &= ~unsigned(ControlMask);
    char text[8];
    KeySym symbol = NoSymbol;
    const int length = XLookupString(&e, text, sizeof text, &symbol, nullptr);
    // There lie F9, the arrows and the like.
    const bool writes = symbol != NoSymbol && symbol >> 8 != 0xFF && !IsModifierKey(symbol);
    const bool slash = symbol == XK_slash || symbol == XK_KP_Divide;
    return slash * QV_TYPES_SLASH | (altGr && writes) * QV_TYPES_BY_ALTGR | (writes || length) * QV_TYPES;
}

static bool isModifier(XKeyEvent e) { return IsModifierKey(XLookupKeysym(&e, 0)); }

static Display* g_display = nullptr; // which has told of the last key

uint32_t qv_symbolOf(const SDL_Keysym& key) {
    KeySym symbol = NoSymbol;
    unsigned used;
    if (qv_codeOf(key)) XkbLookupKeySym(g_display, KeyCode(qv_codeOf(key)), qv_stateOf(key), &used, &symbol);
    return uint32_t(symbol);
}

static Uint32 packed(const XKeyEvent& e) {
    g_display = e.display;
    return e.keycode << 8 | e.state << 16;
}

static Uint32 notePress(const XKeyEvent& e) {
    const int key = e.keycode & 0xFF;
    const bool again = repeats(e);
    if (!again) g_keys.elsewhere[key] = false;
    g_keys.down[key] = true;
    if (!isModifier(e)) g_keys.last = key;
    return packed(e) | typed(e) | !again * QV_NEW_PRESS | g_keys.elsewhere[key] * QV_PRESSED_ELSEWHERE;
}

static Uint32 noteRelease(const XKeyEvent& e) {
    g_keys.down[e.keycode & 0xFF] = false;
    g_keys.releasedAt[e.keycode & 0xFF] = e.time;
    return packed(e);
}

static void noteMap(const XKeymapEvent& e) {
    if (!std::exchange(g_keys.arriving, false)) return; // it also follows the mouse
    g_keys.last = 0;
    for (int key = 0; key < 256; key++) {
        g_keys.elsewhere[key] = g_keys.down[key] = e.key_vector[key / 8] >> key % 8 & 1;
        g_keys.releasedAt[key] = 0;
    }
}

// The desktop library keeps silent when a program grabs the keyboard, as a locked screen or an open menu does; the keys
// that are let go meanwhile are never reported.
static bool movesKeyboard(const XFocusChangeEvent& e) {
    return e.detail != NotifyInferior && e.detail != NotifyPointer;
}

// The desktop library presses by itself the modifiers that are down when the keyboard comes to us.
static bool isAdopted(const SDL_Keysym& key) {
    const bool modifier = key.scancode >= SDL_SCANCODE_LCTRL && key.scancode <= SDL_SCANCODE_RGUI;
    return modifier && (g_keys.arriving || std::ranges::count(g_keys.elsewhere, true));
}

// By our clock. A program that has stood still reads late what was pressed meanwhile.
static DWORD happenedAt(Time server) {
    constexpr int LONGEST = 60'000; // ms; programs that make keys up may give them any time
    const DWORD now = GetTickCount(), difference = now - DWORD(server);
    if (!server) return now;
    static DWORD apart = difference; // the two clocks, as the events tell that come without a delay
    const int late = int(difference - apart);
    if (std::abs(late) > LONGEST) {
        apart = difference;
        return now;
    }
    apart = late < 0 ? difference : apart + 1; // slowly: another computer's clock may drift
    return DWORD(server) + apart;
}

// ---- accents ----

static std::vector<KeySym> g_accents; // that wait for their letter. Whoever clicks elsewhere writes something else

static xkb_compose_state* readRules() { // of the user's language
    xkb_context* context = xkb_context_new(XKB_CONTEXT_NO_DEFAULT_INCLUDES);
    xkb_compose_table* table = nullptr;
    const char* const names[] = {getenv("LC_ALL"), getenv("LC_CTYPE"), getenv("LANG"), "C.UTF-8"};
    for (const char* name : names)
        if (!table && name && *name) table = xkb_compose_table_new_from_locale(context, name, {});
    constexpr std::string_view STANDARD = "include \"%L\"\n"; // where the user's own file can't be read
    if (!table)
        table = xkb_compose_table_new_from_buffer(context, STANDARD.data(), STANDARD.size(), "C.UTF-8",
                                                  XKB_COMPOSE_FORMAT_TEXT_V1, {});
    return table ? xkb_compose_state_new(table, {}) : nullptr;
}

// Adds what a key writes with the accents before it. An accent that does not go with it is written as before a blank.
enum Taken { NOTHING, ITS_TEXT, ALL }; // of what the key does by itself
static Taken composes(KeySym symbol, std::string& text) {
    static xkb_compose_state* const rules = readRules();
    if (!rules || IsModifierKey(symbol)) return NOTHING;
    if (g_accents.empty()) xkb_compose_state_reset(rules);
    const auto press = [&](KeySym key) {
        char composed[SDL_TEXTINPUTEVENT_TEXT_SIZE];
        xkb_compose_state_feed(rules, xkb_keysym_t(key));
        xkb_compose_state_get_utf8(rules, composed, sizeof composed); // most often nothing
        text += composed;
        return xkb_compose_state_get_status(rules);
    };
    const xkb_compose_status status = press(symbol);
    if (status == XKB_COMPOSE_NOTHING) return NOTHING;
    if (status == XKB_COMPOSE_COMPOSING) return g_accents.push_back(symbol), ALL;
    const std::vector<KeySym> before = std::exchange(g_accents, {});
    if (status == XKB_COMPOSE_COMPOSED) return before.empty() ? ITS_TEXT : ALL; // an Arabic key writes two letters
    if (symbol == XK_BackSpace) return ALL;
    if (before[0] == XK_Multi_key) return symbol >> 8 == 0xFF ? NOTHING : ALL; // Enter, arrows and shortcuts go on
    for (KeySym accent : before) press(accent), press(XK_space), xkb_compose_state_reset(rules);
    return composes(symbol, text); // it may be the next accent
}

// ---- the wheel, and two fingers on a touchpad ----

// The desktop library reports whole notches only. The X server reports each of the small steps that add up to a notch:
// first its length, to every program, and then an event to the window under the pointer. With the last step of a notch
// it also presses a button, which becomes the library's notch.
static struct {
    float toRight = 0, down = 0; // the length of the last step, in notches; 0 once a window has been scrolled by it
    Time at = 0;                 // of that step
    Time scrolledAt = 0;         // of the last step that scrolled a window of ours; 0 after a notch without steps
    std::map<int, std::vector<XIScrollClassInfo>> axes; // by device
} g_steps;

static const std::vector<XIScrollClassInfo>& scrollAxes(Display* display, int device) {
    const auto [known, isNew] = g_steps.axes.try_emplace(device);
    int count;
    XIDeviceInfo* const its = isNew ? XIQueryDevice(display, device, &count) : nullptr;
    for (int i = 0; its && i < its->num_classes; i++)
        if (its->classes[i]->type == XIScrollClass)
            known->second.push_back(*reinterpret_cast<XIScrollClassInfo*>(its->classes[i]));
    if (its) XIFreeDeviceInfo(its);
    return known->second;
}

static void noteStep(const XIRawEvent& e) {
    constexpr Time PAUSE = 2000;                           // ms
    if (e.time - g_steps.at > PAUSE) g_steps.axes.clear(); // a new device may have got the number of an old one
    g_steps.toRight = g_steps.down = 0;
    g_steps.at = e.time;
    const double* moved = e.valuators.values; // one value for each axis in the mask
    for (int number = 0; number < e.valuators.mask_len * 8; number++) {
        if (!XIMaskIsSet(e.valuators.mask, number)) continue;
        const double by = *moved++;
        if (number < 2) continue; // the pointer itself has moved
        for (const XIScrollClassInfo& axis : scrollAxes(e.display, e.sourceid))
            if (axis.number == number)
                (axis.scroll_type == XIScrollTypeVertical ? g_steps.down : g_steps.toRight) =
                    float(by / axis.increment);
    }
}

// Makes a turn of the wheel, mostly by a part of a notch, of the event that follows a step. False for other events.
static bool scrolls(const XGenericEventCookie& x, SDL_Event* e) {
    if (x.evtype == XI_RawMotion && x.data) noteStep(*static_cast<const XIRawEvent*>(x.data));
    if (x.evtype != XI_Motion || !x.data || (!g_steps.toRight && !g_steps.down)) return false;
    const auto& its = *static_cast<const XIDeviceEvent*>(x.data);
    const auto& all = qvs().wins;
    const auto window = std::ranges::find_if(all, [&](QvWnd* w) { return !w->parent && qv_x11Window(w) == its.event; });
    if (window == all.end() || its.time != g_steps.at) return false;
    *e = {.wheel = {.type = SDL_MOUSEWHEEL, .windowID = (*window)->sdlId}};
    e->wheel.preciseX = std::exchange(g_steps.toRight, 0); // the event may come twice
    e->wheel.preciseY = -std::exchange(g_steps.down, 0);
    e->wheel.mouseX = int(its.event_x);
    e->wheel.mouseY = int(its.event_y);
    g_steps.scrolledAt = its.time;
    return true;
}

// What becomes of an event with what the X server says of it. 0: nothing.
static int note(SDL_Event* e) {
    static std::optional<Uint32> told; // of the key that becomes the next event,
    static DWORD pressedAt = 0;        // 0 when a program has made it up
    static Taken taken = NOTHING;      // of that key
    static Time button = 0;            // when the one was pressed or let go that becomes the next event
    // No key event has come with it, as the desktop library does not know the key.
    if (e->type == SDL_TEXTINPUT && std::exchange(told, std::nullopt)) e->text.windowID = QV_NO_KEY;
    if (e->type == SDL_KEYUP) e->key.keysym.unused = std::exchange(told, std::nullopt).value_or(0);
    if (e->type == SDL_KEYDOWN) {
        const Uint32 adopted = !told && isAdopted(e->key.keysym) ? QV_PRESSED_ELSEWHERE : 0;
        e->key.keysym.unused = std::exchange(told, std::nullopt).value_or(adopted);
        // The desktop's sticky keys hold Shift and Ctrl for us: the desktop library has seen them being let go.
        const Uint32 state = qv_stateOf(e->key.keysym);
        Uint16& mod = e->key.keysym.mod;
        mod |= (state & ShiftMask ? KMOD_LSHIFT : 0) | (state & ControlMask ? KMOD_LCTRL : 0);
        if (mod & KMOD_MODE && state & Mod5Mask) mod |= KMOD_RALT; // AltGr, where the library is such a layer
    }
    if (e->type == SDL_MOUSEBUTTONDOWN || e->type == SDL_MOUSEBUTTONUP) { // comes again after a very short click
        static Time before[2] = {};
        static Uint8 again = 0; // that often in this row of clicks, and the library counts it
        const Time at = std::exchange(button, 0);
        const bool press = e->type == SDL_MOUSEBUTTONDOWN;
        if (at && at == std::exchange(before[!press], at)) return again += press, 0;
        if (e->button.clicks <= again) again = 0;
        e->button.clicks -= again;
    }
    if (e->type == SDL_MOUSEWHEEL && g_steps.scrolledAt) return 0; // the steps of this notch have already scrolled
    if (e->type == SDL_KEYDOWN || e->type == SDL_MOUSEBUTTONDOWN)
        e->common.timestamp = pressedAt ? std::exchange(pressedAt, 0) : GetTickCount();
    if ((e->type == SDL_KEYDOWN && taken == ALL) || (e->type == SDL_TEXTINPUT && taken)) return 0;
    static bool left = false; // that event was a file's that is only carried across the window
    if (e->type == SDL_DROPCOMPLETE && left) return 0;
    if (e->type != SDL_SYSWMEVENT) return 1;
    const XEvent x = e->syswm.msg->msg.x11.event;
    taken = NOTHING;
    static const Atom leave = XInternAtom(x.xany.display, "XdndLeave", False);
    left = x.type == ClientMessage && x.xclient.message_type == leave;
    switch (x.type) {
    case KeyPress: {
        told = notePress(x.xkey);
        pressedAt = happenedAt(x.xkey.time);
        const bool shortcut = x.xkey.state & (ControlMask | Mod1Mask);
        std::string text;
        taken = composes(shortcut ? XK_Cancel : qv_symbolOf({.unused = *told}), text); // which writes nothing
        if (text.empty()) return 0;
        *e = {.text = {.type = SDL_TEXTINPUT, .windowID = QV_NO_KEY}}; // before what the key does itself
        SDL_utf8strlcpy(e->text.text, text.c_str(), sizeof e->text.text);
        return 1;
    }
    case ButtonPress:
        if (x.xbutton.button < Button4) g_accents.clear(); // no turn of the wheel
        if (x.xbutton.time != g_steps.scrolledAt) g_steps.scrolledAt = 0;
        pressedAt = happenedAt(x.xbutton.time);
        return 0;
    case GenericEvent: // over the library's successor: first of the device, then of the pointer
        if (const auto* its = static_cast<const XIDeviceEvent*>(x.xcookie.data);
            its && (x.xcookie.evtype == XI_ButtonPress || x.xcookie.evtype == XI_ButtonRelease)) {
            button = its->time;
            if (x.xcookie.evtype == XI_ButtonRelease) return 0;
            if (its->detail < Button4) g_accents.clear();
            if (button != g_steps.scrolledAt) g_steps.scrolledAt = 0;
            pressedAt = happenedAt(button);
        }
        return scrolls(x.xcookie, e);
    case KeyRelease: told = noteRelease(x.xkey); return 0;
    case KeymapNotify: noteMap(x.xkeymap); return 0;
    case PropertyNotify:
        if (x.xproperty.atom == XA_RESOURCE_MANAGER) qv_followScale();
        else if (QvWnd* w = qv_mainWindow(); w && x.xproperty.window == DefaultRootWindow(x.xproperty.display))
            qv_placeMayChange(w); // the monitors may be others
        return 0;
    case FocusIn:
    case FocusOut:
        if (!movesKeyboard(x.xfocus)) return 0;
        g_accents.clear();
        g_keys.arriving = x.type == FocusIn;
        *e = {}; // takes its turn among the keys
        e->type = qvs().keyboardEvent;
        e->user.code = x.type == FocusIn;
        return 1;
    }
    return 0;
}

void qv_pushEvent(const SDL_Event& e) {
    qvs().noted.push_back(e);
    SDL_Event own = {};
    own.type = qvs().notedEvent;
    if (SDL_PushEvent(&own) != 1) qvs().noted.pop_back();
}

// A layer over the library's successor shows the filter a copy. So what has changed takes its event's place.
int qv_noteKeys(void*, SDL_Event* e) {
    SDL_Event noted = *e;
    if (qv_followFinger(*e) || !note(&noted)) return 0;
    if (!memcmp(&noted, e, sizeof noted)) return 1;
    qv_pushEvent(noted);
    return 0;
}

// ---- what is held, once that event's turn has come ----

void qv_keyboardMoved(bool here) {
    QvState& s = qvs();
    s.keyboardAway = !here;
    for (auto& key : s.keys) key = 0;
    s.staleButtons |= SDL_GetMouseState(nullptr, nullptr); // their release may have gone elsewhere, too
}

// ---- in whatever program ----

static XSyncCounter idleTime(Display* display) {
    int major, minor, count = 0;
    if (!display || !XSyncQueryExtension(display, &major, &minor) || !XSyncInitialize(display, &major, &minor))
        return None;
    XSyncSystemCounter* all = XSyncListSystemCounters(display, &count);
    XSyncCounter found = None;
    for (int i = 0; i < count; i++)
        if (!strcmp(all[i].name, "IDLETIME")) found = all[i].counter;
    XSyncFreeSystemCounterList(all);
    return found;
}

unsigned qv::untouchedFor() {
    static Display* const display = XOpenDisplay(nullptr);
    static const XSyncCounter counter = idleTime(display);
    const unsigned onGnome = qv_untouchedOnGnome(); // an X server under Wayland hears only of its own programs
    XSyncValue ms;
    if (!counter || !XSyncQueryCounter(display, counter, &ms) || XSyncValueHigh32(ms)) return onGnome;
    return std::min<unsigned>(onGnome, XSyncValueLow32(ms));
}
