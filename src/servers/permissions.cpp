/*
 * Holds the table of permissions with their labels and answers what a user may do. Each row of
 * PERMS has a bit of its own, so rights combine with | and are tested with &; the rows are not in
 * numerical order, so a bit's value says nothing of its index. permsOf() computes the rights in a
 * server from its roles, while chanPerms() reads those for a channel from the channel's record,
 * and canIn() builds on the latter.
 */
#include "servers/permissions.h"

#include "net/records.h"

// clang-format off
const PermDef PERMS[PERM_COUNT] = {
    {0x2, L"Administrator", L"Every permission, and bypasses private channels. Give with care."},
    {0x20000, L"Delete server", L"Bonus for Administrator roles: lets them delete the whole server. Only the owner can give this."},
    {0x4, L"Manage server", L"Edit the server name and description, see invites."},
    {0x10, L"Manage roles", L"Create and edit roles below their highest role."},
    {0x8, L"Manage channels", L"Create, edit and delete channels and categories."},
    {0x20, L"Kick members", L"Remove members; they can rejoin with an invite."},
    {0x40, L"Ban members", L"Remove members and stop them rejoining."},
    {0x100, L"Manage messages", L"Delete and pin other people's messages, ignore slowmode, post in announcement channels."},
    {0x80000, L"Pin messages", L"Pin and unpin messages, without the rest of Manage messages."},
    {0x40000, L"Read message history", L"See messages sent before they opened the channel. Without it they only see new ones."},
    {0x200, L"Mention @everyone", L"Notify every member with @everyone."},
    {0x400, L"Send messages", L"Post in text channels."},
    {0x800, L"Attach files", L"Upload files and images."},
    {0x100000, L"Send GIFs", L"Post GIFs from the GIF picker."},
    {0x200000, L"Send voice messages", L"Record and send voice messages."},
    {0x1000, L"Add reactions", L"React to messages with emoji."},
    {0x80, L"Create invites", L"Invite new people to the server."},
    {0x2000, L"Connect to voice", L"Join voice channels."},
    {0x4000, L"Speak", L"Talk in voice channels."},
    {0x8000, L"Share screen", L"Go live in voice channels."},
    {0x10000, L"Mute members", L"Mute people in chat and voice for a while, server-mute them in a call or remove them from one."},
    {0x400000, L"View audit log", L"See who changed what in the server, and undo changes they also have the permission for."},
};
// clang-format on

long long permsOf(long long gid, long long uid) {
    const auto& members = membersOf(gid);
    auto member = members.find(uid);
    // Membership is tested before ownership, so someone absent from the member list has no rights,
    // even if the server names him as owner.
    if (member == members.end()) return 0;
    if (guildOf(gid).owner == uid) return Perm::All;
    long long bits = 0;
    // The first default role of this server is the base that every member has. Without one, the
    // base stays 0.
    for (auto& [rid, role] : g_roles) {
        if (role.gid != gid || !role.def) continue;
        bits = role.perms;
        break;
    }
    // Roles can only add rights. A base of 0x2400 and a role with 0x100 give 0x2500; if any role
    // brings 0x2, Administrator, the result is Perm::All.
    for (long long rid : member->second.roles) bits |= roleOf(rid).perms;
    return bits & Perm::Administrator ? (long long)Perm::All : bits;
}

long long chanPerms(long long cid) {
    const Channel& c = channelOf(cid);
    return c.kind == CH_DM ? (long long)Perm::Direct : c.perms;
}

// One common bit is enough: a mask of 0x500 passes with 0x400 alone. To demand several rights, ask
// for each separately.
bool canIn(long long cid, long long mask) { return (chanPerms(cid) & mask) != 0; }

// Gives 2 for the owner and 0 for anyone else, also when the server is not known.
int myRoleOwner(long long gid) {
    auto guild = g_guilds.find(gid);
    return guild != g_guilds.end() && guild->second.owner == g_me.id ? 2 : 0;
}

bool isDm(long long cid) { return channelOf(cid).kind == CH_DM; }
