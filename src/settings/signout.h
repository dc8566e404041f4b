// Signing out here, and on all devices. The service may not answer that request, so other evidence has to do, too.
// Called by the Account page, which asks, and the dispatcher, which has the evidence.
// UI thread; RECEIPT is for the network thread too.
#pragma once
#include <string>

// The "t" of a ping that follows the request. Answers keep their order: its pong says that the request was read.
inline const char* const RECEIPT = "0";

void signOut(const std::wstring& message = {}); // here; with a message, what was half-written waits on the disk
void askToSignOut();
void askToSignOutEverywhere();
void signOutHeard();           // that pong came: without a refusal soon after it, it is done
bool signedOutEverywhere();    // it is, or my session has ended. False: I had not asked, and nothing was done
void notSignedOutEverywhere(); // refused, or the next connection finds my session still good
