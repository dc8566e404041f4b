/*
 * Lays out five dialogs and carries out what their buttons decide. Each layout function runs again
 * whenever its dialog is painted, reads the dialog's state from g_mo and moves col.y down past
 * each part that it adds. What must outlast one painting is therefore kept in g_mo, in the text
 * fields or in g_offered, not in local variables. The decisions leave in different ways: as a
 * packet to the service, as an answer to the waiting network thread, or as a change of local
 * state. Handlers that close their dialog first read what they still need from it.
 */
#include "app/dialogs/dialogs.h"
#include "auth/screens.h"
#include "base/text.h"
#include "messages/view/previews.h"
#include "modals/pieces.h"
#include "modals/stack.h"
#include "modals/unanswered.h"
#include "net/session.h"
#include "people/presence.h"
#include "settings/signout.h"
#include "store/account.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "ui/writing.h"

namespace {

// ---- two-factor set-up ----

// The service sends the codes only once.
void tellRecoveryCodesLost() {
    // Only the set-up dialog is closed here. If another dialog is in front by now, it stays.
    if (g_mo.kind == Mo::TwoFactor) closeModal();
    // The dialog is opened first, because the lines below describe it through g_mo.
    openUnasked(Mo::Confirm);
    g_mo.title = L"Two-factor authentication is on";
    g_mo.body =
        L"The connection was lost before your recovery codes arrived. To get new ones, turn it off and on again "
        L"in Settings > Security.";
    g_mo.button = L"OK";
    g_mo.onConfirm = closeModal;
    // Makes confirmDialog() paint the one button and return before it gets to Cancel: there is
    // nothing left to choose.
    g_mo.okOnly = true;
}

// Sends the typed code and leaves the dialog open. Both the button and the code field run this. An
// empty code is refused here, without a packet to the service.
void turnOnTotp() {
    // The button is off while nothing may be sent, but the field calls this without that
    // condition, so it is checked again.
    if (!dialogMaySend()) return;
    std::string code = codeIn(FIELD_DIALOG_CODE);
    if (code.empty()) return dialogRefuse(L"Enter the code that your authenticator app shows.");
    dialogSend(Pkt("totp_enable").s("code", code));
    // g_me.totp shows whether two-factor sign-in did get turned on, even if the answer with the
    // codes is lost. Then the user has to hear about the missing codes.
    expectOutcome([] { return g_me.totp; }, tellRecoveryCodesLost, true);
}

// Paints the code centred in the column and moves col.y below it. An empty code paints nothing and
// takes no room.
void paintQr(DialogColumn& col, const qr::Code& code) {
    const int QUIET = 4; // modules: width of the light border that scanners need
    if (!code.n) return;
    // A module is a whole number of pixels, so all of them are equally large and the square is
    // usually a little smaller than px(200). If that is 200 and the code has 25 modules, 200 / 33
    // gives 6 pixels and a side of 198. The minimum of 2 lets a very large code grow beyond 200:
    // 177 modules give 2 * 185 = 370.
    int module = std::max(2, px(200) / (code.n + 2 * QUIET)), side = module * (code.n + 2 * QUIET);
    int left = col.x + (col.w - side) / 2;
    // The white square includes the border, which so stays light whatever is painted behind the
    // code. Only the dark modules are painted on top of it.
    fillR({left, col.y, left + side, col.y + side}, 12 * g_dpi, WHITE);
    for (int row = 0; row < code.n; row++)
        for (int c = 0; c < code.n; c++) {
            if (!code.m[size_t(row)][size_t(c)]) continue;
            int x = left + (c + QUIET) * module, y = col.y + (row + QUIET) * module;
            fillRect({x, y, x + module, y + module}, BLACK);
        }
    col.y += side + px(18);
}

} // namespace

// The QR code and the typed key are two ways to the same secret. Both come from g_mo and have to
// be there before the dialog is painted.
void totpDialog(DialogColumn& col) {
    dialogTitle(col, L"Set up two-factor authentication");
    dialogText(col,
               L"Scan this with your authenticator app, or type the key into it. Then enter the code that it shows.");
    paintQr(col, g_mo.qr);
    std::string secret = g_mo.secret;
    RECT key{col.x, col.y, col.x + col.w, col.y + px(42)};
    fillR(key, 12 * g_dpi, C.nav);
    // The text ends px(8) before the copy button, so a long key doesn't run under it.
    txt(W(secret), {key.left + px(14), key.top, key.right - px(48), key.bottom}, F[FONT_MONO], C.text);
    // The handler has its own copy of the secret and doesn't depend on what g_mo holds when the
    // click comes.
    iconButton({key.right - px(40), key.top + px(4), key.right - px(6), key.top + px(38)}, Ic::Copy,
               about(secret, [secret] { copyAndSay(W(secret)); }), false, 0, L"Copy the key", 16);
    col.y = key.bottom + px(16);
    dialogField(col, L"Code", FIELD_DIALOG_CODE, turnOnTotp);
    dialogError(col);
    dialogButtons(col, {L"Turn on", turnOnTotp, BtnKind::Accent, dialogMaySend()},
                  {L"Cancel", tryCloseModal, BtnKind::Subtle});
}

