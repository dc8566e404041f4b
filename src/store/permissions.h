// What the signed-in user may do: the table of permission bits and the only functions that test them.
// Called by every screen that shows or hides an action. UI thread; fast enough for every frame.
#pragma once

struct Channel;

// Bits of Role.perms, Channel.perms and permsOf.
struct Perm {
    enum : long long {
        Administrator = 0x2,
        ManageServer = 0x4,
        ManageChannels = 0x8,
        ManageRoles = 0x10,
        Kick = 0x20,
        Ban = 0x40,
        CreateInvites = 0x80,
        ManageMessages = 0x100,
        MentionEveryone = 0x200,
        SendMessages = 0x400,
        AttachFiles = 0x800,
        AddReactions = 0x1000,
        Connect = 0x2000,
        Speak = 0x4000,
        ShareScreen = 0x8000,
        MuteMembers = 0x10000,
        DeleteServer = 0x20000,
        ReadHistory = 0x40000,
        PinMessages = 0x80000,
        SendGifs = 0x100000,
        SendVoiceMessages = 0x200000,
        ViewAudit = 0x400000,

        All = 0x7FFFFF,
        Direct = 0x3CFC01, // what everyone holds in a direct conversation, whatever its record says
    };
};

struct PermDef {
    long long bit = 0;
    const wchar_t* name = L"";
    const wchar_t* text = L"";
};
constexpr int PERM_COUNT = 22;
extern const PermDef PERMS[PERM_COUNT]; // in the order in which the settings list them

// Server-wide bits of any member, from the roles: 0 for a non-member, all for the owner and administrators.
long long permsOf(long long gid, long long uid);

// My bits in one channel, as calculated by the service; 0 for an unknown channel.
long long chanPerms(long long cid);
bool canIn(long long cid, long long mask); // at least one bit of the mask
bool mayWriteIn(long long cid);            // now: false while muted, and before a message request is accepted
// True if I have this right over other people there: by a role in the server, or in this channel only.
bool moderates(const Channel& c, long long bit);

int myRoleOwner(long long gid); // 2: the server is mine, else 0
bool isDm(long long cid);       // a known direct conversation
