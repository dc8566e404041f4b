// The edit control in a real window: keys and characters go through the message loop, as from a keyboard.
#include "support.h"

#include <X11/Xlib.h>

#include "driver/driver.h"
#include "platform/clipboard.h"
#include "platform/edit_internal.h"

using std::string, std::wstring;

namespace {
// Declared ahead because the fixture's constructor needs its address, while its body needs the
// complete fixture.
LRESULT parentProc(HWND w, UINT msg, WPARAM wParam, LPARAM lParam);

// The base of all tests here: a visible parent window that records what its field reports, and
// helpers to drive and question that field. A test calls make() before using the other helpers,
// and may call it again for a fresh field in the same parent.
struct EditControl : testing::Test {
    // parentProc() is a plain function without a pointer to the test, so it finds the running
    // fixture here. It has to be set before the parent is created, since creating a window already
    // sends messages.
    static inline EditControl* now = nullptr;
    HWND parent = nullptr, edit = nullptr;
    // The notification codes from WM_COMMAND, in order of arrival.
    std::vector<int> notices;
    int parentPaints = 0;
    std::string painted; // order of painting: "p" for the parent, "f" for a field that reports it

    EditControl() {
        now = this;
        WNDCLASSEXW cls;
        cls.lpfnWndProc = parentProc;
        cls.lpszClassName = L"EditParent";
        RegisterClassExW(&cls);
        parent = CreateWindowExW(0, L"EditParent", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 50, 50, 640, 400, nullptr,
                                 nullptr, nullptr, nullptr);
        // Replaces what an earlier test left in the clipboard, so that a paste can't bring it
        // back.
        qv_copy("");
    }
    ~EditControl() override {
        DestroyWindow(parent);
        qvs().held = {}; // key() never releases its modifiers
    }

    // Replaces the field by a new one. Its place at (10, 10) in the parent is relied on by the
    // tests that read pixels or send SDL mouse events, which add 10 to the field's own
    // coordinates.
    void make(DWORD style, const wchar_t* text = L"", const wchar_t* cls = L"EDIT", int width = 300, int height = 100) {
        if (edit) DestroyWindow(edit);
        edit = CreateWindowExW(0, cls, L"", WS_CHILD | WS_VISIBLE | style, 10, 10, width, height, parent,
                               reinterpret_cast<HMENU>(107), nullptr, nullptr);
        SetWindowTextW(edit, text);
        SetFocus(edit);
        // Must stay last: setting the text and the focus may send notifications, too, and tests
        // count only what follows.
        notices.clear();
    }
    // Handles all waiting messages; returns when its own timer fires.
    void pump(UINT ms = 1) {
        SetTimer(parent, 77, ms, nullptr);
        for (MSG m; GetMessageW(&m, nullptr, 0, 0);) {
            // Other timers, such as that of the blinking caret, are dispatched as usual; only this
            // one ends the loop, and it isn't dispatched itself.
            if (m.message == WM_TIMER && m.wParam == 77) break;
            DispatchMessageW(&m);
        }
        // A Windows timer repeats, so one left running could end a later pump() too early.
        KillTimer(parent, 77);
    }
    // Presses and releases a key by way of SDL's event queue. The event names only the parent's
    // SDL window; that the field gets it depends on the focus set by make().
    void key(SDL_Keycode symbol, int mods = 0) {
        SDL_Event e = {};
        e.key.keysym = {SDL_GetScancodeFromKey(symbol), symbol, Uint16(mods), 0};
        e.key.windowID = parent->sdlId;
        for (Uint32 type : {SDL_KEYDOWN, SDL_KEYUP}) {
            e.type = type;
            SDL_PushEvent(&e);
        }
        pump();
    }
    // Posts characters straight to the field, without key events. A wchar_t holds a whole code
    // point here, so an emoji beyond U+FFFF is a single message.
    void type(const wstring& text) {
        for (wchar_t c : text) PostMessageW(edit, WM_CHAR, WPARAM(c), 1);
        pump();
    }
    // Takes coordinates within the field. They are posted as a message, so the desktop's real
    // pointer stays where it is; a test that needs that one uses Driver.
    void mouse(UINT msg, int x, int y, WPARAM keys = 0) {
        PostMessageW(edit, msg, keys, MAKELPARAM(x, y));
        pump();
    }
    // Unlike type() and mouse(), this calls the window procedure directly and returns its result;
    // nothing waiting in the queue is handled first.
    LRESULT ask(UINT msg, WPARAM wParam = 0, LPARAM lParam = 0) { return SendMessageW(edit, msg, wParam, lParam); }
    void select(int from, int to) { ask(EM_SETSEL, WPARAM(from), to); }
    wstring text() {
        wstring out(size_t(ask(WM_GETTEXTLENGTH)), 0);
        // WM_GETTEXT counts the terminating null in its size. That null lands on the one which the
        // string already keeps behind its last character.
        ask(WM_GETTEXT, out.size() + 1, LPARAM(out.data()));
        return out;
    }
    std::pair<int, int> selection() {
        CHARRANGE r;
        ask(EM_EXGETSEL, 0, LPARAM(&r));
        return {r.cpMin, r.cpMax};
    }
    // The end of the selection, which is the caret's place only while nothing is selected or the
    // selection was extended forwards.
    int caretAt() { return selection().second; }
    // The result packs x and y into 16 bits each. These macros keep the sign, so a character
    // scrolled out to the left or top has a negative place.
    POINT placeOf(int index) {
        const LRESULT p = ask(EM_POSFROMCHAR, WPARAM(index));
        return {GET_X_LPARAM(p), GET_Y_LPARAM(p)};
    }
    int lineHeight() { return qv::defaultFont()->height; }
};

// Only takes notes; each message still goes on to DefWindowProcW, so the parent behaves like an
// ordinary window.
LRESULT parentProc(HWND w, UINT msg, WPARAM wParam, LPARAM lParam) {
    EditControl& test = *EditControl::now;
    if (msg == WM_COMMAND) test.notices.push_back(HIWORD(wParam));
    if (msg == WM_PAINT) {
        test.parentPaints++;
        test.painted += 'p';
    }
    return DefWindowProcW(w, msg, wParam, lParam);
}
using Selection = std::pair<int, int>;
} // namespace

TEST_F(EditControl, TheCaretBlinksOnlyWhileTheKeyboardIsHere) {
    make(0);
    const auto comesToFront = [&](bool front) {
        return eventually([&] { return pump(), (GetForegroundWindow() == parent) == front; });
    };
    const auto blinks = [&] {
        constexpr WPARAM BLINK_TIMER = 0xCAFE;
        // The comma operator sends a tick of the timer first and then reads the caret's state. Two
        // ticks in a row must give different states if the caret blinks, and no real time has to
        // pass.
        const bool before = (ask(WM_TIMER, BLINK_TIMER), edit->edit->caretOn);
        return (ask(WM_TIMER, BLINK_TIMER), edit->edit->caretOn) != before;
    };
    ASSERT_TRUE(comesToFront(true));
    EXPECT_TRUE(blinks());
    ShowWindow(parent, SW_MINIMIZE);
    ASSERT_TRUE(comesToFront(false));
    // Both parts must be false: the caret doesn't change with a tick, and it is hidden rather than
    // frozen in its visible state.
    EXPECT_FALSE(blinks() || edit->edit->caretOn);
    SetForegroundWindow(parent);
    ASSERT_TRUE(comesToFront(true));
    EXPECT_TRUE(blinks());
}

