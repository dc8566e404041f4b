// Chooses the start screen, and paints the card that contains a form.
#include "auth/screens.h"

#include "app/roof.h"
#include "auth/captcha.h"
#include "auth/forms.h"
#include "base/text.h"
#include "modals/stack.h"
#include "net/session.h"
#include "net/trust.h"
#include "store/screen.h"
#include "ui/focus.h"
#include "ui/ink.h"
#include "ui/ui.h"

Awaited g_busy;
unsigned char g_forgotStage = 0;
int g_unameOk = 0;
bool g_regAge = false, g_regTos = false, g_mailOn = false;
std::string g_ticket;
std::wstring g_formInfo;
std::string g_verifyEmail, g_forgotEmail;
std::wstring g_formErr;
std::wstring g_unameMsg;

float authEntrance(float ms) {
    if (g_reducedMotion) return 1;
    float t = std::min((ptick() - g_scrTick) / ms, 1.0f);
    return 1 - powf(1 - t, 4);
}

// ---- if the server may not be the right one ----

static void askResetTrust() {
    confirmBox(L"Reset server trust?",
               L"Only do this if the server owner told you the server's certificate changed. You'll be asked to verify "
               L"the new fingerprint.",
               L"Reset", true, false, [] { // a red button, and no password is asked for
                   g_net.forgetFingerprint();
                   g_net.retryNow();
                   closeModal();
               });
}

// Shown when the client or the user doesn't trust the server that has answered.
static void trustForm(AuthColumn& col) {
    authTitle(col, L"Getting things ready", 40);
    authText(col, W(g_net.statusText()), ink(RED), 16);
    int half = (col.w - px(10)) / 2;
    RECT left = col.row(40), right = left;
    left.right = left.left + half;
    right.left = right.right - half;
    button(left, L"Try again", BtnKind::Neutral, [] { g_net.retryNow(); });
    button(right, L"Reset server trust", BtnKind::Danger, askResetTrust);
    col.y += px(56);
}

// ---- the card ----

static int paintBrand(AuthColumn& col) { // returns its width
    const wchar_t *first = L"Quor", *rest = L"vel";
    RECT r = col.row(32);
    txt(first, r, F[FONT_BRAND], ink(C.accent));
    r.left += textSize(F[FONT_BRAND], first);
    txt(rest, r, F[FONT_BRAND], C.text);
    col.y += px(48);
    return r.left + textSize(F[FONT_BRAND], rest) - col.x;
}

// Shows the state of the connection in a line `room`, centred or at the right end.
static void paintConnectionState(const RECT& room, bool right) {
    COLORREF colour = RED;
    std::wstring text;
    if (g_net.answers()) {
        colour = GREEN;
        text = L"Connected to server";
    } else if (g_net.state != NET_DOWN) {
        colour = AMBER;
        text = L"Connecting to server...";
    } else {
        text = W(g_net.statusText());
        if (text.empty()) text = L"Offline";
    }
    int free = room.right - room.left, w = std::min(textSize(F[FONT_CAPTION], text) + px(16), free);
    int x = right ? room.right - w : room.left + (free - w) / 2;
    fillCircle(x + 4 * g_dpi, (room.top + room.bottom) * 0.5f, 4 * g_dpi, colour);
    txt(text, {x + px(14), room.top, x + w, room.bottom}, F[FONT_CAPTION], C.textMuted);
}

void authReveal(const RECT& r) {
    int margin = px(60), over = r.top - margin, under = r.bottom + margin - g_H;
    if (over >= 0 && under <= 0) return;
    g_scrollTo[SCROLL_START] = g_scroll[SCROLL_START] + (over < 0 ? over : under);
    g_animating = true;
}

// Tab may move to a field beyond the edge of the window.
static void revealFocus() {
    static HWND before = nullptr;
    HWND focus = GetFocus();
    if (std::exchange(before, focus) == focus) return;
    for (int slot : g_tab)
        if (g_f[slot].hwnd == focus) authReveal(g_f[slot].editRect);
}

static void paintCard(void (*form)(AuthColumn&)) {
    // The card is as high as its content was in the last frame. These are estimates for the first one, by Scr.
    static int heights[] = {px(260), px(610), px(920), px(400), 0, px(430), px(420), px(420)};
    int& height = heights[(int)g_scr];
    float entrance = authEntrance(240);
    fillRect({0, 0, g_W, g_H}, C.bg);
    // The state of the connection is shown below the card or, if there is no room, in its head.
    bool roomBelow = height + px(16 + 14 + 18 + 8) <= g_H; // margin, gap, line, margin
    scrollArea({0, 0, g_W, g_H}, SCROLL_START, roomBelow ? 0 : height + 2 * px(16) - g_H);

    int w = std::min(px(440), g_W - px(32)), left = (g_W - w) / 2;
    int top = std::max(px(16), (g_H - height - px(30)) / 2);
    top += (int)(px(8) * (1 - entrance)) - (int)lroundf(g_scroll[SCROLL_START]);
    RECT card{left, top, left + w, top + height};
    fillR(card, 18 * g_dpi, C.panel);
    strokeR(card, 18 * g_dpi, C.alt);

    AuthColumn col{left + px(32), top + px(30), w - px(64)};
    RECT head = col.row(32), below{px(20), card.bottom + px(14), g_W - px(20), card.bottom + px(32)};
    head.left += paintBrand(col) + px(16);
    if (form != trustForm) paintConnectionState(roomBelow ? below : head, !roomBelow); // trustForm shows it itself
    form(col);
    revealFocus();

    int measured = col.y + px(16) - top;
    if (entrance < 1 || measured != height) g_animating = true;
    height = measured;
}

void paintAuth() {
    switch (g_scr) {
    case Scr::Main: break;
    // A user who distrusts the server comes here from any other screen.
    case Scr::Loading:
        if (g_net.hold || strangerAnswers()) paintCard(trustForm);
        else paintLoading();
        break;
    case Scr::Maintenance: paintMaintenance(); break;
    case Scr::SignIn: paintCard(strangerAnswers() ? trustForm : signInForm); break;
    case Scr::Register: paintCard(registerForm); break;
    case Scr::TwoFactor: paintCard(twoFactorForm); break;
    case Scr::VerifyEmail: paintCard(verifyForm); break;
    case Scr::ResetPassword: paintCard(resetForm); break;
    }
}

static int firstField(Scr scr) {
    switch (scr) {
    case Scr::SignIn: return FIELD_LOGIN;
    case Scr::Register: return FIELD_REG_EMAIL;
    case Scr::TwoFactor: return FIELD_LOGIN_CODE;
    case Scr::VerifyEmail: return FIELD_VERIFY_CODE;
    case Scr::ResetPassword: return FIELD_FORGOT_EMAIL + g_forgotStage; // the next field is that of the code
    default: return -1;
    }
}

void goScreen(Scr scr) {
    if (scr != g_scr) {
        const bool wasMain = std::exchange(g_scr, scr) == Scr::Main;
        if (wasMain) endWhatIsLive(); // start screens don't show calls, and the next sign-in doesn't bring them back
        applyHotkeys();               // they work only in the main screen
        g_scrTick = ptick();
        g_formErr.clear();
        g_formInfo.clear();
        g_busy = false;
        g_scroll[SCROLL_START] = g_scrollTo[SCROLL_START] = 0;
        startAnim();
        if (scr == Scr::SignIn || scr == Scr::Register) requestCaptcha();
    }
    g_focusField = -1;
    if (const int first = firstField(scr); first >= 0) tabInto(first); // selects its text, so that typing replaces it
    repaint();
}
