// The user settings in this process, without a service: what they send, what they refuse, and what ends with them.
#include "settings/settings.h"

#include "app/roof.h"
#include "base/text.h"
#include "modals/modal.h"
#include "net/client.h"
#include "packets/support.h"
#include "servers/actions.h"
#include "settings/shortcuts.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/stage.h"
#include "voice/audio.h"

namespace {

struct UserPages : Store {
    Home home;
    Stage stage{1200, 1400}; // nothing needs scrolling
    std::map<std::wstring, RECT> texts;

    void SetUp() override {
        Store::SetUp();
        g_prefs = {};
        g_scr = Scr::Main;
        g_reducedMotion = true;
        g_me.display = "Moss";
        g_me.email = "moss@example.test";
        g_me.pronouns = "they";
        g_me.bio = "two\r\nlines";
        g_me.banner = 3;
        g_textTap = [this](const std::wstring& text, const RECT& r) { texts[text] = r; };
    }
    void TearDown() override {
        closeAllModals();
        finishPrefs();
        g_prefs = {};
        g_textTap = {};
        g_scr = Scr::Loading;
        g_reducedMotion = false;
        Store::TearDown();
    }

    void frame() {
        texts.clear();
        stage.frame([] {
            if (g_mo.kind != Mo::None) paintModal();
        });
    }
    void open(int page) {
        g_settingsTab = page;
        openUserSettings();
        frame();
    }
    void mouse(UINT message, int x, int y) { SendMessageW(g_hwnd, message, 0, x | y << 16); }
    void click(const std::wstring& text) {
        frame();
        ASSERT_TRUE(texts.count(text)) << U(text);
        RECT r = texts[text];
        for (UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP})
            mouse(message, (r.left + r.right) / 2, (r.top + r.bottom) / 2);
        frame();
    }
    bool shows(const std::wstring& part) {
        frame();
        return std::ranges::any_of(texts, [&](auto& text) { return text.first.find(part) != std::wstring::npos; });
    }
    void connection(int state) {
        g_net.state = state;
        if (state == NET_DOWN) onConnection();
    }
    void fillPasswords(const wchar_t* again = L"new secret") {
        fset(FIELD_OLD_PASSWORD, L"old secret");
        fset(FIELD_NEW_PASSWORD, L"new secret");
        fset(FIELD_NEW_PASSWORD2, again);
    }
};

const std::pair<const char*, void (*)()> WAYS_OUT[] = {
    {"closed", closeModal},
    {"replaced by the service",
     [] {
         Pkt p{"kicked", {{{"name", "Harbour"}}}};
         onPacket(p);
     }},
    {"replaced under a question",
     [] {
         confirmBox(L"One?", L"", L"Yes", false, false, {});
         confirmBox(L"Two?", L"", L"Yes", false, false, {});
     }},
    {"signed out under a question",
     [] {
         confirmBox(L"Sure?", L"", L"Yes", false, false, {});
         signedOut(L"");
     }},
};

} // namespace

TEST_F(UserPages, EveryWayOutEndsWhatTheSettingsHadBegun) {
    for (auto [way, leave] : WAYS_OUT) {
        SCOPED_TRACE(way);
        SetUp();
        open(PAGE_PROFILE);
        click(L"Mix my own");
        ASSERT_GE(g_me.bcol, 0);
        g_audio.startCapture(false);
        g_bindRec = 2;
        g_capturePtt = g_revealPrivate = true;
        fillPasswords();
        revealPassword(FIELD_OLD_PASSWORD, true);

        leave();
        EXPECT_EQ(g_me.bcol, -1);
        EXPECT_FALSE(g_audio.capturing || g_capturePtt || g_revealPrivate || g_f[FIELD_OLD_PASSWORD].revealed);
        EXPECT_EQ(g_bindRec, -1);
        EXPECT_EQ(fstr(FIELD_OLD_PASSWORD) + fstr(FIELD_NEW_PASSWORD) + fstr(FIELD_NEW_PASSWORD2), "");
    }
}

TEST_F(UserPages, AnotherPageOrANoticeAboveEndsListeningButNotACall) {
    open(PAGE_VOICE);
    click(L"Test");
    EXPECT_TRUE(g_audio.capturing);
    click(L"Keybinds");
    EXPECT_FALSE(g_audio.capturing);

    click(L"Not set");
    EXPECT_EQ(g_bindRec, 3);
    receive("mod_notice", {{{"title", "Be kind"}}});
    EXPECT_EQ(g_bindRec, -1);
    closeModal();
    click(L"Not set");
    click(L"Voice & video");
    EXPECT_EQ(g_bindRec, -1);

    click(L"Test");
    g_myVoice = 7; // the call takes the microphone over
    g_audio.startCapture(true);
    closeModal();
    EXPECT_TRUE(g_audio.capturing);
    g_audio.stopCapture();
}

