#include "modals/unanswered.h"

#include "modals/stack.h"
#include "ui/ui.h"

const wchar_t* const ANSWER_LOST = L"The connection was lost before Quorvel answered. This may have gone through.";
const wchar_t* const NEVER_ANSWERED = L"Quorvel hasn't answered. This may have gone through.";

static struct Outcome {
    Mo kind = Mo::None; // of the dialog that has sent the request
    std::function<bool()> carriedOut;
    std::function<void()> finish;
    bool lost = false; // the connection was lost before the answer
} g_outcome;

void expectOutcome(std::function<bool()> carriedOut, std::function<void()> finish) {
    g_outcome = {g_mo.kind, std::move(carriedOut), finish ? std::move(finish) : closeModal};
}

void forgetOutcome() { g_outcome = {}; }

bool outcomeUnknown() { return g_outcome.lost && g_outcome.kind == g_mo.kind; }

static void stopWaiting(ModalState& dialog, const wchar_t* why) {
    dialog.loading = false;
    if (dialog.kind == Mo::ServerSettings) return; // its pages ask for their lists again
    if (dialog.kind == Mo::Settings) g_settingsMsgBad = true;
    (dialog.kind == Mo::Settings ? g_settingsMsg : dialog.msg) = why;
}

void dialogsLostConnection() {
    for (ModalState* dialog : openDialogs()) {
        if (!dialog->loading) continue;
        if (dialog->kind == g_outcome.kind) g_outcome.lost = true;
        stopWaiting(*dialog, ANSWER_LOST);
    }
}

// Ends the waiting. If the records show that the open dialog's request was carried out, finishes as its answer would.
void dialogsWaitInVain() {
    for (ModalState* dialog : openDialogs())
        if (dialog->loading.inVain()) stopWaiting(*dialog, NEVER_ANSWERED);
    if (g_mo.kind != g_outcome.kind || g_mo.msg != NEVER_ANSWERED || !g_outcome.carriedOut()) return;
    std::exchange(g_outcome, {}).finish();
}

void dialogsGotRecords() {
    if (!outcomeUnknown()) return;
    Outcome outcome = std::exchange(g_outcome, {});
    if (outcome.carriedOut()) outcome.finish();
    else g_mo.msg = L"The connection was lost, and this didn't go through. Please try again.";
}
