// The greeting, the steps of signing in, maintenance, two-factor set-up, and sessions that the service ends.
#include "app/packets/dispatcher.h"

#include <ctime>

#include "app/dialogs/legal.h"
#include "app/roof.h"
#include "auth/captcha.h"
#include "auth/screens.h"
#include "base/text.h"
#include "modals/asked.h"
#include "modals/pane.h"
#include "modals/stack.h"
#include "net/session.h"
#include "people/gamemode.h"
#include "settings/settings.h"
#include "settings/signout.h"
#include "store/account.h"
#include "store/accountlists.h"
#include "store/countries.h"
#include "store/order.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "ui/writing.h"

// ---- the greeting ----

static void onHello(const Pkt& p) {
    if (!p.g("lxa").empty()) g_lxa = W(p.g("lxa")); // this and the next: paragraphs of the terms on ads
    if (!p.g("lxw").empty()) g_lxw = W(p.g("lxw"));
    if (HWND terms = g_f[FIELD_TERMS].hwnd) SetWindowTextW(terms, legalText(W(p.g("op"))).c_str()); // the operator
    g_net.svAckOn = p.g("sack") == "1";
    g_mailOn = p.g("mail") == "1";
    g_gifsOn = p.g("gifs") == "1";
    g_gifKlipy = p.g("gifp") == "klipy";
    readUpdateFields(p);
    if (g_scr == Scr::SignIn || g_scr == Scr::Register) requestCaptcha(); // while offline it did nothing

    int country = countryByIso(p.g("cc"));
    if (country >= 0) g_regCountry = country;
    else if (g_regCountry < 0) g_regCountry = localCountry();
    repaint();
}

// ---- steps of signing in ----

static void onCaptcha(const Pkt& p) {
    g_cap.id = p.g("id");
    g_cap.pic.reset(bitmapFromBytes(p.g("img")));
    repaint();
}

static void onNameCheck(const Pkt& p) {
    if (p.g("username") != nameIn(FIELD_REG_NAME)) return; // the user has typed on
    g_unameOk = p.g("ok") == "1" ? 1 : 2;                  // free or taken
    g_unameMsg = W(p.g("msg"));
    repaint();
}

static void onNeedVerify(const Pkt& p) {
    if (!onSameScreen()) return; // the user has gone on to another form
    g_ticket = p.g("ticket");
    g_verifyEmail = p.g("email");
    clearFields({FIELD_VERIFY_CODE});
    goScreen(Scr::VerifyEmail);
    g_formInfo = L"We sent a 6-digit code to " + W(g_verifyEmail) + L".";
    repaint();
}

static void onNeedSecondFactor(const Pkt& p) {
    if (!onSameScreen()) return;
    g_ticket = p.g("ticket");
    clearFields({FIELD_LOGIN_CODE});
    goScreen(Scr::TwoFactor);
}

static void onCodeSent(const Pkt& p) {
    std::string ctx = p.g("ctx");
    if (ctx != "change_email" && !onSameScreen()) return; // the user has gone on to another form
    if (ctx == "verify") {
        g_formErr.clear();
        g_formInfo = L"We sent a new code to " + W(g_verifyEmail) + L".";
    } else if (ctx == "reset") {
        g_forgotEmail = p.g("email");
        g_forgotStage = 1; // asks for the code and a new password
        clearFields({FIELD_FORGOT_CODE, FIELD_FORGOT_PASSWORD, FIELD_FORGOT_PASSWORD2});
        g_formErr.clear();
        g_formInfo = L"If " + W(g_forgotEmail) + L" belongs to an account, a code is on its way. Check spam too.";
        g_focusField = FIELD_FORGOT_CODE;
        startAnim();
    } else if (ctx == "change_email" && !isWithdrawn()) {
        g_emailPending = p.g("email");
        clearFields({FIELD_EMAIL_PASSWORD, FIELD_ACCOUNT_CODE, FIELD_EMAIL_CODE});
        if (pageStillShows()) {
            g_settingsMsg = L"We sent a code to " + maskEmail(W(g_emailPending)) + L". Enter it below to finish.";
            g_settingsMsgBad = false;
        }
        if (askedHere() && g_settingsTab == PAGE_ACCOUNT) g_focusField = FIELD_EMAIL_CODE;
    }
    repaint();
}

