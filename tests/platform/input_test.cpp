// The messages that follow from events of the desktop: keys, characters, the mouse and dropped files.
#include "platform/caret.h"
#include "driver/driver.h"
#include "method.h"
#include "platform/edit_code.h"
#include "platform/touch.h"
#include "windows.h"
#include "xpress.h"

namespace {
// A main window with a child at (100, 50), so (110, 60) in the main window is (10, 10) in the
// child. A test pushes events as SDL would report them, calls settle(), and then looks at the
// messages that the windows have heard. These lists keep growing during a test, so later
// expectations include what came before unless the list is cleared.
struct Input : testing::Test {
    Window main{{.style = WS_OVERLAPPEDWINDOW}};
    Window child{{.style = WS_CHILD | WS_VISIBLE, .parent = main.w, .x = 100, .y = 50, .width = 100, .height = 50}};

    void SetUp() override {
        settle(); // the keyboard may still leave a window of the last test, which releases all keys
        SetFocus(main.w);
    }
    void TearDown() override {
        main.answer = child.answer = nullptr; // their variables end with the test
        SetFocus(nullptr);
    }
    // Goes the way of a real event: the filter sees it first, and it is queued unless the filter
    // returns 0.
    void push(SDL_Event e) {
        if (qv_filterEvent(nullptr, &e)) qv_pushEvent(e);
    }
    // The posted WM_APP is a marker: once the main window has heard it, the messages posted before
    // it are done. Events that are still waiting at the start of a round set the count back to 0,
    // because handling them may post more.
    void settle() { // after two quiet rounds all messages, and what they caused, are handled
        for (int quiet = 0; quiet < 2;) {
            quiet = qvs().pushed.empty() ? quiet + 1 : 0;
            const int before = main.count(WM_APP);
            PostMessageW(main.w, WM_APP, 0, 0);
            runUntil([&] { return main.count(WM_APP) > before; });
        }
    }
    // The symbol is what SDL believes the key types, the place is its position on the keyboard.
    // The characters come as a separate event, so a test has to call text() too.
    void key(SDL_Keycode symbol, SDL_Scancode place, int mods = 0, bool down = true, bool repeat = false) {
        SDL_Event e = {};
        e.type = down ? SDL_KEYDOWN : SDL_KEYUP;
        e.key.windowID = main.w->sdlId;
        e.key.repeat = repeat;
        e.key.keysym = {place, symbol, Uint16(mods), 0xDEAD}; // as SDL leaves it
        push(e);
    }
    // The text has to fit into SDL's array of 32 bytes with its terminator.
    void text(const char* utf8) {
        SDL_Event e = {};
        e.type = SDL_TEXTINPUT;
        e.text.windowID = main.w->sdlId;
        strcpy(e.text.text, utf8);
        push(e);
    }
    void mouse(int x, int y, uint32_t held = 0) {
        SDL_Event e = {};
        e.type = SDL_MOUSEMOTION;
        e.motion.windowID = main.w->sdlId;
        e.motion.state = held;
        e.motion.x = x;
        e.motion.y = y;
        push(e);
    }
    // The position is relative to the window given by over, or to the main window without it.
    void button(int x, int y, int which, int clicks, bool down, const Window* over = nullptr) {
        SDL_Event e = {};
        e.type = down ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP;
        e.button.windowID = (over ? over : &main)->w->sdlId;
        e.button.button = Uint8(which);
        e.button.clicks = Uint8(clicks);
        e.button.x = x;
        e.button.y = y;
        push(e);
    }
    // Joins the characters of the whole test so far. An emoji is one wchar_t here, so it needs no
    // pairs.
    std::wstring typed(const Window& w) const {
        std::wstring all;
        for (const MSG& m : w.heard)
            if (m.message == WM_CHAR) all += wchar_t(m.wParam);
        return all;
    }
};
} // namespace

// A symbol that has a virtual key decides: 'q' is Q, even at the place of A. Otherwise the
// position does, so '&' on the 1 key gives 1 and a Cyrillic letter the Latin one at its place. If
// neither helps, as for ü, the result is 0.
TEST(VirtualKey, FollowsTheSymbolThenThePosition) {
    const struct {
        SDL_Keycode symbol;
        SDL_Scancode place;
        int vk;
    } keys[] = {{'q', SDL_SCANCODE_A, 'Q'},   // French letters
                {0x441, SDL_SCANCODE_C, 'C'}, // the Cyrillic es is on the C key
                {'&', SDL_SCANCODE_1, '1'},
                {0x431, SDL_SCANCODE_COMMA, VK_OEM_COMMA}, // Cyrillic be
                {'\'', SDL_SCANCODE_Q, VK_OEM_7},          // Dvorak
                {',', SDL_SCANCODE_M, VK_OEM_COMMA},       // French
                {0xE0, SDL_SCANCODE_0, '0'},
                {SDLK_F12, SDL_SCANCODE_F12, VK_F12},
                {SDLK_F13, SDL_SCANCODE_F13, 0x7C},
                {SDLK_F24, SDL_SCANCODE_F24, VK_F24},
                {SDLK_KP_3, SDL_SCANCODE_KP_3, 0x63},
                {SDLK_KP_0, SDL_SCANCODE_KP_0, VK_NUMPAD0},
                {SDLK_KP_ENTER, SDL_SCANCODE_KP_ENTER, VK_RETURN},
                {'/', SDL_SCANCODE_SLASH, VK_OEM_2},
                {SDLK_RCTRL, SDL_SCANCODE_RCTRL, VK_RCONTROL},
                {SDLK_AUDIOMUTE, SDL_SCANCODE_AUDIOMUTE, 0xAD},
                {0xFC, SDL_SCANCODE_LEFTBRACKET, 0}}; // ü has none
    for (auto& k : keys) EXPECT_EQ(qv_virtualKey(k.symbol, k.place), k.vk) << SDL_GetScancodeName(k.place);
}

