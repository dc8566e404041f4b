// The tabs of the server settings, and helpers for them and the channel settings.
// Called by paintServerSettings. UI thread, inside a frame. Rights and records may disappear before the user clicks, so
// each action checks them again.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "modals/pane.h"
#include "store/records.h"
#include "ui/dropdown.h"

struct ModalState;

// ---- one painter for each tab ----

void overviewTab(PageColumn& col, long long gid);
void rolesTab(PageColumn& col, long long gid);
void membersTab(PageColumn& col, long long gid);
void invitesTab(PageColumn& col, long long gid);
void bansTab(PageColumn& col, long long gid);
void welcomeTab(PageColumn& col, long long gid);
void auditTab(PageColumn& col, long long gid);

void roleEditor(PageColumn& col, long long rid);          // the right half of the Roles tab
void rolePreview(PageColumn& col, long long rid);         // shows the edited role in a chat
void createInviteButton(PageColumn& head, long long gid); // beside the heading

// Adds the newest entries above the loaded ones, without moving these. Returns false if there is a gap between them.
bool renewAudit(ModalState& settings, const Pkt& newest);

constexpr size_t ROLE_TAG_LETTERS = 12;
COLORREF editedRoleColour(); // the colour that names in chat would get from the draft

// ---- drafts ----

inline const std::string OVERVIEW_DRAFT = "gs-overview", ROLE_DRAFT = "gs-role", WELCOME_DRAFT = "gs-welcome";

void refuseToSave(const std::wstring& why); // shows why. The draft stays, since a missing right may come back soon
std::wstring rightNeeded(long long right);  // a sentence

void fillOverview(long long gid);    // fills name and description from the record
void askDeleteServer(long long gid); // opens the question

// Adapt the drafts to changed records, see follow.h. Called before each frame, also for tabs that are not open.
void followOverview(long long gid);
void followRole();
void followWelcome(long long gid);
void settleRole(long long gid); // decides which role the Roles tab shows, and loads it into the draft
void loadRole(long long rid);

// ---- rights and roles ----

bool iMay(long long gid, long long bit);
bool mayEditRole(long long rid);   // it is below my highest role, or the default role
bool mayManageRole(long long rid); // the same without the default role. Such a role can also be moved and deleted

COLORREF roleDot(long long colour); // `colour`: of the record. Grey for a role without one
std::wstring roleTitle(long long rid);
Ic shownRoleIcon(const Role& role); // none if the server is not boosted
// Makes g_ctx->hits from index `first` on belong to the role: when another one is shown, they count as new controls.
void bindControlsToRole(long long rid, size_t first);

// Returns the server's roles that are `wanted` as rows of a dropdown, highest first, without the default role.
std::vector<DdItem> roleChoices(long long gid, const std::function<bool(long long)>& wanted,
                                const std::function<void(long long)>& choose);

// ---- lists ----

constexpr int LIST_ROW_H = 58;

// Returns true if the tab's list has not arrived. Paints placeholders meanwhile, but none if the request was refused.
bool listMissing(PageColumn& col, int placeholders, int height);

std::wstring searchRow(PageColumn& col, const wchar_t* cue); // returns qv::searched(the text); doesn't move col.y
void emptyListRow(PageColumn& col, const wchar_t* text);
std::wstring listTime(long long seconds); // "Today at 09:05"
