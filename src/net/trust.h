// Whether the server that answers is still the one that the user trusted.
// Called by the loading screen, which then offers to forget the pinned certificate; the roof's timer.
// Any thread.
#pragma once

// The last attempt failed, and on some route a service answered with another certificate than the pinned one. The
// dialling goes on: the right one may come back.
bool strangerAnswers();

void finishPin();      // at the end there may be room for it
bool takePinFailure(); // true once after the disk has refused a pin; it holds until the program ends