TEST_F(EditControl, LineBreaksAreConvertedToOneKind) {
    // Holds the three kinds of line break. The pair \r\n must count as one break, so each result
    // has exactly three: \r\n in a plain field, \r in a rich one, and a space where there is only
    // one line.
    const wchar_t* given = L"a\nb\rc\r\nd";
    make(ES_MULTILINE, given);
    EXPECT_EQ(text(), L"a\r\nb\r\nc\r\nd");
    make(ES_MULTILINE, given, L"RICHEDIT50W");
    EXPECT_EQ(text(), L"a\rb\rc\rd");
    make(0, given);
    EXPECT_EQ(text(), L"a b c d");
}

TEST_F(EditControl, ALineBreakIsOneStep) {
    make(ES_MULTILINE, L"ab\r\ncd");
    // The break takes up positions 2 and 3, so 4 is the start of "cd". One stroke to the left must
    // skip both characters and arrive at 2.
    select(4, 4);
    key(SDLK_LEFT);
    EXPECT_EQ(caretAt(), 2);
    key(SDLK_RIGHT);
    EXPECT_EQ(caretAt(), 4);
    key(SDLK_BACKSPACE);
    EXPECT_EQ(text(), L"abcd");
    // Brings the break back, so that Delete can be tried from its other side.
    key(SDLK_z, KMOD_LCTRL);
    select(2, 2);
    key(SDLK_DELETE);
    EXPECT_EQ(text(), L"abcd");
    key(SDLK_RETURN);
    EXPECT_EQ(text(), L"ab\r\ncd");
    mouse(WM_LBUTTONDOWN, 250, 5); // right of the first line
    EXPECT_EQ(caretAt(), 2);
    select(3, 3); // the caret can't be inside a line break
    type(L"x");
    EXPECT_EQ(text(), L"abx\r\ncd");
    // The text "abx\r\ncd" has 7 characters but counts as 6 letters, as its break counts once. The
    // first Return reaches the limit of 7, and the second is refused.
    ask(EM_SETLIMITTEXT, 7);
    key(SDLK_RETURN); // counts as one letter
    key(SDLK_RETURN);
    EXPECT_EQ(text(), L"abx\r\n\r\ncd");
    ask(EM_SETSEL, 0, -1);
    // Offers 9 letters, 5 of them visible and 4 breaks. The limit of 7 leaves four visible ones
    // and three breaks, although these take up 10 characters in the stored text.
    ask(EM_REPLACESEL, 1, LPARAM(L"a\nb\nc\nd\ne"));
    EXPECT_EQ(text(), L"a\r\nb\r\nc\r\nd");
}

TEST_F(EditControl, UndoRevertsTypingInGroups) {
    for (const DWORD style : {DWORD(0), DWORD(ES_MULTILINE)}) {
        make(style);
        type(L"one two, three");
        // Six strokes remove " three" and leave "one two,". They are undone together, as the
        // second entry of the expected list shows.
        for (int i = 0; i < 6; i++) key(SDLK_BACKSPACE);
        ask(EM_SETSEL, 0, -1);
        type(L"x");
        std::vector<wstring> back, again;
        while (ask(EM_CANUNDO)) {
            key(SDLK_z, KMOD_LCTRL);
            back.push_back(text());
        }
        // Typing is undone word by word, each with the punctuation and space after it: "three",
        // then "two, ", then "one ". The first step reverts the "x" that replaced everything.
        EXPECT_EQ(back, (std::vector<wstring>{L"one two,", L"one two, three", L"one two, ", L"one ", L""}));
        for (int i = 0; i < 4; i++) {
            key(SDLK_y, KMOD_LCTRL);
            again.push_back(text());
        }
        key(SDLK_z, KMOD_LCTRL | KMOD_LSHIFT);
        EXPECT_EQ(text(), L"x");
        // Drops the empty text at the very beginning. Reversed, the rest is what four redos must
        // show, while the fifth redo, with the other shortcut, has already brought back the "x".
        back.pop_back();
        std::ranges::reverse(back);
        EXPECT_EQ(again, back);
    }
    make(0);
    type(L"vie\u0323\u0302t"); // the Vietnamese keyboard types accents after their letter
    EXPECT_EQ(text(), L"việt");
    key(SDLK_z, KMOD_LCTRL);
    EXPECT_EQ(text(), L"");
    type(L"ab");
    // Moving the caret ends a group: the "c" typed afterwards is undone alone, and "ab" stays
    // until the next undo.
    key(SDLK_LEFT);
    type(L"c");
    EXPECT_EQ(text(), L"acb");
    key(SDLK_z, KMOD_LCTRL);
    EXPECT_EQ(text(), L"ab");
    key(SDLK_z, KMOD_LCTRL);
    EXPECT_EQ(text(), L"");

    // Many different edits, each undone to exactly the text before; only the newest hundred are kept.
    make(ES_MULTILINE);
    ask(EM_SETUNDOLIMIT, 100);
    std::vector<wstring> before;
    for (int i = 0; i < 130; i++) {
        const wstring old = text();
        // Spreads the edits over the whole text, its end included, and `i % 4` selects up to three
        // characters there. With i = 1 the text is "\r\n", so 7 % 3 = 1 falls inside the line
        // break, and such places get tested as well.
        const int at = i * 7 % (int(text().size()) + 1);
        select(at, std::min(at + i % 4, int(text().size())));
        ask(EM_REPLACESEL, 1, LPARAM(i % 5 ? L"xyx" : L"\n"));
        if (text() != old) before.push_back(old); // otherwise there is nothing to undo
    }
    for (int i = 0; i < 100; i++) {
        EXPECT_TRUE(ask(EM_UNDO));
        EXPECT_EQ(text(), before.back());
        before.pop_back();
    }
    // The hundred steps kept are used up, so this one must fail although more edits were made.
    EXPECT_FALSE(ask(EM_UNDO));
}

TEST_F(EditControl, TypingStopsAtTheLimitAndMayAllowOnlyDigits) {
    make(0, L"abcd");
    ask(EM_SETLIMITTEXT, 5);
    select(4, 4);
    type(L"x");
    EXPECT_EQ(notices, std::vector<int>{EN_CHANGE});
    type(L"yz");
    EXPECT_EQ(text(), L"abcdx");
    EXPECT_EQ(notices.back(), EN_MAXTEXT);
    select(1, 3);
    // The selected "bc" makes room for two letters: three of "abcdx" remain and the limit is 5. So
    // the "3" is cut off.
    ask(EM_REPLACESEL, 1, LPARAM(L"123"));
    EXPECT_EQ(text(), L"a12dx");
    make(0, wstring(50000, L'x').c_str());
    EXPECT_EQ(text().size(), 50000u);
    SetWindowTextW(edit, wstring(150000, L'x').c_str());
    EXPECT_EQ(text().size(), 30000u);

    make(ES_NUMBER);
    // Digits of other scripts are accepted and turned into ASCII ones: the full-width 2 and the
    // Arabic 3 arrive as "2" and "3", and the letters are dropped.
    type(L"a1b２٣");
    EXPECT_EQ(text(), L"123");
    // The style restricts only what is typed; a text set by the program keeps its letters.
    SetWindowTextW(edit, L"a1b2");
    EXPECT_EQ(text(), L"a1b2");
}

