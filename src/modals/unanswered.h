// Dialogs whose request got no answer, because the connection was lost or the service was too slow. The request may
// have been carried out or not; some dialogs can tell from the records. Nothing is sent again: the user decides that.
// UI thread.
#pragma once
#include <functional>

// Texts for the error line of the dialog or form that waited.
extern const wchar_t* const ANSWER_LOST;    // the connection was lost
extern const wchar_t* const NEVER_ANSWERED; // the service didn't answer in time

// Call it right after dialogSend. If the answer never comes, `carriedOut` tells from the records whether the request
// was carried out. If so, `finish` does what the answer would have done (by default it closes the dialog); otherwise
// the dialog stays open and says so. `evenIfClosed`: the user must hear of it also after closing the dialog.
void expectOutcome(std::function<bool()> carriedOut, std::function<void()> finish = {}, bool evenIfClosed = false);
void forgetOutcome();  // when another request is sent, or the user signs out
bool outcomeUnknown(); // true from the lost connection until "ready": sending again could create a second server

void dialogsLostConnection(); // before forgetRequests()
void dialogsWaitInVain();     // when requests have waited too long
void dialogsGotRecords();     // after "ready"
