// Jumps to a message, loaded or not, and to the newest ones. A jump is pending until its message is loaded: the message
// list requests the page, moves the view there and calls endJump.
// Called by all that shows a message, by the packet handlers with each page, and by the message list. UI thread.
#pragma once
#include "store/messages.h"

// Opens the channel (of a voice channel only the chat, without joining the call), loads the page of the message, moves
// the view to it and flashes it. Does nothing if one of the ids is 0.
void jumpTo(long long cid, long long mid);
void loadNewest(long long cid); // called when a channel opens: loads its newest messages if they aren't loaded
void showPresent();             // moves the view to the newest messages of the open channel

// The pending jump; g_jumpMid is 0 for none, and PRESENT for the newest messages. Written only by jumps.cpp.
extern long long g_jumpCid, g_jumpMid;

// Called with each page. True if the pending jump has waited for it; if its message is missing there, the user is told.
bool bringsJump(long long cid, long long before, const std::vector<Msg>& page);
bool endJump(long long cid); // the view has arrived, or the service refuses the page. False: no jump was pending

// ---- for the message list ----

void viewPlaced();   // to be called when the client has moved the view: from now on only the user moves it
bool userScrolled(); // since viewPlaced()

bool reviewJump(long long cid); // ends the jump if the user does something else meanwhile. True: it is still pending
// Returns the id before which the jump needs a page. 0: no jump is pending, or its message doesn't exist.
long long pageForJump(const ChanState& chan);
void paintPresentPill(const RECT& a, long long cid);
