// All events of SDL, the desktop library, pass here first. SDL shows us each event of the X server, and then makes its
// own event of it, which says less. What is missing is added here: what a key types, whether it was pressed in our
// window, when that was, and whether another program has taken the keyboard.
#include <SDL_syswm.h>
#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/extensions/XInput2.h>
#include <xkbcommon/xkbcommon-compose.h>

#include "platform/internal.h"

// What we know of each key, by its code. A key that was down when the keyboard came to us was pressed in another
// program: it repeats here until it is released, and none of that is a press of ours.
static struct {
    bool elsewhere[256] = {}, down[256] = {};
    Time releasedAt[256] = {};
    int last = 0;          // the last key that was pressed here, modifiers aside
    bool arriving = false; // the keyboard has come to us, and the list of the keys that are down has not followed yet
} g_keys;

// True if the press is a repetition of a held key: the key is "released" and "pressed" in the same moment, or only
// pressed again. Another key ends the repetition: programs that type write a whole line in one moment.
static bool repeats(const XKeyEvent& e) {
    const int key = e.keycode & 0xFF;
    const bool another = g_keys.last && g_keys.last != key;
    return !another && (g_keys.down[key] || g_keys.releasedAt[key] == e.time);
}

// Returns what the key types without Ctrl, as QV_TYPES flags. SDL's key events don't tell: for "/" on a German keyboard
// they say 7.
static Uint32 typed(XKeyEvent e) {
    const bool altGr = e.state & Mod5Mask; // the right Alt key where it chooses characters
    e.state &= ~unsigned(ControlMask);
    char text[8];
    KeySym symbol = NoSymbol;
    const int length = XLookupString(&e, text, sizeof text, &symbol, nullptr);
    // 0xFF..: F9, the arrows and other keys that write nothing.
    const bool writes = symbol != NoSymbol && symbol >> 8 != 0xFF && !IsModifierKey(symbol);
    const bool slash = symbol == XK_slash || symbol == XK_KP_Divide;
    return slash * QV_TYPES_SLASH | (altGr && writes) * QV_TYPES_BY_ALTGR | (writes || length) * QV_TYPES;
}

static bool isModifier(XKeyEvent e) { return IsModifierKey(XLookupKeysym(&e, 0)); }

static Display* g_display = nullptr; // the connection that reported the last key

uint32_t qv_symbolOf(const SDL_Keysym& key) {
    KeySym symbol = NoSymbol;
    unsigned used;
    if (qv_codeOf(key)) XkbLookupKeySym(g_display, KeyCode(qv_codeOf(key)), qv_stateOf(key), &used, &symbol);
    return uint32_t(symbol);
}

static Uint32 packed(const XKeyEvent& e) { // for SDL_Keysym::unused, see qv_codeOf() and qv_stateOf()
    g_display = e.display;
    return e.keycode << 8 | e.state << 16;
}

static void hearHeldKeys(const XKeymapEvent& e) {
    if (!std::exchange(g_keys.arriving, false)) return; // the list also comes when the pointer enters a window
    g_keys.last = 0;
    for (int key = 0; key < 256; key++) {
        g_keys.elsewhere[key] = g_keys.down[key] = e.key_vector[key / 8] >> key % 8 & 1;
        g_keys.releasedAt[key] = 0;
    }
}

// True for a modifier that SDL presses by itself, because it was down when the keyboard came to us.
static bool isAdopted(const SDL_Keysym& key) {
    const bool modifier = key.scancode >= SDL_SCANCODE_LCTRL && key.scancode <= SDL_SCANCODE_RGUI;
    return modifier && (g_keys.arriving || std::ranges::count(g_keys.elsewhere, true));
}

// Converts the X server's time to our clock. A program that has stood still reads old events. Never returns a time in
// the future: a press must not seem to come after its own handling.
static DWORD happenedAt(Time server) {
    constexpr int LONGEST_MS = 60'000; // programs that make keys up may give them any time
    const DWORD now = GetTickCount(), difference = now - DWORD(server);
    if (!server) return now;
    static DWORD apart = difference; // between the two clocks, as shown by the events that come without a delay
    const int late = int(difference - apart);
    if (late <= 0 || late > LONGEST_MS) apart = difference;
    else apart++; // slowly: another computer's clock may drift
    return DWORD(server) + apart;
}

