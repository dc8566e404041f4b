// Tracks which messages are unread. All devices of an account share this, except in voice channels. UI thread only.
//
// When does a channel become read? As soon as
// - its newest messages are on the screen and somebody is there to see them (messages/view/sight decides that),
// - I have read it on another device: the channel's record says so, or a message arrives that I wrote there, or
// - I close the conversation.
// The service learns of it immediately, or with the next connection.
//
// Why does a channel show an unread mark or a number? Others have written after the newest message that I have read.
// The number counts mentions, and all messages of a conversation.
//
// Messages that were written while I was away are missing at first, because the channel's record names only the newest
// one. Pages of history bring them (messages/notices requests the pages). A mention found that late is unread even if I
// have read the newest messages meanwhile: it is further up, where I have not seen it.
//
// A channel also becomes read if mentions are far above its newest messages. Then nothing marks them any more, so they
// are kept in unseenMentions() until the user has seen them or been told.
#pragma once
#include <vector>

#include "store/messages.h"

bool isUnread(long long cid, long long mid); // false for my own messages
bool hasUnread(long long cid);               // false if the channel is muted
int countForMe(long long cid);               // the number of unread messages that are for me
std::vector<long long> unreadChannels();     // including muted ones

bool chanMuted(long long cid); // true if the channel or its server is muted

// ---- called by the packet handlers ----

// `sentHere`: if the message is mine, it was sent from this device. Then it doesn't prove that I have read the channel:
// I may have left it before others wrote.
void messageArrived(const Msg& m, long long cid, bool sentHere = false);
void messageDeleted(long long cid, long long mid);
void channelRecordArrived(long long cid);

// ---- messages that were written while I was away ----

// Missing messages may be in the page of history before this id. 0 if none are missing.
long long missedBefore(long long cid);
// Returns the unread messages of the page that were missing. `before` and `more` are those of joinPage().
std::vector<Msg> pageArrived(const std::vector<Msg>& page, long long cid, long long before, bool more);
void giveUpMissed(long long cid); // stops looking for missing messages

// ---- reading ----

// Marks the messages up to `mid` as read. Returns the id after which the unread messages began.
long long readUpTo(long long cid, long long mid);
// Unread mentions, and read ones that have never been in view. messages/view/sight takes out those that are done with.
std::vector<Msg>& unseenMentions(long long cid);
// For "Mark as read" in the menus: only hides the unread marks on this device, until somebody writes again or the user
// signs in again. The channel doesn't become read.
void hideMarks(long long cid);

void forgetUnread(long long cid);
void forgetAllUnread();
