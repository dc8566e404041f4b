/*
 * Defines the record maps, which start empty, and finds a direct conversation by scanning the
 * channels for its partner.
 */
#include "store/records.h"

bool g_syncing = false, g_recordsOutdated = false;
unsigned g_recordsRev = 0;
Me g_me;
std::map<long long, User> g_users;
std::map<long long, Guild> g_guilds;
std::map<long long, Role> g_roles;
std::map<long long, Channel> g_channels;
std::map<long long, std::map<long long, Member>> g_members;
std::map<long long, std::string> g_friends;
std::map<long long, VoiceState> g_voice;
std::map<long long, std::map<long long, uint32_t>> g_typing;
std::map<long long, long long> g_activity;

long long conversationWith(long long uid) {
    for (auto& [cid, c] : g_channels)
        if (c.kind == CH_DM && c.peer == uid) return cid;
    return 0;
}

long long conversationFor(long long uid) {
    if (const long long cid = conversationWith(uid)) return cid;
    // A second call for user 42 finds this record and returns -42 again.
    g_channels[-uid] = {.peer = uid, .kind = CH_DM};
    return -uid;
}

long long lastingId(long long cid) {
    // The peer is 0 for server channels and unknown ids, which come back unchanged; with peer 42,
    // both ids give -42.
    const long long peer = channelOf(cid).peer;
    return peer ? -peer : cid;
}
