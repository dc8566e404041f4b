// Which messages are unread, on all devices of the account together. UI thread only.
//
// When does a channel become read? As soon as
// - its newest messages are on the screen and somebody is there to see them (messages/view/sight decides that), or
// - I have read it on another device: its record says so, or a message arrives that I have written there.
// The service learns of it immediately, or with the next connection.
//
// Why does a channel show a mark or a number? Others have written there after the newest message that I have read. The
// number counts what is for me: mentions, and all messages of a conversation.
//
// What came while I was away is missing at first, because the channel's record names only the newest message. Pages of
// history tell the rest (messages/notices asks for them). A mention that they tell of late is unread even if I have
// read the newest messages meanwhile: it stands further up, where I have not seen it.
#pragma once
#include <vector>

#include "store/messages.h"

bool isUnread(long long cid, long long mid); // a message that somebody else wrote
bool hasUnread(long long cid);               // false if the channel is muted
int countForMe(long long cid);               // the number
std::vector<long long> unreadChannels();     // the muted ones, too

bool chanMuted(long long cid); // the channel or its server

// ---- called by the packet handlers ----

// `sentHere`: if the message is mine, this device has sent it. Then I may have left the channel before I saw the
// others.
void messageArrived(const Msg& m, long long cid, bool sentHere = false);
void messageDeleted(long long cid, long long mid);
void channelRecordArrived(long long cid);

// ---- what is missing ----

// The page of history before this message tells more of it. 0 if nothing is missing.
long long missedBefore(long long cid);
// `before` as in the request for the page, 0 for the newest one. Returns the unread messages that were missing.
std::vector<Msg> pageArrived(const std::vector<Msg>& page, long long cid, long long before, bool more);
void giveUpMissed(long long cid); // nothing is missing any more but what will be written from now on

// ---- reading ----

// I have seen the messages up to this one. Returns the newest one that I had read before.
long long readUpTo(long long cid, long long mid);
void hideMarks(long long cid); // takes the marks away on this device only, until something new is written

void forgetUnread(long long cid);
void forgetAllUnread();
