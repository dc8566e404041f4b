// What is unread: up to where I have read each channel, here or on another device, and what stands above that.
// The packet handlers tell what was written, deleted and read; whoever shows a mark, a number or a notice asks. UI
// thread only. It outlasts a lost connection: what I read meanwhile stays read, and the service hears of it afterwards.
#pragma once
#include <vector>

#include "store/messages.h"

bool isUnread(long long cid, long long mid); // this message of somebody else
bool hasUnread(long long cid);               // anything, unless it is muted
int countForMe(long long cid);               // the red number: what mentions me, or came in a conversation
std::vector<long long> unreadChannels();     // those with a mark or a number

bool chanMuted(long long cid); // the channel or its server

// A new message. Who writes himself has read what stands above, unless his text has left late, when he was elsewhere.
void heard(const Msg& m, long long cid, bool late = false);
void unsaid(long long cid, long long mid); // it was deleted
void channelTold(long long cid);           // its record has come, or I closed it

// While I was away: its record tells the newest, its pages the rest, back to what I had heard of.
long long missedBefore(long long cid); // the page before this message tells more. 0: nothing is missing
std::vector<Msg> heardMissed(const std::vector<Msg>& page, long long cid, long long before, bool more); // the news

// I have read up to this message, and the service hears of it. Returns up to which one I had.
long long readUpTo(long long cid, long long mid);
void markRead(long long cid); // takes the marks away; only here, and only until there is something new

void forgetUnread(long long cid);
void forgetAllUnread();
