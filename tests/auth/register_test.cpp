// What the register form refuses, and in which order.
#include <gtest/gtest.h>

#include "modals/asked.h"
#include "auth/forms.h"
#include "net/session.h"
#include "ui/stage.h"

namespace {

// The form and the connection are globals that outlive a test, so the destructor resets them for
// the next one.
struct Register : testing::Test {
    Stage stage{400, 300}; // the text fields are real controls
    Register() { g_net.sent = noteRequest; }
    ~Register() override {
        g_net.state = NET_DOWN;
        g_net.clearQueues();
        g_busy = false;
        g_regAge = g_regTos = false;
        g_formErr.clear();
    }

    // Fills in a form that would be accepted, so that each case can spoil a single field. The
    // blanks around the address and the name are intended, as the form has to ignore them. g_busy
    // is reset because an accepted form leaves it set.
    void fillIn() {
        const std::pair<int, const wchar_t*> good[] = {{FIELD_REG_EMAIL, L" mira@example.test "},
                                                       {FIELD_REG_NAME, L" mira_k.2 "},
                                                       {FIELD_REG_PASSWORD, L"Tidal-harbour 27"},
                                                       {FIELD_REG_PASSWORD2, L"Tidal-harbour 27"},
                                                       {FIELD_CAPTCHA, L"KV7RP"}};
        for (auto [slot, text] : good) fset(slot, text);
        g_regAge = g_regTos = true;
        g_net.state = NET_UP;
        g_busy = false;
        g_formErr.clear();
    }
    // The count grows during a test: it is still 0 after the refusals and 2 after the two accepted
    // names.
    size_t sent() const { return g_net.normalQ.size(); }
};

} // namespace

TEST_F(Register, ShowsTheFirstProblemAndSendsNothing) {
    const wchar_t *email = L"Enter a valid email address.",
                  *name = L"Username: 2-32 characters, letters, numbers, _ and . only.",
                  *weak = L"Choose a stronger password (see the checklist).", *differ = L"Passwords don't match.";
    const std::wstring long32(32, L'x'), long33(33, L'x');
    // Each row names the field to spoil, its text and the expected message. "My MIRA_K.2 ship" is
    // long and varied, but contains the username in another letter case. The repeated password
    // with a blank at its end differs, since blanks count in passwords.
    const struct {
        int slot;
        std::wstring text;
        const wchar_t* problem;
    } cases[] = {
        {FIELD_REG_EMAIL, L"mira.example", email},
        {FIELD_REG_EMAIL, L"mira.k@example", email}, // a dot must follow the @
        {FIELD_REG_NAME, L"m", name},
        {FIELD_REG_NAME, long33, name},
        {FIELD_REG_NAME, L"mira k", name},
        {FIELD_REG_NAME, L"mira-k", name},
        {FIELD_REG_NAME, L"m\u00EDra", name},
        {FIELD_REG_PASSWORD, L"Ab1!xyz", weak},
        {FIELD_REG_PASSWORD, L"My MIRA_K.2 ship", weak},
        {FIELD_REG_PASSWORD2, L"Tidal-harbour 27 ", differ},
        {FIELD_CAPTCHA, L"  ", NO_ANSWER},
    };
    for (const auto& c : cases) {
        fillIn();
        fset(c.slot, c.text);
        doRegister();
        EXPECT_EQ(g_formErr, c.problem) << c.slot;
        EXPECT_EQ(g_focusField, c.slot) << "the wrong field must have the focus";
        EXPECT_FALSE(g_busy);
    }
    // Several things are wrong at once here, and the messages show the order of the checks: the
    // age comes before the terms, and the terms before the connection.
    fillIn();
    g_regTos = false;
    g_net.state = NET_DOWN;
    doRegister();
    EXPECT_EQ(g_formErr, L"Please accept the Terms of Service and Privacy Policy.");
    g_regAge = false;
    doRegister();
    EXPECT_EQ(g_formErr, L"Please confirm you meet the minimum age.");
    g_regAge = g_regTos = true;
    doRegister();
    EXPECT_EQ(g_formErr, OFFLINE);
    EXPECT_EQ(sent(), 0u);

    // These are the shortest and the longest name allowed, with 2 and 32 characters.
    for (const std::wstring& allowed : {std::wstring(L"xo"), long32}) {
        fillIn();
        fset(FIELD_REG_NAME, allowed);
        doRegister();
        EXPECT_EQ(g_formErr, L"");
        EXPECT_TRUE(g_busy);
    }
    EXPECT_EQ(sent(), 2u);
}