TEST_F(EditControl, ALongTextShowsItsBeginning) {
    // Both texts are wider than the field. The first letter belongs at the left in one script and
    // at the right in the other, so the test only asks that it lies within the field's 300 pixels.
    for (const wchar_t* word : {L"hello ", L"مرحبا "}) {
        wstring text;
        while (text.size() < 200) text += word;
        make(0, text.c_str());
        EXPECT_GE(placeOf(0).x, 0) << qv::utf8(word);
        EXPECT_LE(placeOf(0).x, 300) << qv::utf8(word);
    }
}

TEST_F(EditControl, ArrowKeysMoveInTheirDirectionInAnyScript) {
    for (const wchar_t* line :
         {L"say hello", L"שלום עולם", L"say שלום עולם now", L"מה זה hello כאן", L"كتبت 12 كلمة"}) {
        const int length = int(wcslen(line));
        for (const bool byWords : {false, true}) {
            make(0, line);
            const auto stroke = [&](SDL_Keycode arrow) {
                key(arrow, byWords ? KMOD_LCTRL : 0);
                return placeOf(caretAt()).x;
            };
            // The Hebrew block starts at U+0590 and the Arabic one follows it. For these samples
            // the first letter therefore tells whether the line runs from right to left.
            const bool leftward = line[0] > 0x58F;
            select(leftward ? length : 0, leftward ? length : 0); // the left end
            int steps = 0;
            // Presses Right until the caret's x stays the same, which means the right end is
            // reached. Each stroke by letters must go further right, also inside a part that runs
            // the other way; jumps by words are exempt from that check.
            for (int x = placeOf(caretAt()).x, next; (next = stroke(SDLK_RIGHT)) != x; x = next, steps++)
                EXPECT_TRUE(byWords || next > x) << steps;
            EXPECT_EQ(caretAt(), leftward ? 0 : length);
            // Where the direction changes, the number of strokes may differ a little from the
            // number of letters, so two fewer are accepted.
            EXPECT_GE(steps, byWords ? 2 : length - 2);
            while (steps--) stroke(SDLK_LEFT);
            // As many strokes to the left as were made to the right must lead back to the start.
            EXPECT_EQ(caretAt(), leftward ? length : 0);
        }
        select(0, length);
        key(SDLK_LEFT);
        EXPECT_EQ(placeOf(caretAt()).x, 1) << "the left end of a selection";
    }
}

TEST_F(EditControl, LettersOfSeveralCharactersStayWhole) {
    const struct {
        const wchar_t *letter, *rest; // `rest`: what is left after a Backspace
    } cases[] = {{L"ที่", L"ที"}, {L"कि", L"क"},
                 {L"é", L""},  {L"👩‍👩‍👧", L""},
                 {L"🇩🇪", L""}, {L"🏴󠁧󠁢󠁥󠁮󠁧󠁿", L""},
                 {L"한", L""}};
    for (const auto& c : cases) {
        make(0, c.letter);
        select(-2, -2);
        key(SDLK_END);
        key(SDLK_BACKSPACE);
        EXPECT_EQ(text(), c.rest);
        make(0);
        // Leaves room for one letter and a single character more. Of two flags with two characters
        // each, the second would be cut in half at the limit of 3, so it must be left out
        // entirely. Where a letter is just one character, both fit.
        ask(EM_SETLIMITTEXT, wcslen(c.letter) + 1);
        ask(EM_REPLACESEL, 1, LPARAM((wstring(c.letter) + c.letter).c_str()));
        EXPECT_EQ(text(), wcslen(c.letter) > 1 ? c.letter : wstring(c.letter) + c.letter)
            << "whole letters at the limit";
    }
}

TEST_F(EditControl, CtrlMovesByWordsAndADoubleClickSelectsOne) {
    make(0, L"say hello! \u0434\u0430_1");
    select(0, 0);
    std::vector<int> stops;
    for (int i = 0; i < 4; i++) {
        key(SDLK_RIGHT, KMOD_LCTRL);
        stops.push_back(caretAt());
    }
    for (int i = 0; i < 3; i++) {
        key(SDLK_LEFT, KMOD_LCTRL);
        stops.push_back(caretAt());
    }
    // "hello" starts at 4, the Cyrillic word at 11, and the text ends at 15. The exclamation mark
    // at 9 is no stop of its own, and a fourth stroke at the end stays there.
    EXPECT_EQ(stops, (std::vector<int>{4, 11, 15, 15, 11, 4, 0}));
    mouse(WM_LBUTTONDBLCLK, placeOf(6).x + 1, 5);
    EXPECT_EQ(selection(), Selection(4, 9));
    // A double click does treat the punctuation mark as a unit, unlike the movement by words
    // above.
    mouse(WM_LBUTTONDBLCLK, placeOf(9).x + 1, 5);
    EXPECT_EQ(selection(), Selection(9, 10));
    // A click right of the text selects nothing and puts the caret at the end.
    mouse(WM_LBUTTONDBLCLK, 290, 5);
    EXPECT_EQ(selection(), Selection(15, 15));
    key(SDLK_BACKSPACE, KMOD_LCTRL);
    EXPECT_EQ(text(), L"say hello! ");

    // In these lines `rest` followed by `last` gives the whole line. Some have no space between
    // their words, so the boundary must come from the language, the script or the kind of
    // character.
    const struct {
        const wchar_t *line, *last, *rest; // `last`: the word at the end; `rest`: what Ctrl+Backspace leaves
    } lines[] = {{L"ภาษาไทยง่ายมาก", L"มาก", L"ภาษาไทยง่าย"},   {L"東京カメラ", L"カメラ", L"東京"},
                 {L"안녕 세계", L"세계", L"안녕 "},           {L"well\u2764\uFE0F", L"\u2764\uFE0F", L"well"},
                 {L"\U0001F44Dfine", L"fine", L"\U0001F44D"}, {L"a.file_name", L"file_name", L"a."}};
    for (const auto& l : lines) {
        const int length = int(wcslen(l.line)), start = length - int(wcslen(l.last));
        make(0, l.line);
        mouse(WM_LBUTTONDBLCLK, placeOf(start).x + 2, 5);
        EXPECT_EQ(selection(), Selection(start, length)) << l.line;
        select(length, length);
        key(SDLK_BACKSPACE, KMOD_LCTRL);
        EXPECT_EQ(text(), l.rest);
    }
    make(ES_PASSWORD, L"three small words");
    select(17, 17);
    key(SDLK_LEFT, KMOD_LCTRL);
    EXPECT_EQ(caretAt(), 0) << "a password must not reveal where its words end";
}

