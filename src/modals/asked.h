// Who asked: for every answer of the service the request that it belongs to, and where in the window that was made. An
// answer opens, closes, selects and fills things only there; whoever has gone on is left alone.
// Called by the dispatcher around each packet, its handlers with the questions below. UI thread only.
//
// An answer belongs to the request that names the same thing, else to the oldest one of its type. What the service says
// without a request acts as if asked just now.
#pragma once
#include <functional>

#include "modals/awaited.h"
#include "modals/stack.h"
#include "net/packet.h"

// ---- for g_net, with each packet; other threads are ignored ----

void noteRequest(const Pkt& p); // it has been sent
// Before that: a hand asks again for what it has just asked for, by an impatient click or because the answer is slow.
bool isRepeated(const Pkt& p);

// ---- while requests wait ----

void whenDone(std::function<void()> say); // right after sending: says that it was done, unless the service does
void forgetRequests();                    // the connection is lost, and their answers with it
void withdraw(const char* type);          // the user has cancelled what these asked for: their answers act nowhere
void withdrawAll();                       // he has signed out
void settleRequests();                    // after each packet: what the records show to be done is answered
void ageRequests(unsigned ms);            // as if they had been made earlier; for tests
bool requestsLapsed();                    // some have waited too long since the last look

bool refusedSince(unsigned tick); // what a hand has asked for: the reason must not be wiped before it is read

// Lives while a packet is handled. A refusal that names none of our requests gets the name of the one that it is for.
class Answering {
public:
    explicit Answering(Pkt& answer);
    ~Answering();
    Answering(const Answering&) = delete;
};

bool refuses(const Pkt& answer, const char* request); // of that type; before it is handled

// ---- while it lives ----

const Pkt& request(); // as it was sent; without a type when there was none

// The dialog in which the request was made, open or on hold, or the one below a question that has closed; null when
// there is none. For what nobody asked: the open one.
ModalState* asker();
void closeAsker(Mo kind); // if it is of that kind, and still shows the page

void sayDone();
bool askerHasLeft(); // signed out since: the answer is for nobody
bool isWithdrawn();
bool cameLate();     // after ten seconds, when he has given it up
bool screenStands(); // of the forms before the sign-in
bool pageStands();   // that dialog and page, be they open or on hold
bool askedHere();    // the window still shows them, or the channel
bool typedSince();   // into any field
bool stillWaits();   // askedHere, and nobody is typing: something else may show and take the keyboard
bool wasWished();    // a key or the mouse has asked, and its user still waits

// ---- for what the service does not answer ----

// Later it tells whether the place where the user is now, a dialog's page or a channel, is still there, be it on hold.
std::function<bool()> placeNow();
