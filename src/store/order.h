// The order of servers, channels and conversations.
// Called by rail, sidebar, menus and settings. UI thread.
#pragma once
#include <vector>

// The saved order of the rail. It may name servers that I left and lack new ones: use orderedGuilds().
extern std::vector<long long> g_guildOrder;

std::vector<long long> orderedGuilds();
std::vector<long long> orderedChannels(long long gid); // those without a category, then each category with its own

bool dmBefore(long long a, long long b); // conversations on the rail: newest message first
