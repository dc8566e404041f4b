// How a member is presented and ranked by role: name colour, role icon, order of the roles.
// Called by every list of people, the member menu and the server settings.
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

int roleWidth(long long gid, long long uid, int size); // of that mark, 0 for none
// What a name `w` wide gets of the room for both: it gives way to the mark, but its first letters stay.
int nameBeside(int mark, int size, int w, int room);
// Cut where it finds less room than it needs. Returns the width it took.
int drawRoleIcon(long long gid, long long uid, int x, int y, int size, int room);