TEST_F(UserPages, TheProfileIsFilledOnEveryWayInAndSavedWhole) {
    fset(FIELD_DISPLAY_NAME, L"left over");
    g_settingsMsg = L"an old answer";
    open(PAGE_ACCOUNT);
    EXPECT_FALSE(shows(L"an old answer"));
    click(L"Edit profile");
    EXPECT_EQ(fstr(FIELD_DISPLAY_NAME), "Moss");
    EXPECT_FALSE(anyDraftDirty());

    fset(FIELD_PRONOUNS, L"she");
    g_me.display = "Mossy"; // on another device
    g_me.pronouns = "he";
    click(L"Security");
    EXPECT_EQ(g_settingsTab, PAGE_PROFILE);
    EXPECT_TRUE(shows(L"@moss  \u2022  she")); // the preview

    click(L"Save");
    std::vector<Pkt> out = sent();
    ASSERT_EQ(out.size(), 1u);
    EXPECT_EQ(out[0].records[0],
              (Rec{{"display", "Mossy"}, {"pronouns", "she"}, {"bio", "two\nlines"}, {"banner", "3"}}));
    Rec answer = out[0].records[0];
    answer["ctx"] = "profile";
    receive("ok", {answer});
    EXPECT_FALSE(shows(L"Discard"));
}

TEST_F(UserPages, ABannerColourIsUnsavedUntilTheServiceHasIt) {
    open(PAGE_PROFILE);
    click(L"Mix my own");
    click(L"Discard");
    EXPECT_EQ(g_me.bcol, -1);

    click(L"Mix my own");
    click(L"Save");
    std::vector<Pkt> out = sent();
    ASSERT_EQ(out.size(), 1u);
    EXPECT_EQ(out[0].type, "profile_colour");
    EXPECT_TRUE(anyDraftDirty());
    applyRec({{"k", "u"}, {"uid", "1"}, {"display", "Moss"}, {"bcol", out[0].g("bcol")}});
    EXPECT_FALSE(anyDraftDirty());
    closeModal();
    EXPECT_EQ(g_me.bcol, toI(out[0].g("bcol")));
}

TEST_F(UserPages, OfflineNothingIsSentButSigningOutHereWorks) {
    const std::pair<int, const wchar_t*> BUTTONS[] = {{PAGE_ACCOUNT, L"Sign out everywhere"},
                                                      {PAGE_ACCOUNT, L"Delete account"},
                                                      {PAGE_SECURITY, L"Set up"},
                                                      {PAGE_SECURITY, L"Change password"},
                                                      {PAGE_PRIVACY, L"Friends only"},
                                                      {PAGE_PRIVACY, L"Export my data"},
                                                      {PAGE_PLUS, L"Watch an ad"}};
    for (auto [page, label] : BUTTONS)
        for (bool online : {false, true}) {
            g_myRepAsked = 0;
            connection(online ? NET_UP : NET_DOWN);
            open(page);
            fillPasswords();
            g_settingsMsg = L"untouched";
            click(label);
            EXPECT_EQ(g_settingsMsg.empty() || g_mo.kind == Mo::Confirm, online) << U(label);
            connection(NET_DOWN);
        }

    open(PAGE_PROFILE);
    fset(FIELD_PRONOUNS, L"she");
    sent();
    click(L"Save");
    EXPECT_TRUE(sent().empty() && anyDraftDirty());

    connection(NET_UP);
    open(PAGE_ACCOUNT);
    click(L"Sign out everywhere");
    connection(NET_DOWN); // under the question
    click(L"Yes, sign out");
    EXPECT_EQ(g_scr, Scr::Main);
    click(L"Cancel");
    click(L"Sign out");
    click(L"Yes, sign out");
    EXPECT_EQ(g_scr, Scr::SignIn);
}