TEST_F(EditControl, TheThirdClickSelectsTheLine) {
    make(ES_MULTILINE, L"one\r\ntwo three\r\n");
    for (int clicks : {1, 2, 3})
        for (Uint32 type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) {
            SDL_Event e = {};
            e.button = {.type = type, .windowID = parent->sdlId, .button = SDL_BUTTON_LEFT, .clicks = Uint8(clicks)};
            // SDL gives mouse positions within the parent's window, hence the field's offset of
            // 10. Position 7 is the last letter of "two" in the second line.
            e.button.x = 10 + placeOf(7).x;
            e.button.y = 10 + placeOf(7).y + 5;
            SDL_PushEvent(&e);
            pump();
        }
    // The second line runs from 5 to 14; its line break isn't selected.
    EXPECT_EQ(selection(), Selection(5, 14));
    EXPECT_EQ(GetCapture(), nullptr);
}

TEST_F(EditControl, EmojiStayWhole) {
    const wstring family = L"\U0001F468\u200D\U0001F469\u200D\U0001F467", flag = L"\U0001F1E9\U0001F1EA";
    make(0, (L"a" + family + flag + L"e\u0301").c_str());
    std::vector<int> stops;
    for (int i = 0; i < 4; i++) {
        key(SDLK_RIGHT);
        stops.push_back(caretAt());
    }
    // After the "a", the family takes 5 characters, the flag 2, and the "e" with its accent 2.
    // Each of them must be a single step of the caret.
    EXPECT_EQ(stops, (std::vector<int>{1, 6, 8, 10}));
    key(SDLK_LEFT);
    key(SDLK_BACKSPACE);
    key(SDLK_BACKSPACE);
    EXPECT_EQ(text(), L"ae\u0301");

    // Whole words move correctly, too, whatever an emoji consists of.
    for (const wstring& emoji : {family, flag, wstring(L"\U0001F44D\U0001F3FD"), wstring(L"\u2764\uFE0F")}) {
        // The emoji starts after "hi ", at 3. For the flag it ends at 5, and the next stop is 6,
        // behind the space that follows it.
        const int end = 3 + int(emoji.size());
        make(0, (L"hi " + emoji + L" ho").c_str());
        select(0, 0);
        key(SDLK_RIGHT, KMOD_LCTRL);
        EXPECT_EQ(caretAt(), 3) << emoji;
        key(SDLK_RIGHT, KMOD_LCTRL);
        EXPECT_EQ(caretAt(), end + 1) << emoji;
        mouse(WM_LBUTTONDBLCLK, placeOf(3).x + 1, 5);
        EXPECT_EQ(selection(), Selection(3, end)) << emoji;
        select(end, end);
        key(SDLK_BACKSPACE, KMOD_LCTRL);
        EXPECT_EQ(text(), L"hi  ho") << emoji;
    }
}

TEST_F(EditControl, WrappedLinesCountAsLines) {
    make(ES_MULTILINE, L"one two three four five six seven eight nine ten eleven\r\n\r\nend", L"EDIT", 120, 60);
    const int lines = int(ask(EM_GETLINECOUNT));
    EXPECT_GT(lines, 5);
    for (int i = 0; i < lines; i++) EXPECT_EQ(placeOf(int(ask(EM_LINEINDEX, WPARAM(i)))).y, i * lineHeight());
    EXPECT_EQ(ask(EM_LINEINDEX, WPARAM(lines)), -1);
    const int second = int(ask(EM_LINEINDEX, 1)), third = int(ask(EM_LINEINDEX, 2));
    // EM_LINELENGTH takes the position of a character, not the number of a line. The space at
    // which a line wraps counts as part of it, so the length reaches up to the start of the next
    // line.
    EXPECT_EQ(ask(EM_LINELENGTH, WPARAM(second)), third - second);
    EXPECT_EQ(ask(EM_EXLINEFROMCHAR, 0, third - 1), 1);
    EXPECT_EQ(ask(EM_LINELENGTH, 57), 0); // the empty line

    select(second + 1, second + 1);
    key(SDLK_END);
    EXPECT_EQ(placeOf(caretAt()).y, placeOf(second).y); // the end of this line, not the start of the next
    // The position `third` would be shown at the start of the next line, so End stops one
    // character earlier, before the space at which the line wraps.
    EXPECT_EQ(caretAt(), third - 1);
    key(SDLK_HOME, KMOD_LSHIFT);
    EXPECT_EQ(selection(), Selection(second, third - 1));
    key(SDLK_DOWN);
    // With -1, the message answers for the line of the caret.
    EXPECT_EQ(ask(EM_EXLINEFROMCHAR, 0, -1), 2);
    key(SDLK_END, KMOD_LCTRL);
    EXPECT_EQ(caretAt(), 62);
    EXPECT_EQ(ask(EM_GETFIRSTVISIBLELINE), (lines * lineHeight() - 60) / lineHeight());
    EXPECT_EQ(placeOf(62).y + lineHeight(), 60);
    ask(EM_REPLACESEL, 0, 0);
    // Everything after "one" is deleted while the field is still scrolled down, so the scroll
    // position has to be corrected as the text shrinks.
    select(3, -1);
    ask(EM_REPLACESEL, 0, LPARAM(L""));
    EXPECT_EQ(ask(EM_GETFIRSTVISIBLELINE), 0); // a short text is not scrolled
}

TEST_F(EditControl, ALineBreakBelongsToTheRichLineBeforeIt) {
    make(ES_MULTILINE, L"ab\ncd\n\nef", L"RICHEDIT50W");
    const int lineOf[] = {0, 0, 0, 1, 1, 1, 2, 3, 3, 3};
    for (int i = 0; i < 10; i++) EXPECT_EQ(ask(EM_EXLINEFROMCHAR, 0, i), lineOf[i]) << i;
    select(5, 5);
    key(SDLK_HOME);
    EXPECT_EQ(caretAt(), 3);
}

TEST_F(EditControl, ALongLineScrollsSideways) {
    make(0, wstring(100, L'm').c_str(), L"EDIT", 100, 20);
    POINT scroll;
    key(SDLK_END);
    ask(EM_GETSCROLLPOS, 0, LPARAM(&scroll));
    EXPECT_NEAR(placeOf(100).x, 97, 1); // at the right edge
    EXPECT_GT(scroll.x, 500);
    // As long as the caret stays within the visible part, the view must not move. The loop ends
    // with the first stroke that scrolls it, or at the start of the text if none does.
    for (POINT before = scroll; scroll.x == before.x && caretAt();) {
        key(SDLK_LEFT);
        ask(EM_GETSCROLLPOS, 0, LPARAM(&scroll));
    }
    // The field is 100 wide, and a margin of 1 at each side leaves 98. On leaving the view the
    // caret reappears a quarter of the way in, at about 25.
    EXPECT_NEAR(placeOf(caretAt()).x, 1 + 98 / 4, 1); // some of the text before it is visible again
    select(3, 100);
    ask(EM_REPLACESEL, 1, 0);
    ask(EM_GETSCROLLPOS, 0, LPARAM(&scroll));
    EXPECT_EQ(scroll.x, 0);
}

