// Invite links: the one with which the client was opened, and what the service says of others.
// Called by the start, the window procedure, messages and the dialog for joining. UI thread only.
#pragma once
#include <string>

void askAboutInvite(const std::string& code); // for each frame that shows it; a new answer comes once a minute

// The link waits for the sign-in and for a moment at which no dialog is open.
extern std::string g_pendingInvite; // its code, while it waits

std::string inviteCode(const std::string& link); // of a link that opens the client; empty for any other text
void tryPendingInvite();
