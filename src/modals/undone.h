// What a hand has asked for in passing, with no dialog that waits for the answer: deleting a message, blocking or
// unbanning somebody. When the line dies just then it may never have happened. The next connection's records tell, and
// what did not happen is said; nothing is sent again.
// Called by `noteRequest` and the dispatcher, with each packet. UI thread only.
#pragma once
#include "net/packet.h"

void noteWish(const Pkt& sent);
void wishesLostConnection();
void wishesHeard(const Pkt& news); // after the records have changed, while its request is known