// SDL still reports the place in the popup, until the pointer moves.
TEST_F(Input, AClickAfterThePopupUnderThePointerHasGoneCountsWhereThePointerIs) {
    constexpr POINT IN_POPUP = {30, 40};
    {
        Window popup({.style = WS_POPUP | WS_VISIBLE, .x = 500, .y = 300}); // far from the corner of the main window
        SDL_WarpMouseInWindow(popup.w->sdlWindow, IN_POPUP.x, IN_POPUP.y);
        // The warp takes effect later. The popup may go only after SDL has noted the pointer in
        // it, because that outdated note is what the test is about.
        ASSERT_TRUE(runUntil([&] {
            int x, y;
            SDL_GetMouseState(&x, &y);
            return qvs().hover == popup.w && x == IN_POPUP.x && y == IN_POPUP.y;
        }));
    }
    // The popup is gone, but the pointer hasn't moved. Its true place, relative to the main
    // window, is what a click has to use.
    POINT pointer;
    GetCursorPos(&pointer);
    ScreenToClient(main.w, &pointer);
    SDL_Event notch = {.wheel = {.type = SDL_MOUSEWHEEL, .windowID = main.w->sdlId, .preciseY = 1}};
    notch.wheel.mouseX = pointer.x; // SDL tells the right place for the wheel
    notch.wheel.mouseY = pointer.y;
    // The wheel names another place than the popup's although the pointer stands still. This must
    // not end the correction of the click that follows.
    push(notch);
    // In the first round the events repeat the old place from the popup and have to be corrected.
    // In the second they name a new one, so the pointer has moved and they are believed.
    for (const auto& [told, is] : {std::pair{IN_POPUP, pointer}, {POINT{7, 9}, POINT{7, 9}}}) {
        mouse(told.x, told.y);
        button(told.x, told.y, SDL_BUTTON_LEFT, 1, true);
        button(told.x, told.y, SDL_BUTTON_LEFT, 1, false);
        settle();
        ASSERT_TRUE(main.last(WM_LBUTTONDOWN));
        EXPECT_EQ(main.last(WM_LBUTTONDOWN)->lParam, MAKELPARAM(is.x, is.y));
    }
}

TEST_F(Input, ControlWithALetterIsOneCharacter) {
    // The symbol is Cyrillic, so C follows from the position. The key already makes the control
    // character, 'C' - 0x40 = 3, and the text "c" after it must not add another.
    key(0x441, SDL_SCANCODE_C, KMOD_LCTRL);
    text("c");
    settle();
    ASSERT_TRUE(main.last(WM_KEYDOWN));
    EXPECT_EQ(main.last(WM_KEYDOWN)->wParam, WPARAM('C'));
    EXPECT_EQ(typed(main), L"\x03");
    // The event of the key carries no modifier here; just the X server's report of the press tells
    // that Ctrl counts.
    tellPress(main.w->sdlWindow, "c", XModifier::Control); // sticky keys: Ctrl counts without being held
    key('c', SDL_SCANCODE_C);
    settle();
    EXPECT_EQ(typed(main), L"\x03\x03");
}

TEST_F(Input, ControlWithSlashIsOneCharacterOnEveryKeyboard) {
    // "types" is what the X server says the key gives in this layout. A slash counts wherever it
    // is, even on the keypad; the last 7 types no slash, so five keys give four characters.
    const struct {
        SDL_Keycode symbol;
        SDL_Scancode place;
        const char* types;
    } keys[] = {{'/', SDL_SCANCODE_SLASH, "slash"},
                {'7', SDL_SCANCODE_7, "slash"},      // German
                {':', SDL_SCANCODE_PERIOD, "slash"}, // French
                {SDLK_KP_DIVIDE, SDL_SCANCODE_KP_DIVIDE, "KP_Divide"},
                {'7', SDL_SCANCODE_7, "7"}};
    for (auto& k : keys) {
        tellPress(main.w->sdlWindow, k.types, XModifier::Control);
        key(k.symbol, k.place, KMOD_LCTRL);
    }
    settle();
    EXPECT_EQ(typed(main), L"\x1F\x1F\x1F\x1F");
    EXPECT_EQ(main.last(WM_KEYDOWN)->wParam, WPARAM('7')); // a shortcut on that key still works

    tellPress(main.w->sdlWindow, "comma", XModifier::Control);
    // SDL names a full stop, but the layout types a comma here, and the key code follows the
    // layout.
    key('.', SDL_SCANCODE_SLASH, KMOD_LCTRL | KMOD_LSHIFT); // Russian
    settle();
    EXPECT_EQ(main.last(WM_KEYDOWN)->wParam, WPARAM(VK_OEM_COMMA));
}

// SDL 2 still reports the symbols of the layout in which the program started.
TEST_F(Input, KeysFollowTheLayoutInWhichTheyArePressed) {
    // The order of the layouts has to be that of the enum, whose values serve as the number of the
    // layout.
    ASSERT_EQ(system("setxkbmap us,de,fr,il"), 0);
    enum { ENGLISH, GERMAN, FRENCH, HEBREW };
    // "english" is the symbol SDL reports whatever the layout is, "code" the key's number in the X
    // server, and "vk" what has to come out. German swaps Y and Z. Hebrew letters have no virtual
    // key, so the English position decides.
    const struct {
        int layout, code;
        SDL_Keycode english;
        SDL_Scancode place;
        int vk;
    } keys[] = {{ENGLISH, 52, 'z', SDL_SCANCODE_Z, 'Z'},
                {GERMAN, 52, 'z', SDL_SCANCODE_Z, 'Y'},
                {GERMAN, 29, 'y', SDL_SCANCODE_Y, 'Z'},
                {FRENCH, 24, 'q', SDL_SCANCODE_Q, 'A'},
                {FRENCH, 58, 'm', SDL_SCANCODE_M, VK_OEM_COMMA},
                {FRENCH, 59, ',', SDL_SCANCODE_COMMA, VK_OEM_1},
                {FRENCH, 10, '1', SDL_SCANCODE_1, '1'},
                {HEBREW, 38, 'a', SDL_SCANCODE_A, 'A'},
                {HEBREW, 24, 'q', SDL_SCANCODE_Q, 'Q'}, // types "/"
                {HEBREW, 59, ',', SDL_SCANCODE_COMMA, VK_OEM_COMMA}};
    for (const auto& k : keys) {
        SCOPED_TRACE(std::to_string(k.layout) + " " + SDL_GetScancodeName(k.place));
        // The X server's report has to come before SDL's event, which is matched with it.
        tellKey(main.w->sdlWindow, k.code, k.layout, true, 7000);
        key(k.english, k.place);
        settle();
        EXPECT_EQ(main.last(WM_KEYDOWN)->wParam, WPARAM(k.vk));
        EXPECT_TRUE(qvs().keys[k.vk]);
        // Otherwise a microphone that this key opens would stay open.
        tellKey(main.w->sdlWindow, k.code, (k.layout + 1) % 4, false, 7001);
        // The release is reported in the next layout, where the key may have another meaning. It
        // still has to release the key that was pressed.
        key(k.english, k.place, 0, false);
        settle();
        EXPECT_FALSE(qvs().keys[k.vk]) << "also if the layout has changed meanwhile";
    }
    // Later tests expect the plain English layout.
    ASSERT_EQ(system("setxkbmap us"), 0);
}

