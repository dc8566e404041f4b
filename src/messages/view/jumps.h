// Jumps: to a message, loaded or not, and to the newest ones. A jump waits here, and asks for its page, until that is
// loaded; the way there is the list's, which alone knows where a message lies, and ends it with endJump.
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

// For the message list, in this order.
bool reviewJump(long long cid); // ends it if its reader has something else in mind. True: it still waits
void askForJump(const ChanState& chan, long long cid);
void paintPresentPill(const RECT& a, long long cid);