TEST_F(EditControl, DraggingAndShiftClickingSelectText) {
    make(ES_MULTILINE, L"first\r\nsecond");
    mouse(WM_LBUTTONDOWN, placeOf(2).x, 5, MK_LBUTTON);
    mouse(WM_MOUSEMOVE, placeOf(9).x, placeOf(9).y + 5, MK_LBUTTON);
    mouse(WM_LBUTTONUP, 0, 0);
    // The button's flag is still set here, but the drag ended with the button's release, so the
    // selection must not follow.
    mouse(WM_MOUSEMOVE, 0, 0, MK_LBUTTON);
    EXPECT_EQ(selection(), Selection(2, 9));
    EXPECT_EQ(GetCapture(), nullptr);
    // The fixed end of the selection is still 2, where the first drag began, so a Shift+click at 1
    // selects from 1 to 2.
    mouse(WM_LBUTTONDOWN, placeOf(1).x, 5, MK_LBUTTON | MK_SHIFT);
    EXPECT_EQ(selection(), Selection(1, 2));
    SetFocus(nullptr); // a dialog opens while the button is held
    EXPECT_EQ(GetCapture(), nullptr);
    mouse(WM_LBUTTONUP, 0, 0);
}

TEST_F(EditControl, ADragBeyondTheEdgeKeepsScrollingWhileThePointerRests) {
    wstring lines;
    for (int i = 0; i < 300; i++) lines += L"line\r\n";
    make(ES_MULTILINE, lines.c_str());
    // The other tests post mouse messages; this one moves the real pointer, because the scrolling
    // has to go on while no message about a movement arrives.
    Driver hand(getpid());
    ASSERT_TRUE(hand.open());
    // Waits until the effect of the movement itself is over, then measures how far the selection
    // grows in 400 ms of rest. The field reaches from 10 to 110 in its parent, so at 60 nothing
    // may change, while 120 lies below it.
    auto restAt = [&](int y) {
        hand.move(30, y);
        pump(200);
        const int before = selection().second;
        pump(400);
        return selection().second - before;
    };
    hand.move(30, 20);
    hand.hold(Driver::left, true);
    pump(100);
    EXPECT_EQ(restAt(60), 0);
    EXPECT_GT(restAt(120), 0);
    type(L"x"); // replaces the selected text, but doesn't end the drag
    EXPECT_EQ(restAt(60), 0);
    EXPECT_GT(restAt(120), 0);
    // Ends the drag although the button is still held down, so the next move beyond the edge must
    // select nothing more.
    ReleaseCapture();
    EXPECT_EQ(restAt(125), 0);
    hand.hold(Driver::left, false);
    pump(100);
}

TEST_F(EditControl, CopyCutAndPasteRespectPasswordsAndReadOnlyText) {
    make(ES_MULTILINE, L"a\nb", L"RICHEDIT50W");
    key(SDLK_a, KMOD_LCTRL);
    key(SDLK_c, KMOD_LCTRL);
    char* copied = SDL_GetClipboardText();
    // The control stores a break as \r, but other programs are given \n.
    EXPECT_STREQ(copied, "a\nb");
    SDL_free(copied);
    key(SDLK_x, KMOD_LCTRL);
    EXPECT_EQ(text(), L"");
    key(SDLK_v, KMOD_LCTRL);
    key(SDLK_INSERT, KMOD_LSHIFT);
    EXPECT_EQ(text(), L"a\rba\rb");

    make(ES_PASSWORD, L"secret");
    key(SDLK_a, KMOD_LCTRL);
    key(SDLK_c, KMOD_LCTRL);
    make(ES_READONLY, L"terms");
    key(SDLK_a, KMOD_LCTRL);
    key(SDLK_x, KMOD_LCTRL);
    key(SDLK_v, KMOD_LCTRL);
    key(SDLK_DELETE);
    type(L"x");
    EXPECT_EQ(text(), L"terms");
    // Only the very first copy may still be in the clipboard, neither the password nor the
    // read-only text. Its line break becomes a space in this field of one line.
    make(0);
    ask(WM_PASTE);
    EXPECT_EQ(text(), L"a b");
}

namespace {
// Another program in which something was copied. It delivers the data in parts of `part` bytes, or never if that is 0.
// Like KWin it adds rubbish to parts that are fetched before it has read all data itself, which takes `readsMs`.
class OtherProgram {
public:
    OtherProgram(string text, size_t part, std::vector<const char*> forms = {"UTF8_STRING"}, int readsMs = 20)
        : text(std::move(text)), part(part), forms(std::move(forms)), readsMs(readsMs) {
        Atom clipboard = name("CLIPBOARD");
        // The server must have handled this before the constructor returns, or a paste right
        // afterwards might still reach the previous owner.
        XSetSelectionOwner(display, clipboard, window, CurrentTime);
        XSync(display, False);
        // From here on only the thread uses the display connection. The destructor therefore joins
        // it before closing the connection.
        thread = std::thread([this] { serve(); });
    }
    ~OtherProgram() {
        done = true;
        thread.join();
        XCloseDisplay(display);
    }
    OtherProgram(const OtherProgram&) = delete;

    std::atomic<int> pictureAsked{0}; // how often a picture was requested

private:
    Atom name(const char* text) { return XInternAtom(display, text, False); }
    void serve() {
        for (XEvent e; !done;) {
            // Polls instead of waiting for an event, so that the thread notices `done`. If `part`
            // is 0, requests are read but dropped, and the one who asked gets no answer.
            if (!XPending(display)) Sleep(1);
            else if (XNextEvent(display, &e); e.type == SelectionRequest && part) begin(e.xselectionrequest);
            else if (e.type == PropertyNotify && e.xproperty.state == PropertyDelete) giveNext();
        }
    }
    void begin(const XSelectionRequestEvent& r) {
        asked = r;
        given = 0;
        begunAt = GetTickCount();
        const long size = long(text.size());
        // A text longer than `part` is announced with the type INCR and its size; the data follows
        // piece by piece. The list of forms is sent in one go whatever its size.
        const bool list = r.target == name("TARGETS"), whole = list || text.size() <= part;
        const auto isAsked = [&](const char* form) { return name(form) == r.target; };
        pictureAsked += isAsked("image/png");
        const bool refused = !list && std::ranges::none_of(forms, isAsked);
        if (refused) asked.property = None;
        else if (list) giveList();
        else if (whole) giveNext();
        else XChangeProperty(display, r.requestor, r.property, name("INCR"), 32, PropModeReplace, (uint8_t*)&size, 1);
        // Has to happen before the notification below, as the receiver may delete the property as
        // soon as it hears of it, and the transfer would stall if that event were missed.
        XSelectInput(display, r.requestor, whole ? 0 : PropertyChangeMask);
        XEvent e = {};
        // A refusal is told by the property None; otherwise this names the property where the
        // answer already lies.
        e.xselection = {SelectionNotify, 0, True, display, r.requestor, r.selection, r.target, asked.property, r.time};
        XSendEvent(display, r.requestor, False, 0, &e);
    }
    void giveList() {
        std::vector<Atom> all;
        for (const char* form : forms) all.push_back(name(form));
        XChangeProperty(display, asked.requestor, asked.property, name("ATOM"), 32, PropModeReplace,
                        (const uint8_t*)all.data(), int(all.size()));
    }
    void giveNext() { // the last part is empty
        // With 5000 bytes and parts of 4000, this gives 4000, 1000 and then 0. The empty part is
        // how the INCR protocol marks the end.
        const size_t n = std::min(part, text.size() - given);
        string bytes = text.substr(given, n);
        if (given && n && GetTickCount() - begunAt < readsMs) bytes += "rubbish";
        XChangeProperty(display, asked.requestor, asked.property, asked.target, 8, PropModeReplace,
                        (const uint8_t*)bytes.data(), int(bytes.size()));
        // The receiver deletes the empty part as well, which must not start another one.
        if (!n) XSelectInput(display, asked.requestor, 0);
        // Counts only the real bytes, so any rubbish added doesn't shift the parts that follow.
        given += n;
    }

