// The form for a new account.
#include "auth/captcha.h"
#include "auth/forms.h"
#include "auth/password.h"
#include "auth/screens.h"
#include "base/text.h"
#include "modals/stack.h"
#include "net/session.h"
#include "store/screen.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "ui/writing.h"

// Shows beside the field's label whether the typed user name is free.
static void paintNameAvailability(const AuthColumn& col) {
    if (!g_unameOk || ftext(FIELD_REG_NAME).empty()) return; // 0: not known yet
    COLORREF colour = ink(g_unameOk == 1 ? GREEN : RED);     // 1: free, 2: taken
    RECT r = col.row(18);
    txt(g_unameMsg, r, F[FONT_CAPTION], colour, TEXT_RIGHT);
    float left = r.right - textSize(F[FONT_CAPTION], g_unameMsg) - 18 * g_dpi;
    if (g_unameOk == 1) icon(Ic::Check, left, r.top + 2 * g_dpi, 14 * g_dpi, colour);
}

static void phoneField(AuthColumn& col) {
    authLabel(col, L"Phone number", true);
    RECT r = col.row(40);
    fillR(r, 8 * g_dpi, mix(C.nav, C.panel, 0.5f));
    strokeR(r, 8 * g_dpi, C.alt);
    icon(Ic::Lock, r.left + 12 * g_dpi, r.top + 12 * g_dpi, 16 * g_dpi, C.textMuted);
    txt(L"Not available right now", {r.left + px(38), r.top, r.right - px(44), r.bottom}, F[FONT_BODY], C.textMuted);
    tip(r, L"Phone numbers are switched off for now. You can sign up with just your email.");
    col.y += px(52);
}

static void agreementBoxes(AuthColumn& col) {
    constexpr int MINIMUM_AGE = 16;
    RECT r = col.row(36);
    r.right -= px(70);
    checkbox(r, g_regAge,
             L"I am at least " + std::to_wstring(MINIMUM_AGE) + L" years old, or older if my country requires it.",
             [] { g_regAge = !g_regAge; });
    col.y += px(40);
    r = col.row(22);
    r.right -= px(70);
    checkbox(r, g_regTos, L"I agree to the Terms and Privacy Policy.", [] { g_regTos = !g_regTos; });
    r = col.row(20);
    r.left = r.right - px(64);
    authLink(r, L"Read", LINK_ACCENT, LINK_RIGHT, [] { openModal(Mo::Terms); });
    col.y += px(36);
}

void registerForm(AuthColumn& col) {
    authTitle(col, L"Create an account", 44);
    authLabel(col, L"Email");
    authField(col, FIELD_REG_EMAIL, 40, 52, doRegister);
    paintNameAvailability(col);
    authLabel(col, L"Username");
    authField(col, FIELD_REG_NAME, 40, 52, doRegister);
    phoneField(col);
    authNewPassword(
        col, {FIELD_REG_PASSWORD, L"Password", L"Confirm password", nameIn(FIELD_REG_NAME), nameIn(FIELD_REG_EMAIL)},
        doRegister);
    authRobotCheck(col, doRegister);
    agreementBoxes(col);
    authMessages(col);
    authButton(col, L"Create account", L"Creating account...", doRegister);
    authLink(col.row(20), L"Already have an account? Log in", LINK_ACCENT, LINK_LEFT, [] { goScreen(Scr::SignIn); });
    col.y += px(30);
}

// ---- sending the form ----

static bool isEmail(const std::string& text) {
    size_t at = text.find('@');
    return at != std::string::npos && text.find('.', at) != std::string::npos;
}

static bool isUserName(const std::string& name) {
    const char* const ALLOWED = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_.";
    return name.size() >= 2 && name.size() <= 32 && name.find_first_not_of(ALLOWED) == std::string::npos;
}

void doRegister() {
    if (g_busy) return;
    std::string email = nameIn(FIELD_REG_EMAIL), name = nameIn(FIELD_REG_NAME), password = fstr(FIELD_REG_PASSWORD),
                answer = codeIn(FIELD_CAPTCHA);
    PwCheck check = pwStrength(password, name, email);
    if (!isEmail(email)) return refuseForm(L"Enter a valid email address.", FIELD_REG_EMAIL);
    if (!isUserName(name))
        return refuseForm(L"Username: 2-32 characters, letters, numbers, _ and . only.", FIELD_REG_NAME);
    if (!check.threeKinds || !check.len8 || !check.notCommon)
        return refuseForm(L"Choose a stronger password (see the checklist).", FIELD_REG_PASSWORD);
    if (password != fstr(FIELD_REG_PASSWORD2)) return refuseForm(L"Passwords don't match.", FIELD_REG_PASSWORD2);
    if (!g_regAge) return refuseForm(L"Please confirm you meet the minimum age.");
    if (!g_regTos) return refuseForm(L"Please accept the Terms of Service and Privacy Policy.");
    if (g_net.state != NET_UP) return refuseForm(OFFLINE);
    if (answer.empty()) return refuseForm(NO_ANSWER, FIELD_CAPTCHA);
    sendForm(Pkt{"register", {}}
                 .s("email", email)
                 .s("username", name)
                 .s("phone", "") // the form doesn't ask for it
                 .s("password", password)
                 .s("tos", "1")
                 .s("age", "1")
                 .s("cap_id", g_cap.id)
                 .s("cap", answer));
}
