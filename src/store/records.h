// The record store: the client's copy of what the service knows about servers, channels, people and voice rooms.
// Written by app/packets (applyRec, removeRecord); every screen reads the maps.
// UI thread only.
#pragma once
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "net/packet.h"

// Ids are `long long`, 0 for none. Text is UTF-8 as sent. Colours are 0xRRGGBB. Times are seconds since the epoch
// unless a name says otherwise.

// ---- the records ----

struct Guild {
    std::string name;
    std::string desc;
    std::string icon;       // file id
    std::string ar;         // roles given to new members, comma-separated ids
    std::string jmsg, lmsg; // join and leave message
    long long owner = 0;
    long long created = 0;
    long long jcid = 0, lcid = 0; // channels of those messages
    int badge = 0;
    int boosts = 0;
    bool def = false; // the official server, which every account joins
    bool boosted = false;
    bool jon = false, lon = false;       // join and leave message are on
    bool crown = true;                   // the owner's crown is shown
    bool locked = false;                 // I am banned but kept: the ban screen takes the server's place
    std::string breason, bby, appealtxt; // of that ban: reason, who banned, my appeal
    long long bexp = 0, bts = 0;         // its end and its time
    int appeal = 0;
    bool operator==(const Guild&) const = default;
};

enum ChannelKind { CH_TEXT = 0, CH_DM = 1, CH_VOICE = 2, CH_CATEGORY = 4 };

struct Channel {
    long long gid = 0;    // 0 for a conversation
    long long peer = 0;   // the other user of a conversation
    long long parent = 0; // category
    long long pos = 0;
    long long perms = 0; // my permission bits here, computed by the service
    long long last = 0;  // newest message
    long long ack = 0;   // newest message I have read
    std::string name, topic;
    int kind = CH_TEXT;
    int slow = 0;  // seconds between two messages of a member
    int limit = 0; // users in a voice channel, 0 for any number
    bool priv = false;
    bool ro = false;
    std::vector<long long> roles;                             // admitted to a private channel
    std::map<long long, std::pair<long long, long long>> ovr; // role id -> bits allowed, bits denied
    int req = 0;                                              // 1: someone asks to write to me, not yet accepted
    int preq = 0;                                             // 1: my own request waits for the other side
    bool hidden = false;                                      // a conversation I closed
    bool operator==(const Channel&) const = default;
};

struct Role {
    long long gid = 0;
    std::string name;
    std::string tag;     // short text in the place of an icon
    long long color = 0; // 0 for none
    long long perms = 0;
    long long pos = 0;  // the higher outranks the lower
    bool hoist = false; // members are listed under it
    bool def = false;   // the role that everyone has
    int icon = 0;       // row of ROLE_ICONS, 0 for none
    bool operator==(const Role&) const = default;
};

struct User {
    std::string name, display;
    std::string status = "offline"; // online, idle, dnd, invisible or offline
    std::string custom;
    std::string avatar; // file id
    std::string act;    // activity
    std::string bimg;   // banner picture, file id
    long long badges = 0;
    int bcol = -1; // banner colour, -1 for none
    bool operator==(const User&) const = default;
};

struct Member {
    std::vector<long long> roles; // in the service's order
    long long joined = 0;
    long long mu = 0; // muted until
    std::string mr;   // why
    std::string mby;  // by whom
    bool lk = false;  // banned but kept in the server
    bool operator==(const Member&) const = default;
};

struct VoiceState {
    long long cid = 0;
    bool mute = false, deaf = false;
    bool smute = false;  // muted by the server
    bool stream = false; // shares the screen
    long long jt = 0;    // join time
    bool operator==(const VoiceState&) const = default;
};

// The signed-in account. A fresh one replaces it at sign-out.
struct Me {
    long long id = 0; // 0 when signed out
    std::string name, display;
    std::string email, phone;
    std::string status = "online";
    std::string custom;
    std::string bio, pronouns;
    std::string avatar;          // file id
    std::string bimg;            // banner picture, file id
    int banner = 0;              // banner preset
    int bcol = -1;               // banner colour, -1 for none
    int adProgress = 0;          // ads watched toward the next reward
    int dmPolicy = 1;            // who may write to me
    std::set<long long> dmAllow; // and who always may
    long long adNext = 0;        // when the next ad may be watched
    long long created = 0;
    long long earned = 0, badgesHidden = 0; // badge bits I hold, and those of them I hide
    long long plusUntil = 0;                // end of Quor+; active while it lies in the future
    long long boostGuild = 0;               // the server that has my boost
    bool totp = false;                      // two-factor sign-in is on
    bool founder = false;
    bool operator==(const Me&) const = default;
};

// ---- the store ----

extern Me g_me;
extern std::map<long long, User> g_users;
extern std::map<long long, Guild> g_guilds; // the servers I am in
extern std::map<long long, Role> g_roles;   // of all servers
extern std::map<long long, Channel> g_channels;
extern std::map<long long, std::map<long long, Member>> g_members; // server -> user -> membership
extern std::map<long long, std::string> g_friends;                 // "friend", "incoming", "outgoing" or "blocked"
extern std::map<long long, VoiceState> g_voice;                    // by user; who is in a voice channel

extern std::map<long long, long long> g_activity; // time of the newest known message, ms since the epoch
extern std::map<long long, std::map<long long, uint32_t>> g_typing; // channel -> user -> tick when the hint expires

// Grows with every change of a record, but for others' presences (people.h): painters keep what they worked out.
extern unsigned g_recordsRev;
extern bool g_syncing; // the full set after a sign-in is being applied: no notices for what it brings

// ---- reading ----
// A missing id reads as a default record. Readers use these and find(); operator[] would leave a ghost in the map.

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
