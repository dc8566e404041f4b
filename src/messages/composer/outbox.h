// The outbox: texts that the user has sent, until the service has answered them. On one connection a text is sent only
// once, and in each channel in the order of writing. What can't be posted is returned: it waits above the composer (see
// drafts.h). Called by sending and upload (post), the dispatcher with messages, pages and answers, the timers. UI
// thread.
//
// State          The service                                 If nothing more comes
// QUEUED         hasn't got the text                         it is sent, or returned after two minutes
// SENT           has said nothing about it                   returned after 30 s; an edit or a command is forgotten
// ACCEPTED       has said "ok", or posted something of mine  forgotten after 30 s
//                in other words: this text, tidied?
// MAYBE_REFUSED  has refused this text or an earlier one     returned after 2 s
//
// While the connection is silent, these times stand still. If it is lost after a text was sent, nobody knows whether
// the text was posted: it is `inDoubt`. The next connection asks for the newest messages of the channel.
// - The text is among them: it was posted.
// - It isn't: it is QUEUED, and so sent again.
// - They can't tell (something else of mine may be this text, some messages are missing, it is a command): returned.
// An edit is QUEUED without this question, because saving it twice changes nothing.
#pragma once
#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "messages/composer/attached.h"
#include "net/packet.h"
#include "ui/fields.h"

struct Msg;

struct Text {
    long long cid = 0;   // its channel; below 0: a new conversation with that person
    std::string content; // as sent
    long long replyTo = 0, editing = 0;
    std::string before; // what the message said when the edit was begun
    std::vector<PendingFile> files;
    std::string fids;            // the service's ids of the files, once it has all of them
    bool isGif = false;          // chosen in the GIF picker, not typed
    bool messageDeleted = false; // the one that it edits

    enum { QUEUED, SENT, ACCEPTED, MAYBE_REFUSED } state = QUEUED;
    bool inDoubt = false;
    unsigned since = 0;          // tick at which the timeout began
    unsigned sendOrder = 0;      // position in the order of sending; 0: never sent
    long long nonce = 0;         // time of post(), different for each text; 0: isn't sent by itself
    long long after = 0;         // the newest message of its channel at that time: its own is newer
    long long maybePostedAs = 0; // the message of mine in other words

    // The user may edit a text whose message isn't there yet.
    inline static long long lastId = -1;
    long long id = --lastId;         // stands in g_editing for that of the message
    std::optional<std::string> edit; // the new words, which are sent with the text or after it
};

extern std::deque<Text> g_outbox; // in the order of sending

long long nowMs();            // since the epoch; goes on evenly when somebody sets the clock
bool isMine(const Msg&);      // an ordinary message
bool isCommand(const Text&);  // for a plugin, which may take its time and needn't post anything
bool isDone(const Text&);     // a command or an edit that was accepted
bool isAnswered(const Text&); // and perhaps posted

void post(Text text);
void workOutbox(); // after packets and once a second: does what comes next

void outboxLostConnection();
void outboxConnected();                       // with "ready"
void sawPosted(const Msg&);                   // "msg" of mine
void sawChanged(const Msg&, bool otherWords); // "msg_update" of mine: also when somebody reacts to it
void sawPage(long long cid);
void sawNoPage(long long cid);                                     // its history was refused
bool sawAnswer(const std::string& ctx, bool ok, const Pkt& asked); // "ok" or "error". True: the user has been told

bool waitsInOutbox(long long cid);
