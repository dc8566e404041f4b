// Pages of history: extends the loaded messages of a channel at either end, without leaving gaps.
// Called by the dispatcher with each page, and by the message list before it requests one. UI thread only.
//
// The service sends the newest messages, or those right before an id, but not those after one. To load newer messages,
// the client requests a page that ends a little further on. It is useful only if it reaches back to the loaded ones.
#pragma once
#include <climits>

#include "store/messages.h"

constexpr long long PRESENT = LLONG_MAX;        // in place of an id: the page before it is the newest one
constexpr unsigned HISTORY_ANSWER_MS = 5000;    // after this time a request no longer counts as pending
bool historyOutstanding(const ChanState& chan); // a page was requested, and may still come

// Adds a page to the loaded messages. Returns false and leaves the page unchanged if messages are missing between them.
// `before`: as requested, 0 for the newest page. `more`: the service has older messages.
bool joinPage(ChanState& chan, std::vector<Msg>& page, long long before, bool more);

// Replaces the loaded messages by the page.
void takePage(ChanState& chan, std::vector<Msg> page, long long before, bool more);

// Replaces messages that were loaded on an earlier connection. `seen`: the oldest message in view. If it is older than
// the page, the old messages stay until the page before this one has been loaded, too.
void renewPage(ChanState& chan, std::vector<Msg> page, long long before, bool more, long long seen);

// Returns the id before which to request the next newer page; 0 for the newest. `newest`: the channel's last message.
long long nextPageBefore(const ChanState& chan, long long newest);

// Returns the id before which to request a page that contains `mid`, which is not loaded. If `mid` is close to the
// loaded messages, that is the page right before them, otherwise the page that ends with `mid`.
long long pageWith(const ChanState& chan, long long mid);

long long newestIn(long long cid); // newest known message of the channel, loaded or not; 0 if none

// True if the message must be among the loaded ones, if it exists.
bool coversMessage(const ChanState& chan, long long mid);
