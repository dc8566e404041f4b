// The tabs of the server settings, and what several of them and the channel settings need.
// Called by paintServerSettings, with the column of the pane and the server.
// UI thread, inside a frame. Rights and records may go between a frame and its click: actions ask again.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "settings/pane.h"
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
void rolePreview(PageColumn& col, long long rid);         // a member in chat, with what is being edited
void createInviteButton(PageColumn& head, long long gid); // beside the heading

// The newest entries come to those that are loaded, which keep their places. False: they do not go on from there.
bool renewAudit(ModalState& settings, const Pkt& newest);

constexpr size_t ROLE_TAG_LETTERS = 12;
COLORREF editedRoleColour(); // of the name in chat

// ---- drafts ----

inline const std::string OVERVIEW_DRAFT = "gs-overview", ROLE_DRAFT = "gs-role", WELCOME_DRAFT = "gs-welcome";

// A draft stays when the right to save it goes: that may be back in a moment.
void refuseToSave(const std::wstring& why);
std::wstring rightNeeded(long long right); // a sentence

void fillOverview(long long gid); // its two fields, from the record
void askDeleteServer(long long gid);

// Before each frame, whichever tab shows: drafts outlive theirs.
void followOverview(long long gid);
void followRole();
void followWelcome(long long gid);

// ---- rights and roles ----

bool iMay(long long gid, long long bit);
bool mayEditRole(long long rid);    // below my highest one, or the default role
bool mayHandOutRole(long long rid); // the same without the default role; those can be moved, too

// The role gets these bits, or I lose it (0). Whoever would take rights from himself that way is asked first.
void unlessMyRights(long long gid, long long rid, long long bits, std::function<void()> change);

COLORREF roleDot(long long colour); // of Role.color; grey for none
std::wstring roleTitle(long long rid);
Ic shownRoleIcon(const Role& role);           // none while its server is not boosted
void controlsOf(long long rid, size_t first); // the regions from that one on: beside another role they are others

// Rows of a dropdown: the server's roles that are `wanted`, highest first, without the default role.
std::vector<DdItem> roleChoices(long long gid, const std::function<bool(long long)>& wanted,
                                const std::function<void(long long)>& choose);

// ---- lists ----

constexpr int LIST_ROW_H = 58;

// True until the tab's list has come. Draws the placeholders while it is awaited, and nothing after a refusal.
bool listMissing(PageColumn& col, int placeholders, int height);

std::wstring searchRow(PageColumn& col, const wchar_t* cue); // what is typed there, folded; y stays
std::wstring folded(std::wstring text);                      // for comparing without regard to case
void emptyListRow(PageColumn& col, const wchar_t* text);
std::wstring listTime(long long seconds); // "Today at 09:05"
