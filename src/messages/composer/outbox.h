// The outbox: texts that the user has sent, until the service has answered them. On one connection a text is sent only
// once, and in each channel in the order of writing. What can't be posted is returned: it waits above the composer (see
// drafts.h). A refused reply is sent again, as an ordinary message, if the message that it replies to was deleted.
// Called by sending and the upload (post), by the packet handlers and by the timers. UI thread.
//
// State          The service                                 If nothing more comes
// QUEUED         hasn't got the text                         sent, or returned if it is older than two minutes
// SENT           has said nothing about it                   returned after 30 s; an edit or a command is forgotten
// ACCEPTED       has said "ok", or posted a message of mine  forgotten after 30 s
//                in other words: perhaps this text, changed
// MAYBE_REFUSED  has refused this text or an earlier one     returned after 2 s
//
// What happens to my text if the connection is lost after it was sent? Nobody knows whether it was posted: the text is
// `inDoubt`. On the next connection the client asks for the newest messages of the channel.
// - The text is among them: it was posted.
// - It isn't: it is QUEUED, and so sent again, before all that was written later in this channel. But if it is older
//   than two minutes, it is returned.
// - They can't tell (another message of mine may be this text, some messages are missing, or it is a command), or don't
//   come within 30 s: it is returned, and the user decides.
// An edit is QUEUED without this question, because saving it twice changes nothing. But if its message had got other
// words before the connection was lost, it is returned.
//
// After a restart nothing is posted without the user: texts that weren't posted before are returned.
// Without a connection nothing is returned. The seconds in the table stand still then, but not the two minutes.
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
    long long cid = 0;                  // its channel; below 0: a new conversation with the person of the id -cid
    std::string content;                // as sent
    long long replyTo = 0, editing = 0; // ids of messages, or 0
    std::string oldContent;             // what the message said when the edit was begun
    std::vector<PendingFile> files;
    std::string fids;            // ids of the uploaded files, separated by commas
    bool isGif = false;          // chosen in the GIF picker, not typed
    bool messageDeleted = false; // the message that this edit is for

    // See the table above. "In doubt" is not one more state, because such a text may also be MAYBE_REFUSED.
    enum { QUEUED, SENT, ACCEPTED, MAYBE_REFUSED } state = QUEUED;
    bool inDoubt = false;        // sent on a connection that was lost, see above
    unsigned since = 0;          // tick from which the seconds in the table count
    unsigned sendOrder = 0;      // position in the order of sending; 0: never sent
    long long nonce = 0;         // time of post(), different for each text
    bool needsUser = false;      // must not be sent again without the user: waits as a draft instead
    long long newestBefore = 0;  // the newest message of the channel at that time: the text's own will be newer
    long long maybePostedAs = 0; // a message of mine in other words that may be this text

    // The user may edit a text before it is posted.
    inline static long long lastId = -1;
    long long id = --lastId;               // stands in g_editing for the id of the message
    std::optional<std::string> newContent; // the new words, sent in place of the text or as an edit of its message
};

extern std::deque<Text> g_outbox; // in the order of sending

long long nowMs();            // since 1970; doesn't jump when somebody sets the clock
bool isMine(const Msg&);      // an ordinary message of mine, not a system message
bool isCommand(const Text&);  // for a plugin, which may take its time and needn't post anything
bool isDone(const Text&);     // an accepted command or edit: no further answer comes
bool isAnswered(const Text&); // accepted, or perhaps posted

void post(Text text);
void workOutbox(); // sends and returns what is due; called by settle()

void outboxConnected();                       // at the first "ready" of a connection
void sawPosted(const Msg&);                   // at "msg"
void sawChanged(const Msg&, bool otherWords); // at "msg_update" of my own message; also when somebody reacts to it
void sawPage(long long cid);                  // the newest messages may have been loaded
void sawNoPage(long long cid);                // the service has refused the channel's history
bool sawAnswer(const std::string& ctx, bool ok, const Pkt& asked); // "ok" or "error". True: the user has been told

bool waitsInOutbox(long long cid);

bool isTextUnanswered(); // a sent text still waits for its answer
