// Dropdown lists under a control of the main window.
#include "ui/desk.h"

namespace {

// Each row's action stores the row's name in chosen, which shows the tests what was picked. The
// control's rectangle is in coordinates of the main window.
struct Dropdowns : Desk {
    std::wstring chosen;
    const RECT control = at(100, 100, 200, 30);

    std::vector<DdItem> items(int n) {
        std::vector<DdItem> rows;
        for (int i = 0; i < n; i++) {
            // Row 5 has a letter with an umlaut and row 7 a second text, so that searches can be
            // tested on both.
            std::wstring name = i == 5 ? L"Österreich" : L"Row " + std::to_wstring(i);
            rows.push_back({name, i == 7 ? L"Quor+" : L"", -1, Ic::None, 0, [this, name] { chosen = name; }});
        }
        return rows;
    }
    // Closes the previous list and forgets its anchor, so that opening at the same control again
    // isn't taken for the press that closed it. Use the returned pointer only while the list is
    // open.
    Overlay* open(int n, bool search = false, int selected = -1) {
        closeOverlays(OV_PICKER);
        g_closedAnchor = {};
        openDropdown(items(n), control, 200, search, selected);
        stage.live(20);
        return g_overlays.back();
    }
    // For a to z, digits and backspace the upper-case character equals the virtual-key code.
    void type(const wchar_t* text) {
        for (; *text; text++) {
            overlayKey(towupper(*text)); // the key, then the character that it types
            overlayChar(*text);
        }
    }
};

} // namespace

TEST_F(Dropdowns, StandUnderTheirControlOrAboveIt) {
    Overlay* o = open(3);
    // Three rows of 36 and 12 of padding. The list starts 6 below the control's bottom edge at
    // 130, hence 136.
    EXPECT_EQ(o->h, 120);
    EXPECT_EQ(in(o, 0, 0).x, 100);
    EXPECT_EQ(in(o, 0, 0).y, 136);
    // The search box adds 44, and at most 8 of the 20 rows show at once.
    EXPECT_EQ(open(20, true)->h, 12 + 44 + 8 * 36);

    int bottom = workArea({0, 0}).bottom, top = bottom - 60 - g_hwnd->rect.top;
    // Only 30 pixels remain below this control, too few for a list of 120, so it goes above with
    // the same gap of 6.
    openDropdown(items(3), at(100, top, 200, 30), 200, false, -1);
    EXPECT_EQ(g_overlays.back()->y, bottom - 60 - 6 - 120);
}

TEST_F(Dropdowns, ShowTheCurrentChoiceAndFollowTheKeys) {
    Overlay* o = open(20, false, 10);
    // 252 is seven rows of 36: row 10 opens with three rows visible above it.
    EXPECT_EQ(o->scroll, 252);
    // More presses than rows: the selection stops at the last row instead of starting again, and
    // the view at 20 - 8 = 12 rows.
    for (int i = 0; i < 30; i++) overlayKey(VK_DOWN);
    stage.live(20);
    EXPECT_EQ(o->sel, 19);
    EXPECT_EQ(o->scroll, 12 * 36);
    overlayKey(VK_HOME);
    EXPECT_EQ(std::pair(o->sel, o->scroll), std::pair(0, 0.0f));
    overlayKey(VK_END);
    overlayKey(VK_UP);
    overlayKey(VK_RETURN);
    EXPECT_EQ(chosen, L"Row 18");
    EXPECT_TRUE(g_overlays.empty());
}

TEST_F(Dropdowns, ShowOnlyRowsThatMatchTheTypedText) {
    Overlay* o = open(12, true);
    type(L"öster");
    overlayKey(VK_RETURN);
    EXPECT_EQ(chosen, L"Österreich");
    chosen.clear();
    open(12, true);
    type(L"osterr");
    overlayKey(VK_RETURN);
    EXPECT_EQ(chosen, L"Österreich");

    o = open(12, true);
    type(L"quor");
    overlayKey(VK_RETURN);
    EXPECT_EQ(chosen, L"Row 7");

    o = open(12, true);
    type(L"row 1x");
    overlayKey(VK_RETURN); // nothing matches
    EXPECT_EQ(chosen, L"Row 7");
    ASSERT_EQ(g_overlays.size(), 1u);
    // Backspace removes the x and 0 completes "row 10", so the list that stayed open finds a row
    // again.
    type(L"\b0");
    EXPECT_EQ(o->search, L"row 10");
    overlayKey(VK_RETURN);
    EXPECT_EQ(chosen, L"Row 10");
}

// With reduced motion the first list is gone before its action runs.
TEST_F(Dropdowns, ARowMayOpenAnotherList) {
    for (bool atOnce : {true, false}) {
        g_reducedMotion = atOnce;
        openDropdown({{L"More", L"", -1, Ic::None, 0,
                       [this] { openDropdown(items(20), at(300, 100, 200, 30), 200, true, 12); }}},
                     control, 200, false, -1);
        overlayKey(VK_RETURN);
        // This must not pick row 12 in the list that has just opened.
        overlayChar(L'\r'); // the character of the same key press
        stage.live(200);
        ASSERT_EQ(g_overlays.size(), 1u);
        EXPECT_EQ(g_overlays[0]->sel, 12);
        closeOverlays(OV_PICKER);
        g_closedAnchor = {};
    }
}

TEST_F(Dropdowns, APressOnTheControlClosesThemWithoutReopening) {
    stage.frame([&] { hit(control, [&] { openDropdown(items(3), control, 200, false, -1); }); });
    for (bool open : {true, false, true}) {
        click({150, 115});
        EXPECT_TRUE(stage.until([&] { return open == !g_overlays.empty(); }));
        stage.live(100);
        EXPECT_EQ(g_overlays.size(), open);
        // Moves the last closing into the past, so that the next press counts as a new one.
        g_closedAt -= 400;
    }
    stage.frame({});
}
