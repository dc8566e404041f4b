/*
 * Answers what a user may do from the stored records, afresh at each call. Bits have two sources:
 * permsOf() adds up a member's roles for a whole server, while chanPerms() takes the bits in the
 * channel's record, or a fixed set in a direct conversation. canIn() and mayWriteIn() build on
 * chanPerms(); moderates() accepts a right from either source.
 */
#include "store/permissions.h"

#include "store/clock.h"
#include "store/people.h"
#include "store/records.h"

// clang-format off
const PermDef PERMS[PERM_COUNT] = {
    {Perm::Administrator, L"Administrator", L"Every permission, and bypasses private channels. Give with care."},
    {Perm::DeleteServer, L"Delete server", L"Bonus for Administrator roles: lets them delete the whole server. Only the owner can give this."},
    {Perm::ManageServer, L"Manage server", L"Edit the server name and description, see invites."},
    {Perm::ManageRoles, L"Manage roles", L"Create and edit roles below their highest role."},
    {Perm::ManageChannels, L"Manage channels", L"Create, edit and delete channels and categories."},
    {Perm::Kick, L"Kick members", L"Remove members; they can rejoin with an invite."},
    {Perm::Ban, L"Ban members", L"Remove members and stop them rejoining."},
    {Perm::ManageMessages, L"Manage messages", L"Delete and pin other people's messages, ignore slowmode, post in announcement channels."},
    {Perm::PinMessages, L"Pin messages", L"Pin and unpin messages, without the rest of Manage messages."},
    {Perm::ReadHistory, L"Read message history", L"See messages sent before they opened the channel. Without it they only see new ones."},
    {Perm::MentionEveryone, L"Mention @everyone", L"Notify every member with @everyone."},
    {Perm::SendMessages, L"Send messages", L"Post in text channels."},
    {Perm::AttachFiles, L"Attach files", L"Upload files and images."},
    {Perm::SendGifs, L"Send GIFs", L"Post GIFs from the GIF picker."},
    {Perm::SendVoiceMessages, L"Send voice messages", L"Record and send voice messages."},
    {Perm::AddReactions, L"Add reactions", L"React to messages with emoji."},
    {Perm::CreateInvites, L"Create invites", L"Invite new people to the server."},
    {Perm::Connect, L"Connect to voice", L"Join voice channels."},
    {Perm::Speak, L"Speak", L"Talk in voice channels."},
    {Perm::ShareScreen, L"Share screen", L"Go live in voice channels."},
    {Perm::MuteMembers, L"Mute members", L"Mute people in chat and voice for a while, server-mute them in a call or remove them from one."},
    {Perm::ViewAudit, L"View audit log", L"See who changed what in the server, and undo changes they also have the permission for."},
};
// clang-format on

long long permsOf(long long gid, long long uid) {
    const auto& members = membersOf(gid);
    auto member = members.find(uid);
    // Comes before the test for the owner, so the owner must be in the member list, too.
    if (member == members.end()) return 0;
    if (guildOf(gid).owner == uid) return Perm::All;
    long long bits = 0;
    for (auto& [rid, role] : g_roles) {
        if (role.gid != gid || !role.def) continue;
        bits = role.perms;
        break;
    }
    // Roles only add bits and can't take one away: 0x400 from the role marked `def` and 0x20 from
    // another give 0x420. The member's list needn't name the first, as the loop above finds it.
    for (long long rid : member->second.roles) bits |= roleOf(rid).perms;
    return bits & Perm::Administrator ? (long long)Perm::All : bits;
}

long long chanPerms(long long cid) {
    const Channel& c = channelOf(cid);
    if (c.kind != CH_DM) return c.perms;
    // The record's own bits are ignored here. If the account is gone, old messages stay readable,
    // but nothing can be sent.
    return accountExists(c.peer) ? Perm::Direct : Perm::ReadHistory;
}

// The mask 0xC00 asks for SendMessages or AttachFiles, so 0x400 alone passes. To demand both, call
// this once for each.
bool canIn(long long cid, long long mask) { return (chanPerms(cid) & mask) != 0; }

bool mayWriteIn(long long cid) {
    const Channel& c = channelOf(cid);
    // Without a server nobody is muted. The time is compared at each call, so a mute ends by
    // itself, without a new record.
    const bool muted = c.gid && memberOf(c.gid, g_me.id).mu > serviceNow();
    return !muted && c.req != 1 && canIn(cid, Perm::SendMessages);
}

bool moderates(const Channel& c, long long bit) { return c.kind != CH_DM && (permsOf(c.gid, g_me.id) | c.perms) & bit; }

int myRoleOwner(long long gid) {
    // Administrators who don't own the server get 0, too.
    auto guild = g_guilds.find(gid);
    return guild != g_guilds.end() && guild->second.owner == g_me.id ? 2 : 0;
}

bool isDm(long long cid) { return channelOf(cid).kind == CH_DM; }
