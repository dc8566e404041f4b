// Recording shortcuts, mute and deafen together, and Game Mode, which restores everything.

#include "app/roof.h"
#include "app/shell.h"
#include "auth/screens.h"
#include "modals/stack.h"
#include "packets/support.h"
#include "people/gamemode.h"
#include "people/presence.h"
#include "platform/internal.h"
#include "settings/settings.h"
#include "settings/shortcuts.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/testwindow.h"
#include "voice/calls.h"

namespace {
// Drives the shortcut recorder, the mute and deafen switches, Game Mode and stacked dialogs
// through the client's global state, then checks the preferences, packets and toasts that result.
// press() hands the recorder a key with its modifiers held. statuses() empties the list of sent
// packets as it reads it, so each check sees only what was sent after the one before.
struct Actions : Store {
    void SetUp() override {
        Store::SetUp();
        g_prefs = {};
        g_bindRec = -1;
        g_capturePtt = false;
    }
    void TearDown() override {
        // Set by press(), and global like the preferences, so it would outlive the test.
        qvs().inputAt = 0;
        g_prefs = {};
        Store::TearDown();
    }
    static void press(int vk, uint16_t mods = 0) {
        qvs().inputAt = GetTickCount(); // as while that key's message is handled
        qvs().held = {mods, 0};
        EXPECT_TRUE(capturePttKey(vk));
    }
    static std::string statuses() {
        std::string all;
        for (const Pkt& p : sent())
            if (p.type == "presence") all += p.g("status") + " ";
        return all;
    }
};
} // namespace

TEST_F(Actions, ShortcutsAreRecorded) {
    // Stored modifiers are the MOD_ values: Ctrl+Alt is 2 + 1 = 3 and Shift is 4. A letter without
    // Ctrl or Alt is stored with a warning, F5 alone without one. Backspace clears the shortcut,
    // Escape alone keeps the default (M with 3), and Shift+Escape is recorded like any other key.
    const struct {
        int vk;
        uint16_t mods;
        int storedVk, storedMods;
        bool warns;
    } cases[] = {
        {'K', KMOD_LCTRL | KMOD_LALT, 'K', 3, false}, {'K', 0, 'K', 0, true},    {'K', KMOD_LSHIFT, 'K', 4, true},
        {VK_F1 + 4, 0, VK_F1 + 4, 0, false},          {VK_BACK, 0, 0, 0, false}, {VK_ESCAPE, 0, 'M', 3, false},
        {VK_ESCAPE, KMOD_LSHIFT, VK_ESCAPE, 4, false}};
    for (auto& c : cases) {
        g_prefs = {};
        g_toasts.clear();
        // The number of the shortcut being recorded; -1 when there is none.
        g_bindRec = 0;
        press(VK_CONTROL, KMOD_LCTRL);
        EXPECT_EQ(g_bindRec, 0); // Ctrl alone is only the beginning of a shortcut
        press(c.vk, c.mods);
        EXPECT_EQ(g_bindRec, -1);
        EXPECT_EQ(g_prefs.bindVk[0], c.storedVk) << c.vk;
        EXPECT_EQ(g_prefs.bindMods[0], c.storedMods) << c.vk;
        EXPECT_EQ(!g_toasts.empty(), c.warns) << c.vk;
    }
    // Nothing is being recorded now, so the key is left to the rest of the client.
    EXPECT_FALSE(capturePttKey('K'));

    g_bindRec = 3;
    // While recording, the hotkey must be stored and not carried out, so mute stays off below.
    onHotkey(100, 'M'); // a shortcut that is in use arrives as a hotkey
    EXPECT_EQ(g_prefs.bindVk[3], 'M');
    EXPECT_FALSE(g_prefs.mute);
    openModal(Mo::Settings);
    g_mo.gone = [](ModalState&) { settingsCovered(); }; // as its first frame does
    g_bindRec = 3;
    closeModal(); // the page is gone, and the next key is ordinary input
    EXPECT_FALSE(capturePttKey('K'));

    g_capturePtt = true;
    press(VK_ESCAPE);
    EXPECT_EQ(g_prefs.pttkey, 'V');
    g_capturePtt = true;
    // Unlike in a shortcut, a modifier alone is a complete push-to-talk key.
    press(VK_SHIFT);
    EXPECT_EQ(g_prefs.pttkey, VK_SHIFT);
    EXPECT_FALSE(g_capturePtt);
}

