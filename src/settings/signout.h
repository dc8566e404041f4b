// Signing out on this device, or on all devices. The service may not answer the request to sign out on all, so the
// client also concludes from other signs that it was carried out.
// Called by the Account page, and by the dispatcher with those signs. UI thread; RECEIPT: also the network thread.
#pragma once
#include <string>

// The "t" of a ping that is sent after the request. As answers come in order, its pong shows that the request was read.
inline const char* const RECEIPT = "0";

void signOut(const std::wstring& message = {}); // on this device; with a message, unfinished work is kept
void askToSignOut();
void askToSignOutEverywhere();
void signOutRequestRead();     // that pong has arrived: signs out here, too, unless a refusal follows soon
bool signedOutEverywhere();    // the request was carried out, or my session has ended; false if I had not sent one
void notSignedOutEverywhere(); // the request was refused, or my session still works on the next connection