TEST_F(Input, TheKeypadMovesTheCaretWithoutNumLock) {
    // SDL gives the same symbol for a keypad key with and without NumLock, so what the X server
    // says the key types has to decide between KP_Left and a 4.
    const struct {
        const char* types;
        SDL_Keycode symbol;
        SDL_Scancode place;
        int vk;
    } keys[] = {{"KP_Left", SDLK_KP_4, SDL_SCANCODE_KP_4, VK_LEFT},
                {"KP_End", SDLK_KP_1, SDL_SCANCODE_KP_1, VK_END},
                {"KP_Delete", SDLK_KP_PERIOD, SDL_SCANCODE_KP_PERIOD, VK_DELETE},
                {"Home", SDLK_HOME, SDL_SCANCODE_HOME, VK_HOME}};
    for (auto& k : keys) {
        tellKey(main.w->sdlWindow, k.types, true, 0);
        key(k.symbol, k.place);
        settle();
        EXPECT_EQ(main.last(WM_KEYDOWN)->wParam, WPARAM(k.vk)) << k.types;
    }
    // No report of the X server this time: NumLock in the event makes it the digit.
    key(SDLK_KP_4, SDL_SCANCODE_KP_4, KMOD_NUM); // types a 4
    settle();
    EXPECT_EQ(main.last(WM_KEYDOWN)->wParam, WPARAM(VK_NUMPAD0 + 4));
}

// Otherwise a microphone that this key opens would stay open.
TEST_F(Input, AKeypadKeyIsReleasedAsTheKeyThatWasPressed) {
    tellKey(main.w->sdlWindow, "KP_Insert", true, 0);
    key(SDLK_KP_0, SDL_SCANCODE_KP_0);
    settle();
    EXPECT_TRUE(qvs().keys[VK_INSERT]);
    // Looked up again now, this would be the key of the digit 0, and Insert would stay down.
    key(SDLK_KP_0, SDL_SCANCODE_KP_0, KMOD_NUM, false); // by now the key types a 0
    settle();
    EXPECT_FALSE(qvs().keys[VK_INSERT]);
}

TEST_F(Input, ShortcutsWorkWithKeypadKeys) {
    // The shortcut names Insert. The keypad's 0 has to trigger it, because without NumLock it
    // types Insert.
    RegisterHotKey(main.w, 1, MOD_CONTROL, VK_INSERT); // recorded without NumLock
    tellKey(main.w->sdlWindow, "KP_Insert", true, 0);
    key(SDLK_KP_0, SDL_SCANCODE_KP_0, KMOD_LCTRL);
    settle();
    EXPECT_EQ(main.count(WM_HOTKEY), 1);
    key(SDLK_KP_0, SDL_SCANCODE_KP_0, KMOD_LCTRL, false);
    settle();
    UnregisterHotKey(main.w, 1);
}

TEST_F(Input, AltGrTypesItsCharacters) {
    // AltGr is seen as the right Alt with the left Ctrl. It gives a system key message, but the
    // text stays a character and doesn't become a control code.
    key('e', SDL_SCANCODE_E, KMOD_RALT | KMOD_LCTRL);
    text("€");
    settle();
    EXPECT_EQ(main.last(WM_SYSKEYDOWN)->wParam, WPARAM('E'));
    EXPECT_EQ(typed(main), L"€");
}

TEST_F(Input, KeysGoToTheFocusAndRepeat) {
    // The events still name the main window, since the child is no window of its own for SDL. The
    // focus decides who hears them.
    SetFocus(child.w);
    key(SDLK_BACKSPACE, SDL_SCANCODE_BACKSPACE);
    key(SDLK_BACKSPACE, SDL_SCANCODE_BACKSPACE, 0, true, true);
    key(SDLK_BACKSPACE, SDL_SCANCODE_BACKSPACE, 0, false);
    text("a\U0001F600");
    settle();
    EXPECT_EQ(child.count(WM_KEYDOWN), 2);
    // A repeat count of 1 in the low bits, the key's place from bit 16 on, and bit 30 because the
    // key was already down. The release sets bit 31 as well.
    EXPECT_EQ(child.last(WM_KEYDOWN)->lParam, 0x40000001 | SDL_SCANCODE_BACKSPACE << 16);
    EXPECT_EQ(child.last(WM_KEYUP)->lParam, LPARAM(0xC0000001) | SDL_SCANCODE_BACKSPACE << 16);
    // Backspace sends no text event, so its character comes from the key itself, once for the
    // press and once for the repeat.
    EXPECT_EQ(typed(child), L"\b\ba\U0001F600");
    EXPECT_EQ(main.count(WM_KEYDOWN) + main.count(WM_CHAR), 0);
}

// What is typed right after a click into a field belongs to that field, however busy the program was.
TEST_F(Input, KeysFollowTheClickBeforeThem) {
    // The focus moves when the click is handled, not when it is pushed. Nothing settles between
    // click and key, so the target of the key must not be chosen at the time of the push.
    child.answer = [](const MSG& m) -> std::optional<LRESULT> {
        if (m.message == WM_LBUTTONDOWN) SetFocus(m.hwnd);
        return {};
    };
    button(110, 60, SDL_BUTTON_LEFT, 1, true);
    key('a', SDL_SCANCODE_A);
    text("a");
    settle();
    EXPECT_EQ(typed(child), L"a");
    EXPECT_EQ(main.count(WM_KEYDOWN), 0);
}

// After a busy moment a click and the keys typed after it arrive together.
TEST_F(Input, TypingFollowsTheClickThatMovedTheFocus) {
    child.answer = [this](const MSG& m) -> std::optional<LRESULT> {
        if (m.message == WM_LBUTTONDOWN) SetFocus(child.w);
        return {};
    };
    key('a', SDL_SCANCODE_A); // without a key, the text might count as the last test's shortcut
    text("a");
    button(110, 60, SDL_BUTTON_LEFT, 1, true);
    button(110, 60, SDL_BUTTON_LEFT, 1, false);
    // The text has no key before it, so it has to follow the click by its own place in the order.
    // The "a" from before the click stays with the main window.
    text("b");
    settle();
    EXPECT_EQ(typed(main), L"a");
    EXPECT_EQ(typed(child), L"b");
}

// After a busy moment the keys of a shortcut have been released long before its message is handled.
TEST_F(Input, HeldKeysAreThoseAtTheTimeOfTheMessage) {
    // The four events are pushed before the first message is handled. By then Shift is up, so
    // asking for the present state would give false both times.
    std::vector<bool> shift;
    main.answer = [&](const MSG& m) -> std::optional<LRESULT> {
        if (m.message == WM_KEYDOWN && m.wParam == VK_RETURN) shift.push_back(GetKeyState(VK_SHIFT) < 0);
        return {};
    };
    key(SDLK_LSHIFT, SDL_SCANCODE_LSHIFT, KMOD_LSHIFT);
    key(SDLK_RETURN, SDL_SCANCODE_RETURN, KMOD_LSHIFT);
    key(SDLK_LSHIFT, SDL_SCANCODE_LSHIFT, 0, false);
    key(SDLK_RETURN, SDL_SCANCODE_RETURN);
    settle();
    EXPECT_EQ(shift, (std::vector<bool>{true, false}));
}

