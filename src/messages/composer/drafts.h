// Nothing typed is lost: what is half-written waits in its channel while another one is open, and so does what could
// not be sent. An edit comes up only by its writer's own doing: he edits that message again, or returns to the channel
// that he left in the middle of it. Until then its words show above the composer. Called by whoever opens a channel,
// the composer, the outbox with what comes back, sign-out and the next run. UI thread.
#pragma once
#include "messages/composer/outbox.h"

// After each change of g_selChan, before the next key: text, files and reply wait for the channel in which they were
// begun, and what waits for the new one stands there at once.
void composerFollows();
// The service has given a conversation its number, and all that was begun there takes it. False: nothing was.
bool numberCame(long long cid);
void messageCame(const Text& text, long long mid); // the same for who edits a text that was on its way. 0: none came
void parkComposer(bool leaves = false); // all that it holds waits for its channel; something else takes its place
bool resumeEdit(long long id = 0); // in the empty composer: this one, or the one that he left. False: it doesn't wait
void letEditsWait(long long cid);  // that channel is about to open, but for something else

void giveDraftBack(long long cid, bool atOnce = false, bool onlyLeft = false); // in each frame of the composer

extern bool g_givingBack;  // the field changes, but nobody types
extern unsigned g_typedAt; // tick of the last key in the composer: nothing comes back between two words

// ---- what could not be sent ----

// Refused: the reason is shown already. Perhaps: nobody can tell whether it was posted.
enum class Returned { Silently, Refused, NotSent, Perhaps };
void returnToDrafts(Text text, Returned why);
void tellReturned();  // once for all that have come back together
void offerStranded(); // before each frame without a dialog: asks about what waits for something that is gone

void messageIsGone(long long mid); // before it goes: nobody can edit or answer it any more
void tellNoReply();

// Out of sight, in one line; what has just been sent doesn't count yet. `edit`: the first there that can be resumed.
std::wstring whatWaits(long long cid, long long& edit);

// ---- other times ----

// All that was typed waits for the same account until the program ends. Before the records go.
void unsentSignedOut();
void unsentSignedIn();

// For the next run: all of it, with what stands in the composer, and back. Files only by their paths.
std::vector<Rec> unsentRecords();
void unsentFromRecords(const std::vector<Rec>& records);
