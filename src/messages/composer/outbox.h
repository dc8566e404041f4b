// What is sent is posted once: a text that was sent is kept until the service has answered it, and on one connection it
// leaves only once. When a line has died under it, its channel's newest messages tell whether it is there; if not, it
// leaves again, before anything newer. What the service refuses, and what nobody can tell about, is a draft again.
// Called by sending and upload (post), the dispatcher with messages, pages and answers, the timers. UI thread.
#pragma once
#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "messages/composer/attached.h"
#include "net/packet.h"
#include "ui/fields.h"

struct Msg;

// A text is the same record from its first letter until it is posted, also when it waits on the disk for the next run.
struct Text {
    long long cid = 0;
    std::string content; // as sent
    long long replyTo = 0, editing = 0;
    std::string before; // what the message said when its edit was begun
    std::vector<PendingFile> files;
    std::string fids;    // the service's ids of them, once it has them all
    bool sent = false;   // once at least, even if it is a draft again
    long long nonce = 0; // the time of post(), which no other text has; 0: it does not leave by itself
    long long after = 0; // the newest message of its channel then: it can't be an older one
    inline static long long lastId = -1;
    long long id = --lastId;         // stands for its message's until that is there
    std::optional<std::string> edit; // what the writer wants it to say by now

    enum { WAITS, LEFT, MISSING } stage = WAITS; // missing: the line died, and its channel's messages are to tell
    unsigned since = 0;                          // tick: so long has an answering line said nothing of it
    unsigned turn = 0;                           // in which it left; 0: it never did
    bool taken = false;                          // by an "ok", or perhaps by a message of mine: no more may come
    long long reworded = 0;                      // its message, perhaps: one of mine in other words
    bool refused = false;                        // or an earlier one was: what comes next may tell
    bool deleted = false;                        // the message that it rewrites
    bool offered = false;                        // that or its channel is gone, and the writer has been told
    bool asks = false;                           // whether to replace what the message says by now
    bool picked = false;                         // and not written: a GIF
    bool left = false;                           // in the composer, as its writer went to an edit or another channel
    DWORD caret = 0x7FFFFFFF;                    // where the composer had it; its end
};

extern std::deque<Text> g_outbox; // in the order of leaving

long long nowMs(); // since the epoch; whoever sets the clock later changes nothing
bool isCommand(const Text&);
bool isMine(const Msg&);  // an ordinary message
bool isDone(const Text&); // a command or an edit that the service has taken

void post(Text text);
void workOutbox(); // after packets and once a second: whatever may leave does, in order for each channel

void outboxLostConnection();
void outboxConnected();                       // with "ready": nobody knows what became of what had left before
void sawPosted(const Msg&);                   // "msg" of mine
void sawChanged(const Msg&, bool otherWords); // "msg_update" of mine: also when somebody reacts to it
void sawPage(long long cid);
void sawNoPage(long long cid);                                     // its history was refused
bool sawAnswer(const std::string& ctx, bool ok, const Pkt& asked); // to that request, if known. True: say no more

bool waitsInOutbox(long long cid);
