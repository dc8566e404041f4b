// The record store: the client's copy of what the service knows about servers, channels, people and calls.
// Written by app/packets (applyRec, removeRecord); read by every screen. UI thread only.
#pragma once
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "net/packet.h"

// Ids are `long long`, 0 for none. Text is UTF-8 as received. Colours are 0xRRGGBB. Times are in seconds since the
// epoch unless a comment or name says otherwise.

// ---- the records ----

struct Guild {
    std::string name;
    std::string desc;
    std::string icon;       // file id
    std::string ar;         // ids of the roles that new members get, separated by commas
    std::string jmsg, lmsg; // join and leave messages
    long long owner = 0;
    long long created = 0;
    long long jcid = 0, lcid = 0;  // channels for these messages
    int badge = 0;                 // row of SERVER_BADGE_NAMES
    int boosts = 0;                // number of members who boost it
    bool def = false;              // the official server, which every account joins
    bool boosted = false;          // has the perks of a boost, such as role icons
    bool jon = false, lon = false; // join and leave messages are on
    bool crown = true;             // the owner's crown is shown
    bool locked = false; // I am banned but still listed as a member: the ban screen is shown instead of the server
    std::string breason, bby, appealtxt; // ban: reason, who banned me, and my appeal
    long long bexp = 0, bts = 0;         // ban: end (0 if it doesn't end) and beginning
    int appeal = 0;                      // 0 none, 1 pending, 2 turned down
    bool operator==(const Guild&) const = default;
};

enum ChannelKind { CH_TEXT = 0, CH_DM = 1, CH_VOICE = 2, CH_CATEGORY = 4 };

struct Channel {
    long long gid = 0;    // server; 0 for a conversation
    long long peer = 0;   // other person in a conversation
    long long parent = 0; // category
    long long pos = 0;
    long long perms = 0; // my permission bits in this channel, computed by the service
    long long last = 0;  // newest message
    long long ack = 0;   // newest message I have read
    std::string name, topic;
    int kind = CH_TEXT;
    int slow = 0;  // seconds that a member must wait between two messages
    int limit = 0; // maximum of users in a voice channel, 0 for no limit
    bool priv = false;
    bool ro = false;                                          // an announcement channel: only staff can post
    std::vector<long long> roles;                             // roles that may see a private channel
    std::map<long long, std::pair<long long, long long>> ovr; // role id -> bits allowed, bits denied
    int req = 0;         // 1 if the other person asks to write to me, and I have not accepted yet
    int preq = 0;        // 1 if I have asked to write to the other person, who has not accepted yet
    bool hidden = false; // a conversation that I have closed
    bool operator==(const Channel&) const = default;
};

struct Role {
    long long gid = 0;
    std::string name;
    std::string tag;     // short text shown instead of an icon
    long long color = 0; // 0 for none
    long long perms = 0;
    long long pos = 0;  // roles with a higher number rank above the others
    bool hoist = false; // members are listed under this role
    bool def = false;   // the role that every member has
    int icon = 0;       // row of ROLE_ICONS, 0 for none
    bool operator==(const Role&) const = default;
};

struct User {
    std::string name, display;
    std::string status = "offline"; // online, idle, dnd, invisible or offline
    std::string custom;
    std::string avatar; // file id
    std::string act;    // current activity
    std::string bimg;   // banner picture, file id
    long long badges = 0;
    int bcol = -1; // banner colour, -1 for none
    bool operator==(const User&) const = default;
};

struct Member {
    std::vector<long long> roles; // in the order of the service
    long long joined = 0;
    long long mu = 0; // end of the mute, 0 if not muted
    std::string mr;   // reason for the mute
    std::string mby;  // who muted the member
    bool lk = false;  // banned, but still listed as a member
    bool operator==(const Member&) const = default;
};

struct VoiceState {
    long long cid = 0;
    bool mute = false, deaf = false;
    bool smute = false;  // muted by a moderator
    bool stream = false; // is sharing the screen
    long long jt = 0;    // when the user joined
    bool operator==(const VoiceState&) const = default;
};

// The signed-in account. Replaced by an empty one at sign-out.
struct Me {
    long long id = 0; // 0 if signed out
    std::string name, display;
    std::string email, phone;
    std::string status = "online";
    std::string custom;
    std::string bio, pronouns;
    std::string avatar;          // file id
    std::string bimg;            // banner picture, file id
    int banner = 0;              // banner preset
    int bcol = -1;               // banner colour, -1 for none
    int adProgress = 0;          // ads watched towards the next reward
    int dmPolicy = 1;            // who may write to me: 0 everybody, 1 friends and people in my servers, 2 friends
    std::set<long long> dmAllow; // people who may always write to me
    long long adNext = 0;        // when I may watch the next ad
    long long created = 0;
    long long earned = 0, badgesHidden = 0; // badges that I have, and which of them I hide, as bits
    long long plusUntil = 0;                // end of Quor+; it is active if this is in the future
    long long boostGuild = 0;               // server that I boost
    bool totp = false;                      // two-factor sign-in is on
    bool founder = false;
    bool operator==(const Me&) const = default;
};

// ---- the store ----

extern Me g_me;
extern std::map<long long, User> g_users;
extern std::map<long long, Guild> g_guilds; // servers of which I am a member
extern std::map<long long, Role> g_roles;   // of all servers
extern std::map<long long, Channel> g_channels;
extern std::map<long long, std::map<long long, Member>> g_members; // server -> user -> membership
extern std::map<long long, std::string> g_friends;                 // "friend", "incoming", "outgoing" or "blocked"
extern std::map<long long, VoiceState> g_voice;                    // by user; only people who are in a call

extern std::map<long long, long long> g_activity; // channel -> time of its newest known message, in ms since the epoch
extern std::map<long long, std::map<long long, uint32_t>> g_typing; // channel -> user -> tick when the hint expires

// Counts changes of records, except for other people's presence (see people.h). Painters keep results until it changes.
extern unsigned g_recordsRev;
extern bool g_syncing; // all records are being replaced after a sign-in: don't notify the user of changes
// From a lost connection, maintenance or a sign-out until "ready" has replaced all records. Meanwhile the service
// refuses files, and a new text would overtake those that were lost.
extern bool g_recordsOutdated;

// ---- reading ----
// These return an empty record if the id is missing. Use them or find() to read; operator[] would add a record.

template <class Map>
const typename Map::mapped_type& lookUp(const Map& map, const typename Map::key_type& key) {
    static const typename Map::mapped_type none{};
    auto found = map.find(key);
    return found == map.end() ? none : found->second;
}

inline const User& userOf(long long uid) { return lookUp(g_users, uid); }
inline const Guild& guildOf(long long gid) { return lookUp(g_guilds, gid); }
inline const Role& roleOf(long long rid) { return lookUp(g_roles, rid); }
inline const Channel& channelOf(long long cid) { return lookUp(g_channels, cid); }
inline const std::map<long long, Member>& membersOf(long long gid) { return lookUp(g_members, gid); }
inline const Member& memberOf(long long gid, long long uid) { return lookUp(membersOf(gid), uid); }
inline const std::string& friendOf(long long uid) { return lookUp(g_friends, uid); }
inline const VoiceState& voiceOf(long long uid) { return lookUp(g_voice, uid); }

// ---- direct conversations ----
// One that I begin is shown immediately. Until the service gives it an id, its id is minus its partner's.
// requestHistory asks for the real one. No other request may name a conversation without a real id.

long long conversationWith(long long uid); // 0 for none
long long conversationFor(long long uid);  // begins one if there is none
long long lastingId(long long cid);        // an id that stays the same when a conversation gets its real one
