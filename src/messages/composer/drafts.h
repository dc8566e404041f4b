// Drafts: texts that were begun but not sent, and texts that were sent but not posted. Each waits for its channel.
// Called by everything that opens a channel, by the composer and the outbox, at sign-in and sign-out, and to save the
// drafts for the next run. UI thread.
//
// A text that was only begun comes back into the empty composer by itself. A text that was sent, and an edit, would
// become part of what the user types next without looking. So they wait above the composer until the user clicks on
// them, discards them, presses Up, edits that message again, or returns to the channel where the edit was interrupted.
#pragma once
#include <map>

#include "messages/composer/outbox.h"

void composerFollows(); // shows the text of the new channel; called after each change of g_selChan, before the next key
void parkComposer(bool leaves = false); // makes a draft of its contents. `leaves`: the user leaves the channel
void letEditsWait(long long cid);       // that channel is about to open for something else: it must not resume an edit

// Puts the next begun text into the composer if that is empty. Pause: called after each frame with the composer, and
// waits until the user has not typed for a second. EditEnd: gives back only a text that the edit had interrupted.
enum class Moment { Pause, ChannelOpened, EditEnd };
void giveDraftBack(long long cid, Moment now = Moment::Pause);
// True if the user has written or attached something in the composer: not if a draft has only come back, or an edit or
// a reply has only been opened.
bool hasBegunText();

// Puts a draft into the empty composer: the text with this Text::id, the edit of this message, or (0) the edit that was
// interrupted when the user left the channel. False: there is none.
bool resumeText(long long id = 0);
void resumeInstead(long long id); // the text with this Text::id; what the composer holds becomes a draft
bool resumeLastSent();            // the same with what the user has sent here last. False: that wasn't returned

// The service has given a new conversation its id, which replaces the temporary one everywhere. False: there was none.
bool conversationGotId(long long cid);
void redirectEdits(const Text& text, long long mid); // `text` is now this message; 0: it wasn't posted

extern bool g_givingBack;  // a draft is being put into the composer: this change of the text isn't typing
extern unsigned g_typedAt; // tick of the last key in the composer: no draft comes back while the user types

// ---- texts that were not posted ----

// Why a text becomes a draft. NeverSent: a voice message that was only recorded. Silently: its channel is gone.
// Cancelled: by the user. Refused: the reason is shown already. Perhaps: it is unknown whether the text was posted.
enum class Returned { NeverSent, Silently, Cancelled, Refused, NotSent, Perhaps };
void returnToDrafts(Text text, Returned why);
void tellReturned(); // shows one notice for all texts that were returned since the last one
// Asks about drafts whose message or channel is gone, or whose message has changed. Called in frames without a dialog.
void offerStranded();
// Makes a draft of the edit in the composer, whose message has got other words. A dialog will ask which ones to keep.
void askToReplace(const std::string& content);

void messageIsGone(long long mid); // called before it is deleted: ends edits of it and replies to it
void tellNoReply();                // shows a notice: the answered message was deleted, so the text is no reply any more

// Returns the line above the composer: texts that were not posted. One that was sent less than two seconds ago doesn't
// count yet. `first` receives the text that a click resumes.
std::wstring whatWaits(long long cid, long long& first);
void discardText(long long id); // the draft with this Text::id, with its files

// ---- sign-out and the next run ----

// Until the program ends, texts wait for their account to sign in again. Called before the records are cleared.
void unsentSignedOut();
void unsentSignedIn();

// Returns all unsent texts, also that in the composer, to be saved for the next run. Of files only the paths.
std::vector<Rec> unsentRecords();
void unsentFromRecords(const std::vector<Rec>& records);

extern std::map<long long, std::wstring> g_cardTexts; // by user: the text in the message box of that person's card
