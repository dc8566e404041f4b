// A dialog whose answer went with the connection: its request may have been carried out, or may never have arrived.
// Called by dialogs that can tell from the records, after they have sent; the roof tells of the connection. UI thread.
// Nothing is ever sent again from here: that is the user's decision.
#pragma once
#include <functional>

// For the error line of whatever waited.
extern const wchar_t* const ANSWER_LOST;    // with the connection
extern const wchar_t* const NEVER_ANSWERED; // on a good one

// `carriedOut` is asked when the next connection has brought its records. Yes: `finish` does what the answer would have
// done, by default close the dialog. No: the dialog stays as it is and says so.
void expectOutcome(std::function<bool()> carriedOut, std::function<void()> finish = {});
void forgetOutcome();  // another dialog opens
bool outcomeUnknown(); // until then the dialog must not send: it would make a second server

void dialogsLostConnection(); // they wait no more
void dialogsWaitInVain();     // neither does a dialog whose answer is long due
void dialogsGotRecords();
