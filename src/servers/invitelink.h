// An invite link with which the client was opened.
// The start, the window procedure and the dialog for joining come in. UI thread only.
// The link waits for the sign-in and for a moment at which no dialog is open.
#pragma once
#include <string>

extern std::string g_pendingInvite; // its code, while it waits

std::string inviteCode(const std::string& link); // of a link that opens the client; empty for any other text
void tryPendingInvite();
