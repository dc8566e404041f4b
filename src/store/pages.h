// Pages of history: how what is loaded of a channel grows at either end, and stays whole.
// Called by the dispatcher with each page, the message list before it asks for one. UI thread only.
//
// The service gives the messages right before an id, or the newest ones. It knows no "after": a newer page is one that
// ends a little further on, and is of use only if it begins within what is loaded.
#pragma once
#include <climits>

#include "store/messages.h"

constexpr long long PRESENT = LLONG_MAX;     // the page before it is the newest one
constexpr unsigned HISTORY_ANSWER_MS = 5000; // an older request no longer counts as outstanding
bool historyOutstanding(const ChanState& chan);

// `before`: as asked, 0 for the newest page. False when messages are missing between the page and the loaded ones: then
// it is left as it is.
bool joinPage(ChanState& chan, std::vector<Msg>& page, long long before, bool more);

// In place of what is loaded.
void takePage(ChanState& chan, std::vector<Msg> page, long long before, bool more);

// In place of what an earlier connection had loaded. Older ones stay until it is their turn, if I see them: from `seen`
// on.
void renewPage(ChanState& chan, std::vector<Msg> page, long long before, bool more, long long seen);

// What to ask for, to go on after the newest loaded message. `newest`: that of the channel.
long long nextPageBefore(const ChanState& chan, long long newest);

// And to see a message that is not loaded: the page that ends with it, or the next older one where it should be in
// that.
long long pageWith(const ChanState& chan, long long mid);

long long newestIn(long long cid); // known message of the channel, loaded or not

// Had the channel this message, it would be loaded.
bool coversMessage(const ChanState& chan, long long mid);
