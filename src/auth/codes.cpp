// The forms that ask for a code from an email: to verify a new account's address, and to replace a forgotten password.
#include "auth/forms.h"
#include "auth/screens.h"
#include "base/text.h"
#include "net/session.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "ui/writing.h"

static const wchar_t* const NO_CODE = L"Enter the 6-digit code from the email.";

static void backToSignIn(const RECT& r, bool right) {
    authLink(r, L"Back to sign in", LINK_QUIET, right, [] { goScreen(Scr::SignIn); });
}

// ---- verifying the address ----

// Also allowed while g_busy is set, because the code that is being checked may be an old one.
static void sendNewCode() {
    if (g_net.state != NET_UP) return refuseForm(OFFLINE);
    g_formErr.clear();
    g_net.send(Pkt{"resend_code", {}}.s("ticket", g_ticket));
    g_focusField = FIELD_VERIFY_CODE;
}

static void doVerify() {
    if (g_busy) return;
    std::string code = codeIn(FIELD_VERIFY_CODE);
    if (code.size() != 6) return refuseForm(NO_CODE);
    if (g_net.state != NET_UP) return refuseForm(OFFLINE);
    g_formInfo.clear();
    sendForm(Pkt{"verify_email", {}}.s("ticket", g_ticket).s("code", code));
}

void verifyForm(AuthColumn& col) {
    authHeading(col, Ic::Mail, L"Check your email",
                L"Enter the code we sent to " + W(g_verifyEmail) +
                    L" to finish creating your account. It can take a minute to arrive - check your spam folder too.");
    authField(col, FIELD_VERIFY_CODE, 48, 62, doVerify);
    authMessages(col);
    authButton(col, L"Verify email", L"Checking...", doVerify);
    RECT left = col.row(20), right = left;
    left.right = right.left = col.x + col.w / 2;
    authLink(left, L"Send a new code", LINK_ACCENT, LINK_LEFT, sendNewCode);
    backToSignIn(right, LINK_RIGHT);
    col.y += px(30);
}

// ---- a forgotten password ----

static void useOtherEmail() {
    g_forgotStage = 0;
    g_formInfo.clear();
    g_formErr.clear();
    g_focusField = FIELD_FORGOT_EMAIL;
    startAnim();
}

static void sendNewPassword() {
    std::string code = codeIn(FIELD_FORGOT_CODE), password = fstr(FIELD_FORGOT_PASSWORD);
    if (code.size() != 6) return refuseForm(NO_CODE, FIELD_FORGOT_CODE);
    if (password != fstr(FIELD_FORGOT_PASSWORD2)) // whether it is strong enough, the service decides
        return refuseForm(L"The passwords don't match.", FIELD_FORGOT_PASSWORD2);
    g_formInfo.clear();
    sendForm(Pkt{"pw_reset", {}}.s("email", g_forgotEmail).s("code", code).s("new", password));
}

// The first step asks for a code, the second one sends it with the new password.
static void doForgot() {
    if (g_busy) return;
    if (g_net.state != NET_UP) return refuseForm(OFFLINE);
    if (g_forgotStage) return sendNewPassword();
    std::string email = nameIn(FIELD_FORGOT_EMAIL);
    if (email.find('@') == std::string::npos)
        return refuseForm(L"Enter the email address you signed up with.", FIELD_FORGOT_EMAIL);
    sendForm(Pkt{"pw_reset_begin", {}}.s("email", email));
}

static void askForAddress(AuthColumn& col) {
    authHeading(col, Ic::Lock, L"Reset your password",
                L"Enter the email you signed up with and we'll send you a code to choose a new password.");
    authLabel(col, L"Email");
    authField(col, FIELD_FORGOT_EMAIL, 42, 56, doForgot);
    authMessages(col);
    authButton(col, L"Send code", L"Sending...", doForgot);
}

static void askForNewPassword(AuthColumn& col) {
    authHeading(col, Ic::Lock, L"Reset your password", L"");
    authMessages(col); // above the fields, because it says where the code was sent
    authLabel(col, L"Code");
    authField(col, FIELD_FORGOT_CODE, 48, 60, doForgot);
    authNewPassword(col, {FIELD_FORGOT_PASSWORD, L"New password", L"Confirm new password", "", g_forgotEmail},
                    doForgot);
    authButton(col, L"Set new password", L"Saving...", doForgot);
    RECT left = col.row(20);
    left.right = col.x + col.w / 2;
    authLink(left, L"Use a different email", LINK_ACCENT, LINK_LEFT, useOtherEmail);
    col.y += px(30);
}

void resetForm(AuthColumn& col) {
    if (g_forgotStage) askForNewPassword(col);
    else askForAddress(col);
    backToSignIn(col.row(20), LINK_LEFT);
    col.y += px(30);
}
