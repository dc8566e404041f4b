// The page "Account": name and e-mail address, signing out, and deleting the account.
#include "settings/user/pages.h"

#include "base/text.h"
#include "modals/stack.h"
#include "people/badges.h"
#include "people/card.h"
#include "people/presence.h"
#include "settings/settings.h"
#include "settings/signout.h"
#include "store/account.h"
#include "store/records.h"
#include "ui/ui.h"
#include "ui/writing.h"

namespace {

void paintHead(PageColumn& col) {
    // The avatar starts 22 above the banner's lower edge: at 72 - 22 = 50, down to 118 of the
    // card's 138.
    int bannerH = px(72), side = px(68), x = col.x + px(20), y = col.y + bannerH - px(22);
    // row() doesn't move col.y, so the banner below starts at the same height as the card and
    // covers its top.
    RECT r = col.row(bannerH + px(66));
    card(r);
    drawBanner(g_me.id, col.row(bannerH), g_me.banner, 12 * g_dpi);
    // A disc in the card's colour, 5 wider than the avatar all round, sets it off from the banner.
    // It must be painted before the avatar.
    fillCircle(x + side / 2.0f, y + side / 2.0f, side / 2.0f + 5 * g_dpi, cardColour());
    avatar(x, y, side, g_me.id, wname(g_me.id), ustatus(g_me.id), cardColour());

    // The text stops 150 before `end`: 136 for the button and 14 of space.
    int left = x + side + px(16), top = col.y + bannerH + px(10), end = r.right - px(16), right = end - px(150);
    std::wstring handle = L"@" + W(g_me.name);
    // A long handle is cut so that 84 remain for the badges behind it.
    int handleW = std::min(textSize(F[FONT_SMALL], handle), right - left - px(84));
    txt(wname(g_me.id), {left, top, right, top + px(26)}, F[FONT_NAME], C.text);
    txt(handle, {left, top + px(26), left + handleW + px(2), top + px(44)}, F[FONT_SMALL], C.textMuted);
    drawUserBadges(g_me.id, left + handleW + px(8), top + px(26), px(18));
    button(
        {end - px(136), top + px(5), end, top + px(41)}, L"Edit profile", BtnKind::Accent,
        [] { showPage(PAGE_PROFILE); }, Ic::Pencil);
    col.y = r.bottom + px(24);
}

// ---- the e-mail address ----

bool g_emailFormOpen = false;

// Opens the first of two steps. emailRow shows the address form while g_emailFormOpen is set, and
// the code form as soon as g_emailPending has an address.
void beginEmailChange() {
    g_emailFormOpen = true;
    g_focusField = FIELD_NEW_EMAIL;
    g_settingsMsg.clear();
}

// Ends either step. leaveAccountPage doesn't touch g_emailPending, so it has to be cleared here,
// or emailRow would go on showing the code form.
void cancelEmailChange() {
    withdraw("change_email");
    g_mo.loading = false;
    leaveAccountPage(); // closes and clears the form
    g_emailPending.clear();
    g_settingsMsg.clear();
}

void askForEmailCode() {
    // The fields get this function as their action too, so the disabled button alone would not
    // prevent a second request.
    if (!formMaySend()) return;
    std::string address = nameIn(FIELD_NEW_EMAIL), password = fstr(FIELD_EMAIL_PASSWORD);
    // Sent even if empty: the field for it is only painted when codeLabel() returns a label.
    std::string code = codeIn(FIELD_ACCOUNT_CODE);
    if (address.find('@') == std::string::npos) return formRefuse(L"Enter your new email address.", FIELD_NEW_EMAIL);
    if (password.empty()) return formRefuse(L"Enter your password.", FIELD_EMAIL_PASSWORD);
    formSend(Pkt("change_email").s("email", address).s("password", password).s("code", code));
}

void sendEmailCode() {
    if (!formMaySend()) return;
    std::string code = codeIn(FIELD_EMAIL_CODE);
    if (code.empty()) return formRefuse(L"Enter the code from the email.", FIELD_EMAIL_CODE);
    // Uses the same packet type as the first step, with "confirm" in place of the password. The
    // address comes from g_emailPending, because the code belongs to that one and not to what the
    // field holds now.
    formSend(Pkt("change_email").s("email", g_emailPending).s("confirm", code));
}

void formButtons(RECT form, const wchar_t* label, Action send) {
    // Laid out from the right edge: the sending button is 130 wide, then a gap of 8, then Cancel
    // with 96.
    int top = form.bottom - px(38), left = form.right - px(130);
    button({left - px(104), top, left - px(8), form.bottom}, L"Cancel", BtnKind::Subtle, cancelEmailChange);
    button({left, top, form.right, form.bottom}, label, BtnKind::Accent, send, Ic::None, formMaySend());
}

void paintAddressForm(RECT r) {
    // Two equal columns with 16 between them: a width of 416 gives 200 each, and the second starts
    // at 216. Measuring it from the right edge puts an odd pixel into the gap.
    int half = (r.right - r.left - px(16)) / 2, second = r.right - half;
    formField(r.left, r.top, half, L"New email address", FIELD_NEW_EMAIL, askForEmailCode);
    formField(second, r.top, half, L"Your password", FIELD_EMAIL_PASSWORD, askForEmailCode);
    if (codeLabel()) formField(r.left, r.top + px(FORM_LINE), half, codeLabel(), FIELD_ACCOUNT_CODE, askForEmailCode);
    formButtons(r, L"Send code", askForEmailCode);
}

void paintCodeForm(RECT r) {
    formField(r.left, r.top, (r.right - r.left - px(16)) / 2, L"Code from the email", FIELD_EMAIL_CODE, sendEmailCode);
    formButtons(r, L"Change email", sendEmailCode);
}

// Decides which step of the change is shown. It is built anew whenever the page is painted, so
// revealing or cancelling needs no further update.
Row emailRow() {
    // Used for the pending address as well, so that one is masked under the same switch.
    auto shown = [](const std::string& address) { return g_revealPrivate ? W(address) : maskEmail(W(address)); };
    Row row(L"Email address", shown(g_me.email));
    row.withButton(g_revealPrivate ? L"Hide" : L"Reveal", BtnKind::Subtle, [] { g_revealPrivate = !g_revealPrivate; });
    if (!g_emailPending.empty()) {
        // Otherwise the address form would open again once the pending address is cleared.
        g_emailFormOpen = false; // now only the code is needed
        row.text += L", changing to " + shown(g_emailPending);
        return row.withBelow(px(66), paintCodeForm);
    }
    // 38: the buttons. 66: the field for a two-factor code, with the buttons beside it.
    if (g_emailFormOpen) return row.withBelow(px(FORM_LINE + (codeLabel() ? 66 : 38)), paintAddressForm);
    return row.withButton(L"Change", BtnKind::Neutral, beginEmailChange, connected());
}

// ---- sessions ----

void staySignedInChanged() {
    // Relies on g_prefs.keep holding the new value already when this is called.
    if (g_prefs.keep) keepSignIn();
    else forgetSignIn();
}

void askToDelete() {
    askAndSend(L"Delete your account?", L"This permanently deletes your account and its data. It can't be undone.",
               L"Delete for good", true, true, "account_delete");
}

} // namespace