// ---- accents ----

static std::vector<KeySym> g_accents; // typed, and waiting for their letter; a click drops them

static xkb_compose_state* readRules() { // for accents in the user's language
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

// Adds to `text` what a key writes with the accents before it. An accent that doesn't fit the key is written alone.
enum Taken { NOTHING, ITS_TEXT, ALL }; // what is dropped of the key's own effect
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
    if (status == XKB_COMPOSE_COMPOSING) {
        g_accents.push_back(symbol);
        return ALL;
    }
    const std::vector<KeySym> before = std::exchange(g_accents, {});
    if (status == XKB_COMPOSE_COMPOSED) return before.empty() ? ITS_TEXT : ALL; // an Arabic key writes two letters
    // The key doesn't fit the accent or the Compose key (XK_Multi_key) before it. Backspace deletes just that.
    if (symbol == XK_BackSpace) return ALL;
    if (before[0] == XK_Multi_key) return symbol >> 8 == 0xFF ? NOTHING : ALL; // Enter, arrows and shortcuts still work
    for (KeySym accent : before) {
        press(accent);
        press(XK_space); // ^ and a blank is ^
        xkb_compose_state_reset(rules);
    }
    return composes(symbol, text); // it may be the next accent
}

// ---- the wheel, and two fingers on a touchpad ----

// SDL 2 reports whole notches only, and SDL 3 loses the first one in a window. The X server reports each of the small
// steps that add up to a notch: first its length, to every program, and then an event to the window under the pointer.
// With the last step of a notch it also presses a button, which becomes SDL's notch.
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