// The sign-in was accepted. The records, and with them the main window, come with "ready".
static void onAuthOk(const Pkt& p) {
    const bool resumed = request().type.empty() || request().type == "resume";
    if (resumed && p.g("token").empty() && g_token.empty()) return; // the user has signed out since
    notSignedOutEverywhere();
    g_me.id = toI(p.g("uid"));
    usePrefsOf(g_me.id);
    g_me.name = tidyName(p.g("name"));
    g_me.display = tidyName(p.g("display"));
    g_me.email = p.g("email");
    g_me.phone = p.g("phone");
    g_me.totp = p.g("totp") == "1";
    g_me.status = p.g("status");
    g_me.custom = p.g("custom");
    if (!resumed && g_prefs.game) {                                  // it belonged to the session that has ended
        if (g_me.status != gameModeStatus()) g_prefs.gmprev.clear(); // the status was changed on another device since
        setGameMode(false);
    }
    g_me.bio = p.g("bio");
    g_me.pronouns = p.g("pronouns");
    g_me.banner = (int)toI(p.g("banner"));
    g_me.created = toI(p.g("created"));
    g_guildOrder = csvToIds(p.g("gorder"));
    g_tosNeed = !p.g("tosn").empty() && toI(p.g("tosv")) < toI(p.g("tosn")); // I have only accepted older ones
    if (!p.g("token").empty()) {
        g_token = p.g("token");
        if (g_prefs.keep) keepSignIn();
        else forgetSignIn(); // what is stored may be another account's
    }
    if (!g_emailPending.empty() && lowerAscii(g_emailPending) == lowerAscii(g_me.email)) { // it is confirmed already
        g_emailPending.clear();
        g_settingsMsg.clear();
        clearFields({FIELD_NEW_EMAIL, FIELD_EMAIL_CODE});
    }
    clearFields({FIELD_LOGIN_PASSWORD, FIELD_REG_PASSWORD, FIELD_REG_PASSWORD2, FIELD_LOGIN_CODE, FIELD_VERIFY_CODE,
                 FIELD_FORGOT_PASSWORD, FIELD_FORGOT_PASSWORD2});
}

// ---- maintenance ----

static long long fromNow(long long seconds) {
    const long long FAR_OFF = 1000000000000; // the sum must not overflow, whatever the service sends
    return time(nullptr) + std::clamp<long long>(seconds, 0, FAR_OFF);
}

static void announceMaintenance() {
    g_mt.dismissed = false;
    g_mt.warned = 99; // no countdown notice yet
    std::wstring text = L"Quorvel won't be available for a while from then.";
    if (!g_mt.title.empty()) text += L" " + g_mt.title;
    toast(L"Maintenance " + fmtWhen(g_mt.startsAt), text, AMBER, Ic::Wrench, 9000);
}

// The main window stays open until the service refuses a request: see noMaintenance().
static void maintenanceBegan(bool news) {
    if (g_mt.exempt) {
        if (news)
            toast(L"Maintenance is on", L"You can keep using Quorvel because you're on the exception list.", C.accent,
                  Ic::Wrench, 8000);
    } else if (g_scr != Scr::Main && g_scr != Scr::Maintenance && !g_mt.bypass) {
        goScreen(Scr::Maintenance);
    }
}

static void maintenanceOver() {
    g_mt.bypass = false;
    // The connection is up, so nothing else would sign in again.
    if (g_scr == Scr::Maintenance) goScreen(sendResume() ? Scr::Loading : Scr::SignIn);
    toast(L"Quorvel is back", L"Maintenance is over. Thanks for waiting!", GREEN, Ic::Check, 6000);
}

