// The requests that the service hasn't dealt with yet: one record for each, in one queue. Called by g_net, the
// dispatcher and every screen that sends. UI thread only.
//
// To add a request, send it:
//     sendOrToast(Pkt("friend_add").s("username", name)); // after a click (modals/actions.h); otherwise g_net.send
// and describe it in docs/protocol.md. A text in its "ok" then shows as a notice, a refusal where the user has asked.
// You need more only if
// - a dialog waits for the answer: dialogSend (modals/pieces.h) instead of sendOrToast
// - it has another answer than "ok", or none, or two quick clicks mean two requests: a row in modals/requests_table.h
// - its answer is a new packet: a handler in app/packets
// - it loads what the window shows: a line in resumeRequests (app/packets/dispatcher.h), for after a lost connection
// - its answer does more than show a text: a row in `successes` or `refusals` in app/packets/replies.cpp
// - it sends a whole list, order or switch, which must show immediately: sendWhole (below) instead of sendOrToast
// - no dialog waits for it, but the user must hear if a lost connection prevented it: wishOf in modals/undone.cpp
#pragma once
#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "modals/undone.h"
#include "net/packet.h"
#include "store/screen.h"

// Returns what the records say now, written as the request that would set it. It is called again after every packet, so
// capture only ids.
using Stored = std::function<Pkt()>;

// Where in the window the user was: on a page of a dialog, else in a channel.
struct Origin {
    struct Page {
        unsigned dialog = 0; // ModalState::id
        int page = 0;
    };
    Scr screen = Scr::Loading;
    std::vector<Page> dialogs; // the open one is last, after those on hold
    long long gid = 0, cid = 0;
    unsigned typed = 0, presses = 0; // g_lettersTyped and g_presses at that time
};

struct Request {
    enum Stage {
        WAITING,   // for its answer
        LATE,      // no answer for ten seconds: the dialog waits no longer, but an answer still counts
        SIGNED_IN, // a sign-in was accepted, and "ready" will bring the records, however late
        DONE,      // got its "ok", or needs none; kept while a record may still tell something about it
        LOST,      // the connection was lost before the answer; the next "ready" tells what became of it
        ABANDONED, // the user has signed out: its answer is ignored
    };
    Pkt sent;
    unsigned number = 0; // unique, and higher than those of all requests before
    unsigned at = 0;     // tick when it was sent; once it is DONE: when its "ok" came
    Stage stage = WAITING;
    bool byHand = false;     // sent because of the user's click or key, not by a frame or a packet
    bool withdrawn = false;  // the user has cancelled it: its answer does nothing
    bool recordCame = false; // a packet has brought the record that it changes
    Origin origin;
    std::function<void()> done;  // see whenDone
    std::function<bool()> shows; // when this is true, no answer is needed any more
    Wish wish;                   // what to tell the user if it was lost

    // Set by sendWhole, until the records show the change:
    Stored readRecords;
    Pkt lastRead;                // what `readRecords` returned last
    bool recordsChanged = false; // the records have changed since it was sent, or already said the same

    bool isOpen() const; // a dialog or form may still wait for its answer
};
extern std::deque<Request> g_requests; // the oldest first

// ---- called by g_net for each packet; on other threads than the UI thread they do nothing ----

bool isRepeated(const Pkt& p);  // before sending; true if only an impatient click repeats it: it must not be sent
void noteRequest(const Pkt& p); // after sending

// ---- for screens ----

void whenDone(std::function<void()> say); // right after sending: `say` runs on success if the service sends no text
// Right after sending: the record of that request, to set `shows` or `wish`. Null if there was no connection.
Request* lastSent(const std::string& type);
void withdraw(const char* type); // the user has cancelled all requests of this type: their answers do nothing

// For settings that can only be sent as a whole: the roles of a member, who may write to me, an order. The records show
// a change late, so the next change must be built on the last one that was sent: start with latest(stored()).
Pkt latest(const Pkt& stored); // the last change that the records don't show yet; `stored` if there is none
void sendWhole(Stored stored, const Pkt& changed);

// ---- for the dispatcher ----

// Returns the request that this packet answers, or whose effect its records show. If a refusal doesn't say which
// request it is for, this writes the type of the most likely one into its "ctx".
// `textWaits`: a text of mine waits for its answer, though its request may be gone from the queue.
std::optional<Request> takeAnswered(Pkt& answer, bool textWaits);
// True for a refusal that doesn't say which request it is for: its "ctx" is empty, or no type that was sent.
bool isNameless(const Pkt& answer);
bool refuses(const Pkt& answer, const char* type); // before takeAnswered; true if it refuses a request of this type

bool settleRequests();         // called by settle(); true if a setting now shows what its record says
bool markLateRequests();       // once a second; true if some have become late since the last call
void forgetRequests();         // when the connection is lost
void forgetChanges();          // when "ready" has brought all records
void abandonRequests();        // when the user has signed out
void ageRequests(unsigned ms); // for tests: as if they had been sent earlier

bool isSilent(const std::string& type); // the service need not answer requests of this type
