// Jumps: to a message, loaded or not, and to the newest ones. A jump waits here until its message is loaded. The message
// list asks for the page, moves the view there and calls endJump.
// Called by whoever shows a message, the dispatcher with each page, the message list in each frame.
// UI thread.
#pragma once
#include "store/messages.h"

// Opens the channel (a voice channel's chat, without joining the call), loads the page of the message, centres and
// flashes it. Either id 0: nothing.
void jumpTo(long long cid, long long mid);
// A channel's newest messages, which need not be loaded: when it is opened, and for who reads far back.
void loadNewest(long long cid);
void showPresent();

extern long long g_jumpCid, g_jumpMid; // the jump that waits, PRESENT for the newest ones; written only here

// For the dispatcher: a jump waits for this page, and its message is there. If it is not, its reader is told.
bool bringsJump(long long cid, long long before, const std::vector<Msg>& page);
bool endJump(long long cid); // it has arrived, or the service gives no page; false when none waited

// ---- for the message list ----

void viewPlaced();   // the view is where the client wants it: from now on only the user moves it
bool userScrolled(); // since then

bool reviewJump(long long cid); // ends the jump if the user has something else in mind. True: it still waits
// What to ask for: the messages before this id. 0: no jump waits, or it has just ended in vain.
long long pageForJump(const ChanState& chan);
void paintPresentPill(const RECT& a, long long cid);
