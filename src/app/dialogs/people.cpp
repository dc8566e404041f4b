/*
 * Paints the dialogs for moderating a member, appealing against a ban and reporting something, and
 * sends their packets. The painters read g_mo and the text fields, and click handlers write
 * choices back to g_mo, so that the next paint shows them. A send handler first asks
 * dialogMaySend, then checks the input and calls dialogSend. Moderation also passes expectOutcome
 * a test that recognises success in the local records; a report instead waits for g_mo.reportSent,
 * which turns its form into a thank-you.
 */
#include "app/dialogs/dialogs.h"
#include "base/text.h"
#include "modals/pieces.h"
#include "modals/stack.h"
#include "modals/unanswered.h"
#include "people/person.h"
#include "store/clock.h"
#include "store/records.h"
#include "ui/focus.h"
#include "ui/ui.h"

namespace {

struct Span {
    const wchar_t* label;
    long long seconds;
};
// Forever has to stay last, because durationPart leaves it out for a mute and uses the position of
// a label as an index here. A month counts as 30 days: 30 * 86400 = 2592000.
const Span SPANS[] = {
    {L"1 hour", 3600}, {L"1 day", 86400}, {L"1 week", 604800}, {L"1 month", 2592000}, {L"Forever", 0}};

// Serves all four actions. The ids are copied to locals, which the outcome tests capture by value,
// so these don't depend on what g_mo holds when they run.
void moderate() {
    if (!dialogMaySend()) return;
    std::string reason = trim(fstr(FIELD_DIALOG));
    long long gid = g_mo.target, uid = g_mo.uid;
    switch (g_mo.action) {
    case ModAction::Ban:
        dialogSend(
            Pkt("ban").s("gid", gid).s("uid", uid).s("reason", reason).s("dur", g_mo.seconds).s("keep", g_mo.stays));
        // A ban shows in one of two ways: the member is gone, or is still listed with `lk` set, as
        // when "Keep them in the server" was ticked.
        expectOutcome([=] { return !membersOf(gid).count(uid) || memberOf(gid, uid).lk; });
        break;
    case ModAction::Kick:
        dialogSend(Pkt("kick").s("gid", gid).s("uid", uid).s("reason", reason));
        expectOutcome([=] { return !membersOf(gid).count(uid); });
        break;
    case ModAction::Mute:
        if (g_mo.seconds <= 0) return; // a mute can't last forever
        dialogSend(Pkt("member_mute").s("gid", gid).s("uid", uid).s("dur", g_mo.seconds).s("reason", reason));
        // Compared with the service's clock, so a mute that has already run out doesn't count as
        // success.
        expectOutcome([=] { return memberOf(gid, uid).mu > serviceNow(); });
        break;
    default: // an appeal against my ban
        if (reason.empty()) return dialogRefuse(L"Write your appeal first.");
        dialogSend(Pkt("ban_appeal").s("gid", gid).s("text", reason));
        expectOutcome([gid] { return guildOf(gid).appeal == 1; }); // pending
    }
}

void durationPart(DialogColumn& col) {
    std::vector<std::wstring> labels;
    int chosen = -1;
    for (const Span& span : SPANS) {
        if (g_mo.action == ModAction::Mute && !span.seconds) continue; // Forever, the last one: no index changes
        // The size before the push is the index of this label. If no span matches, as with 0
        // seconds for a mute, chosen stays -1 and nothing is marked; moderate() then sends
        // nothing.
        if (span.seconds == g_mo.seconds) chosen = int(labels.size());
        labels.push_back(span.label);
    }
    txt(L"For how long?", {col.x, col.y, col.x + col.w, col.y + px(18)}, F[FONT_LABEL], C.textDim);
    col.y += px(24);
    dialogChoices(col, labels, chosen, [](int i) { g_mo.seconds = SPANS[i].seconds; });
}

void keepPart(DialogColumn& col) {
    checkbox({col.x, col.y, col.x + col.w, col.y + px(24)}, g_mo.stays, L"Keep them in the server", [] {
        g_mo.stays = !g_mo.stays;
        g_mo.touched = true;
        refocus(FIELD_DIALOG);
    });
    col.y += px(30);
    std::wstring text = L"They stay a member but only see a ban screen with the reason and when it ends.";
    int h = measureTextH(text, F[FONT_SMALL], col.w);
    txt(text, {col.x, col.y, col.x + col.w, col.y + h + px(2)}, F[FONT_SMALL], C.textMuted, DT_WORDBREAK);
    col.y += h + px(16);
}

} // namespace

