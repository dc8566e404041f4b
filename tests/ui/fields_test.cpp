/*
 * Drives the real text controls with window messages and reads back their text, focus and
 * visibility. Painting a frame does more than draw: it shows the controls of the fields it names,
 * hides the others and fills g_tab, the order that Tab follows. A test therefore paints its page
 * before it relies on focus or Tab. Several settings are global; the fixture resets some, and a
 * test that changes others restores them itself.
 */
#include <gtest/gtest.h>

#include "messages/call/ring.h"
#include "platform/internal.h"
#include "ui/stage.h"
#include "ui/writing.h"

namespace {

// The real text controls in a window, on a page with three single-line fields and one multi-line field.
struct Fields : testing::Test {
    // Tests below leave these two set, and with them the next test's fields would be hidden or
    // clipped.
    Fields() : stage(800, 600) {
        g_fieldsHidden = false;
        g_fieldClip = {};
    }
    ~Fields() override { g_textTap = {}; }

    static constexpr int NAME = FIELD_LOGIN, PASSWORD = FIELD_LOGIN_PASSWORD, LAST = FIELD_CAPTCHA, LINES = FIELD_BIO;

    // Hands over the current value of enter, so a test must set it before painting.
    void page() {
        stage.frame([this] {
            field(NAME, {20, 20, 320, 62}, enter);
            field(PASSWORD, {20, 80, 320, 122}, enter);
            field(LAST, {20, 140, 320, 182});
            field(LINES, {20, 200, 320, 300});
        });
    }
    // Returns the texts that a frame of the page paints in place of its controls.
    std::vector<std::wstring> painted() {
        std::vector<std::wstring> texts;
        // The hook refers to the local vector, so it is removed before returning.
        g_textTap = [&](const std::wstring& text, const RECT&) { texts.push_back(text); };
        page();
        g_textTap = {};
        return texts;
    }
    // One number serves both messages, because Tab and Return have the same value as key and as
    // character.
    static void key(int slot, int vk) { // as the platform sends it: the key, then its character
        SendMessageW(g_f[slot].hwnd, WM_KEYDOWN, (WPARAM)vk, 0);
        SendMessageW(g_f[slot].hwnd, WM_CHAR, (WPARAM)vk, 0);
    }
    // Returns -1 if no field has the focus; that is no valid slot for key().
    static int focused() {
        for (int slot = 0; slot < FIELD_COUNT; slot++)
            if (g_f[slot].hwnd == GetFocus()) return slot;
        return -1;
    }

    Stage stage;
    std::function<void()> enter;
};

} // namespace

TEST_F(Fields, LineBreaksAreConvertedForTheControl) {
    // A lone \n becomes \r\n, while an existing \r\n stays as it is and gets no second \r. Reading
    // with fstr turns both into \n.
    fset(LINES, L"a\nb\r\nc");
    EXPECT_EQ(ftext(LINES), L"a\r\nb\r\nc");
    EXPECT_EQ(fstr(LINES), "a\nb\nc");
    EXPECT_EQ(fstr(NAME), "");
}

TEST_F(Fields, NamesAndCodesMayBeTypedOnKeyboardsOfOtherScripts) {
    fset(NAME, L"\u3000＠ｍｏｓｓ");
    EXPECT_EQ(nameIn(NAME), "moss");
    fset(NAME, L"\u2068@moss\u2069\u00A0"); // copied from a page
    EXPECT_EQ(nameIn(NAME), "moss");
    // Full-width, Arabic-Indic and Devanagari digits become ASCII; spaces, invisible characters
    // and quotes are dropped.
    for (const wchar_t* typed : {L"４３８　７５９", L"٤٣٨ ٧٥٩", L"४३८७५९", L"438\u00A0\u200B759\u200E", L"“438759”"}) {
        fset(NAME, typed);
        EXPECT_EQ(codeIn(NAME), "438759");
    }
}

