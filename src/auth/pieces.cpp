// Parts that the forms share.
#include "auth/captcha.h"
#include "auth/forms.h"
#include "auth/password.h"
#include "net/session.h"
#include "ui/focus.h"
#include "ui/ink.h"
#include "ui/ui.h"

RECT AuthColumn::row(int height) const { return {x, y, x + w, y + px(height)}; }

// ---- texts ----

void authTitle(AuthColumn& col, const wchar_t* title, int step) {
    txt(title, col.row(30), F[FONT_TITLE], C.text);
    col.y += px(step);
}

void authLabel(AuthColumn& col, const wchar_t* text, bool optional) {
    txt(text, col.row(18), F[FONT_LABEL], C.textDim);
    if (optional) txt(L"optional", col.row(18), F[FONT_CAPTION], C.textMuted, TEXT_RIGHT);
    col.y += px(22);
}

void authText(AuthColumn& col, const std::wstring& text, COLORREF colour, int gap) {
    if (text.empty()) return;
    RECT r = col.row(0);
    r.bottom += textHeight(text, F[FONT_SMALL], col.w);
    txt(text, r, F[FONT_SMALL], colour, DT_WORDBREAK);
    col.y = r.bottom + px(gap);
}

static std::wstring g_errorShown; // the error to which the form has scrolled

void authMessages(AuthColumn& col) {
    int top = col.y;
    if (g_formErr.empty()) authText(col, g_formInfo, ink(GREEN), 12);
    else authText(col, g_formErr, ink(RED), 12);
    if (g_errorShown == g_formErr) return;
    g_errorShown = g_formErr;
    if (!g_formErr.empty()) authReveal({col.x, top, col.x + col.w, col.y});
}

void authHeading(AuthColumn& col, Ic badge, const wchar_t* title, const std::wstring& text) {
    RECT tile{col.x, col.y, col.x + px(44), col.y + px(44)};
    fillR(tile, 12 * g_dpi, soft(C.panel, C.accent, 0.13f));
    icon(badge, tile.left + 11 * g_dpi, tile.top + 11 * g_dpi, 22 * g_dpi, ink(C.accentHover));
    col.y += px(58);
    authTitle(col, title, 36);
    authText(col, text, C.textDim, 18);
}

// ---- fields ----

RECT authField(AuthColumn& col, int slot, int height, int step, std::function<void()> onEnter, bool roomForIcon) {
    RECT r = col.row(height);
    field(slot, r, std::move(onEnter), 0, roomForIcon ? px(30) : 0);
    col.y += px(step);
    return r;
}

void authRobotCheck(AuthColumn& col, std::function<void()> onEnter) {
    authLabel(col, L"Robot check");
    drawCaptcha(col.x, col.y, col.w);
    col.y += px(84);
    authField(col, FIELD_CAPTCHA, 42, 54, std::move(onEnter));
}

// Shows in the second field, at `r`, whether both passwords are the same. `slot` is the first field.
static void matchMark(const RECT& r, int slot) {
    std::wstring again = ftext(slot + 1);
    if (again.empty()) return;
    bool same = again == ftext(slot);
    icon(same ? Ic::Check : Ic::X, r.right - 31 * g_dpi, (r.top + r.bottom) * 0.5f - 8 * g_dpi, 16 * g_dpi,
         ink(same ? GREEN : RED));
}

void authNewPassword(AuthColumn& col, const NewPassword& what, std::function<void()> onEnter) {
    authLabel(col, what.label);
    eyeButton(authField(col, what.slot, 40, 50, onEnter, true), {what.slot, what.slot + 1});
    strengthMeter(col.x, col.y, col.w, fstr(what.slot), what.username, what.email);
    col.y += px(66);
    authLabel(col, what.confirmLabel);
    matchMark(authField(col, what.slot + 1, 40, 54, onEnter, true), what.slot);
}

// ---- buttons and links ----

void authButton(AuthColumn& col, const wchar_t* label, const wchar_t* busy, Action action) {
    bool enabled = !g_busy && g_net.answers();
    button(col.row(44), g_busy ? busy : label, BtnKind::Accent, std::move(action), Ic::None, enabled);
    col.y += px(58);
}

void authLink(RECT box, const wchar_t* label, bool quiet, bool right, Action action) {
    float h = hovT(box);
    COLORREF colour = quiet ? mix(C.textMuted, C.textDim, h) : ink(mix(C.accent, C.accentHover, h));
    txt(label, box, F[FONT_LABEL], colour, right ? TEXT_RIGHT : TEXT_LEFT);
    hit(box, std::move(action));
}

// ---- how an action ends ----

void refuseForm(const wchar_t* problem, int field) {
    if (field >= 0 && g_f[field].curRect.top >= 0) tabInto(field); // a field above the window would hide the problem
    g_formErr = problem;
    g_errorShown.clear(); // scroll to it even if it is the same again
    repaint();
}

void sendForm(const Pkt& request) {
    g_formErr.clear();
    g_net.send(request);
    g_busy = true;
    repaint();
}
