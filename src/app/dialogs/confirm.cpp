#include "app/dialogs/dialogs.h"
#include "base/text.h"
#include "messages/view/menu.h"
#include "modals/pieces.h"
#include "modals/stack.h"
#include "net/session.h"
#include "store/messages.h"
#include "store/plain.h"
#include "ui/ui.h"

namespace {

// A question that asks for a password or a code sends it, and stays open until the service answers.
bool sends() { return g_mo.reauth || g_mo.needCode; }

// Runs a copy of the action, because that usually closes the dialog which holds it.
void runMain() {
    if (g_mo.loading) return;
    if (g_mo.reauth && fstr(FIELD_DIALOG_PASSWORD).empty()) {
        g_focusField = FIELD_DIALOG_PASSWORD; // the click on the button took the focus
        return repaint();
    }
    // The code may be empty if none is needed (state 2), and with a password: then the service knows best.
    if (g_mo.needCode && !g_mo.reauth && g_mo.codeState != 2 && trim(fstr(FIELD_DIALOG_CODE)).empty())
        return dialogRefuse(L"Type the code first.");
    if (sends()) {
        if (g_net.state != NET_UP) return;
        g_mo.msg.clear();
    }
    const unsigned dialog = g_mo.id;
    auto action = g_mo.onConfirm;
    if (action) action();
    if (g_mo.id == dialog && sends()) g_mo.loading = true; // unless the action has closed it
    repaint();
}

void runOther() {
    auto action = g_mo.altAction;
    if (action) action();
}

void askForCode() {
    if (!dialogMaySend()) return;
    dialogSend(Pkt("action_code").s("what", g_mo.codeAction));
    g_focusField = FIELD_DIALOG_CODE;
}

void codePart(DialogColumn& col) {
    if (g_mo.codeState == 2) return; // no code is needed
    if (g_me.totp || g_mo.reauth) {  // otherwise the code comes by e-mail
        dialogField(col, L"Two-factor code", FIELD_DIALOG_CODE, runMain);
        col.y -= px(8);
        txt(L"Code from your authenticator app", {col.x, col.y, col.x + col.w, col.y + px(18)}, F[FONT_CAPTION],
            C.textMuted);
        col.y += px(30);
        return;
    }
    bool sent = g_mo.codeState == 1;
    if (sent) dialogText(col, L"Code sent. Check your inbox (and spam), then type it here.");
    int w = px(160);
    txt(L"Security code", {col.x, col.y, col.x + col.w, col.y + px(18)}, F[FONT_LABEL], C.textDim);
    col.y += px(24);
    field(FIELD_DIALOG_CODE, {col.x, col.y, col.x + col.w - w - px(10), col.y + px(42)}, runMain);
    button({col.x + col.w - w, col.y, col.x + col.w, col.y + px(42)}, sent ? L"Send a new code" : L"Email me a code",
           BtnKind::Neutral, askForCode, Ic::None, dialogMaySend());
    col.y += px(58);
}

void messagePart(DialogColumn& col, long long mid) {
    const Msg* msg = mid ? findMsg(mid) : nullptr;
    if (!msg) return;
    std::wstring text = W(plainPreview(msg->content));
    if (text.empty() && !msg->att.empty()) text = msg->att.front().wname;
    RECT r{col.x, col.y, col.x + col.w, col.y + px(60)};
    fillR(r, 12 * g_dpi, C.nav);
    strokeR(r, 12 * g_dpi, C.alt);
    avatar(r.left + px(12), r.top + px(13), px(34), msg->uid, wname(msg->uid));
    int x = r.left + px(58), end = r.right - px(12);
    txt(wname(msg->uid), {x, r.top + px(10), end, r.top + px(30)}, F[FONT_LABEL], C.text);
    txt(text, {x, r.top + px(30), end, r.top + px(50)}, F[FONT_SMALL], C.textDim);
    col.y = r.bottom + px(18);
}

} // namespace

void confirmDialog(DialogColumn& col) {
    dialogTitle(col, g_mo.title);
    if (!g_mo.body.empty()) dialogText(col, g_mo.body);
    messagePart(col, g_mo.msgPreview);
    if (g_mo.reauth) dialogField(col, L"Your password", FIELD_DIALOG_PASSWORD, runMain);
    if (g_mo.needCode) codePart(col);
    dialogError(col);

    bool ready = !g_mo.loading && (!sends() || g_net.answers());
    DialogButton main{g_mo.button, runMain, g_mo.danger ? BtnKind::Danger : BtnKind::Accent, ready};
    if (g_mo.okOnly) return dialogButtons(col, main);
    if (g_mo.altButton.empty()) return dialogButtons(col, main, {L"Cancel", closeModal, BtnKind::Subtle});
    // Only questions of the plugin maker have a second choice. Closing one returns to the edited plugin.
    int w = std::max(px(104), textSize(F[FONT_LABEL], L"Keep editing") + px(28));
    button({col.x, col.y + px(4), col.x + w, col.y + px(46)}, L"Keep editing", BtnKind::Subtle, closeModal);
    dialogButtons(col, main, {g_mo.altButton, runOther, BtnKind::Danger});
}
