/*
 * Builds each order anew from the records on every call; only the saved server order is kept here.
 */
#include "store/order.h"

#include <set>

#include "store/records.h"

std::vector<long long> g_guildOrder;

std::vector<long long> orderedGuilds() {
    std::vector<long long> order;
    std::set<long long> listed;
    // Drops servers without a record and repeated ids: saved 5, 3, 5 with servers 3, 4, 5 gives 5,
    // 3, then 4 from the loop below.
    for (long long gid : g_guildOrder)
        if (g_guilds.count(gid) && listed.insert(gid).second) order.push_back(gid);
    for (auto& [gid, guild] : g_guilds)
        if (!listed.count(gid)) order.push_back(gid);
    return order;
}

std::vector<long long> orderedChannels(long long gid) {
    std::vector<long long> loose, categories;
    std::map<long long, std::vector<long long>> children;
    for (auto& [cid, c] : g_channels) {
        if (c.kind == CH_DM || c.gid != gid) continue;
        // A channel whose parent has no record counts as loose, so it stays listed.
        if (c.kind == CH_CATEGORY) categories.push_back(cid);
        else if (!c.parent || !g_channels.count(c.parent)) loose.push_back(cid);
        else children[c.parent].push_back(cid);
    }
    // Voice channels come after the text channels, whatever their positions.
    auto before = [](long long a, long long b) {
        const Channel &x = channelOf(a), &y = channelOf(b);
        bool voiceX = x.kind == CH_VOICE, voiceY = y.kind == CH_VOICE;
        // False sorts before true, so text at position 9 precedes voice at 0. The id breaks ties,
        // which keeps the result repeatable.
        return std::tie(voiceX, x.pos, a) < std::tie(voiceY, y.pos, b);
    };
    std::sort(loose.begin(), loose.end(), before);
    std::sort(categories.begin(), categories.end(), before);
    std::vector<long long> order = std::move(loose);
    for (long long category : categories) {
        order.push_back(category);
        // Creates an empty list for a category without channels.
        auto& own = children[category];
        std::sort(own.begin(), own.end(), before);
        order.insert(order.end(), own.begin(), own.end());
    }
    return order;
}

bool dmBefore(long long a, long long b) { return channelOf(a).last > channelOf(b).last; }
