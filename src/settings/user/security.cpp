// The page "Security": the password and two-factor sign-in.
#include "settings/user/pages.h"

#include "auth/password.h"
#include "store/records.h"
#include "ui/ui.h"
#include "ui/writing.h"

namespace {

// Builds the password form and the row that turns two-factor sign-in on or off. The form's text
// lives in shared field slots: paintPasswordForm() shows them, and changePassword() reads them
// again to check and send. Two-factor requests go through a dialog that takes the password first.
// The row follows g_me.totp, so a click alone doesn't change what it says.
const int METER_H = 70;

void changePassword() {
    // The fields get this handler too, so the state given to the button isn't enough to hold back
    // a second request.
    if (!formMaySend()) return;
    std::string old = fstr(FIELD_OLD_PASSWORD), fresh = fstr(FIELD_NEW_PASSWORD), code = codeIn(FIELD_ACCOUNT_CODE);
    if (old.empty()) return formRefuse(L"Enter your current password.", FIELD_OLD_PASSWORD);
    if (fresh.empty()) return formRefuse(L"Enter a new password.", FIELD_NEW_PASSWORD);
    // Only one copy of the new password is sent, so a typing error has to be caught here.
    if (fresh != fstr(FIELD_NEW_PASSWORD2)) return formRefuse(L"The new passwords don't match.", FIELD_NEW_PASSWORD2);
    formSend(Pkt("change_password").s("old", old).s("new", fresh).s("code", code));
}

void paintPasswordForm(RECT r) {
    // The second column is measured from the right edge, so an odd width only widens the gap: with
    // w = 401 and px(16) = 16, half is 192 and the gap 17.
    int w = r.right - r.left, half = (w - px(16)) / 2, second = r.right - half, y = r.top;
    formField(r.left, y, half, L"Current password", FIELD_OLD_PASSWORD, changePassword);
    if (codeLabel()) formField(second, y, half, codeLabel(), FIELD_ACCOUNT_CODE, changePassword);
    y += px(FORM_LINE);
    formField(r.left, y, half, L"New password", FIELD_NEW_PASSWORD, changePassword);
    formField(second, y, half, L"Confirm new password", FIELD_NEW_PASSWORD2, changePassword);
    strengthMeter(r.left, y + px(FORM_LINE), w, fstr(FIELD_NEW_PASSWORD), g_me.name, g_me.email);
    button({r.right - px(164), r.bottom - px(38), r.right, r.bottom}, L"Change password", BtnKind::Accent,
           changePassword, Ic::None, formMaySend());
}

void askToTurnOn() {
    askAndSend(L"Set up two-factor authentication?", L"Have your authenticator app ready. First, show that it's you.",
               L"Continue", false, false, "totp_begin");
}

void askToTurnOff() {
    askAndSend(L"Turn off two-factor authentication?",
               L"Your password alone will sign you in, and your recovery codes stop working.", L"Turn it off", true,
               true, "totp_disable");
}

Row twoFactorRow() {
    if (g_me.totp)
        return Row(L"Authenticator app is on", L"Signing in takes your password and a code from your app.")
            .withIcon(Ic::ShieldCheck, GREEN)
            .withButton(L"Turn off", BtnKind::Danger, askToTurnOff, connected());
    return Row(L"Authenticator app is off", L"With a code from your phone, a stolen password isn't enough to get in.")
        .withIcon(Ic::Shield, AMBER)
        .withButton(L"Set up", BtnKind::Accent, askToTurnOn, connected());
}

} // namespace

void securityPage(PageColumn& col) {
    // Must match paintPasswordForm(): two lines of fields, METER_H for the strength meter, and 38
    // for the button at the bottom.
    group(col, L"Password", {Row().withBelow(2 * px(FORM_LINE) + px(METER_H + 38), paintPasswordForm)});
    group(col, L"Two-factor authentication", {twoFactorRow()});
}
