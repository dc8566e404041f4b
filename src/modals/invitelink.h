// Invite links: the one that has opened the client, and what the service tells about others.
// Called by the start, the window procedure, messages and the dialog for joining. UI thread only.
#pragma once
#include <string>

void askAboutInvite(const std::string& code); // called by each frame that shows the invite; asks once a minute

std::string inviteLink(const std::string& code);
void copyInviteLink(const std::string& code); // to the clipboard, with a notice

// The link that has opened the client. It waits for the sign-in, and until no dialog is in the way.
extern std::string g_pendingInvite; // its code
extern bool g_inviteDue;            // a dialog has closed, or I have signed in: settle() tries again

std::string inviteCode(const std::string& link); // of a link to an invite; empty for any other text
void tryPendingInvite();                         // opens the dialog for joining, unless the link has to wait
