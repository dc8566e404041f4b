// The ids of direct conversations. One that I begin is shown immediately. Until the service gives it an id, its id is
// minus its partner's. requestHistory asks for the real one. No other request may name a conversation without a real
// id. Called by all that opens or names a conversation. UI thread.
#pragma once

long long conversationWith(long long uid); // 0 for none
long long conversationFor(long long uid);  // begins one if there is none
long long lastingId(long long cid);        // an id that stays the same when a conversation gets its real one
