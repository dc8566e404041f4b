// Which virtual key a key event stands for, what is held down, key names, hotkeys, and cursors.
#include "platform/internal.h"
#include "platform/keyboard.h"

// --- Virtual keys -----------------------------------------------------------------------------------------------

int qv_virtualKey(SDL_Keycode symbol, SDL_Scancode place) {
    // Built on the first call. Letters, digits and most function and number pad keys are missing
    // here because the code below works them out by arithmetic. Both Enter keys give VK_RETURN, so
    // callers can't tell them apart. The signs from '\'' to '`' must all stay in the map: the
    // lookup by place further down uses at(), which throws if one is missing.
    static const std::map<SDL_Keycode, int> known = {{SDLK_BACKSPACE, VK_BACK},
                                                     {SDLK_TAB, VK_TAB},
                                                     {SDLK_RETURN, VK_RETURN},
                                                     {SDLK_KP_ENTER, VK_RETURN},
                                                     {SDLK_ESCAPE, VK_ESCAPE},
                                                     {SDLK_SPACE, VK_SPACE},
                                                     {SDLK_DELETE, VK_DELETE},
                                                     {SDLK_INSERT, VK_INSERT},
                                                     {SDLK_HOME, VK_HOME},
                                                     {SDLK_END, VK_END},
                                                     {SDLK_PAGEUP, VK_PRIOR},
                                                     {SDLK_PAGEDOWN, VK_NEXT},
                                                     {SDLK_LEFT, VK_LEFT},
                                                     {SDLK_RIGHT, VK_RIGHT},
                                                     {SDLK_UP, VK_UP},
                                                     {SDLK_DOWN, VK_DOWN},
                                                     {'\'', VK_OEM_7},
                                                     {',', VK_OEM_COMMA},
                                                     {'-', VK_OEM_MINUS},
                                                     {'.', VK_OEM_PERIOD},
                                                     {'/', VK_OEM_2},
                                                     {';', VK_OEM_1},
                                                     {'=', VK_OEM_PLUS},
                                                     {'[', VK_OEM_4},
                                                     {'\\', VK_OEM_5},
                                                     {']', VK_OEM_6},
                                                     {'`', VK_OEM_3},
                                                     {SDLK_CAPSLOCK, VK_CAPITAL},
                                                     {SDLK_PRINTSCREEN, VK_SNAPSHOT},
                                                     {SDLK_SCROLLLOCK, VK_SCROLL},
                                                     {SDLK_PAUSE, VK_PAUSE},
                                                     {SDLK_NUMLOCKCLEAR, VK_NUMLOCK},
                                                     {SDLK_APPLICATION, VK_APPS},
                                                     {SDLK_KP_DIVIDE, VK_DIVIDE},
                                                     {SDLK_KP_MULTIPLY, VK_MULTIPLY},
                                                     {SDLK_KP_MINUS, VK_SUBTRACT},
                                                     {SDLK_KP_PLUS, VK_ADD},
                                                     {SDLK_KP_0, VK_NUMPAD0},
                                                     {SDLK_KP_PERIOD, VK_DECIMAL},
                                                     {SDLK_LCTRL, VK_LCONTROL},
                                                     {SDLK_RCTRL, VK_RCONTROL},
                                                     {SDLK_LSHIFT, VK_LSHIFT},
                                                     {SDLK_RSHIFT, VK_RSHIFT},
                                                     {SDLK_LALT, VK_LMENU},
                                                     {SDLK_RALT, VK_RMENU},
                                                     {SDLK_MODE, VK_RMENU}, // AltGr, if SDL 2 is a layer over SDL 3
                                                     {SDLK_LGUI, VK_LWIN},
                                                     {SDLK_RGUI, VK_RWIN},
                                                     {SDLK_VOLUMEUP, 0xAF},
                                                     {SDLK_VOLUMEDOWN, 0xAE},
                                                     {SDLK_AUDIONEXT, 0xB0},
                                                     {SDLK_AUDIOPREV, 0xB1},
                                                     {SDLK_AUDIOSTOP, 0xB2},
                                                     {SDLK_AUDIOPLAY, 0xB3},
                                                     {SDLK_AUDIOMUTE, 0xAD},
                                                     {SDLK_MAIL, 0xB4},
                                                     {SDLK_AC_BACK, 0xA6},
                                                     {SDLK_AC_FORWARD, 0xA7}};

    // SDL names a letter key by its small letter, a virtual key is the capital: 'q' (0x71) becomes
    // 'Q' (0x51). The symbol goes before the place, so on a French layout the key labelled A is
    // 'A', although it lies where an American keyboard has Q.
    if (symbol >= 'a' && symbol <= 'z') return symbol - 'a' + 'A';
    if (symbol >= '0' && symbol <= '9') return symbol;
    // This has to come before the checks of the place. On a Dvorak layout the apostrophe lies at
    // the place of Q; it is found here as VK_OEM_7 and doesn't become 'Q'.
    if (auto found = known.find(symbol); found != known.end()) return found->second;
    // On layouts without Latin letters the key's place decides, so that shortcuts still work.
    if (place >= SDL_SCANCODE_A && place <= SDL_SCANCODE_Z) return 'A' + place - SDL_SCANCODE_A;
    // Reached when the digit row gives other signs without Shift. On a French layout the first key
    // gives '&', which isn't in the map, and counts as '1'. SDL's places run from 1 to 9 with 0
    // after them, while '0' comes before '1' as a character, so 0 needs a line of its own.
    if (place >= SDL_SCANCODE_1 && place <= SDL_SCANCODE_9) return '1' + place - SDL_SCANCODE_1;
    if (place == SDL_SCANCODE_0) return '0';
    // Below this limit a symbol is Latin: 'ö' at the place of the semicolon isn't taken for ';'
    // and ends up as 0.
    constexpr SDL_Keycode GREEK = 0x370; // where the other alphabets begin
    const bool sign = place >= SDL_SCANCODE_MINUS && place <= SDL_SCANCODE_SLASH;
    // The string lists the signs in the order of SDL's places, one character for each of the 12
    // from MINUS to SLASH. The Cyrillic 'х' lies at LEFTBRACKET, 2 after MINUS, which gives '['
    // and so VK_OEM_4. The upper limit keeps out symbols that SDL derives from a place because the
    // key has no character.
    if (sign && symbol >= GREEK && symbol < SDLK_SCANCODE_MASK)
        return known.at("-=[]\\\\;'`,./"[place - SDL_SCANCODE_MINUS]); // the backslash has two places
    if (symbol >= SDLK_F1 && symbol <= SDLK_F12) return VK_F1 + symbol - SDLK_F1;
    // SDL has F1 to F12 and F13 to F24 in two separate runs, but the virtual keys are one run:
    // SDLK_F13 gives VK_F12 + 1.
    if (symbol >= SDLK_F13 && symbol <= SDLK_F24) return VK_F12 + 1 + symbol - SDLK_F13;
    // The 0 of the number pad follows the 9 in SDL's order, so it is in the map instead.
    if (symbol >= SDLK_KP_1 && symbol <= SDLK_KP_9) return VK_NUMPAD1 + symbol - SDLK_KP_1;
    return 0;
}

