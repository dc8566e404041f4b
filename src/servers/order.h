// Every order of servers and channels, and what rows that can be dragged share.
// Called by rail, sidebar, menus and settings; the window procedure ends a drag with finishDrag.
// UI thread.
#pragma once
#include <functional>
#include <string>
#include <vector>

struct DragSlot; // app: a row of a list that can be reordered, where this frame drew it

// The saved rail order. It may name servers that I left and lack new ones: read it through orderedGuilds.
extern std::vector<long long> g_guildOrder;

std::vector<long long> orderedGuilds();
std::vector<long long> orderedChannels(long long gid); // loose channels, then each category with its children

bool dmBefore(long long a, long long b); // conversations on the rail: newest message first

void moveGuild(long long gid, int delta);
void saveGuildOrder(const std::vector<long long>& order); // sends it; nothing is stored here

// The drag callback of a row.
std::function<void(int x, int y)> rowDrag(int kind, long long id);

int dropLineY(const std::vector<DragSlot>& slots); // where what is dragged would land
// That line and the floating label; nothing unless a drag of this kind is under way.
void paintDragGhost(const std::vector<DragSlot>& slots, int kind, int x, int w, const std::wstring& title);