TEST_F(Input, HotkeysReplaceTheKey) {
    EXPECT_FALSE(RegisterHotKey(main.w, 101, MOD_ALT | MOD_NOREPEAT, 'M'));
    SetFocus(child.w);
    // The shortcut goes to the main window although the child has the focus. Its text is dropped,
    // and the repeat gives neither a second WM_HOTKEY, because of MOD_NOREPEAT, nor a key for the
    // child.
    key('m', SDL_SCANCODE_M, KMOD_LALT);
    text("m");
    key('m', SDL_SCANCODE_M, KMOD_LALT, true, true);
    text("m");
    key('m', SDL_SCANCODE_M, KMOD_LALT | KMOD_LSHIFT); // another combination
    text("M");
    tellPress(main.w->sdlWindow, "m", XModifier::AltGr); // AltGr types a character
    key('m', SDL_SCANCODE_M, KMOD_RALT);
    text("m");
    settle();
    ASSERT_EQ(main.count(WM_HOTKEY), 1);
    EXPECT_EQ(main.last(WM_HOTKEY)->wParam, 101u);
    // The modifiers are in the low word, without MOD_NOREPEAT, and the key is in the high word.
    EXPECT_EQ(main.last(WM_HOTKEY)->lParam, MAKELPARAM(MOD_ALT, 'M'));
    // One for Alt with Shift, which isn't registered, and one for AltGr. Both also type their
    // letter.
    EXPECT_EQ(child.count(WM_SYSKEYDOWN), 2);
    EXPECT_EQ(typed(child), L"Mm");

    // For SDL this is the same event as with AltGr above. The modifier that the X server reports
    // makes the difference.
    tellPress(main.w->sdlWindow, "m", XModifier::Alt); // the right Alt key on keyboards without AltGr
    key('m', SDL_SCANCODE_M, KMOD_RALT);
    settle();
    EXPECT_EQ(main.count(WM_HOTKEY), 2);
    UnregisterHotKey(main.w, 101);
}