void moderationDialog(DialogColumn& col) {
    const wchar_t* const VERBS[] = {L"Ban ", L"Kick ", L"Mute "};
    // VERBS is indexed by this number, so its order has to match the values of ModAction. An
    // appeal has no verb and takes the other branch of the title.
    int action = std::clamp(g_mo.action, 0, 3);
    bool appeal = action == ModAction::Appeal;
    std::wstring title = appeal ? L"Appeal your ban" : VERBS[action] + isolated(wname(g_mo.uid));
    dialogTitle(col, title);
    dialogText(col, appeal ? L"Tell the moderators why the ban should end." : handleOf(g_mo.uid));
    dialogField(col, appeal ? L"Your appeal" : L"Reason (optional)", FIELD_DIALOG, moderate);
    if (action == ModAction::Ban || action == ModAction::Mute) durationPart(col);
    if (action == ModAction::Ban) keepPart(col);
    dialogError(col);
    dialogButtons(
        col, {appeal ? L"Send appeal" : title, moderate, appeal ? BtnKind::Accent : BtnKind::Danger, dialogMaySend()},
        {L"Cancel", closeModal, BtnKind::Subtle});
}

// ---- report ----

static const wchar_t* const REASONS[] = {L"Spam or unwanted messages", L"Harmful, hateful or abusive content",
                                         L"Scam or misleading", L"Something else"};

// Tests the same conditions as the button, so a negative reportReason never reaches the array. The
// reason is sent as its label, not as an index: rewording an entry of REASONS also changes what
// the service receives.
static void sendReport() {
    if (!dialogMaySend() || g_mo.reportReason < 0) return;
    dialogSend(Pkt("report")
                   .s("kind", g_mo.reportKind)
                   .s("id", g_mo.target)
                   .s("reason", U(REASONS[g_mo.reportReason]))
                   .s("text", trim(fstr(FIELD_DIALOG_LONG))));
}

void reportDialog(DialogColumn& col) {
    dialogTitle(col, g_mo.title);
    if (g_mo.reportSent) {
        // An id of 0 means that there is no number to show.
        std::wstring number = g_mo.reportId ? L" Its number is " + std::to_wstring(g_mo.reportId) + L"." : L"";
        dialogText(col, L"Thanks, your report was sent." + number);
        return dialogButtons(col, {L"Done", closeModal});
    }
    std::wstring subject = g_mo.reportSubject;
    // Long subjects are cut to four lines: with a line of 16, a text measured at 112 gets h = 64
    // and a box of 64 + px(24). The px(28) taken from the width are the box's two side margins of
    // px(14), so the text is measured at the width in which it is drawn.
    int inner = col.w - px(28), line = lineHeight(F[FONT_SMALL]),
        h = std::min(measureTextH(subject, F[FONT_SMALL], inner), 4 * line);
    RECT box{col.x, col.y, col.x + col.w, col.y + h + px(24)};
    fillR(box, 12 * g_dpi, C.nav);
    // Half a line more than needed, because a last line that just fits would be cut off.
    txt(subject, {box.left + px(14), box.top + px(12), box.right - px(14), box.top + px(12) + h + line / 2},
        F[FONT_SMALL], C.textDim, DT_WORDBREAK | DT_END_ELLIPSIS);
    col.y = box.bottom + px(18);
    txt(L"What's wrong with it?", {col.x, col.y, col.x + col.w, col.y + px(18)}, F[FONT_LABEL], C.textDim);
    col.y += px(24);
    dialogChoices(col, {std::begin(REASONS), std::end(REASONS)}, g_mo.reportReason,
                  [](int i) { g_mo.reportReason = i; });
    dialogField(col, L"Details (optional)", FIELD_DIALOG_LONG, {}, 96);
    dialogError(col);
    dialogButtons(col, {L"Send report", sendReport, BtnKind::Danger, dialogMaySend() && g_mo.reportReason >= 0},
                  {L"Cancel", closeModal, BtnKind::Subtle});
}