UINT MapVirtualKeyW(UINT code, UINT) { return code; } // GetKeyNameTextW takes virtual keys, too

// --- What is held -----------------------------------------------------------------------------------------------

static SHORT stateOf(int vk, const QvHeld& held) { // 0x8000, a negative number: it is held
    // A mask with both sides, such as KMOD_SHIFT, matches if either of the two keys is held.
    auto mod = [&](int mask) { return SHORT(held.mods & mask ? 0x8000 : 0); };
    auto button = [&](Uint32 mask) { return SHORT(held.buttons & mask ? 0x8000 : 0); };
    switch (vk) {
    case VK_LBUTTON: return button(SDL_BUTTON_LMASK);
    case VK_RBUTTON: return button(SDL_BUTTON_RMASK);
    case VK_MBUTTON: return button(SDL_BUTTON_MMASK);
    case VK_XBUTTON1: return button(SDL_BUTTON_X1MASK);
    case VK_XBUTTON2: return button(SDL_BUTTON_X2MASK);
    case VK_SHIFT: return mod(KMOD_SHIFT);
    // The Windows or Command key counts as Ctrl, too, so shortcuts with Ctrl also work with it.
    // This holds for the general code only: VK_LCONTROL and VK_RCONTROL don't include it, and
    // qv_hotKeyFor() keeps the two apart.
    case VK_CONTROL: return mod(KMOD_CTRL | KMOD_GUI);
    // KMOD_MODE is AltGr, which qv_virtualKey() likewise reports as the right Alt key.
    case VK_MENU: return mod(KMOD_ALT | KMOD_MODE);
    case VK_LWIN: return mod(KMOD_LGUI);
    case VK_RWIN: return mod(KMOD_RGUI);
    case VK_LSHIFT: return mod(KMOD_LSHIFT);
    case VK_RSHIFT: return mod(KMOD_RSHIFT);
    case VK_LCONTROL: return mod(KMOD_LCTRL);
    case VK_RCONTROL: return mod(KMOD_RCTRL);
    case VK_LMENU: return mod(KMOD_LALT);
    case VK_RMENU: return mod(KMOD_RALT | KMOD_MODE);
    }
    // Other keys come from the shared table and not from `held`, so even GetKeyState() sees their
    // present state. Codes outside the table count as not held.
    return vk >= 0 && vk < 256 && qvs().keys[vk] ? SHORT(0x8000) : SHORT(0);
}