    string text;
    size_t part, given = 0;
    std::vector<const char*> forms;
    DWORD readsMs, begunAt = 0;
    XSelectionRequestEvent asked = {};
    Display* display = XOpenDisplay(nullptr);
    // Uses `display`, so it has to be declared after it.
    Window window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);
    std::atomic<bool> done{false};
    std::thread thread;
};
} // namespace

TEST_F(EditControl, PastesTextOfOtherPrograms) {
    const string longText(300000, 'x');
    // `told` is the last notification expected, or 0 for none. In a field of one line, breaks at
    // either end vanish and those between words become a space; a field of several lines keeps
    // them.
    const struct {
        const char* what;
        DWORD style;
        string copied;
        size_t part;
        wstring arrives;
        int told;
    } cases[] = {
        {"a whole line", ES_PASSWORD, "secret\n", 4000, L"secret", EN_CHANGE},
        {"a whole line of a text program", ES_PASSWORD, "secret\u2028", 4000, L"secret", EN_CHANGE},
        {"lines", 0, "\r\none\r\ntwo\n\n", 4000, L"one two", EN_CHANGE},
        {"lines into lines", ES_MULTILINE, "one\n", 4000, L"one\r\n", EN_CHANGE},
        {"nothing but a line's end", 0, "\n", 4000, L"", 0},
        {"in parts", ES_MULTILINE, longText.substr(0, 5000), 4000, wstring(5000, L'x'), EN_CHANGE},
        {"long", 0, longText, 262144, wstring(300000, L'x'), EN_CHANGE},
        {"too long", 0, longText + "yy", 262144, wstring(300000, L'x'), EN_MAXTEXT},
        {"no answer", 0, "text", 0, L"", EN_NOTPASTED},
    };
    for (const auto& c : cases) {
        OtherProgram other(c.copied, c.part);
        make(c.style);
        // Exactly as long as the long text, so that one just fits, and the case with two more
        // letters gets cut.
        ask(EM_SETLIMITTEXT, longText.size());
        key(SDLK_v, KMOD_LCTRL);
        // Compares first and prints only the length, so a failure doesn't write out 300000
        // letters.
        EXPECT_TRUE(text() == c.arrives) << c.what << ": " << text().size();
        EXPECT_EQ(notices.empty() ? 0 : notices.back(), c.told) << c.what;
    }
}

TEST_F(EditControl, PastesAPlainText) {
    // Offers only this form, so the paste can't rely on UTF8_STRING. Its five bytes must arrive as
    // four letters.
    OtherProgram other("caf\u00E9", 4000, {"text/plain"});
    make(0);
    key(SDLK_v, KMOD_LCTRL);
    EXPECT_EQ(text(), L"caf\u00E9");
}

TEST_F(EditControl, CopiedPicturesAndTextsAreDistinguished) {
    // The lengths are given because the data contains zero bytes, at which a plain C string would
    // end.
    const string png = string("\x89PNG\r\n\x1A\n\0\4\x93\xE0IDAT", 16) + string(300004, 'x') +
                       string("\0\0\0\0IEND\xAE\x42\x60\x82\n", 13); // one byte after its end
    const struct {
        const char* from;
        std::vector<const char*> forms;
        bool picture;
    } cases[] = {
        {"a screenshot", {"TARGETS", "image/png"}, true},
        {"a browser", {"text/html", "image/png"}, true},
        {"a browser that also copies the address", {"image/png", "text/uri-list"}, true},
        {"an office program", {"image/png", "UTF8_STRING"}, false},
        {"something else", {"audio/wav"}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.from);
        const bool isText = std::ranges::count(c.forms, string("UTF8_STRING"));
        OtherProgram other(png, 4000, c.forms, 100); // only the second time the picture is complete
        make(0);
        key(SDLK_v, KMOD_LCTRL);
        EXPECT_EQ(text().empty(), !isText);
        // If a text is offered along with a picture, the text wins: the paste uses it, and the
        // copy doesn't count as a picture.
        EXPECT_EQ(IsClipboardFormatAvailable(CF_UNICODETEXT), isText);
        EXPECT_EQ(qv::copiedByOthers().picture, c.picture);
        EXPECT_TRUE(!c.picture || qv::clipboardPng() == png);
        // All questions asked above together may fetch the picture no more than twice.
        EXPECT_LE(other.pictureAsked, 2);
    }
}

TEST_F(EditControl, OnlyLocalFilesCountAsCopiedFiles) {
    // Covers a comment, escaped letters, this computer's own name, an incomplete escape that stays
    // as it is, and two addresses that aren't local files.
    const string addresses = "# two of them\r\nfile:///home/tovi/my%20boat%C3%A9.png\r\nfile://localhost/a%2\r\n"
                             "file://elsewhere/b\r\nhttps://quorvel.example/c\r\n";
    const std::vector<const char*> forms = {"text/uri-list", "UTF8_STRING"};
    {
        // The block ends this program before the next one takes over the clipboard.
        OtherProgram manager(addresses, 4000, forms);
        const qv::Copied copied = qv::copiedByOthers();
        EXPECT_EQ(copied.files, (std::vector<wstring>{L"/home/tovi/my boat\u00E9.png", L"/a%2"}));
        EXPECT_FALSE(copied.picture);
    }
    OtherProgram browser("https://quorvel.example/c", 4000, forms);
    EXPECT_TRUE(qv::copiedByOthers().files.empty());
    EXPECT_EQ(qv_clipboardText(), "https://quorvel.example/c");
}