// A program may type several lines in one moment. A held key is also released and pressed in one moment.
TEST_F(Input, OnlyAHeldKeyRepeats) {
    const unsigned at = GetTickCount() - 50'000; // the X server's clock differs
    DWORD late = 0;
    // Keeps the longest time between an input and its handling. The subtraction is unsigned, so a
    // press dated after its handling would give a huge number and fail the check at the end.
    main.answer = [&](const MSG&) {
        if (qv_byUser()) late = std::max(late, GetTickCount() - qvs().inputAt);
        return std::nullopt;
    };
    // The event claims to be a repeat although a release lies between the presses. Press and
    // release have the same time, as for a held key, so the time alone can't tell the two cases
    // apart.
    auto stroke = [&](const char* types, SDL_Keycode symbol, SDL_Scancode place) {
        tellKey(main.w->sdlWindow, types, true, at);
        key(symbol, place, 0, true, true); // as SDL reports it
        tellKey(main.w->sdlWindow, types, false, at);
    };
    // Bit 30 of the last press tells whether it counted as a repeat.
    auto repeats = [&] {
        settle();
        return (main.last(WM_KEYDOWN)->lParam & 0x40000000) != 0;
    };
    // Between two presses of Return the letter is pressed, so the key can't have been held.
    for (int line = 0; line < 3; line++) {
        stroke("a", 'a', SDL_SCANCODE_A);
        stroke("Return", SDLK_RETURN, SDL_SCANCODE_RETURN);
        EXPECT_FALSE(repeats()) << line;
    }
    // Return directly after Return at the same moment: now it is a held key.
    stroke("Return", SDLK_RETURN, SDL_SCANCODE_RETURN);
    EXPECT_TRUE(repeats());
    EXPECT_LT(late, 10'000u) << "also if a press seems to come after its own handling";
}

TEST_F(Input, ClicksReachTheInnermostWindow) {
    // The third click of a row counts as a new press, so the messages are a press, a double click
    // and a press.
    for (int clicks : {1, 2, 3}) {
        button(110, 60, SDL_BUTTON_LEFT, clicks, true);
        button(110, 60, SDL_BUTTON_LEFT, clicks, false);
    }
    // Lies outside the child, so the main window gets it. The high word of wParam tells which
    // extra button it was.
    button(10, 20, SDL_BUTTON_X2, 1, true);
    settle();
    std::vector<UINT> buttons;
    // The values from press to double click are consecutive, with the release between them, which
    // is skipped.
    for (const MSG& m : child.heard)
        if (m.message >= WM_LBUTTONDOWN && m.message <= WM_LBUTTONDBLCLK && m.message != WM_LBUTTONUP)
            buttons.push_back(m.message);
    EXPECT_EQ(buttons, (std::vector<UINT>{WM_LBUTTONDOWN, WM_LBUTTONDBLCLK, WM_LBUTTONDOWN}));
    EXPECT_EQ(child.last(WM_LBUTTONDOWN)->wParam, WPARAM(MK_LBUTTON));
    EXPECT_EQ(child.last(WM_LBUTTONDOWN)->lParam, MAKELPARAM(10, 10));
    EXPECT_EQ(GET_XBUTTON_WPARAM(main.last(WM_XBUTTONDOWN)->wParam), 2);
    EXPECT_EQ(main.count(WM_LBUTTONDOWN), 0);
}

TEST_F(Input, WindowsWithoutDoubleClicksGetTwoPresses) {
    Window plain({.style = WS_CHILD | WS_VISIBLE, .parent = main.w, .cls = L"Plain"});
    // Below the child, which ends at y = 100, so the new window gets the clicks.
    button(110, 110, SDL_BUTTON_LEFT, 1, true);
    button(110, 110, SDL_BUTTON_LEFT, 2, true);
    settle();
    EXPECT_EQ(plain.count(WM_LBUTTONDOWN), 2);
}

TEST_F(Input, AClickReportedTwiceCountsOnce) {
    for (const unsigned at : {10, 10, 50}) // reported by the device, then by the pointer; and another click
        for (const bool down : {true, false}) {
            // The release is one millisecond after the press. A second report with the same times
            // is a copy, the one at 50 is a new click: three reports, two clicks.
            tellButton(down, at + !down);
            button(20, 30, SDL_BUTTON_LEFT, 1, down);
        }
    settle();
    EXPECT_EQ(main.count(WM_LBUTTONDOWN), 2);
    EXPECT_EQ(main.count(WM_LBUTTONUP), 2);
}

TEST_F(Input, LeavingIsReportedAndCaptureKeepsTheMouse) {
    TRACKMOUSEEVENT track{sizeof track, TME_LEAVE, child.w};
    // WM_MOUSELEAVE has to be ordered first. It comes when the mouse moves from the child to (10,
    // 10) in the main window.
    TrackMouseEvent(&track);
    mouse(110, 60);
    mouse(10, 10);
    settle();
    EXPECT_EQ(child.count(WM_MOUSELEAVE), 1);
    EXPECT_EQ(main.last(WM_MOUSEMOVE)->lParam, MAKELPARAM(10, 10));

    SetCapture(child.w);
    // Relative to the child this is 10 - 100 = -90 and 20 - 50 = -30. The position has to be read
    // as signed numbers.
    mouse(10, 20, SDL_BUTTON_LMASK);
    settle();
    const MSG* move = child.last(WM_MOUSEMOVE);
    EXPECT_EQ(GET_X_LPARAM(move->lParam), -90);
    EXPECT_EQ(GET_Y_LPARAM(move->lParam), -30);
    EXPECT_EQ(move->wParam, WPARAM(MK_LBUTTON));
    ReleaseCapture();
}

TEST_F(Input, ClickThroughWindowsPassTheMouseOn) {
    const POINT at = qv_screenOrigin(main.w);
    // Lies over the child: (20, 15) in the popup is (110, 55) in the main window and (10, 5) in
    // the child.
    Window popup({.style = WS_POPUP, .exStyle = WS_EX_TRANSPARENT, .parent = main.w, .x = at.x + 90, .y = at.y + 40});
    // Has no parent to which a click could go, so neither this window nor the main window may hear
    // one.
    Window alone({.style = WS_POPUP, .exStyle = WS_EX_TRANSPARENT});
    button(20, 15, SDL_BUTTON_LEFT, 1, true, &popup);
    button(20, 15, SDL_BUTTON_RIGHT, 1, true, &alone);
    settle();
    ASSERT_EQ(child.count(WM_LBUTTONDOWN), 1);
    EXPECT_EQ(child.last(WM_LBUTTONDOWN)->lParam, MAKELPARAM(10, 5));
    for (const Window* w : {&popup, &alone, &main}) EXPECT_EQ(w->count(WM_LBUTTONDOWN) + w->count(WM_RBUTTONDOWN), 0);
}

TEST_F(Input, TheWheelScrollsTheWindowUnderTheMouse) {
    SDL_Event e = {};
    e.type = SDL_MOUSEWHEEL;
    e.wheel.windowID = main.w->sdlId;
    // Half a notch is half of WHEEL_DELTA, so 60, and negative towards the user.
    e.wheel.preciseY = -0.5f;
    e.wheel.mouseX = 110;
    e.wheel.mouseY = 60;
    SetCapture(main.w); // has no effect
    // The X server presses a button for each notch. Without that, this one might belong to the last test's small steps.
    tellButton(true, 1);
    push(e);
    settle();
    ReleaseCapture();
    ASSERT_EQ(child.count(WM_MOUSEWHEEL), 1);
    EXPECT_EQ(GET_WHEEL_DELTA_WPARAM(child.last(WM_MOUSEWHEEL)->wParam), -60);
    EXPECT_EQ(child.count(WM_MOUSEHWHEEL), 0);
    EXPECT_EQ(main.count(WM_MOUSEWHEEL), 1); // the default answer passes it to the parent
}

TEST_F(Input, SmallWheelStepsCountOnce) {
    const auto notch = [&](unsigned at) { // the X server presses a button for it
        tellButton(true, at);
        push({.wheel = {.type = SDL_MOUSEWHEEL, .windowID = main.w->sdlId, .preciseY = -1}});
        tellButton(false, at);
    };
    // Collects the steps since the test began, so each expected list repeats the one before it.
    const auto turns = [&](UINT message) {
        settle();
        std::vector<int> all;
        for (const MSG& m : main.heard)
            if (m.message == message) all.push_back(GET_WHEEL_DELTA_WPARAM(m.wParam));
        return all;
    };
    // The steps give 0.75 * 120 = 90 and 0.25 * 120 = 30, and 12 sideways. Together they make the
    // full notch that SDL reports next, which therefore must not count again.
    tellStep(main.w->sdlWindow, 0, 0.75, 20, 30, 1000);
    tellStep(main.w->sdlWindow, -0.1, 0.25, 20, 30, 1010);
    notch(1010); // both steps together
    EXPECT_EQ(turns(WM_MOUSEWHEEL), (std::vector{-90, -30}));
    EXPECT_EQ(turns(WM_MOUSEHWHEEL), std::vector{-12});
    // No small steps came before this one, so the notch itself counts with its full 120.
    notch(1500); // from a device without steps
    EXPECT_EQ(turns(WM_MOUSEWHEEL), (std::vector{-90, -30, -120}));
    // A step is 0.003 * 120 = 0.36. The rest is kept: the third step reaches 1.08 and sends 1, and
    // the fourth isn't enough for another.
    for (unsigned at : {2000, 2010, 2020, 2030}) // each too small to scroll anything
        tellStep(main.w->sdlWindow, 0, 0.003, 20, 30, at);
    EXPECT_EQ(turns(WM_MOUSEWHEEL), (std::vector{-90, -30, -120, -1}));
}

TEST_F(Input, AFingerTapsScrollsDragsAndOpensMenus) {
    int w, h;
    SDL_GetWindowSize(main.w->sdlWindow, &w, &h);
    const auto finger = [&](Uint32 type, SDL_FingerID id, int x, int y) {
        // SDL gives the place of a finger as a fraction of the window, so pixels are divided by
        // the last column and row. Settling after each event keeps the real time between them.
        push({.tfinger = {type, 0, 0, id, x / (w - 1.f), y / (h - 1.f), 0, 0, 1, main.w->sdlId}});
        settle();
    };
    const auto heard = [&] {
        return std::array{main.count(WM_LBUTTONDOWN), main.count(WM_LBUTTONUP), main.count(WM_MOUSEWHEEL)};
    };
    finger(SDL_FINGERDOWN, 1, 20, 30);
    // A few pixels don't turn a tap into scrolling. Nothing is sent before the finger lifts, and
    // then the click counts where it first touched.
    finger(SDL_FINGERMOTION, 1, 23, 32); // it trembles
    EXPECT_EQ(heard(), (std::array{0, 0, 0}));
    finger(SDL_FINGERUP, 1, 23, 32);
    EXPECT_EQ(heard(), (std::array{1, 1, 0}));
    EXPECT_EQ(main.last(WM_LBUTTONUP)->lParam, MAKELPARAM(20, 30));

    finger(SDL_FINGERDOWN, 2, 20, 30);
    // 30 pixels down make 40 units of the wheel. Once a touch has scrolled, lifting the finger
    // doesn't click.
    finger(SDL_FINGERMOTION, 2, 25, 60);
    EXPECT_EQ(GET_WHEEL_DELTA_WPARAM(main.last(WM_MOUSEWHEEL)->wParam), 40);
    finger(SDL_FINGERUP, 2, 25, 60);
    EXPECT_EQ(heard(), (std::array{1, 1, 1}));

    // Longer than a finger has to stay for a long press.
    const auto rest = [] { std::this_thread::sleep_for(std::chrono::milliseconds(510)); };
    finger(SDL_FINGERDOWN, 3, 20, 30);
    // Moving 12 pixels sideways first must not keep the touch from scrolling afterwards.
    finger(SDL_FINGERMOTION, 3, 32, 30); // a thumb moves in an arc
    finger(SDL_FINGERMOTION, 3, 35, 60);
    finger(SDL_FINGERUP, 3, 35, 60);
    EXPECT_EQ(heard(), (std::array{1, 1, 2}));

    // A finger that rests and then lifts opens the menu: a right click at the place where it first
    // touched.
    finger(SDL_FINGERDOWN, 3, 20, 30);
    rest();
    finger(SDL_FINGERUP, 3, 23, 30);
    EXPECT_EQ(main.count(WM_RBUTTONDOWN), 1);
    EXPECT_EQ(main.last(WM_RBUTTONUP)->lParam, MAKELPARAM(20, 30));

    // By the X server's times this touch lasted 100 ms, so it is a tap, although more than 500 ms
    // pass here.
    tellFinger(true, 9000);
    finger(SDL_FINGERDOWN, 3, 20, 30);
    rest(); // the client was busy, not the finger slow
    tellFinger(false, 9100);
    finger(SDL_FINGERUP, 3, 20, 30);
    EXPECT_EQ(main.count(WM_RBUTTONDOWN), 1);
    EXPECT_EQ(heard(), (std::array{2, 2, 2}));

    // Moving after a rest drags: the left button is held down while the finger moves.
    finger(SDL_FINGERDOWN, 3, 20, 30);
    rest();
    finger(SDL_FINGERMOTION, 3, 20, 60);
    EXPECT_EQ(main.last(WM_MOUSEMOVE)->wParam, WPARAM(MK_LBUTTON));
    // A new finger has to end the drag of the lost one, otherwise the button would stay down. So
    // presses and releases are equal again.
    finger(SDL_FINGERDOWN, 4, 90, 30); // the end of the other touch was never reported
    EXPECT_EQ(heard(), (std::array{3, 3, 2}));
    finger(SDL_FINGERUP, 4, 90, 30);
    // A pointer placed where the finger was still belongs to the finger. At another place it is
    // the mouse again.
    for (const int y : {30, 60}) { // no tooltip shows where the finger was
        SDL_WarpMouseInWindow(main.w->sdlWindow, 90, y);
        EXPECT_EQ(qv_byFinger(), y == 30);
    }
}

TEST_F(Input, DroppedFilesArriveTogether) {
    // SDL sends one event for each file between a begin and an end. The window gets a single
    // message, after the end.
    for (auto [type, file] :
         {std::pair(SDL_DROPBEGIN, ""), {SDL_DROPFILE, "/a/b.png"}, {SDL_DROPFILE, "/a/é"}, {SDL_DROPCOMPLETE, ""}}) {
        SDL_Event e = {};
        e.type = type;
        e.drop.windowID = main.w->sdlId;
        // Allocated by SDL, because whoever handles the event frees the name with SDL_free.
        e.drop.file = *file ? SDL_strdup(file) : nullptr;
        push(e);
    }
    settle();
    ASSERT_EQ(main.count(WM_DROPFILES), 1);
    HDROP drop = reinterpret_cast<HDROP>(main.last(WM_DROPFILES)->wParam);
    wchar_t name[5];
    // This index asks for the number of files. Without a buffer the length of a name is returned,
    // here the 8 characters of /a/b.png.
    EXPECT_EQ(DragQueryFileW(drop, 0xFFFFFFFF, nullptr, 0), 2u);
    EXPECT_EQ(DragQueryFileW(drop, 0, nullptr, 0), 8u);
    // Four characters and the terminator just fill the buffer; é counts as one.
    EXPECT_EQ(DragQueryFileW(drop, 1, name, 5), 4u);
    EXPECT_STREQ(name, L"/a/é");
    EXPECT_EQ(DragQueryFileW(drop, 2, name, 5), 0u);
    DragFinish(drop);
}

TEST(KeyNames, MatchTheLabelsOfTheKeys) {
    // The virtual key stands from bit 16 on, where Windows has the scan code. A key without a name
    // gives length 0 and an empty text.
    const struct {
        LONG key;
        std::wstring name;
    } names[] = {{0x2E << 16 | 1 << 24, L"Delete"},
                 {0x70 << 16, L"F1"},
                 {0x87 << 16, L"F24"},
                 {0x63 << 16, L"Num 3"},
                 {'Q' << 16, L"Q"},
                 {VK_OEM_5 << 16, L"\\"},
                 {0xAD << 16, L""}};
    for (auto& n : names) {
        wchar_t buffer[64] = L"";
        EXPECT_EQ(GetKeyNameTextW(n.key, buffer, 64), int(n.name.size()));
        EXPECT_EQ(buffer, n.name);
    }
    wchar_t small[3];
    // The name is cut to two letters, because the terminator needs the third place. The result
    // counts what was written.
    EXPECT_EQ(GetKeyNameTextW(VK_BACK << 16, small, 3), 2);
    EXPECT_STREQ(small, L"Ba");
}

// ---- text fields ----

namespace {
// Four edit fields in the same corner of the main window, away from the child. Tests choose one by
// the focus; one that is to be clicked has to be moved first.
struct Fields : Input {
    HWND field = make(0), other = make(0), secret = make(ES_PASSWORD), fixed = make(ES_READONLY);

    HWND make(DWORD style) {
        return CreateWindowExW(0, L"EDIT", L"", WS_CHILD | WS_VISIBLE | style, 0, 0, 90, 40, main.w, nullptr, nullptr,
                               nullptr);
    }
    static std::wstring written(HWND w) {
        wchar_t all[100];
        GetWindowTextW(w, all, 100);
        return all;
    }
    // Works for a to z, whose places are consecutive in SDL. It sends no text, so a test adds that
    // itself if the key is to type something.
    void press(char letter, bool control = false, bool repeat = false) {
        // tellPress() needs a modifier. AltGr doesn't change the letters of the test's keyboard.
        tellPress(main.w->sdlWindow, std::string(1, letter).c_str(), control ? XModifier::Control : XModifier::AltGr);
        key(letter, SDL_Scancode(SDL_SCANCODE_A + letter - 'a'), control ? KMOD_LCTRL : 0, true, repeat);
    }
    void letGo(char letter) { key(letter, SDL_Scancode(SDL_SCANCODE_A + letter - 'a'), 0, false); }
};
} // namespace

// ---- with an input method ----

namespace {
// Fields with a simple input method that turns small letters into capitals and ends a word at a
// blank. It answers in its own time, so results are waited for and not read right after typing.
struct MethodFields : Fields {
    Method method;

    void SetUp() override {
        SetForegroundWindow(main.w);
        SetFocus(field);
        ASSERT_TRUE(runUntil([&] { return method.reads.load(); })); // it takes a moment until they are connected
    }
    void type(const char* keys) {
        for (; *keys; keys++) type(*keys);
    }
    // A whole stroke in the order of a real one: press, text, release, each key event announced by
    // the X server's report. Return is below the blank and has no text.
    void type(char c) {
        const char letter[] = {c, 0};
        tellKey(main.w->sdlWindow, c == ' ' ? "space" : c == '\r' ? "Return" : letter, true, 5000);
        key(c, SDL_GetScancodeFromKey(c));
        if (c >= ' ') text(letter);
        tellKey(main.w->sdlWindow, c == ' ' ? "space" : c == '\r' ? "Return" : letter, false, 5001);
        key(c, SDL_GetScancodeFromKey(c), 0, false);
    }
    // On failure the second check shows what the field really holds.
    void expect(HWND w, const std::wstring& text) {
        EXPECT_TRUE(runUntil([&] { return written(w) == text; }, 10000));
        EXPECT_EQ(written(w), text);
    }
};
} // namespace

TEST_F(MethodFields, ComposeWordsFromKeys) {
    type("ab");
    expect(field, L"AB"); // shown before the word is finished
    type(" c1");
    expect(field, L"AB C1");
}

TEST_F(MethodFields, UndoOneWordOfATextWithoutBlanks) {
    method.wide = true;
    // In this mode the blanks just end the words and are not written.
    type("ab c de 1");
    expect(field, L"ＡＢＣＤＥ1");
    // The first undo removes the last word together with the digit after it, and each further one
    // removes another word.
    for (const wchar_t* left : {L"ＡＢＣ", L"ＡＢ", L""}) {
        SendMessageW(field, EM_UNDO, 0, 0);
        EXPECT_EQ(written(field), left);
    }
}

TEST_F(MethodFields, ShowTheCaretInsideTheWordThatIsCorrected) {
    const auto write = [this](const std::wstring& text, int lettersBeforeCaret) {
        // The method counts the letters behind the caret: with three letters and the caret after
        // the first, that is 2.
        method.behind = unsigned(text.size()) - unsigned(lettersBeforeCaret);
        type("a");
        expect(field, text);
        // The method learns the caret's place on the screen, so the field's position is converted.
        // Only x is compared.
        POINT caret = {GET_X_LPARAM(SendMessageW(field, EM_POSFROMCHAR, WPARAM(lettersBeforeCaret), 0)), 0};
        ClientToScreen(field, &caret);
        EXPECT_TRUE(runUntil([&] { return std::abs(method.caretX - caret.x) <= 1; })); // 1: both are rounded
    };
    write(L"A", 1);
    write(L"AA", 2);
    write(L"AAA", 1);
    write(L"AAAA", 4);
}

// All events arrive together, as after a busy moment. A click ends the word, and the method delivers it late.
TEST_F(MethodFields, KeepTheWholeWordAtAClick) {
    // Below the first field, so that the click at (5, 105) hits this one.
    SetWindowPos(other, nullptr, 0, 100, 0, 0, SWP_NOSIZE);
    type("ab");
    button(5, 105, SDL_BUTTON_LEFT, 1, true);
    button(5, 105, SDL_BUTTON_LEFT, 1, false);
    type("cd ");
    expect(other, L"CD ");
    // No blank ended this word, but the click must neither lose it nor carry it into the other
    // field.
    EXPECT_EQ(written(field), L"AB");
}

TEST_F(MethodFields, HidePasswordsFromTheMethod) {
    SetFocus(secret);
    type("pw");
    expect(secret, L"pw");
    SendMessageW(secret, EM_SETPASSWORDCHAR, 0, 0); // shows the password, which still must not reach the method
    type("q");
    expect(secret, L"pwq");
    // A field that can't be changed and a window that isn't a field: their keys must not reach the
    // method either.
    for (HWND w : {fixed, main.w}) {
        SetFocus(w);
        type("r");
        settle();
    }
    SetFocus(field);
    // Proves that the method still listens. Its answer also comes after whatever it had been sent
    // before, so the check below isn't too early.
    type("a ");
    expect(field, L"A ");
    const std::string heard = method.heard();
    EXPECT_EQ(heard.find_first_of("pwqr"), std::string::npos) << heard;
}

TEST_F(MethodFields, WorkWithoutAHangingMethod) {
    type("a");
    expect(field, L"A");
    // The unfinished "A" stays in the field, and the next letters are typed as they are, which the
    // small ones show.
    method.hangs = true;
    type("bc");
    expect(field, L"Abc");
    method.hangs = false;
    do { // the method is used again once it has answered
        runFor(20);
        // Without the method "d " appears, with it "D ". Both have two characters, so each round
        // waits for either and tries again until the capital comes.
        SetWindowTextW(field, L"");
        type("d ");
        ASSERT_TRUE(runUntil([&] { return written(field).size() == 2; }));
    } while (written(field) != L"D ");
}

// ---- the push-to-talk key ----

namespace {
// V is the push-to-talk key, but the focus is in a text field. So a press types its letter at
// first; if the key stays down, the letter is taken back and the key counts as pressed.
struct KeyToTalk : Fields {
    void SetUp() override {
        ASSERT_TRUE(bringKeyboard(main));
        qv_talkWith('V');
        SetFocus(field);
        settle();
    }
    void TearDown() override {
        // Both settings are global and would change the following tests.
        qv_drawnBox = [] { return HWND(nullptr); };
        qv_talkWith(0);
        Fields::TearDown();
    }
    // Presses without letting go; a test does that with letGo() when it wants a tap.
    void type(const char* letter) {
        press(*letter);
        text(letter);
    }
    // Asks as the client does for its microphone. While it is open whether the key types or talks,
    // the answer is no.
    static bool talks() { return GetAsyncKeyState('V') < 0; }
};
} // namespace

TEST_F(KeyToTalk, TypesItsLetterWhenTapped) {
    for (const char* letter : {"v", "i", "v"}) {
        type(letter);
        settle();
        EXPECT_FALSE(talks());
        letGo(*letter);
    }
    // The next key decides that this v was a letter. It must not start to talk later, though it
    // isn't released here.
    type("v"); // when typing fast, the next key is pressed before this one is released
    type("e");
    settle();
    EXPECT_EQ(written(field), L"vivve");
    runFor(300);
    EXPECT_FALSE(talks());
    EXPECT_EQ(written(field), L"vivve");
}

TEST_F(KeyToTalk, LeavesNoLetterWhenHeld) {
    SetWindowTextW(field, L"one two");
    // Selects "two", so the letter replaces it for a moment. Text, selection, link and the undo
    // state have to come back as they were.
    SendMessageW(field, EM_SETSEL, 4, 7);
    const LRESULT selection = SendMessageW(field, EM_GETSEL, 0, 0);
    const std::vector<EditRun> link{{.start = 4, .end = 7, .thing = 9}};
    editSetRuns(field, link);
    type("v");
    settle();
    EXPECT_EQ(written(field), L"one v");
    // Still undecided: the key may become speech, but it doesn't talk yet.
    EXPECT_TRUE(qv_mayTalk());
    EXPECT_FALSE(talks());
    ASSERT_TRUE(runUntil(talks));
    EXPECT_EQ(written(field), L"one two");
    EXPECT_EQ(SendMessageW(field, EM_GETSEL, 0, 0), selection);
    EXPECT_EQ(editRuns(field), link);
    EXPECT_FALSE(SendMessageW(field, EM_CANUNDO, 0, 0));

    // The repeats of a held key neither type nor end the talking.
    press('v', false, true);
    settle();
    EXPECT_TRUE(talks());
    letGo('v');
    settle();
    EXPECT_FALSE(talks());
    EXPECT_EQ(written(field), L"one two");
}

TEST_F(KeyToTalk, LeavesNoLetterInABoxThatTheClientDraws) {
    SetFocus(main.w);
    // The main window isn't an edit field whose old state could be put back. A backspace after the
    // letter has to remove it, which is why two characters are expected.
    qv_drawnBox = [] { return GetFocus(); };
    main.heard.clear();
    type("v");
    settle();
    EXPECT_FALSE(talks());
    ASSERT_TRUE(runUntil(talks));
    settle();
    std::wstring characters;
    for (const MSG& m : main.heard)
        if (m.message == WM_CHAR) characters += wchar_t(m.wParam);
    EXPECT_EQ(characters, L"v\b");
    letGo('v');
    settle();
}

TEST_F(KeyToTalk, TalksImmediatelyWhereItTypesNothing) {
    SetFocus(main.w);
    // There is no field and no drawn box, so no letter has to be waited for.
    press('v');
    settle();
    EXPECT_TRUE(talks());
    letGo('v');

    SetFocus(field);
    const std::tuple<int, SDL_Keycode, SDL_Scancode> others[] = {{VK_F1 + 8, SDLK_F9, SDL_SCANCODE_F9},
                                                                 {VK_CAPITAL, SDLK_CAPSLOCK, SDL_SCANCODE_CAPSLOCK}};
    for (auto [vk, symbol, place] : others) {
        qv_talkWith(vk);
        key(symbol, place, KMOD_CAPS);
        settle();
        EXPECT_LT(GetAsyncKeyState(vk), 0);
        // The modifiers still contain Caps Lock after the release, so the state must come from the
        // key and not from them.
        key(symbol, place, KMOD_CAPS, false); // its light stays on
        settle();
        EXPECT_EQ(GetAsyncKeyState(vk), 0);
    }
    qv_talkWith(VK_MENU);
    // On layouts with AltGr the right Alt key has this name, and it still has to count as the Alt
    // key that was chosen.
    tellKey(main.w->sdlWindow, "ISO_Level3_Shift", true, 0);
    key(SDLK_RALT, SDL_SCANCODE_RALT, KMOD_RALT);
    settle();
    EXPECT_TRUE(qvs().keys[VK_MENU]) << "AltGr";
    key(SDLK_RALT, SDL_SCANCODE_RALT, 0, false);
    settle();
}

TEST_F(KeyToTalk, StillWorksInShortcuts) {
    SetWindowTextW(field, L"a");
    qv_talkWith('A');
    // With Ctrl the press is a shortcut: it selects the text and doesn't talk.
    press('a', true); // selects all
    settle();
    EXPECT_GE(GetAsyncKeyState('A'), 0);
    EXPECT_EQ(SendMessageW(field, EM_GETSEL, 0, 0), MAKELPARAM(0, 1));
}

// If another program gets the release of a button, SDL believes that it is still down, and doesn't report the next
// press.
TEST_F(KeyToTalk, AMouseButtonTalksAgainAtTheFirstPressInThisProgram) {
    const auto talks = [] { return GetAsyncKeyState(VK_XBUTTON1) < 0; };
    // Moves the real pointer through the X server, because the test needs SDL's own idea of which
    // buttons are down.
    Driver hand(getpid());
    hand.move(20, 20);
    ASSERT_TRUE(runUntil([&] { return hand.hasKeyboard(); }));
    settle();
    hand.hold(Driver::side, true);
    ASSERT_TRUE(runUntil(talks));
    // The keyboard leaves the program and returns. The button counts as released from then on,
    // although it is in fact still held.
    qv_keyboardMoved(false);
    qv_keyboardMoved(true);
    EXPECT_FALSE(talks()) << "it may have been released meanwhile";
    // SDL reports no press here, so the X server's report alone has to start the talking. The
    // keyboard arriving after it must not undo that.
    tellButton(true, 0, Driver::side);
    qv_keyboardMoved(true); // some desktops give the window the keyboard only now
    EXPECT_TRUE(talks());
    tellReleaseElsewhere(Driver::side);
    EXPECT_FALSE(talks()) << "the microphone would stay open";
    // The real button is released at the end, so that it isn't still down in the next test.
    hand.hold(Driver::side, false);
    settle();
    EXPECT_FALSE(talks());
}

TEST_F(MethodFields, LetThePushToTalkKeyPassTheMethod) {
    type("ha");
    expect(field, L"HA");
    qv_talkWith('V');
    // The word is still unfinished when the key is pressed. Held, the key talks, and neither the
    // method nor the field may add a letter to the word.
    tellKey(main.w->sdlWindow, "v", true, 6000);
    key('v', SDL_SCANCODE_V);
    text("v");
    EXPECT_TRUE(runUntil([] { return GetAsyncKeyState('V') < 0; }));
    expect(field, L"HA");
    // The fixture's own clean-up doesn't reset the key.
    qv_talkWith(0);
}
