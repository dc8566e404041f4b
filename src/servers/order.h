// The order of servers, channels and conversations, and dragging rows to another place.
// Called by rail, sidebar, menus and settings. finishDrag (app/drop) carries out a drop. UI thread.
#pragma once
#include <functional>
#include <string>
#include <vector>

struct DragSlot; // see ui/drag.h

// The saved order of the rail. It may name servers that I left and lack new ones: use orderedGuilds().
extern std::vector<long long> g_guildOrder;

std::vector<long long> orderedGuilds();
std::vector<long long> orderedChannels(long long gid); // those without a category, then each category with its own

bool dmBefore(long long a, long long b); // conversations on the rail: newest message first

void moveGuild(long long gid, int delta);                 // on the rail; -1 moves it up by one place
void saveGuildOrder(const std::vector<long long>& order); // shows and sends it, if there is a connection

// Returns the callback for Hit::drag of a row. `kind`: DRAG_RAIL, DRAG_SIDEBAR or DRAG_ROLE.
std::function<void(int x, int y)> rowDrag(int kind, long long id);

int dropLineY(const std::vector<DragSlot>& slots); // y at which the dragged row would be inserted, or -1
// Paints a line there, and a label with `title` at the pointer. Nothing unless a row of this kind is being dragged.
void paintDragGhost(const std::vector<DragSlot>& slots, int kind, int x, int w, const std::wstring& title);
