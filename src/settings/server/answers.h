// What the service's answers do to the server settings: their lists arrive, and what was shown ahead goes back.
// Called by the opener; the dispatcher, with a list or an answer, and after a lost connection; a drop.
// UI thread. The settings may lie on hold under a question.
#pragma once
#include <vector>

#include "net/packet.h"

// ---- invites, bans and the audit log, in ModalState::rows ----

void openServerList();           // a tab was opened: it starts without rows and asks for its list, if it has one
void onServerList(const Pkt& p); // taken only while its own tab is open

// The open tab asks for its list again, and shows the old one meanwhile. With a page: only when that is the open one.
void reloadServerList(int page = -1);
void auditUndone(long long id); // that entry of the log

// ---- a drop ----

void sendRoleOrder(long long gid, const std::vector<long long>& order); // highest first