static void onMaint(const Pkt& p) {
    int phase = g_mt.phase;
    long long startsAt = g_mt.startsAt;
    std::string state = p.g("st");
    g_mt.phase = state == "on" ? MAINT_ON : state == "soon" ? MAINT_PLANNED : MAINT_NONE;
    if (g_mt.phase == MAINT_ON) g_mt.startsAt = 0;
    if (g_mt.phase == MAINT_PLANNED) g_mt.startsAt = fromNow(toI(p.g("in")));
    g_mt.backAt = toI(p.g("back")) ? fromNow(toI(p.g("back"))) : 0;
    g_mt.title = W(p.g("title"));
    g_mt.text = W(p.g("text"));
    g_mt.exempt = p.g("ex") == "1";

    // A start that has moved by a minute or so isn't announced again.
    bool sameStart = phase == MAINT_PLANNED && std::abs(g_mt.startsAt - startsAt) < 91;
    if (g_mt.phase == MAINT_PLANNED && !sameStart) announceMaintenance();
    if (g_mt.phase == MAINT_ON) maintenanceBegan(phase != MAINT_ON);
    if (g_mt.phase == MAINT_NONE && phase == MAINT_ON) maintenanceOver();
    repaint();
}

// ---- two-factor set-up ----

static void onTotpSetup(const Pkt& p) {
    const bool waits = askedHere();
    closeAskingDialog(Mo::Confirm); // the question that asked for the password
    if (!waits)
        return toast(L"Two-factor authentication is not on yet", L"Set it up in Settings when you have a moment.",
                     C.textMuted, Ic::Shield, 6000);
    openUnasked(Mo::TwoFactor);
    g_mo.secret = p.g("secret");
    g_mo.code = p.g("uri");
    qr::encode(g_mo.code, g_mo.qr);
}

static void onTotpOn(const Pkt& p) {
    g_me.totp = true;
    closeAskingDialog(Mo::TwoFactor);
    openUnasked(Mo::RecoveryCodes); // even if the user has gone elsewhere: the codes are shown only once
    for (const Rec& rec : p.records) g_mo.lines.push_back(rg(rec, "code"));
}

static void onTotpOff() {
    const bool waits = askedHere();
    g_me.totp = false;
    closeAskingDialog(Mo::Confirm);
    if (waits) backToSettings(PAGE_SECURITY);
    toast(L"Two-factor authentication is off", L"", AMBER, Ic::Shield, 4500);
}

static void onSuspended(const Pkt& p) {
    const bool signsIn = g_scr == Scr::SignIn;
    signedOut(W(p.g("text")));
    if (signsIn) requestCaptcha(); // each captcha can be answered only once
}

void sessionEnded(const std::wstring& message) {
    const bool signedIn = !g_token.empty() || g_me.id; // otherwise the user is signing in again already
    if (!signedOutEverywhere() && signedIn) signedOut(message);
}

bool onAccountPacket(Pkt& p) {
    if (p.type == "hello_ok") onHello(p);
    else if (p.type == "captcha") onCaptcha(p);
    else if (p.type == "uname") onNameCheck(p);
    else if (p.type == "need_verify") onNeedVerify(p);
    else if (p.type == "need_2fa") onNeedSecondFactor(p);
    else if (p.type == "code_sent") onCodeSent(p);
    else if (p.type == "auth_ok") onAuthOk(p);
    else if (p.type == "ready") onReady(p);
    else if (p.type == "maint") onMaint(p);
    else if (p.type == "totp_setup") onTotpSetup(p);
    else if (p.type == "totp_on") onTotpOn(p);
    else if (p.type == "totp_off") onTotpOff();
    else if (p.type == "acct_suspended") onSuspended(p);
    else if (p.type == "account_deleted") signedOut(L"Your account and its data were deleted.", true);
    else if (p.type == "logged_out") sessionEnded(L"You were signed out from another device.");
    else if (p.type == "pong") signOutRequestRead(); // the filter handles all other pongs
    else return false;
    return true;
}