// While the object exists, GetAsyncKeyState() reports nothing as held. It is a flag and not a
// count: the first such object to be destroyed ends the pause.
QvInputPause::QvInputPause() { qvs().inputPaused = true; }

QvInputPause::~QvInputPause() {
    qv_dropInput();                       // it was meant for the other window, and might undo the user's choice
    // The release of a key may have gone to the other window or have just been dropped. Without
    // this, the key would stay marked as held.
    for (auto& key : qvs().keys) key = 0; // one that is still held counts again when it repeats
    qvs().inputPaused = false;
}

// A key must be marked in our table, and a modifier must also be reported by SDL. A general code
// such as VK_SHIFT is looked up under its own number, so whatever fills the table has to mark it
// along with VK_LSHIFT or VK_RSHIFT. Mouse buttons need no mark.
SHORT GetAsyncKeyState(int vk) {
    const QvState& s = qvs();
    if (s.inputPaused || s.keyboardAway) return 0;
    // SDL also counts a modifier that was pressed in another program.
    const bool onMouse = vk >= VK_LBUTTON && vk <= VK_XBUTTON2, ours = vk >= 0 && vk < 256 && s.keys[vk];
    if (!onMouse && !ours) return 0;
    // Buttons in `staleButtons` count as released, whatever SDL says.
    return stateOf(vk, {uint16_t(SDL_GetModState()), SDL_GetMouseState(nullptr, nullptr) & ~s.staleButtons});
}

// After a busy moment, Shift+Enter must not become Enter because Shift has been released since.
SHORT GetKeyState(int vk) {
    // This way uses the modifiers and buttons saved in `held` and passes over the checks for a
    // pause, a lost keyboard and stale buttons.
    if (qv_byUser()) return stateOf(vk, qvs().held);
    return GetAsyncKeyState(vk);
}

// True only on the UI thread while `inputAt` is set. The thread is compared first, so other
// threads never read `inputAt`.
bool qv_byUser() { return std::this_thread::get_id() == g_uiThread && qvs().inputAt; }