TEST_F(Actions, ShortcutsIgnoreLettersInPasswordsAndAllKeysOnOtherScreens) {
    openTestWindow(L"QuorvelWindow", WndProc, {1000, 700});
    g_prefs.bindVk[0] = 'B';
    g_prefs.bindMods[0] = MOD_SHIFT;
    applyHotkeys();
    // Names the shortcuts that would be taken from the focused field: Shift+B, set above, and
    // Ctrl+Alt+D, a default.
    auto taken = [] {
        return std::string(qv_hotKeyFor('B', KMOD_LSHIFT) ? "B" : "") +
               (qv_hotKeyFor('D', KMOD_LCTRL | KMOD_LALT) ? "D" : "");
    };
    // In a password Shift+B must type a capital B, while Ctrl+Alt+D types nothing and stays a
    // shortcut. The composer comes twice to show that leaving the password field brings Shift+B
    // back.
    for (auto [screen, field, keys] : {std::tuple{Scr::Main, FIELD_COMPOSER, "BD"},
                                       {Scr::Main, FIELD_DIALOG_PASSWORD, "D"},
                                       {Scr::Main, FIELD_COMPOSER, "BD"},
                                       {Scr::SignIn, FIELD_LOGIN, ""}}) {
        goScreen(screen);
        SetFocus(g_f[field].hwnd);
        EXPECT_EQ(taken(), keys) << field;
    }
    closeTestWindow();
    g_scr = Scr::Loading;
}

TEST_F(Actions, MuteAndDeafenGoTogether) {
    auto state = [] { return std::string(g_prefs.mute ? "m" : "") + (g_prefs.deaf ? "d" : ""); };
    toggleDeaf();
    EXPECT_EQ(state(), "d");
    toggleMute(); // both are switched off together
    EXPECT_EQ(state(), "");
    toggleMute();
    toggleDeaf();
    // Muted first and deafened second, both stay set; switching deafen off then clears both.
    EXPECT_EQ(state(), "md");
    toggleDeaf();
    EXPECT_EQ(state(), "");
}

TEST_F(Actions, GameModeRestoresMyStatus) {
    g_me.status = g_prefs.status = "online";
    setGameMode(true);
    // The second call must neither send the status again nor save "dnd" as the one to restore.
    setGameMode(true);
    EXPECT_EQ(statuses(), "dnd ");
    EXPECT_EQ(g_prefs.status, "online");
    setGameMode(false);
    EXPECT_EQ(statuses(), "online ");
    EXPECT_EQ(g_prefs.gmprev, "");

    userAway(0);
    userAway(600001);
    EXPECT_EQ(g_me.status, "idle");
    // Idle came from being away and was not chosen, so Game Mode puts back online.
    setGameMode(true);
    setGameMode(false);
    EXPECT_EQ(g_me.status, "online");
    userAway(0);

    g_me.status = "invisible"; // an invisible user is not made visible
    // Drops the packets sent so far, so that the next check covers only Game Mode.
    sent();
    setGameMode(true);
    setGameMode(false);
    EXPECT_EQ(statuses(), "");
    g_me.status = "online";
    setGameMode(true);
    setStatus("invisible", ""); // chosen meanwhile, so it stays after Game Mode
    setGameMode(false);
    EXPECT_EQ(g_me.status, "invisible");
    g_me.status = "online";

    // With this off, Game Mode leaves the status alone but still shows its toast.
    g_prefs.gmstatus = 0;
    g_toasts.clear();
    sent();
    setGameMode(true);
    EXPECT_EQ(statuses(), "");
    EXPECT_EQ(g_toasts.back().text, L"Turn it off to put everything back.");
}

TEST_F(Actions, ADialogReturnsAfterTheDialogAboveItCloses) {
    openModal(Mo::Settings);
    for (Mo question : {Mo::Confirm, Mo::Terms, Mo::VerifyServer}) {
        openSubModal(question);
        // One close must uncover Settings, not close the whole stack.
        closeModal();
        EXPECT_EQ(g_mo.kind, Mo::Settings) << int(question);
    }
    closeModal();
    EXPECT_EQ(g_mo.kind, Mo::None);
}