TEST_F(UserPages, AFormSendsOnceAndAgainWhenTheAnswerIsLostOrNo) {
    open(PAGE_SECURITY);
    fillPasswords(L"new secrte");
    click(L"Change password");
    EXPECT_TRUE(shows(L"don't match"));
    EXPECT_TRUE(sent().empty());

    fillPasswords();
    auto requestsOfTwoClicks = [this] {
        click(L"Change password");
        click(L"Change password");
        return sent().size();
    };
    EXPECT_EQ(requestsOfTwoClicks(), 1u);
    connection(NET_DOWN);
    connection(NET_UP);
    EXPECT_EQ(requestsOfTwoClicks(), 1u);
    receive("error", {{{"ctx", "change_password"}, {"msg", "That isn't your password."}}});
    EXPECT_EQ(requestsOfTwoClicks(), 1u);
    receive("ok", {{{"ctx", "change_password"}}});
    fillPasswords();
    EXPECT_EQ(requestsOfTwoClicks(), 1u);
}

TEST_F(UserPages, TheAddressStaysMaskedUntilAskedFor) {
    open(PAGE_ACCOUNT);
    receive("code_sent", {{{"ctx", "change_email"}, {"email", "fern@example.test"}}});
    EXPECT_FALSE(shows(L"moss@") || shows(L"fern@"));
    click(L"Reveal");
    EXPECT_TRUE(shows(L"moss@") && shows(L"fern@"));
    click(L"About");
    click(L"Account");
    EXPECT_FALSE(shows(L"moss@"));
    click(L"Cancel");
    EXPECT_FALSE(shows(L"Code from the email"));
}

TEST_F(UserPages, ASliderActsWhileItIsHeldAndIsSavedWhenLetGo) {
    open(PAGE_SOUNDS);
    RECT reading = texts.at(L"80%");
    mouse(WM_LBUTTONDOWN, reading.left - 40, reading.top + 10);
    mouse(WM_MOUSEMOVE, 0, reading.top);
    EXPECT_EQ(g_prefs.sfxvol, 0);
    EXPECT_EQ(home.read("settings.ini"), "");
    mouse(WM_LBUTTONUP, 0, reading.top);
    EXPECT_TRUE(stage.until([&] { return home.read("settings.ini").find("sfxvol=0.00") != std::string::npos; }));
}

TEST_F(UserPages, GameModeFollowsItsStatusWhileItIsOn) {
    g_me.status = "online";
    g_prefs.gmmask &= ~GAME_PRIORITY; // the tests would stay slow
    open(PAGE_GAME);
    click(L"Idle");
    EXPECT_EQ(g_me.status, "online");
    click(L"Game Mode is off");
    click(L"Invisible");
    EXPECT_EQ(sent().back().g("status"), "invisible");
    click(L"Keep mine");
    EXPECT_EQ(g_me.status, "online");
}

TEST_F(UserPages, ReportsAreAskedForOnceAndAgainOnANewConnection) {
    g_myRepAsked = 0;
    open(PAGE_PRIVACY);
    frame();
    EXPECT_EQ(sent().size(), 1u);
    g_net.connects++;
    frame();
    EXPECT_EQ(sent().size(), 1u);
    receive("reports_mine", {{{"st", "open"}, {"id", "12"}, {"label", "Spam from pip"}, {"at", "nonsense"}},
                             {{"k", "nt"}, {"title", "Be kind"}, {"body", "Please."}}});
    EXPECT_TRUE(shows(L"Spam from pip") && shows(L"Report #12") && shows(L"Be kind"));
}

TEST_F(UserPages, TheFullProfileAsksOnceAndListsOnlyServersInCommon) {
    g_users[2].name = "pip";
    g_guilds[10].name = "Harbour";
    g_guilds[11].name = "Kitchen";
    g_members[10][2] = {};
    openFullProfile(2, 10);
    frame();
    EXPECT_TRUE(shows(L"Harbour"));
    EXPECT_FALSE(shows(L"Kitchen"));
    std::vector<Pkt> out = sent();
    ASSERT_EQ(out.size(), 1u);
    EXPECT_EQ(out[0].type + out[0].g("uid") + out[0].g("gid"), "profile_get210");

    click(L"Call");
    EXPECT_EQ(g_mo.kind, Mo::None);
    EXPECT_EQ(sent().at(0).g("call"), "1");
}

TEST_F(UserPages, ShortcutsAreNamedAsOnTheKeyboard) {
    const struct {
        int vk, mods;
        const wchar_t* label;
    } CASES[] = {{0, MOD_ALT, L"Not set"},
                 {VK_F11, 15, L"Ctrl+Alt+Shift+Win+F11"},
                 {VK_XBUTTON1, 0, L"Mouse 4"},
                 {0xE2, MOD_SHIFT, L"Shift+Key 226"}};
    for (auto [vk, mods, label] : CASES) {
        g_prefs.bindVk[1] = vk;
        g_prefs.bindMods[1] = mods;
        EXPECT_EQ(bindLabel(1), label);
    }
}