// Looks for the dialog by its kind instead of using g_mo, which can be a different dialog when a
// callback runs. If the codes' dialog is gone, there is nothing to mark.
static void codesKept() {
    if (ModalState* codes = findModal(Mo::RecoveryCodes)) codes->kept = true;
}

// Shows the codes in two columns, filled row by row, and collects them in one text for copying and
// saving.
void recoveryCodesDialog(DialogColumn& col) {
    dialogTitle(col, L"Recovery codes");
    dialogText(col, L"Each of these signs you in once if you don't have your authenticator app. They won't be shown "
                    L"again, so keep them somewhere safe.");
    const auto& codes = g_mo.lines;
    // Rounds up, so an odd last code gets a row of its own: 7 codes need (7 + 1) / 2 = 4 rows,
    // just like 8. The px(24) is the space above and below the rows, half of it each.
    int rows = (int(codes.size()) + 1) / 2, h = px(24) + rows * px(28);
    RECT box{col.x, col.y, col.x + col.w, col.y + h};
    fillR(box, 12 * g_dpi, C.nav);
    std::string all;
    for (size_t i = 0; i < codes.size(); i++) {
        // The code with index 3 goes to column 3 % 2 = 1 and row 3 / 2 = 1, which is the right
        // half of the second row.
        int x = col.x + int(i % 2) * col.w / 2, y = col.y + px(12) + int(i / 2) * px(28);
        txt(W(codes[i]), {x, y, x + col.w / 2, y + px(28)}, F[FONT_MONO], C.text, TEXT_CENTRE);
        all += codes[i] + "\n";
    }
    auto copy = [all] {
        copyAndSay(W(all));
        codesKept();
    };
    iconButton({box.right - px(36), box.top + px(6), box.right - px(6), box.top + px(36)}, Ic::Copy, about(all, copy),
               false, 0, L"Copy the codes", 16);
    col.y = box.bottom + px(18);
    // Copying marks the codes as kept right away. Here codesKept is handed over as a callback, so
    // the click on Save doesn't set the mark by itself.
    auto save = [all] { saveBytes(L"quorvel-recovery-codes.txt", all, qv::For::us, codesKept); };
    dialogButtons(col, {L"Save", about(all, save)}, {L"Done", tryCloseModal, BtnKind::Neutral});
}

// ---- the server's identity ----

static void answerServer(bool trust) {
    // Both buttons come through here, so a refusal ends the wait of the network thread as well.
    g_net.answerFingerprint(trust); // the network thread waits for this
    closeModal();
    if (!trust) goScreen(Scr::Loading); // shows why there is no connection, and offers to try again
}

// Offers no plain Cancel: the connection waits for a yes or a no, and each button gives one of
// them.
void verifyServerDialog(DialogColumn& col) {
    dialogTitle(col, L"Verify the server");
    dialogText(col,
               L"First connection to the server. Check that this fingerprint matches the one Quorvel-Server printed "
               L"when it started. If it doesn't, don't continue.");
    std::wstring print = W(g_net.fingerprintAsked());
    // Eight pairs with their separators are 24 characters, and the inserted line break is the
    // 25th, hence the step. A fingerprint of 32 pairs has 95 characters and gets breaks at 24, 49
    // and 74. The size is read anew in each round because the text grows; a text of up to 24
    // characters stays in one line.
    for (size_t line = 24; line < print.size(); line += 25) print.insert(line, 1, L'\n'); // eight pairs in each line
    // Measured with the same font and width as the text below, whose margins of px(16) on both
    // sides make up the px(32). With other values, the box wouldn't fit the wrapped lines.
    int inner = col.w - px(32), h = measureTextH(print, F[FONT_MONO], inner);
    RECT box{col.x, col.y, col.x + col.w, col.y + h + px(28)};
    fillR(box, 12 * g_dpi, C.nav);
    txt(print, {box.left + px(16), box.top + px(14), box.right - px(16), box.bottom}, F[FONT_MONO], C.text,
        DT_WORDBREAK);
    col.y = box.bottom + px(18);
    dialogButtons(col, {L"Trust and connect", [] { answerServer(true); }},
                  {L"Don't connect", [] { answerServer(false); }, BtnKind::Neutral});
}

