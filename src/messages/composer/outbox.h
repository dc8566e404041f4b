// What is sent is posted: a text that was sent is kept until its channel shows it. When a line has died under it, or
// nobody answers, the channel's history tells whether it is there; if not, it leaves again, before anything newer.
// What the service refuses, and what has become too old for that, goes back to the drafts.
// Comes in here: sending and upload (post), the dispatcher with messages, pages and answers, the timers. UI thread.
#pragma once
#include <deque>
#include <string>
#include <vector>

#include "messages/composer/pending.h"
#include "net/packet.h"

struct Msg;

// A text is the same record from its first letter until it is posted, also when it waits on the disk for the next run.
struct Text {
    long long cid = 0;
    std::string content; // as sent
    long long replyTo = 0, editing = 0;
    std::vector<PendingFile> files;
    std::string fids;    // the service's ids of them, once it has them all
    long long nonce = 0; // the time when it was sent, and no other text has the same; 0: never yet
    long long after = 0; // the newest message of its channel then: it can't be an older one

    enum { WAITS, LEFT, MISSING } stage = WAITS; // missing: the channel's history is to tell
    unsigned leftAt = 0, missingSince = 0;       // ticks
    int vain = 0;                                // how often its channel's history was refused
    bool again = false;                          // it has left twice on this line
    bool unsure = false;                         // a draft of a run that was killed, perhaps right after it was sent
    bool deleted = false;                        // the message that it rewrites
    bool offered = false;                        // that or its channel is gone, and the writer has been told
};

extern std::deque<Text> g_outbox; // in the order of sending

// Whether this message is what that "msg_send" or "msg_edit" has asked for: the same words but for blanks and masked
// letters, the same files.
bool isPosted(const Pkt& request, const Msg& msg);

void post(Text text);
void workOutbox(); // after packets and once a second: whatever may leave does, in order for each channel

void outboxLostConnection();
void outboxConnected();      // with each "ready": nobody knows what became of what had left
void sawPosted(const Msg&);  // "msg" of mine
void sawChanged(const Msg&); // "msg_update" of mine: also when somebody reacts to it
void sawPage(long long cid);
void sawNoPage(long long cid);                                     // its history was refused
bool sawAnswer(const std::string& ctx, bool ok, const Pkt& asked); // to that request, if known. True: say no more

bool waitsInOutbox(long long cid);