TEST_F(EditControl, ACopiedTextIsKeptAfterTheClientEnds) {
    make(0, L"recovery codes");
    key(SDLK_a, KMOD_LCTRL);
    key(SDLK_c, KMOD_LCTRL);
    const unsigned long we = qv_clipboardOwner();
    qv_handOverClipboard();
    // Another window must become the owner, which can take a while, so the test keeps looking.
    EXPECT_TRUE(eventually([&] { return qv_clipboardOwner() != we; }));
    const unsigned long other = qv_clipboardOwner();
    EXPECT_EQ(qv_clipboardText(), "recovery codes");
    qv_handOverClipboard(); // text copied in other programs is left alone
    EXPECT_EQ(qv_clipboardOwner(), other);
}

TEST_F(EditControl, MessagesReturnTheRightResults) {
    make(ES_MULTILINE, wstring(90000, L'x').c_str());
    select(70000, 80000);
    DWORD from = 0, to = 0;
    // The result has only 16 bits for each end. Positions beyond 65535 don't fit, so it is this
    // value, and the true ones are found through the pointers.
    EXPECT_EQ(ask(EM_GETSEL, WPARAM(&from), LPARAM(&to)), 0xFFFFFFFFll);
    EXPECT_EQ(Selection(from, to), Selection(70000, 80000));
    // A start of -1 removes the selection and leaves the caret at its end.
    select(-1, 0);
    EXPECT_EQ(selection(), Selection(80000, 80000));

    make(ES_MULTILINE, L"find the other the", L"RICHEDIT50W");
    // Searches from 6 to the end, past the start of the first "the". The next match is at 10,
    // inside "other", as whole words weren't asked for; nor was the same case, as the search for
    // "THE" shows.
    FINDTEXTEXW find = {{6, -1}, L"the", {}};
    EXPECT_EQ(ask(EM_FINDTEXTEXW, 1, LPARAM(&find)), 10);
    EXPECT_EQ(find.chrgText.cpMax, 13);
    find.lpstrText = L"THE";
    EXPECT_EQ(ask(EM_FINDTEXTEXW, 1, LPARAM(&find)), 10);
    find.lpstrText = L"find";
    EXPECT_EQ(ask(EM_FINDTEXTEXW, 1, LPARAM(&find)), -1);
    wchar_t buffer[6] = {};
    // The size of 5 includes the null, so four letters are copied.
    EXPECT_EQ(GetWindowTextW(edit, buffer, 5), 4);
    EXPECT_STREQ(buffer, L"find");

    type(L"x");
    EXPECT_TRUE(notices.empty()); // a rich control only sends notifications on request
    EXPECT_EQ(ask(EM_SETEVENTMASK, 0, ENM_CHANGE), 0);
    type(L"y");
    EXPECT_EQ(notices, std::vector<int>{EN_CHANGE});
    make(0);
    type(L"ab");
    SetFocus(parent);
    EXPECT_EQ(notices, (std::vector<int>{EN_CHANGE, EN_CHANGE, EN_KILLFOCUS}));
}

// A frame of the whole window would be costly.
TEST_F(EditControl, BlinkingPaintsOnlyTheField) {
    make(0, L"text");
    // Lets the frames that a new field causes pass before the counting starts.
    pump(100);
    parentPaints = 0;
    const auto looks = [&] {
        HDC dc = GetDC(edit);
        cairo_surface_flush(dc->surface);
        const int stride = cairo_image_surface_get_stride(dc->surface);
        const uint8_t* row = cairo_image_surface_get_data(dc->surface) + (10 + lineHeight() / 2) * stride;
        // With an empty margin of 1, the caret before the first letter is drawn at x = 1 of the
        // field, so this pixel is black only while it shows. The shift drops the highest byte,
        // which isn't part of the colour.
        const bool dark = reinterpret_cast<const uint32_t*>(row)[10 + 1] << 8 == 0;
        ReleaseDC(edit, dc);
        return dark;
    };
    int changes = 0;
    bool before = looks();
    for (int i = 0; i < 30; i++) {
        pump(50);
        const bool now = looks();
        // Compares with the previous look and remembers the new one in the same step.
        changes += now != std::exchange(before, now);
    }
    EXPECT_GE(changes, 2);
    EXPECT_EQ(parentPaints, 0);
}

// Users wait for the letter, not for the frame that follows it.
TEST_F(EditControl, ALetterIsPaintedBeforeTheWindowsNextFrame) {
    make(ES_MULTILINE, L"text", L"EDIT", 300, lineHeight());
    // Static because a window procedure can't be a lambda with captures.
    static WNDPROC before;
    before = WNDPROC(SetWindowLongPtrW(edit, GWLP_WNDPROC, LONG_PTR(+[](HWND w, UINT msg, WPARAM wp, LPARAM lp) {
                                           if (msg == WM_PAINT) now->painted += 'f';
                                           return CallWindowProcW(before, w, msg, wp, lp);
                                       })));
    const auto letterFirst = [&](wchar_t c) {
        painted.clear();
        ask(WM_CHAR, WPARAM(c));
        InvalidateRect(parent, nullptr, FALSE);
        while (painted.empty() || painted.back() != 'f') pump();
        // The field paints itself at once, then the window's frame paints the parent and the field
        // again. Without the early painting the order would start with "p".
        return painted == "fpf";
    };
    int tries = 0; // events of the desktop for a new window cause whole frames, too
    while (tries < 50 && !letterFirst(L's')) tries++;
    EXPECT_LT(tries, 50);
    EXPECT_FALSE(letterFirst(L'\r')); // the frame may make the field taller, and the text must not jump
}

TEST_F(EditControl, TypingInALongTextIsQuick) {
    wstring code;
    for (int i = 0; i < 2500; i++) code += L"send \"hello there {user}\" to here\n";
    make(ES_MULTILINE, code.c_str(), L"RICHEDIT50W");
    ask(EM_EXLIMITTEXT, 0, 100000);
    select(40000, 40000);
    pump();
    // Compared with the first layout of the whole text, so that a slow or busy machine doesn't matter.
    make(ES_MULTILINE, code.c_str(), L"RICHEDIT50W");
    ULONGLONG start = GetTickCount64();
    // Counting wrapped lines needs the layout of the whole text, so this measures one complete
    // layout.
    ask(EM_GETLINECOUNT);
    const ULONGLONG whole = GetTickCount64() - start;
    select(40000, 40000);
    start = GetTickCount64();
    for (int i = 0; i < 20; i++) {
        ask(WM_CHAR, L'x');
        UpdateWindow(edit);
    }
    // Twenty letters, each painted, must take hardly longer than one complete layout. Laying out
    // everything for each letter would take about twenty times as long.
    EXPECT_LT(GetTickCount64() - start, whole + 20);
    // The text ends with a line break, so an empty line follows the 2500 written ones.
    EXPECT_EQ(ask(EM_GETLINECOUNT), 2501);
}

// ---- code ----

namespace {
constexpr COLORREF INK = RGB(0, 0, 0), PAPER = RGB(255, 255, 255), RED = RGB(255, 0, 0), BLUE = RGB(0, 0, 255);

struct CodeBox : EditControl {
    HFONT font = CreateFontW(-30, 400, L"Consolas");
    // Runs before the base destructor, so the field is gone before the font it uses is deleted;
    // the parent follows later.
    ~CodeBox() override {
        DestroyWindow(edit);
        DeleteObject(font);
    }