void leaveAccountPage() {
    g_emailFormOpen = false;
    // Clears the password and the codes along with the address, so they don't stay in the fields
    // after the form closes.
    clearFields({FIELD_NEW_EMAIL, FIELD_EMAIL_PASSWORD, FIELD_ACCOUNT_CODE, FIELD_EMAIL_CODE});
}

void accountPage(PageColumn& col) {
    paintHead(col);
    std::vector<Row> facts{emailRow(), Row(L"Username", W(g_me.name))};
    // A creation time of 0 means that it isn't known, so the row is left out.
    if (g_me.created) facts.emplace_back(L"Member since", fmtDate(g_me.created));
    group(col, L"Your account", facts);
    // Signing out here works offline, while signing out everywhere and deleting the account need a
    // connection.
    group(col, L"Signing in and out",
          {prefSwitch(L"Stay signed in",
                      L"Start without asking for your password on this device. When it's off, unsent messages "
                      L"aren't kept here either.",
                      &Prefs::keep, staySignedInChanged),
           Row(L"This device", L"Your other devices stay signed in.")
               .withButton(L"Sign out", BtnKind::Neutral, askToSignOut, true, Ic::LogOut),
           Row(L"All devices", L"For a lost phone, or a computer that isn't yours.")
               .withButton(L"Sign out everywhere", BtnKind::Neutral, askToSignOutEverywhere, connected())});
    dangerGroup(col, Row(L"Delete your account", L"This permanently deletes your account and its data.")
                         .withButton(L"Delete account", BtnKind::Danger, askToDelete, connected(), Ic::Trash2));
}