static void hearStep(const XIRawEvent& e) {
    constexpr Time PAUSE_MS = 2000;
    if (e.time - g_steps.at > PAUSE_MS) g_steps.axes.clear(); // a new device may have got the number of an old one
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

// After a step: turns the wheel, mostly by a part of a notch.
static void hearMotion(const XIDeviceEvent& e) {
    if (e.time != g_steps.at || (!g_steps.toRight && !g_steps.down)) return;
    const auto& all = qvs().wins;
    const auto window = std::ranges::find_if(all, [&](QvWnd* w) { return !w->parent && qv_x11Window(w) == e.event; });
    if (window == all.end()) return;
    SDL_Event turn = {.wheel = {.type = SDL_MOUSEWHEEL, .windowID = (*window)->sdlId}};
    turn.wheel.preciseX = std::exchange(g_steps.toRight, 0); // the event may come twice
    turn.wheel.preciseY = -std::exchange(g_steps.down, 0);
    turn.wheel.mouseX = int(e.event_x);
    turn.wheel.mouseY = int(e.event_y);
    g_steps.scrolledAt = e.time;
    qv_pushEvent(turn);
}

// ---- drags that leave the window ----

static Display* g_overSdl3 = nullptr; // where SDL 2 is a layer over SDL 3
static bool g_holdsMouse = false;     // until a button is released

void qv_keepDrag(QvWnd* w) {
    SDL_CaptureMouse(SDL_FALSE);         // SDL 2 looks again at the buttons, and captures the mouse
    Display* const display = g_overSdl3; // SDL 3 doesn't, since it believes that it still has the mouse
    if (!display || !SDL_GetMouseState(nullptr, nullptr)) return; // to the X server a finger holds a button, too
    int mouse = 0, ignored;
    unsigned held = 0;
    Window root, child;
    XQueryPointer(display, DefaultRootWindow(display), &root, &child, &ignored, &ignored, &ignored, &ignored, &held);
    if (!(held & (Button1Mask | Button2Mask | Button3Mask))) return;
    unsigned char events[XIMaskLen(XI_Motion)] = {};
    for (int type : {XI_ButtonPress, XI_ButtonRelease, XI_Motion}) XISetMask(events, type);
    XIGetClientPointer(display, None, &mouse);
    XIEventMask mask = {mouse, sizeof events, events};
    XIGrabDevice(display, mouse, qv_x11Window(w), CurrentTime, None, XIGrabModeAsync, XIGrabModeAsync, False, &mask);
    g_holdsMouse = true;
}

// ---- from the X server's event to SDL's ----

// What the X server's last event says about SDL's next one.
static struct {
    std::optional<Uint32> key; // for SDL_Keysym::unused
    Taken taken = NOTHING;     // what is dropped of that key's own effect
    DWORD happenedAt = 0;      // by our clock; 0 unless a key was pressed, a button clicked or a finger touches
    Time buttonAt = 0;         // by the server's clock; 0 unless SDL 2 is a layer over SDL 3
    bool filesLeft = false;    // dragged files have left the window
} g_said;

static void hearPress(const XKeyEvent& e) {
    const int key = e.keycode & 0xFF;
    const bool again = repeats(e), shortcut = e.state & (ControlMask | Mod1Mask);
    if (!again) g_keys.elsewhere[key] = false;
    g_keys.down[key] = true;
    if (!isModifier(e)) g_keys.last = key;
    g_said.key = packed(e) | typed(e) | !again * QV_NEW_PRESS | g_keys.elsewhere[key] * QV_PRESSED_ELSEWHERE;
    g_said.happenedAt = happenedAt(e.time);
    std::string text;
    // To the accents, a shortcut is like XK_Cancel: a key that fits none of them and types nothing.
    g_said.taken = composes(shortcut ? XK_Cancel : qv_symbolOf({.unused = *g_said.key}), text);
    if (text.empty()) return;
    SDL_Event written = {.text = {.type = SDL_TEXTINPUT, .windowID = QV_NO_KEY}}; // before what the key does itself
    SDL_utf8strlcpy(written.text.text, text.c_str(), sizeof written.text.text);
    qv_pushEvent(written);
}

static void hearRelease(const XKeyEvent& e) {
    g_keys.down[e.keycode & 0xFF] = false;
    g_keys.releasedAt[e.keycode & 0xFF] = e.time;
    g_said.key = packed(e);
}

// Returns the button's bit in SDL's mask; 0 for buttons that SDL doesn't have, and for 4 to 7, which are the wheel.
static uint32_t sdlMask(int button) {
    constexpr int FIRST_SIDE = 8, LAST_SIDE = 9;
    if (button >= FIRST_SIDE && button <= LAST_SIDE) return SDL_BUTTON(button - FIRST_SIDE + SDL_BUTTON_X1);
    return button >= Button1 && button <= Button3 ? SDL_BUTTON(button) : 0;
}

static void hearButton(int button, Time at) {
    // SDL doesn't report this press if the last release went to another program: it believes that the button is down.
    qvs().staleButtons &= ~sdlMask(button);
    if (button < Button4) g_accents.clear();              // and not for a turn of the wheel
    if (at != g_steps.scrolledAt) g_steps.scrolledAt = 0; // no step came with this notch, so SDL's event counts
    g_said.happenedAt = happenedAt(at);
}

// Events of single devices.
static void hearDevice(const XGenericEventCookie& x) {
    if (!x.data) return;
    const auto* its = static_cast<const XIDeviceEvent*>(x.data);
    switch (x.evtype) {
    case XI_RawMotion: return hearStep(*static_cast<const XIRawEvent*>(x.data));
    case XI_Motion: return hearMotion(*its);
    case XI_ButtonPress: // in place of ButtonPress if SDL 2 is a layer over SDL 3
        g_overSdl3 = x.display;
        g_said.buttonAt = its->time;
        return hearButton(its->detail, its->time);
    case XI_ButtonRelease:
        g_said.buttonAt = its->time;
        g_said.happenedAt = happenedAt(its->time);
        break;
    case XI_TouchBegin:
    case XI_TouchUpdate:
    case XI_TouchEnd: g_said.happenedAt = happenedAt(its->time); break;
    case XI_RawButtonRelease: // also if another window gets the release: then SDL believes that the button is down
        qvs().staleButtons |= sdlMask(static_cast<const XIRawEvent*>(x.data)->detail);
        if (std::exchange(g_holdsMouse, false)) XUngrabPointer(x.display, CurrentTime);
        break;
    }
}

// SDL keeps silent when a program grabs the keyboard, as a locked screen or an open menu does. The keys that are
// released meanwhile are never reported.
static void hearFocus(const XFocusChangeEvent& e) {
    if (e.detail == NotifyInferior || e.detail == NotifyPointer) return; // the keyboard stays where it was
    g_accents.clear();
    g_keys.arriving = e.type == FocusIn;
    SDL_Event moved = {}; // takes its turn among the keys
    moved.type = qvs().keyboardEvent;
    moved.user.code = e.type == FocusIn;
    qv_pushEvent(moved);
}

static void hear(const XEvent& x) {
    g_said = {};
    switch (x.type) {
    case KeyPress: return hearPress(x.xkey);
    case KeyRelease: return hearRelease(x.xkey);
    case KeymapNotify: return hearHeldKeys(x.xkeymap);
    case FocusIn:
    case FocusOut: return hearFocus(x.xfocus);
    case ButtonPress: return hearButton(int(x.xbutton.button), x.xbutton.time);
    case ButtonRelease: g_said.happenedAt = happenedAt(x.xbutton.time); break;
    case GenericEvent: return hearDevice(x.xcookie);
    case ClientMessage:
        g_said.filesLeft = x.xclient.message_type == XInternAtom(x.xclient.display, "XdndLeave", False);
        break;
    case PropertyNotify: // desktops change those of the root window when the scale or the monitors change
        if (x.xproperty.atom == XA_RESOURCE_MANAGER) qv_followScale();
        else if (QvWnd* w = qv_mainWindow(); w && x.xproperty.window == DefaultRootWindow(x.xproperty.display))
            qv_placeMayChange(w);
        break;
    }
}

// ---- the keyboard's layout ----

// Returns the ASCII character that the key types without Shift and the like, in the layout that is used now. 0: none.
static SDL_Keycode characterOf(unsigned code, unsigned state) {
    KeySym symbol = NoSymbol;
    unsigned used;
    const unsigned layout = XkbBuildCoreState(0, XkbGroupForCoreState(state));
    XkbLookupKeySym(g_display, KeyCode(code), layout, &used, &symbol);
    return symbol > XK_space && symbol < 0x80 ? SDL_Keycode(symbol) : 0;
}

// SDL 2 goes on using the layout in which the program started: after a change from an English layout to a German one,
// Ctrl+Z would be Ctrl+Y. A key that is held during the change stays the same key until it is released.
static void followLayout(SDL_Keysym& key) {
    constexpr unsigned CODE_OF_A = 38; // of the key that types "a" on English keyboards
    // By code. 0: SDL's symbol stays, as for Enter, and for ö, which can't be a shortcut by itself.
    static SDL_Keycode pressedAs[256] = {};
    const unsigned code = qv_codeOf(key), state = qv_stateOf(key);
    if (!code) return;
    if (key.unused & QV_NEW_PRESS) {
        const SDL_Keycode a = characterOf(CODE_OF_A, state);
        const bool hasLatinLetters = a >= 'a' && a <= 'z';
        const bool isLetterKey = key.scancode >= SDL_SCANCODE_A && key.scancode <= SDL_SCANCODE_Z;
        // Without Latin letters the key's place decides, also for the Hebrew "/", which is on the Q key.
        pressedAs[code] =
            isLetterKey && !hasLatinLetters ? 'a' + key.scancode - SDL_SCANCODE_A : characterOf(code, state);
    }
    if (pressedAs[code]) key.sym = pressedAs[code];
}

static void completePress(SDL_Keysym& key) {
    const Uint32 adopted = isAdopted(key) ? QV_PRESSED_ELSEWHERE : 0;
    key.unused = std::exchange(g_said.key, {}).value_or(adopted);
    followLayout(key);
    // The desktop's sticky keys hold Shift and Ctrl for the user, though SDL has seen their release.
    const Uint32 state = qv_stateOf(key);
    key.mod |= (state & ShiftMask ? KMOD_LSHIFT : 0) | (state & ControlMask ? KMOD_LCTRL : 0);
    if (key.mod & KMOD_MODE && state & Mod5Mask) key.mod |= KMOD_RALT; // AltGr, if SDL 2 is a layer over SDL 3
}

// Over SDL 3 a very short click is reported twice, and counted as two clicks in a row. True for the second report.
static bool comesAgain(SDL_MouseButtonEvent& e) {
    static Time lastAt[2] = {}; // of the last release and of the last press
    static Uint8 repeated = 0;  // presses that were reported twice in this row of clicks
    const bool press = e.type == SDL_MOUSEBUTTONDOWN;
    const Time at = std::exchange(g_said.buttonAt, 0);
    if (at && at == std::exchange(lastAt[press], at)) {
        repeated += press;
        return true;
    }
    if (e.clicks <= repeated) repeated = 0; // another row
    e.clicks -= repeated;
    return false;
}

// Adds to an event of SDL what the X server has said. Returns false if the event is to be dropped.
// Corrects a finger's time only over SDL 3: SDL 2 reports a touch before it shows us the X server's event. By then a
// raw event of the same touch has emptied g_said, so the finger doesn't get the time of an earlier touch.
static bool complete(SDL_Event& e) {
    const bool finger = e.type >= SDL_FINGERDOWN && e.type <= SDL_FINGERMOTION;
    if (e.type == SDL_KEYDOWN || e.type == SDL_MOUSEBUTTONDOWN || e.type == SDL_MOUSEBUTTONUP || finger)
        e.common.timestamp = g_said.happenedAt ? std::exchange(g_said.happenedAt, 0) : GetTickCount();
    switch (e.type) {
    case SDL_KEYDOWN: completePress(e.key.keysym); return g_said.taken != ALL;
    case SDL_KEYUP:
        e.key.keysym.unused = std::exchange(g_said.key, {}).value_or(0);
        followLayout(e.key.keysym);
        return true;
    case SDL_TEXTINPUT:
        if (std::exchange(g_said.key, {})) e.text.windowID = QV_NO_KEY; // no SDL_KEYDOWN: SDL doesn't know the key
        return g_said.taken == NOTHING;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: return !comesAgain(e.button);
    case SDL_MOUSEWHEEL: return !g_steps.scrolledAt; // else the steps of this notch have already scrolled
    case SDL_DROPCOMPLETE: return !g_said.filesLeft;
    }
    return true;
}

void qv_pushEvent(const SDL_Event& e) {
    qvs().pushed.push_back(e);
    SDL_Event own = {};
    own.type = qvs().pushedEvent;
    if (SDL_PushEvent(&own) != 1) qvs().pushed.pop_back();
}

// Over SDL 3 the filter gets a copy of the event. So an event that has changed is replaced by one of our own.
int qv_filterEvent(void*, SDL_Event* e) {
    if (e->type == SDL_SYSWMEVENT) {
        hear(e->syswm.msg->msg.x11.event);
        return 0;
    }
    SDL_Event completed = *e;
    if (!complete(completed) || qv_followFinger(completed)) return 0;
    if (!memcmp(&completed, e, sizeof completed)) return 1;
    qv_pushEvent(completed);
    return 0;
}

// ---- the keyboard has come or gone ----

void qv_keyboardMoved(bool here) {
    QvState& s = qvs();
    s.keyboardAway = !here;
    for (auto& key : s.keys) key = 0;
    // Another program may get the releases of mouse buttons, too. One that is pressed while the keyboard comes back was
    // pressed here: some desktops give a window the keyboard only after the press.
    if (!here) s.staleButtons |= SDL_GetMouseState(nullptr, nullptr);
}