// Asks the system only if we had no input for 30 seconds: the user may be working in another program.
BOOL GetLastInputInfo(LASTINPUTINFO* out) {
    constexpr DWORD LATELY = 30000, NEVER = ~0u;
    // A `last` of 0 means no input yet. The subtraction is unsigned and stays right when the tick
    // count wraps around: from 0xFFFFFF9C to 100 it gives 200.
    const DWORD now = GetTickCount(), last = qvs().lastInput, here = last ? now - last : NEVER;
    // With our last input 5 seconds ago, `ago` is 5000 and the system isn't asked. With 60 seconds
    // here and 2 seconds in the system, it is 2000. If the system doesn't know, it answers ~0, and
    // our own 60000 remains.
    const DWORD ago = here < LATELY ? here : std::min<DWORD>(here, qv::untouchedFor());
    // If neither side knows of any input, the user counts as active right now and not as long
    // gone.
    out->dwTime = ago == NEVER ? now : now - ago;
    return TRUE;
}

// --- Names ------------------------------------------------------------------------------------------------------

static std::wstring keyName(int vk) {
    // Of the modifiers, only the general codes have names; VK_LSHIFT and its like give an empty
    // text. The signs are those of an American keyboard, matching what qv_virtualKey() assigns to
    // them.
    static const std::map<int, const wchar_t*> names = {{VK_SPACE, L"Space"},
                                                        {VK_RETURN, L"Enter"},
                                                        {VK_TAB, L"Tab"},
                                                        {VK_ESCAPE, L"Esc"},
                                                        {VK_BACK, L"Backspace"},
                                                        {VK_DELETE, L"Delete"},
                                                        {VK_INSERT, L"Insert"},
                                                        {VK_PAUSE, L"Pause"},
                                                        {VK_HOME, L"Home"},
                                                        {VK_END, L"End"},
                                                        {VK_PRIOR, L"Page Up"},
                                                        {VK_NEXT, L"Page Down"},
                                                        {VK_LEFT, L"Left"},
                                                        {VK_RIGHT, L"Right"},
                                                        {VK_UP, L"Up"},
                                                        {VK_DOWN, L"Down"},
                                                        {VK_SHIFT, L"Shift"},
                                                        {VK_CONTROL, L"Ctrl"},
                                                        {VK_MENU, L"Alt"},
                                                        {VK_CAPITAL, L"Caps Lock"},
                                                        {VK_SCROLL, L"Scroll Lock"},
                                                        {VK_OEM_1, L";"},
                                                        {VK_OEM_PLUS, L"="},
                                                        {VK_OEM_COMMA, L","},
                                                        {VK_OEM_MINUS, L"-"},
                                                        {VK_OEM_PERIOD, L"."},
                                                        {VK_OEM_2, L"/"},
                                                        {VK_OEM_3, L"`"},
                                                        {VK_OEM_4, L"["},
                                                        {VK_OEM_5, L"\\"},
                                                        {VK_OEM_6, L"]"},
                                                        {VK_OEM_7, L"'"}};
    if (auto found = names.find(vk); found != names.end()) return found->second;
    if ((vk >= 'A' && vk <= 'Z') || (vk >= '0' && vk <= '9')) return std::wstring(1, wchar_t(vk));
    if (vk >= VK_NUMPAD0 && vk <= VK_NUMPAD9) return L"Num " + std::to_wstring(vk - VK_NUMPAD0);
    if (vk >= VK_F1 && vk <= VK_F24) return L"F" + std::to_wstring(vk - VK_F1 + 1);
    return {};
}

int GetKeyNameTextW(LONG key, wchar_t* buffer, int capacity) {
    // 0x00410000 gives 0x41, which is "A". The mask removes any flags above these bits.
    const std::wstring name = keyName(key >> 16 & 0xFF); // the virtual key is in these bits
    // The buffer stays untouched in this case, so callers must look at the result before they read
    // it.
    if (capacity <= 0 || name.empty()) return 0;
    qv::copyText(buffer, size_t(capacity), name);
    // The length without the final null: "Page Down" has 9 characters, but with a capacity of 5
    // the result is 4.
    return std::min(int(name.size()), capacity - 1);
}

// --- Hotkeys ----------------------------------------------------------------------------------------------------