    void open(const wstring& code) {
        make(ES_MULTILINE | ES_AUTOHSCROLL, code.c_str(), L"RICHEDIT50W", 400, 200);
        ask(WM_SETFONT, WPARAM(font));
        // A rich field sends EN_CHANGE only on request; without this, a test that expects no
        // notices would prove nothing.
        ask(EM_SETEVENTMASK, 0, ENM_CHANGE);
        editSetColours(edit, INK, PAPER);
    }
    // A rich field can also write the position into a POINT, which isn't limited to 16 bits as the
    // result used by placeOf() is.
    POINT at(int index) {
        POINT p;
        ask(EM_POSFROMCHAR, WPARAM(&p), index);
        return p;
    }
    POINT scroll() {
        POINT p;
        ask(EM_GETSCROLLPOS, 0, LPARAM(&p));
        return p;
    }
    // Returns the colour in the middle of a character's cell, where a full block is all ink and a space all paper.
    COLORREF colourOf(int index, int further = 0) {
        UpdateWindow(edit);
        const int x = 10 + at(index).x + 9 + further, y = 10 + at(index).y + 18;
        // Cairo may still hold back drawing, which has to reach the memory before that is read
        // directly.
        cairo_surface_flush(parent->surface);
        const uint8_t* p =
            cairo_image_surface_get_data(parent->surface) + y * cairo_image_surface_get_stride(parent->surface) + x * 4;
        // In memory the bytes of a pixel lie in the order blue, green, red.
        return RGB(p[2], p[1], p[0]);
    }
};
} // namespace

TEST_F(CodeBox, LongLinesScrollSideways) {
    open(wstring(100, L'w') + L" end\nb");
    EXPECT_EQ(ask(EM_GETLINECOUNT), 2);
    key(SDLK_END);
    EXPECT_EQ(caretAt(), 104);
    EXPECT_GT(at(104).x, 200);
    EXPECT_LT(at(104).x, 400);
    mouse(WM_LBUTTONDOWN, at(101).x, 5);
    mouse(WM_LBUTTONUP, at(101).x, 5);
    EXPECT_EQ(caretAt(), 101);
    const int most = scroll().x;
    ask(WM_MOUSEWHEEL, MAKEWPARAM(MK_SHIFT, 120));
    EXPECT_LT(scroll().x, most);
    // Ten notches would go beyond the end, so this must stop where the End key had scrolled to.
    ask(WM_MOUSEHWHEEL, MAKEWPARAM(0, 1200));
    EXPECT_NEAR(scroll().x, most, 2);

    mouse(WM_LBUTTONDOWN, 350, 195);
    mouse(WM_MOUSEMOVE, -50, 100, MK_LBUTTON);
    mouse(WM_LBUTTONUP, -50, 100);
    EXPECT_EQ(scroll().x, 0); // dragged by the scroll bar, which leaves the caret alone
    EXPECT_EQ(selection(), Selection(101, 101));
}

TEST_F(CodeBox, ColouringIsNotAnEditAndMovesWithItsLetters) {
    open(L"\u2588\u2588\u2588\n \u2588\n\u2588");
    // The runs take up position 1, and 4 to 6. The second holds a space, a block and the line
    // break; the space shows nothing but the background.
    editSetRuns(edit, {{.start = 1, .end = 2, .colour = RED, .bold = true}, {.start = 4, .end = 7, .back = BLUE}});
    EXPECT_EQ(colourOf(0), INK);
    EXPECT_EQ(colourOf(1), RED);
    EXPECT_EQ(colourOf(2), INK);
    EXPECT_EQ(colourOf(4), BLUE);
    EXPECT_EQ(colourOf(4, 300), BLUE); // with its line break
    EXPECT_EQ(colourOf(7, 300), PAPER);
    EXPECT_TRUE(notices.empty());
    EXPECT_FALSE(ask(EM_CANUNDO));

    // Two characters are inserted at the start, so the red letter moves from 1 to 3. Undoing takes
    // two steps, one for the letter and one for the break.
    type(L"\rx");
    EXPECT_EQ(colourOf(2), INK);
    EXPECT_EQ(colourOf(3), RED);
    key(SDLK_z, KMOD_LCTRL);
    key(SDLK_z, KMOD_LCTRL);
    EXPECT_EQ(colourOf(1), RED);
    editSetRuns(edit, {});
    EXPECT_EQ(colourOf(1), INK);
    EXPECT_EQ(colourOf(4), PAPER);
}

TEST_F(CodeBox, IndentationIsEquallyWideInAllScripts) {
    open(L"    a\n    \uAC00\n    \u0E01");
    // Each of the three letters follows four spaces, at 4, 10 and 16. The spaces must not take the
    // width of the font used for the letter beside them.
    EXPECT_EQ(at(10).x, at(4).x);
    EXPECT_EQ(at(16).x, at(4).x);
}

TEST_F(CodeBox, RedoWorksUntilSomethingElseIsTyped) {
    open(L"");
    ask(EM_SETUNDOLIMIT, 400);
    for (int i = 0; i < 150; i++) ask(EM_REPLACESEL, TRUE, LPARAM(std::to_wstring(i).c_str()));
    const wstring all = text();
    while (ask(EM_UNDO)) {}
    EXPECT_EQ(text(), L"");
    // Redoes all but the last of the 150 steps with one shortcut, and the last with the other.
    for (int i = 0; i < 149; i++) key(SDLK_y, KMOD_LCTRL);
    key(SDLK_z, KMOD_LCTRL | KMOD_LSHIFT);
    EXPECT_EQ(text(), all);
    ask(EM_UNDO);
    // After this there is nothing left to redo, so Ctrl+Y must not bring back the undone "149".
    type(L"x");
    key(SDLK_y, KMOD_LCTRL);
    EXPECT_TRUE(text().ends_with(L"148x"));
}

TEST_F(CodeBox, LaysOutOnlyVisibleAndChangedLines) {
    wstring code;
    std::vector<EditRun> runs;
    for (int i = 0; i < 1000; i++) {
        runs.push_back({int(code.size()), int(code.size()) + 4, RED, true});
        code += L"send \"hello\"\r";
    }
    open(code);
    editSetRuns(edit, runs);
    UpdateWindow(edit);
    const std::vector<EditParagraph>& lines = edit->edit->paragraphs;
    // At this font size the field shows only a few of the 1000 lines, and only those may have a
    // layout.
    EXPECT_LT(std::ranges::count_if(lines, [](const EditParagraph& p) { return bool(p.layout); }), 10);
    // The extra reference keeps this layout alive. If it were freed, a new one might get the same
    // address, and the comparison below would not notice the change.
    auto* second = PANGO_LAYOUT(g_object_ref(lines[1].layout.get()));
    runs[0].colour = BLUE;
    editSetRuns(edit, runs);
    // Only the first line's colour and text change. The second moves along by one character, yet
    // it must keep its layout.
    type(L"x");
    UpdateWindow(edit);
    EXPECT_EQ(lines[1].layout.get(), second);
    g_object_unref(second);
}
