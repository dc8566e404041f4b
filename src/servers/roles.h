// How a member is presented and ranked by role: name colour, role icon, order of the roles.
// Comes in here: every list of people, the member menu and the server settings.
// UI thread; reads the records and inserts nothing.
#pragma once
#include <vector>

#include "platform/platform.h"
#include "ui/icons.h"

constexpr int ROLE_ICON_COUNT = 36;
extern const Ic ROLE_ICONS[ROLE_ICON_COUNT]; // indexed by Role.icon; 0 is no icon

std::vector<long long> guildRoles(long long gid, bool withDefault); // highest position first

// A member's rank: -1 not a member, the largest value for the owner. Whoever acts on someone must outrank them
// strictly.
long long topPosOf(long long gid, long long uid);

COLORREF nameColor(long long gid, long long uid, COLORREF fallback);

// The role whose icon or tag stands beside the name, 0 for none.
long long iconRoleOf(long long gid, long long uid);

// A name gives way to it: ask for its width first. What is wider than all the room is cut. Returns the width it took.
int roleIconWidth(long long gid, long long uid, int size);
int drawRoleIcon(long long gid, long long uid, int x, int y, int size, int room);
