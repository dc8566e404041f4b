// Tells the handler of an answer where in the window its request was made: on which page of a dialog, or in which
// channel. The handler may open, close, select and fill things only there, so that a user who has gone on isn't
// disturbed. A packet that answers no request is handled as if the user had asked for it just now. UI thread only.
#pragma once
#include <functional>

#include "modals/requests.h"
#include "modals/stack.h"

// Exists while the dispatcher handles a packet. The functions below are only valid then.
class Answering {
public:
    explicit Answering(Pkt& answer, bool textWaits = false); // adds a missing "ctx" to a refusal, see takeAnswered
    ~Answering();
    Answering(const Answering&) = delete;
};

const Pkt& request(); // the one that the packet answers, as it was sent; without a type if there is none

// The dialog in which the request was made, open or on hold. If that was a question which has closed: the dialog below
// it. If the packet answers no request: the open dialog. Null if there is none.
ModalState* askingDialog();
void closeAskingDialog(Mo kind); // if it is of that kind, and still shows the page of the request

void runWhenDone();     // runs the function that was given to whenDone
bool senderSignedOut(); // the user who sent the request has signed out
bool isWithdrawn();     // the user has cancelled the request
bool cameLate();        // after ten seconds, when the dialog waited no longer
bool onSameScreen();    // the window still shows the same screen, such as the sign-in form
bool pageStillShows();  // the dialog of the request still shows the same page, open or on hold
bool askedHere();       // the user still looks at the page or channel of the request
bool typedSince();      // the user has typed something since, in any field
bool hasGoneOn();       // the user has typed or clicked since, and may type for something else now
bool userStillWaits();  // askedHere and not typedSince
bool awaitedByUser();   // there was a request, it came from a click or key, and the user still waits

// ---- at any time ----

Origin originFor(const Pkt& request); // where the user is now; for a text only the channel
// Returns a function that tells later whether the window still shows the same page of the dialog, or the channel.
std::function<bool()> placeNow();