TEST_F(Fields, AFieldShowsOnlyWhileItIsPainted) {
    page();
    ASSERT_TRUE(IsWindowVisible(g_f[NAME].hwnd));
    EXPECT_FALSE(IsWindowVisible(g_f[FIELD_COMPOSER].hwnd));
    SetFocus(g_f[NAME].hwnd);
    fset(NAME, L"kept");
    // This frame leaves NAME out, which hides its control but keeps its text. The focus must move
    // too, or keys would go to a hidden control.
    stage.frame([] { field(PASSWORD, {20, 20, 320, 62}); });
    EXPECT_FALSE(IsWindowVisible(g_f[NAME].hwnd));
    EXPECT_EQ(GetFocus(), g_hwnd) << "keys reach the window again";
    page();
    EXPECT_EQ(fstr(NAME), "kept");
}

TEST_F(Fields, TabGoesThroughThePageAndStartsAgain) {
    page();
    SetFocus(g_f[NAME].hwnd);
    std::vector<int> visited;
    for (int i = 0; i < 4; i++) {
        key(focused(), VK_TAB);
        visited.push_back(focused());
    }
    EXPECT_EQ(visited, (std::vector<int>{PASSWORD, LAST, LINES, NAME}));
    // Backwards from the first field leads to the last.
    focusNext(NAME, true);
    EXPECT_EQ(focused(), LINES);
    EXPECT_EQ(fstr(LINES), "");
}

TEST_F(Fields, AfterTabTypingReplacesTheTextOfASingleLineField) {
    fset(PASSWORD, L"old");
    fset(LINES, L"old");
    page();
    // Tab leads from NAME to PASSWORD and from LAST to LINES. The multi-line text is kept and the
    // n goes in at its start.
    for (int before : {NAME, LAST}) {
        key(before, VK_TAB);
        SendMessageW(GetFocus(), WM_CHAR, L'n', 0);
    }
    EXPECT_EQ(fstr(PASSWORD), "n");
    EXPECT_EQ(fstr(LINES), "nold");
    fset(LAST, L"old");
    for (int before : {LINES, NAME, PASSWORD}) { // Tab leads on to multi-line boxes
        key(before, VK_TAB);
        // A space as the first character is added to the end of LAST's text, where a letter would
        // replace it.
        SendMessageW(GetFocus(), WM_CHAR, ' ', 0);
    }
    EXPECT_EQ(fstr(LAST), "old ");
    EXPECT_EQ(fstr(PASSWORD), " ") << "a password is replaced, because it can't be seen";
    for (int before : {LINES, NAME, PASSWORD}) key(before, VK_TAB);
    // Only the first character replaces the text; the space and the b are added to it.
    for (wchar_t c : {L'a', L' ', L'b'}) SendMessageW(GetFocus(), WM_CHAR, c, 0);
    EXPECT_EQ(fstr(LAST), "a b") << "a typed word replaces the text";
    for (int before : {LINES, NAME, PASSWORD}) key(before, VK_TAB);
    // A mouse press ends the special treatment of a first space, so the space replaces the
    // selection as usual.
    SendMessageW(g_f[LAST].hwnd, WM_LBUTTONDOWN, MK_LBUTTON, 0);
    SendMessageW(g_f[LAST].hwnd, EM_SETSEL, 0, -1);
    SendMessageW(g_f[LAST].hwnd, WM_CHAR, ' ', 0);
    EXPECT_EQ(fstr(LAST), " ") << "the user has selected the text with the mouse";
    fset(LAST, L"old");
    for (int before : {LINES, NAME, PASSWORD}) key(before, VK_TAB);
    qvs().inputAt = GetTickCount(); // as while a key's message is handled
    qvs().held.mods = KMOD_LCTRL;
    SendMessageW(g_f[LAST].hwnd, WM_KEYDOWN, 'A', 0);
    // Ctrl has to be up again before the space is typed.
    qvs().held = {};
    qvs().inputAt = 0;
    SendMessageW(g_f[LAST].hwnd, WM_CHAR, ' ', 0);
    EXPECT_EQ(fstr(LAST), " ") << "selected with Ctrl+A";
}