BOOL RegisterHotKey(HWND w, int id, UINT modifiers, UINT vk) {
    // Registering an id again replaces its entry, so a window has each id at most once.
    UnregisterHotKey(w, id);
    // Other flags, such as MOD_NOREPEAT, have to go: qv_hotKeyFor() compares the modifiers for
    // equality, and an extra bit would keep the hotkey from ever matching. The entry is stored
    // even though the result is FALSE.
    qvs().hotKeys.push_back({w, id, modifiers & (MOD_ALT | MOD_CONTROL | MOD_SHIFT | MOD_WIN), vk});
    return FALSE; // a hotkey doesn't work while another program is in front
}

BOOL UnregisterHotKey(HWND w, int id) {
    // This ends the validity of pointers from qv_hotKeyFor(), so don't keep one across a call to
    // this function or RegisterHotKey().
    std::erase_if(qvs().hotKeys, [=](const QvHotKey& key) { return key.hwnd == w && key.id == id; });
    return TRUE;
}

QvHotKey* qv_hotKeyFor(int vk, uint16_t mods) {
    // Caps Lock, Num Lock and AltGr (KMOD_MODE) are left out, so they don't prevent a match. The
    // others must agree exactly: Ctrl+Shift+A doesn't trigger a hotkey for Ctrl+A.
    UINT held = (mods & KMOD_ALT ? MOD_ALT : 0u) | (mods & KMOD_CTRL ? MOD_CONTROL : 0u) |
                (mods & KMOD_SHIFT ? MOD_SHIFT : 0u) | (mods & KMOD_GUI ? MOD_WIN : 0u);
    // If several entries have the same keys, the one registered first wins. Registering it again
    // moves it to the end.
    for (QvHotKey& key : qvs().hotKeys)
        if (int(key.vk) == vk && key.modifiers == held) return &key;
    return nullptr;
}

// --- Cursors ----------------------------------------------------------------------------------------------------

namespace {
// `sdl` is null if SDL can't create the shape; SetCursor() checks for that.
struct Cursor : QvGdi {
    explicit Cursor(SDL_SystemCursor id) : QvGdi(cursor), sdl(SDL_CreateSystemCursor(id)) { stock = 1; }
    SDL_Cursor* sdl;
};
} // namespace

HCURSOR LoadCursorW(HINSTANCE, const wchar_t* name) {
    // The names are compared as pointers, not as text, so only the IDC_ constants themselves are
    // found. IDC_ARROW isn't listed, because an unknown name gives the arrow anyway.
    static const std::map<const wchar_t*, SDL_SystemCursor> shapes = {
        {IDC_IBEAM, SDL_SYSTEM_CURSOR_IBEAM},     {IDC_WAIT, SDL_SYSTEM_CURSOR_WAIT},
        {IDC_SIZEWE, SDL_SYSTEM_CURSOR_SIZEWE},   {IDC_SIZENS, SDL_SYSTEM_CURSOR_SIZENS},
        {IDC_SIZEALL, SDL_SYSTEM_CURSOR_SIZEALL}, {IDC_NO, SDL_SYSTEM_CURSOR_NO},
        {IDC_HAND, SDL_SYSTEM_CURSOR_HAND}};
    static auto& made = *new std::map<const wchar_t*, Cursor*>; // never destroyed, like the cursors in it
    // A reference into the map: a new name starts as null and is filled in below. Later calls
    // return the same object, which lets SetCursor() recognize a cursor by its pointer. No lock
    // guards the map, so calls must not overlap.
    Cursor*& cursor = made[name];
    if (!cursor) {
        auto shape = shapes.find(name);
        cursor = new Cursor(shape == shapes.end() ? SDL_SYSTEM_CURSOR_ARROW : shape->second);
    }
    return cursor;
}

// Returns the cursor before, so that a caller can restore it. Null is remembered, but leaves the
// visible shape as it is. Since the cast relies on it, a cursor must come from LoadCursorW().
HCURSOR SetCursor(HCURSOR cursor) {
    HCURSOR before = std::exchange(qvs().cursor, cursor);
    if (cursor && cursor != before)
        if (SDL_Cursor* shape = static_cast<Cursor*>(cursor)->sdl) SDL_SetCursor(shape);
    return before;
}
