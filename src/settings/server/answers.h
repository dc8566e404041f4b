// Requests and receives the lists of the server settings that are not in the records: invites, bans and the audit log.
// Called by the dispatcher, and when a tab opens. UI thread. The settings may be on hold below another dialog.
#pragma once
#include <vector>

#include "net/packet.h"

void openServerList();           // a tab was opened: clears ModalState::rows, and requests the tab's list if it has one
void onServerList(const Pkt& p); // a list has arrived; ignored if its tab is no longer open

// Requests the list of the open tab again, and shows the old one meanwhile. With `page`, only if that tab is open.
void reloadServerList(int page = -1);
void auditUndone(long long id); // marks that entry of the log as undone

// The user has dragged a role to another place. `order`: highest first.
void sendRoleOrder(long long gid, const std::vector<long long>& order);
