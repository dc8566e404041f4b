// The forms for signing in: name and password, and the second factor.
#include "auth/captcha.h"
#include "auth/forms.h"
#include "auth/screens.h"
#include "base/text.h"
#include "net/session.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "ui/writing.h"

// ---- name and password ----

static void forgotPassword() {
    std::string name = nameIn(FIELD_LOGIN);
    if (name.find('@') != std::string::npos) fset(FIELD_FORGOT_EMAIL, W(name));
    g_forgotStage = 0;
    goScreen(Scr::ResetPassword);
}

static void toggleKeep() {
    g_prefs.keep = !g_prefs.keep;
    savePrefs();
}

static void doLogin() {
    if (g_busy) return;
    std::string id = nameIn(FIELD_LOGIN), password = fstr(FIELD_LOGIN_PASSWORD), answer = codeIn(FIELD_CAPTCHA);
    const int missing = id.empty() ? FIELD_LOGIN : password.empty() ? FIELD_LOGIN_PASSWORD : -1;
    if (missing >= 0) return refuseForm(L"Enter your username or email and your password.", missing);
    if (g_net.state != NET_UP) return refuseForm(OFFLINE);
    if (answer.empty()) return refuseForm(NO_ANSWER, FIELD_CAPTCHA);
    sendForm(Pkt{"login", {}}.s("id", id).s("password", password).s("cap_id", g_cap.id).s("cap", answer));
}

void signInForm(AuthColumn& col) {
    authTitle(col, L"Welcome back", 32);
    txt(L"Sign in to pick up where your squad left off.", col.row(20), F[FONT_SMALL], C.textMuted);
    col.y += px(34);
    authLabel(col, L"Username or email");
    authField(col, FIELD_LOGIN, 42, 56, doLogin);
    authLabel(col, L"Password");
    eyeButton(authField(col, FIELD_LOGIN_PASSWORD, 42, 54, doLogin, true), {FIELD_LOGIN_PASSWORD});
    authRobotCheck(col, doLogin);

    RECT keep = col.row(22), forgot = col.row(20);
    keep.right = forgot.left = col.x + col.w - px(130);
    checkbox(keep, g_prefs.keep, L"Keep me signed in", toggleKeep);
    if (g_mailOn) authLink(forgot, L"Forgot password?", LINK_ACCENT, LINK_RIGHT, forgotPassword);
    col.y += px(34);

    authMessages(col);
    authButton(col, L"Log in", L"Signing in...", doLogin);
    const wchar_t* question = L"Need an account?";
    RECT r = col.row(20);
    txt(question, r, F[FONT_SMALL], C.textMuted);
    r.left += textSize(F[FONT_SMALL], std::wstring(question) + L" ");
    authLink(r, L"Register", LINK_ACCENT, LINK_LEFT, [] { goScreen(Scr::Register); });
    col.y += px(30);
}

// ---- the second factor ----

static void do2fa() {
    if (g_busy) return;
    std::string code = codeIn(FIELD_LOGIN_CODE);
    if (code.empty()) return;
    if (g_net.state != NET_UP) return refuseForm(OFFLINE);
    sendForm(Pkt{"login2fa", {}}.s("ticket", g_ticket).s("code", code));
}

void twoFactorForm(AuthColumn& col) {
    authHeading(col, Ic::Shield, L"Two-factor authentication",
                L"Enter the 6-digit code from your authenticator app, or one of your recovery codes.");
    authField(col, FIELD_LOGIN_CODE, 48, 62, do2fa);
    authMessages(col);
    authButton(col, L"Verify", L"Checking...", do2fa);
    authLink(col.row(20), L"Back to sign in", LINK_ACCENT, LINK_LEFT, [] { goScreen(Scr::SignIn); });
    col.y += px(30);
}
