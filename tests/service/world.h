// What the service knows: accounts, servers, channels, messages and files, as plain records in memory.
// Called by every file of the service, under its lock; tests use standin.h.
#pragma once
#include "net/packet.h"
#include "plugin_program.h"

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace standin {

using Id = long long;
using Ids = std::vector<Id>;

enum Perm : Id {
    VIEW = 0x1,
    ADMINISTRATOR = 0x2,
    MANAGE_SERVER = 0x4,
    MANAGE_CHANNELS = 0x8,
    MANAGE_ROLES = 0x10,
    KICK = 0x20,
    BAN = 0x40,
    INVITE = 0x80,
    MANAGE_MESSAGES = 0x100,
    MENTION_ALL = 0x200,
    SEND = 0x400,
    ATTACH = 0x800,
    REACT = 0x1000,
    CONNECT = 0x2000,
    SPEAK = 0x4000,
    SHARE_SCREEN = 0x8000,
    MUTE_MEMBERS = 0x10000,
    DELETE_SERVER = 0x20000,
    HISTORY = 0x40000,
    PIN = 0x80000,
    SEND_GIFS = 0x100000,
    SEND_VOICE = 0x200000,
    VIEW_AUDIT = 0x400000,
    ALL_PERMS = 0x7FFFFF,
    STAFF_PERMS = 0x7E,
    DIRECT_PERMS = 0x3CFC01,  // in a direct conversation
    DEFAULT_PERMS = 0x3CFC81, // of a new server's default role
};

struct Account {
    Id uid = 0;
    std::string name, display, email, password;
    std::string status = "online"; // as chosen; others see it only while a client is connected
    std::string away = "offline";  // what others see at other times; people of the demonstration seem to be online
    std::string custom, avatar, bannerFile, bio, pronouns;
    int banner = 0;
    Id bannerColour = -1, created = 0;
    int badges = 0, hiddenBadges = 0;
    Id plusUntil = 0, adNext = 0, boost = 0;
    int adsWatched = 0;
    int dmPolicy = 1; // who may write to them: 0 everyone, 1 friends and people in shared servers, 2 friends
    Ids dmAllow, serverOrder;
    std::string totp;                        // secret in base32; empty while two-factor sign-in is off
    std::string totpNew, mailCode, newEmail; // requested, but not confirmed yet
    std::set<std::string> recovery;
    std::map<Id, std::string> friends; // "friend", "incoming", "outgoing", "blocked"
    std::map<Id, Id> acks;             // by channel: the newest message read
    std::set<Id> closed;               // direct conversations that the user has closed
    bool founder = false, suspended = false;
};

struct Member {
    Ids roles;
    Id joined = 0, mutedUntil = 0, mutedBy = 0;
    std::string muteReason;
};

struct Ban {
    std::string reason, appealText;
    Id by = 0, at = 0, until = 0, appealAt = 0;
    int appeal = 0; // 1 pending, 2 denied
    bool keep = false;
    Member member; // unused
};

struct Invite {
    Id gid = 0, creator = 0, expires = 0;
    int uses = 0, max = 0;
};

struct AuditEntry {
    Id id = 0, actor = 0, at = 0;
    std::string action, target, detail;
    bool reverted = false;
    std::function<void()> undo; // empty if it can't be undone
};

struct Server {
    Id gid = 0, owner = 0, created = 0;
    std::string name, desc, icon;
    int badge = 0;
    bool official = false, crown = true;
    Ids newRoles; // given to new members
    bool joinOn = false, leaveOn = false;
    Id joinCid = 0, leaveCid = 0;
    std::string joinText = "Welcome {user} to {server}!", leaveText = "{user} left.";
    std::map<Id, Member> members;
    std::map<Id, Ban> bans;
    std::vector<AuditEntry> audit; // oldest first
    Rec storage;                   // linked for its plugins, as sent in "pl_server"; empty if there is none
};

struct Role {
    Id rid = 0, gid = 0, colour = 0, perms = 0;
    std::string name, tag;
    int pos = 0, icon = 0;
    bool hoist = false, isDefault = false;
};

struct Attachment {
    std::string fid, name, tiny;
    Id size = 0;
    int w = 0, h = 0;
    bool preview = false, spoiler = false;
};

struct Message {
    Id mid = 0, cid = 0, uid = 0, ts = 0, reply = 0;
    std::string content;
    int kind = 0; // 0 written by a person; 1 joined, 2 left, 3 call, 4 call ended
    bool edited = false, pinned = false, everyone = false;
    std::vector<Attachment> files;
    std::vector<std::pair<std::string, Ids>> reactions;
    Id plugin = 0, pid = 0; // install id and id of the plugin that wrote it
    std::string via;
};

struct Override {
    Id allow = 0, deny = 0;
};

struct Channel {
    Id cid = 0, gid = 0, parent = 0;
    std::string type = "text", name, topic;
    int pos = 0, slow = 0, limit = 0;
    bool isPrivate = false, readOnly = false;
    Ids roles; // roles that see a private channel
    std::map<Id, Override> overrides;
    Ids people;     // both people of a direct conversation
    Id request = 0; // the person who has yet to accept it, or 0
    std::map<Id, Message> messages;
    std::map<Id, Id> lastSent; // for slow mode: milliseconds, by person

    Id peer(Id uid) const { return people.size() < 2 ? 0 : people[people[0] == uid]; }
};

struct File {
    std::string fid, name, data;
    Id owner = 0, size = 0;
    int kind = 0, w = 0, h = 0;
    bool spoiler = false, done = false;
    std::string tiny;
};

struct Voice {
    Id uid = 0, cid = 0, joined = 0;
    int client = 0; // the connection that takes part
    bool mute = false, deaf = false, serverMute = false, stream = false;
    std::set<Id> viewers;      // of the shared screen
    Id fullKbps = 0, kbps = 0; // rate that suits the picture's size, and the rate sent to the sharer
    bool skipped = false;      // a viewer has missed a frame since the last review
    bool reviewing = false;    // the next review of the rate is scheduled
};

struct Installed { // a plugin on a server
    Id iid = 0, pid = 0, gid = 0, by = 0, at = 0;
    int version = 0; // the version that runs here
    Program program;
    TextMap values;
    Memory memory;
    Texts log;
    bool enabled = true;
    std::string paused;            // reason, or empty
    Id minutes = 0;                // since it was installed, for its timers
    Id sent = 0, countedSince = 0; // number of messages in the current minute

    bool running() const { return enabled && paused.empty(); }
};

struct Plugin {
    Id pid = 0, author = 0;
    std::string name, descr, code, image;
    Program program;
    int icon = 0, version = 0, installs = 0;
    bool isPublic = false;
    bool deleted = false; // by its author; the record stays for servers that use it
};

struct Report {
    Id id = 0, by = 0, at = 0;
    std::string kind, reason, text, label;
};

struct Ticket {      // between two steps of signing in
    Account account; // not registered until the code was right
    std::string code;
    int tries = 0;
};

struct World {
    std::map<Id, Account> accounts;
    std::map<Id, Server> servers;
    std::map<Id, Channel> channels;
    std::map<Id, Role> roles;
    std::map<std::string, File> files;
    std::map<std::string, Invite> invites;
    std::map<Id, Voice> voice; // by person
    std::map<Id, Plugin> plugins;
    std::map<Id, Installed> installed;
    std::vector<Report> reports;
    std::map<std::string, Id> tokens; // of signed-in accounts
    std::map<std::string, Ticket> tickets;

    Id newId() { return ++lastId; }
    Id newMessageId(Id ts); // rises with time across the whole service
    std::string newFile(const std::string& name, std::string data, Id owner = 0);

    // These return null if there is no such thing.
    Account* account(Id uid);
    Account* account(const std::string& nameOrEmail);
    Server* server(Id gid);
    Channel* channel(Id cid);
    Role* role(Id rid);
    Message* message(Id mid);
    Role* defaultRole(Id gid);
    std::vector<Channel*> channelsOf(Id gid); // in the order of the sidebar
    std::vector<Role*> rolesOf(Id gid);       // lowest first
    Channel* directWith(Id a, Id b);

    bool isMember(Id gid, Id uid);
    bool knows(Id uid, Id other); // share a server, a conversation or a friendship
    Id serverPerms(Id gid, Id uid);
    Id perms(const Channel& channel, Id uid); // 0 if this person can't see the channel
    bool sees(const Channel& channel, Id uid) { return perms(channel, uid) & VIEW; }
    bool isMuted(Id gid, Id uid);
    int rank(Id gid, Id uid); // position of the highest role; the owner's is above all
    std::string nameOf(Id uid);

private:
    Id lastId = 100, lastMid = 0;
};

// ---- records as they are sent ----

Rec accountRec(World& w, const Account& a, Id viewer, bool connected);
Rec serverRec(World& w, const Server& s, Id viewer);
Rec channelRec(World& w, const Channel& c, Id viewer);
Rec roleRec(const Role& r);
Rec memberRec(World& w, const Server& s, Id uid);
Rec friendRec(Id uid, const std::string& state);
Rec voiceRec(const Voice& v);
Rec messageRec(World& w, const Message& m);

// ---- small tools ----

Id toNum(const std::string& text); // 0 if the text is not a number
std::string joinIds(const Ids& ids);
Ids splitIds(const std::string& text);
Id nowMs();
inline Id nowS() { return nowMs() / 1000; }
bool has(const Ids& ids, Id id);
void drop(Ids& ids, Id id);
std::string lower(std::string text);
std::string cut(const std::string& text, size_t bytes); // never inside a character

} // namespace standin
