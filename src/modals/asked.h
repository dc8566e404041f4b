// Who asked: for every answer of the service the request that it belongs to, and where in the window that was made. An
// answer opens, closes, selects and fills things only there; whoever has gone on is left alone.
// The dispatcher comes in around each packet, its handlers with the questions below. UI thread only.
//
// The service answers requests of one type in their order. What it says without a request acts as if asked just now.
#pragma once
#include "modals/stack.h"
#include "net/packet.h"

void noteRequest(const Pkt& p);  // g_net calls it with each packet that it takes; other threads are ignored
void forgetRequests();           // the connection is lost, and their answers with it
void withdraw(const char* type); // the user has cancelled what these asked for: their answers act nowhere

// Lives while a packet is handled.
class Answering {
public:
    explicit Answering(const Pkt& answer);
    ~Answering();
    Answering(const Answering&) = delete;
};

// ---- while it lives ----

const Pkt& request(); // as it was sent; without a type when there was none
bool askedAgain();    // another of its type is on its way, so this is not the last word

// The dialog in which the request was made, open or on hold, or the one below a question that has closed; null when
// there is none. For what nobody asked: the open one.
ModalState* asker();
void closeAsker(Mo kind); // if it is of that kind

bool isWithdrawn();
bool screenStands(); // of the forms before the sign-in
bool pageStands();   // that dialog and page, be they open or on hold
bool askedHere();    // the window still shows them, or the channel
bool typedSince();   // into any field
bool stillWaits();   // askedHere, and nobody is typing: something else may show and take the keyboard
bool wasWished();    // a key or the mouse has asked, and its user still waits
