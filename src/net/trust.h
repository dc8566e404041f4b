// Tells if the server that answers is still the one that the user trusts.
// Called by the loading screen, which offers to forget the pinned certificate, and by the app's timer. Any thread.
#pragma once

// True if the last attempt failed, and a service with another certificate than the pinned one has answered. The client
// keeps trying, because the right one may come back.
bool strangerAnswers();

void finishPin();      // at exit: tries again to save the pin
bool takePinFailure(); // true once after saving the pin has failed; the pin is valid until the program ends