// ---- terms ----

static void acceptTerms() {
    // The dialog has two uses. On the registration form, agreeing is only noted here and nothing
    // is sent.
    if (!g_mo.required) {
        g_regTos = true; // checks the box of the registration form
        return closeModal();
    }
    // Without a connection nothing changes: the dialog stays open and the terms still count as not
    // accepted.
    if (g_net.state != NET_UP) return;
    g_net.send(Pkt("tos_accept"));
    // Cleared as soon as the packet is sent, without waiting for an answer.
    g_tosNeed = false;
    closeModal();
}

// Only required terms have this button. Declining them ends the session, whereas Close on the
// registration form just leaves the box as it was.
static void declineTerms() { signOut(L"You need to accept the updated Terms to use Quorvel."); }

void termsDialog(DialogColumn& col) {
    bool must = g_mo.required;
    dialogTitle(col, must ? L"The terms have changed" : L"Terms and privacy");
    if (must) dialogText(col, L"Please read and accept them to keep using Quorvel.");
    // Dividing by g_dpi gives a height without scaling: 900 at a scale of 1.5 is 600, which leaves
    // 300 for the text. The limits keep the field usable in a low window (400 would leave 100, so
    // it gets 160) and stop it at 460 in a high one.
    dialogField(col, L"", FIELD_TERMS, {}, std::clamp(int(g_H / g_dpi) - 300, 160, 460)); // 300: the parts around it
    // g_mo is the terms dialog at this point, so the settings have to be searched for among the
    // other open dialogs.
    if (findModal(Mo::Settings)) return dialogButtons(col, {L"Close", closeModal, BtnKind::Neutral}); // just to read
    DialogButton decline{L"Decline", declineTerms, BtnKind::Danger};
    DialogButton close{L"Close", closeModal, BtnKind::Subtle};
    // Required terms are accepted at the service. On the registration form, the button just checks a box.
    dialogButtons(col, {L"I agree", acceptTerms, BtnKind::Accent, !must || g_net.answers()}, must ? decline : close);
}

// ---- status ----

static std::pair<unsigned, std::string> g_offered; // ModalState::id, and the text that the dialog opened with

// A status text has at most 60 letters. If only another device has changed it meanwhile, that change stays.
static void saveStatus() {
    // Text and status are copied before closeModal() ends the dialog that they come from. The text
    // is cut before it is trimmed, so a blank that ends up last through the cut goes as well.
    const std::string text = trim(U(ftext(FIELD_DIALOG).substr(0, 60))), status = g_mo.status;
    // Say the dialog opened with "busy" and another device has set "lunch" since. If the user only
    // picks a new status, the text still equals "busy" and "lunch" is kept. If the user typed
    // "away", that wins.
    const std::string custom = text == g_offered.second ? g_me.custom : text;
    closeModal();
    setStatus(status, custom);
}

// Choices are only noted in g_mo.status. Nothing changes for others until saveStatus() runs, from
// the button or from the text field.
void statusDialog(DialogColumn& col) {
    // Static, so the handler of the choices can use the list after this function has returned. The
    // position in it is also the index of the choice.
    static const char* const VALUES[4] = {"online", "idle", "dnd", "invisible"};
    // True only the first time that a dialog is painted. Taking the text again later would hide
    // from saveStatus() that another device has changed it.
    if (g_offered.first != g_mo.id) g_offered = {g_mo.id, g_me.custom};
    std::vector<std::wstring> labels;
    int chosen = 0;
    for (int i = 0; i < 4; i++) {
        labels.push_back(statusText(VALUES[i]));
        // Until the user picks something, g_mo.status is empty and the current status is marked.
        // One that isn't in the list leaves the first choice marked.
        if ((g_mo.status.empty() ? g_me.status : g_mo.status) == VALUES[i]) chosen = i;
    }
    dialogTitle(col, L"Set a custom status");
    dialogField(col, L"What's up?", FIELD_DIALOG, saveStatus);
    dialogChoices(col, labels, chosen, [](int i) { g_mo.status = VALUES[i]; });
    // Empties the field and leaves the dialog open; the old text is only replaced with Save.
    DialogButton clear{L"Clear", [] { fset(FIELD_DIALOG, L""); }, BtnKind::Subtle};
    dialogButtons(col, {L"Save", saveStatus}, clear);
}