TEST_F(Fields, UnderADialogTextsAreOnlyPainted) {
    fset(NAME, L"ada");
    fset(PASSWORD, L"secret");
    EXPECT_TRUE(painted().empty());
    g_fieldsHidden = true;
    // The password is painted as one dot for each of its six letters, the empty LAST as its hint,
    // and the empty LINES not at all.
    EXPECT_EQ(painted(), (std::vector<std::wstring>{L"ada", std::wstring(6, 0x25CF), L"Characters in the picture"}));
    // Without hit regions and tab stops the page can't be reached behind the dialog.
    EXPECT_TRUE(g_mainCtx.hits.empty());
    EXPECT_TRUE(g_tab.empty());
    EXPECT_FALSE(IsWindowVisible(g_f[NAME].hwnd));
    g_f[PASSWORD].revealed = true;
    EXPECT_EQ(painted()[1], L"secret");
}

TEST_F(Fields, AFieldScrolledOutByOnePixelIsOnlyPainted) {
    // NAME starts at row 20, one above the clip, and so drops out of the tab order.
    g_fieldClip = {0, 21, 800, 600};
    page();
    EXPECT_EQ(g_tab, (std::vector<int>{PASSWORD, LAST, LINES}));
}

TEST_F(Fields, AnIncomingCallLiesAboveTheFields) {
    g_fieldCover = {ringPanel(), RING_SHADE, RING_SHADE_ALPHA};
    stage.frame([] {
        field(NAME, {300, 280, 500, 320});
        field(LAST, {10, 10, 100, 50});
    });
    g_fieldCover = {};
    EXPECT_EQ(g_tab, std::vector<int>{LAST});
}

TEST_F(Fields, EnterRunsTheCallbackOfThePage) {
    int entered = 0;
    enter = [&] {
        entered++;
        // This destroys the stored function while it is being called, so the caller has to run a
        // copy.
        g_f[NAME].onEnter = {}; // a callback may replace itself
    };
    fset(NAME, L"ada");
    page();
    key(NAME, VK_RETURN);
    EXPECT_EQ(entered, 1);
    EXPECT_EQ(fstr(NAME), "ada");
    key(LINES, VK_RETURN);
    EXPECT_EQ(fstr(LINES), "\n");
    EXPECT_EQ(entered, 1);
}

TEST_F(Fields, TheComposerGrowsUpToEightLines) {
    int height = lineHeight(F[FONT_BODY]);
    for (int lines : {1, 3, 8, 20}) {
        // One line break fewer than lines: 3 lines need 2. The field is offered 400 pixels but
        // takes only the height of its lines, and 20 lines get the height of 8.
        fset(FIELD_COMPOSER, std::wstring(lines - 1, L'\n'));
        stage.frame([] { field(FIELD_COMPOSER, {20, 100, 700, 500}); });
        const RECT& r = g_f[FIELD_COMPOSER].curRect;
        EXPECT_EQ(r.bottom - r.top, std::min(lines, 8) * height) << lines;
    }
}

TEST_F(Fields, TheEyeShowsBothPasswords) {
    auto page = [] {
        field(FIELD_REG_PASSWORD, {20, 20, 320, 62}, {}, 0, 34);
        field(FIELD_REG_PASSWORD2, {20, 80, 320, 122});
        eyeButton({20, 20, 320, 62}, {FIELD_REG_PASSWORD, FIELD_REG_PASSWORD2});
    };
    auto click = [&] {
        stage.frame(page);
        // The eye is painted last, so its region is at the back. The action is copied in case
        // running it changes the list.
        auto action = g_mainCtx.hits.back().click;
        action.run({});
    };
    g_f[FIELD_REG_PASSWORD2].revealed = true; // out of step: it follows the first field
    click();
    EXPECT_TRUE(g_f[FIELD_REG_PASSWORD].revealed && g_f[FIELD_REG_PASSWORD2].revealed);
    click();
    EXPECT_FALSE(g_f[FIELD_REG_PASSWORD].revealed || g_f[FIELD_REG_PASSWORD2].revealed);

    for (int typing : {FIELD_REG_PASSWORD2, FIELD_REG_PASSWORD}) { // the caret returns to the field where it was
        SetFocus(g_f[typing].hwnd);
        SetFocus(g_hwnd); // as the press does
        click();
        // The exchange also clears the request, so the second round can't pass on the first one's
        // value.
        EXPECT_EQ(std::exchange(g_focusField, -1), typing);
    }
}
