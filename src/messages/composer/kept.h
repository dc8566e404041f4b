// Nothing typed is lost: what is half-written waits in its channel while another one is open; what was sent is kept
// until the service has answered, and given back when it was refused or went down with the connection. Comes in here:
// sending and upload (keep), whoever opens a channel, the dispatcher (answers), the composer. UI thread.
#pragma once
#include <string>
#include <vector>

#include "messages/composer/pending.h"
#include "net/packet.h"

struct Msg;

constexpr long long MY_LAST = -1; // in place of an id: the message that g_editsLast waits for

struct KeptText {
    long long cid = 0;
    std::string content; // as sent
    long long replyTo = 0;
    long long editing = 0;
    long long after = 0; // newest message of the channel when this was sent: it can't be an older one
    std::vector<PendingFile> files;
    bool command = false; // answered by "ok" or "error" to "command"
    bool lost = false;    // the connection went before the answer: the channel's next history tells
    bool back = false;    // half-written, refused or lost: waits for its channel's composer to be open and empty
    bool deleted = false; // the message that it rewrites
    bool offered = false; // that or its channel is gone, and the writer has been told
    bool unsure = false;  // of an earlier run, and may have been sent at its end: the channel's history tells
};

void keepText(KeptText text);

// After each change of g_selChan, before the next key: text, files and reply wait for the channel in which they were
// begun, and what waits for the new one stands there at once.
void composerFollows();
void parkComposer(); // all that it holds waits for its channel, before something else takes its place

// The dispatcher's part.
void keptArrived(const Msg& msg);               // "msg" of mine
void keptUpdated(const Msg& msg, bool newText); // "msg_update" of mine, which a reaction brings, too
void keptAnswered(const std::string& ctx, bool ok, const Pkt& request); // what it answers, as far as that is known
void keptDeleted(long long mid);                                        // before the message goes
void keptConnectionLost();                                              // with each "ready"
void keptAskHistory();           // connected again: for channels that are not open, too
void keptHistory(long long cid); // the first history after that: what is missing there was lost

// A text that was sent there has no answer yet.
bool keptWaits(long long cid);

void keptOfferStranded(); // before each frame without a dialog: asks about what waits for something that is gone
void keptGiveBack(long long cid, bool atOnce = false); // in each frame of the composer

extern bool g_givingBack;  // the field changes, but nobody types
extern unsigned g_typedAt; // tick of the last key in the composer: nothing comes back between two words

// All that was typed waits for the same account until the program ends. Before the records go.
void keptSignedOut();

// For the next run: all of it, with what stands in the composer, and back. Files only by their paths.
std::vector<Rec> keptRecords();
void keptFromRecords(const std::vector<Rec>& records);
