/*
 * Finds direct conversations by scanning g_channels for the partner, so one with a provisional id
 * is found too.
 */
#include "store/conversations.h"

#include "store/records.h"

long long conversationWith(long long uid) {
    for (auto& [cid, c] : g_channels)
        if (c.kind == CH_DM && c.peer == uid) return cid;
    return 0;
}

long long conversationFor(long long uid) {
    if (const long long cid = conversationWith(uid)) return cid;
    g_channels[-uid] = {.peer = uid, .kind = CH_DM};
    return -uid;
}

long long lastingId(long long cid) {
    const long long peer = channelOf(cid).peer;
    // With peer 7, ids 12 and -7 both give -7; without a peer, the id itself.
    return peer ? -peer : cid;
}
