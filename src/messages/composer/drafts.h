// Drafts: texts that were begun and left, and texts that were sent but not posted. Each waits for the composer of its
// channel. Called by whoever opens a channel, the composer, the outbox, sign-out and the next run. UI thread.
//
// A text that was only begun comes back into the empty composer by itself. A text that was sent, and an edit, would
// become part of what the user types next without looking. So they wait above the composer until the user clicks on
// them, discards them, presses Up, edits that message again, or returns to the channel that he left in the middle of
// the edit.
#pragma once
#include "messages/composer/outbox.h"

void composerFollows(); // after each change of g_selChan, before the next key: each channel has its own text
void parkComposer(bool leaves = false); // makes a draft of all that it holds. `leaves`: the user leaves the channel
void letEditsWait(long long cid);       // the user is about to be led to that channel for something else

// The user has paused for a second; has opened the channel; has ended an edit, which had moved a text aside.
enum class Moment { Pause, ChannelOpened, EditEnd };
void giveDraftBack(long long cid, Moment now = Moment::Pause); // also in each frame of the composer

// In the empty composer: the text with this Text::id, the edit of this message, or (0) the edit in whose middle the
// user left the channel. False: there is none.
bool resumeText(long long id = 0);
void resumeInstead(long long id); // the text with this Text::id; what the composer holds becomes a draft
bool resumeLastSent();            // the same with the text that the user has sent here last. False: it didn't come back

// The service has given a new conversation its number, which replaces the old one everywhere. False: it isn't new here.
bool numberCame(long long cid);
void messageCame(const Text& text, long long mid); // the same for a text that is being edited. 0: it wasn't posted

extern bool g_givingBack;  // the field changes, but nobody types
extern unsigned g_typedAt; // tick of the last key in the composer: nothing comes back between two words

// ---- what could not be sent ----

// Why a text becomes a draft. NeverSent: a voice message. Cancelled: by the user. Refused: the reason is shown already.
// Perhaps: nobody can tell whether it was posted.
enum class Returned { NeverSent, Silently, Cancelled, Refused, NotSent, Perhaps };
void returnToDrafts(Text text, Returned why);
void tellReturned(); // once for all that have come back together
// Before each frame without a dialog: asks about drafts whose message or channel is gone, or whose message has changed.
void offerStranded();
void askToReplace(const std::string& content); // makes a draft of the edit in the composer, whose message has changed

void messageIsGone(long long mid); // before it goes: nobody can edit or answer it any more
void tellNoReply();

// The line above the composer; what has just been sent doesn't count yet. `first`: the text there that a click resumes.
std::wstring whatWaits(long long cid, long long& first);
void discardText(long long id); // the draft with this Text::id, with its files

// ---- other times ----

// All that was typed waits for the same account until the program ends. Before the records go.
void unsentSignedOut();
void unsentSignedIn();

// For the next run: all of it, with what stands in the composer, and back. Files only by their paths.
std::vector<Rec> unsentRecords();
void unsentFromRecords(const std::vector<Rec>& records);
