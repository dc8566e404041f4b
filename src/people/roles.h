// How a member is presented and ranked by role: name colour, role icon, order of the roles.
// Called by every list of people, the member menu and the server settings. UI thread.
#pragma once
#include <functional>
#include <vector>

#include "platform/platform.h"
#include "ui/icons.h"

constexpr int ROLE_ICON_COUNT = 36;
extern const Ic ROLE_ICONS[ROLE_ICON_COUNT]; // indexed by Role.icon; 0 is no icon

std::vector<long long> guildRoles(long long gid, bool withDefault); // highest position first

std::vector<long long> heldRoles(long long gid, long long uid); // with my changes that are still pending

// A member's rank: -1 not a member, the largest value for the owner. Members can only act on those of a lower rank.
long long topPosOf(long long gid, long long uid);

COLORREF nameColor(long long gid, long long uid, COLORREF fallback);

// The role whose icon or tag (its mark) is shown beside the name, 0 for none.
long long iconRoleOf(long long gid, long long uid);

int roleMarkWidth(long long gid, long long uid, int size); // width of that mark, 0 for none
// The width of a name that needs `w` and shares `room` with a mark. The name is cut first, except its first letters.
int nameWidthBeside(int mark, int size, int w, int room);
// Cuts the mark if there is too little room. Returns the width that it took.
int drawRoleIcon(long long gid, long long uid, int x, int y, int size, int room);

void changeRole(long long gid, long long uid, long long rid, bool on); // gives or takes it

// Calls `change`, which sets the role's permissions to `bits`, or takes the role from me (`bits` is 0). Asks first if I
// would lose permissions by that.
void confirmLosingRights(long long gid, long long rid, long long bits, std::function<void()> change);
