// Giving and taking roles, and the question before I lose permissions by that.
#include "base/text.h"
#include "modals/actions.h"
#include "modals/requests.h"
#include "modals/stack.h"
#include "people/roles.h"
#include "store/permissions.h"
#include "store/records.h"

static std::wstring rightsText(long long bits) {
    if (bits & Perm::Administrator) return L"Administrator";
    constexpr int MOST = 3;
    std::wstring names;
    int count = 0;
    for (const PermDef& perm : PERMS)
        if (bits & perm.bit && ++count <= MOST) names += (names.empty() ? L"" : L", ") + std::wstring(perm.name);
    return count > MOST ? names + L" and " + std::to_wstring(count - MOST) + L" more" : names;
}

// My permissions in the server if the role had the permissions `bits`.
static long long rightsWith(long long gid, long long rid, long long bits) {
    if (myRoleOwner(gid)) return Perm::All;
    long long all = 0;
    for (long long role : guildRoles(gid, true))
        if (roleOf(role).def || std::ranges::count(memberOf(gid, g_me.id).roles, role))
            all |= role == rid ? bits : roleOf(role).perms;
    return all & Perm::Administrator ? (long long)Perm::All : all;
}

void confirmLosingRights(long long gid, long long rid, long long bits, std::function<void()> change) {
    const long long lost = permsOf(gid, g_me.id) & ~rightsWith(gid, rid, bits);
    if (!lost) return change();
    confirmBox(L"Remove your own permissions?",
               L"You would lose: " + rightsText(lost) + L". Only someone else can give them back to you.",
               L"Remove them", true, false, [change] {
                   closeModal();
                   change();
               });
}

void changeRole(long long gid, long long uid, long long rid, bool on) {
    auto change = [=] {
        if (!membersOf(gid).count(uid) || !onlineOrToast()) return;
        auto stored = [gid, uid] {
            return Pkt("member_roles").s("gid", gid).s("uid", uid).s("rids", idsToCsv(memberOf(gid, uid).roles));
        };
        Pkt roles = latest(stored());
        sendWhole(stored, roles.s("rids", withId(roles.g("rids"), rid, on)));
    };
    uid == g_me.id && !on ? confirmLosingRights(gid, rid, 0, change) : change(); // 0: the role gives me none then
}
