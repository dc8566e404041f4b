// Dialogs over a frame of the main window: what may change behind them, and which key closes what.
#include "modals/stack.h"

#include "app/paint.h"
#include "modals/backdrop.h"
#include "packets/support.h"
#include "settings/settings.h"
#include "store/screen.h"
#include "ui/stage.h"
#include "ui/writing.h"

namespace {
struct Dialogs : Store {
    Stage stage{1000, 700};
    HDC dc = CreateCompatibleDC(nullptr);
    HBITMAP frame = CreateCompatibleBitmap(nullptr, 1000, 700);

    void SetUp() override {
        Store::SetUp();
        g_scr = Scr::SignIn;
        SelectObject(dc, frame);
    }
    void TearDown() override {
        g_mo = {};
        g_drafts.clear();
        g_scr = Scr::Loading;
        DeleteDC(dc);
        DeleteObject(frame);
        Store::TearDown();
    }
    static void press(HWND wnd, int vk) { SendMessageW(wnd, WM_KEYDOWN, (WPARAM)vk, 0); }
    bool keepsItsBackground() {
        paintAll(dc);
        return g_backdrop.shown;
    }
};
} // namespace

// Incoming messages must not make a dialog stutter while the user fills it in.
TEST_F(Dialogs, TheBackgroundChangesOnlyWhileNobodyTypes) {
    openModal(Mo::Status);
    EXPECT_FALSE(keepsItsBackground()); // there is none yet
    EXPECT_TRUE(keepsItsBackground());
    backdropChanged();
    EXPECT_TRUE(keepsItsBackground()); // too soon after the last one

    constexpr double LONG = 1e6; // ms, more than any machine is late
    g_backdrop.at -= LONG;
    g_lastInputAt = 0;
    press(g_f[FIELD_DIALOG].hwnd, 'A');
    EXPECT_GT(g_lastInputAt, 0);
    g_lastInputAt += LONG;
    EXPECT_TRUE(keepsItsBackground());
    g_lastInputAt -= 2 * LONG;
    EXPECT_FALSE(keepsItsBackground());
    EXPECT_TRUE(keepsItsBackground());
}

TEST_F(Dialogs, ACardThatGrowsFitsItsContentInTheSameFrame) {
    auto regions = [this] {
        paintAll(dc);
        std::vector<std::pair<LONG, LONG>> all;
        for (const Hit& region : g_mainCtx.hits) all.emplace_back(region.rect.top, region.rect.bottom);
        return std::vector(all.begin() + g_backdrop.region, all.end());
    };
    openModal(Mo::AddServer);
    g_mo.opened -= 1000; // the opening animation is over
    auto small = regions();
    g_mo.msg = std::wstring(200, L'x');
    auto grown = regions();
    EXPECT_NE(grown, small);
    EXPECT_EQ(regions(), grown);
}

TEST_F(Dialogs, EscapeClosesTheCropDialogBeforeTheOneBelow) {
    for (HWND wnd : {g_hwnd, g_f[FIELD_DIALOG].hwnd}) {
        openModal(Mo::Status);
        g_crop.open = true;
        press(wnd, VK_TAB); // no other key reaches what the crop dialog covers
        press(wnd, VK_ESCAPE);
        EXPECT_FALSE(g_crop.open);
        EXPECT_EQ(g_mo.kind, Mo::Status);
        press(wnd, VK_ESCAPE);
        EXPECT_EQ(g_mo.kind, Mo::None);
    }
}

TEST_F(Dialogs, UnsavedChangesAreDiscardedOnlyByASecondEscape) {
    int discarded = 0;
    for (int opened = 0; opened < 2; opened++) { // the warning of the first dialog does not count for the second
        openModal(Mo::Settings);
        g_drafts["name"] = {.dirty = [] { return true; }, .discard = [&] { discarded++; }};
        press(g_hwnd, VK_ESCAPE);
        EXPECT_EQ(g_mo.kind, Mo::Settings);
    }
    EXPECT_EQ(discarded, 0);
    press(g_hwnd, VK_ESCAPE);
    EXPECT_EQ(g_mo.kind, Mo::None);
    EXPECT_EQ(discarded, 1);
}
