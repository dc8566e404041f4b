// The signed-in session on this side: its token, its end, and the small things it owes the service.
// Packet handlers, settings and the window procedure come in. UI thread only.
// The token's file on disk belongs to storeToken and dropStoredToken of net/account.h.
#pragma once
#include <string>

extern std::string g_token;         // empty when there is no session
extern std::string g_pendingInvite; // an invite code that waits until it can be opened
extern int g_shareSafeNote;         // which note on a safer screen share to show once; 0 none

std::string inviteCode(const std::string& link); // of a link that opens the client; empty for any other text

// Files in the data folder that only this user can read.
std::string loadSecret(const std::wstring& name);                   // empty when there is none
bool saveSecret(const std::wstring& name, const std::string& data); // empty data deletes the file

// Forgets the session and all that belonged to the account; the sign-in screen shows the message.
void signedOut(const std::wstring& message);
void resetData(); // the service's records only

void ackChannel(long long cid, bool markNew); // read up to its newest message; markNew: remember where new ones began
void tryPendingInvite();                      // opens it once signed in, connected and with no dialog in the way
bool sendCrashReport();                       // what an earlier run left behind; false: nothing was sent
