// The maker's text fields, on a scrolled page.
#include "plugins/maker/box.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/page.h"
#include "ui/stage.h"

namespace {

// Runs one text field on a page of 400 by 300 and checks how its text and `value` follow each
// other. Each `frame` first takes what the box holds, then draws the field and hands out the
// focus, so a typed character reaches `value` in the next frame. The panel's state is global,
// hence the reset after each test.
struct MakerBox : testing::Test {
    static constexpr int SLOT = FIELD_OPERAND;
    Stage stage{400, 300};
    std::string value;
    int above = 0; // space above the field

    void TearDown() override {
        plReset();
        plScrollToTop(SCROLL_PANEL);
    }
    void frame() {
        plTakeBox(SLOT, value);
        stage.frame([this] {
            PlPage page({0, 0, 400, 300}, SCROLL_PANEL);
            page.y += above;
            plField(SLOT, page.row(36, 10));
        });
        giveFocus();
    }
    static void type(wchar_t c) { SendMessageW(g_f[SLOT].hwnd, WM_CHAR, WPARAM(c), 1); }
};

} // namespace

TEST_F(MakerBox, WritesOnlyWhatWasTyped) {
    value = "two\nlines";
    plPutBox(SLOT, value);
    frame();
    // The box shows the line break as a space, but that must not flow back into `value`.
    EXPECT_EQ(fstr(SLOT), "two lines");
    EXPECT_EQ(value, "two\nlines");

    value = "from a chip";
    frame();
    EXPECT_EQ(fstr(SLOT), "from a chip");
    EXPECT_EQ(g_ped.changes, 0);

    type('!');
    frame();
    // A second frame without typing must not count another change.
    frame();
    EXPECT_EQ(value, "!from a chip");
    EXPECT_EQ(g_ped.changes, 1);
}

TEST_F(MakerBox, KeepsTheCaretWhenItsTextIsRewritten) {
    plPutBox(SLOT, "");
    g_ped.focusField = SLOT;
    frame();
    for (wchar_t c : std::wstring(L"MyCmd")) {
        type(c);
        frame();
        // Rewrites the text behind the box's back. If the caret jumped to the start each time, the
        // result would be "dmcym".
        value = lowerAscii(value);
        frame();
    }
    EXPECT_EQ(fstr(SLOT), "mycmd");
}

TEST_F(MakerBox, ScrollsIntoViewBeforeItTakesTheKeyboard) {
    value = "old";
    plPutBox(SLOT, value);
    // Puts the field far below the 300 visible pixels.
    above = 900;
    g_ped.focusField = SLOT;
    frame();
    frame();
    EXPECT_EQ(GetFocus(), g_f[SLOT].hwnd);
    EXPECT_EQ(g_ped.focusField, -1);
    type('n');
    frame();
    // "old" is gone because taking the focus selects the text, so the first character replaces it.
    EXPECT_EQ(value, "n");
}
