#include "modals/unanswered.h"

#include "modals/ad.h"
#include "modals/stack.h"
#include "ui/ui.h"

const wchar_t* const ANSWER_LOST = L"The connection was lost before Quorvel answered. This may have gone through.";
const wchar_t* const NEVER_ANSWERED = L"Quorvel hasn't answered. This may have gone through.";

static struct Outcome {
    unsigned dialog = 0; // ModalState::id of the dialog that has sent the request
    std::function<bool()> carriedOut;
    std::function<void()> finish;
    bool evenIfClosed = false;
    Awaited answer;    // not ModalState::loading, because the dialog stops waiting after ten seconds
    bool lost = false; // the connection was lost before the answer
} g_outcome;

void expectOutcome(std::function<bool()> carriedOut, std::function<void()> finish, bool evenIfClosed) {
    g_outcome = {g_mo.id, std::move(carriedOut), finish ? std::move(finish) : closeModal, evenIfClosed};
    g_outcome.answer = true;
}

void forgetOutcome() { g_outcome = {}; }

bool outcomeUnknown() { return g_outcome.lost && g_outcome.dialog == g_mo.id; }

static void stopWaiting(ModalState& dialog, const wchar_t* why) {
    dialog.loading = false;
    if (dialog.kind == Mo::ServerSettings) return; // its pages ask for their lists again
    if (dialog.kind == Mo::Settings) g_settingsMsgBad = true;
    (dialog.kind == Mo::Settings ? g_settingsMsg : dialog.msg) = why;
}

void dialogsLostConnection() {
    if (g_outcome.answer || g_outcome.answer.inVain()) g_outcome.lost = true;
    if (g_ad.claiming || g_ad.claiming.inVain()) g_ad.msg = ANSWER_LOST;
    for (ModalState* dialog : openDialogs())
        if (dialog->loading || (g_outcome.lost && g_outcome.dialog == dialog->id)) stopWaiting(*dialog, ANSWER_LOST);
}

// Ends the waiting. If the records show that the open dialog's request was carried out, finishes as its answer would.
void dialogsWaitInVain() {
    for (ModalState* dialog : openDialogs())
        if (dialog->loading.inVain()) stopWaiting(*dialog, NEVER_ANSWERED);
    if (g_ad.claiming.inVain()) g_ad.msg = NEVER_ANSWERED;
    if (g_mo.id != g_outcome.dialog || !g_outcome.answer.inVain() || !g_outcome.carriedOut()) return;
    std::exchange(g_outcome, {}).finish();
}

void dialogsGotRecords() {
    if (!g_outcome.lost) return;
    const bool open = outcomeUnknown();
    const Outcome outcome = std::exchange(g_outcome, {});
    const auto held = std::ranges::find(g_moStack, outcome.dialog, &ModalState::id); // below one that opened by itself
    const bool isHeld = !open && held != g_moStack.end();
    if (!open && !isHeld && !outcome.evenIfClosed) return;
    const bool done = outcome.carriedOut();
    if (done && (open || outcome.evenIfClosed)) outcome.finish();
    else if (done) g_moStack.erase(held);
    else if (open || isHeld)
        (open ? g_mo : *held).msg = L"The connection was lost, and this didn't go through. Please try again.";
}
