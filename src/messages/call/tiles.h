// The people in a voice room as tiles: a grid, or one row below a shared screen.
// Called by the voice room, and by lists that show who is in a room. UI thread, inside a frame.
#pragma once
#include <vector>

#include "platform/platform.h"

// An avatar with a ring while the person speaks, and a mark if I have muted them. `ground`: the background colour.
void voiceAvatar(int x, int y, int size, long long uid, COLORREF ground);

// `people` must not be empty. `gid`: the server, for the menu of a member; 0 in a conversation.
void paintTileGrid(const RECT& area, const std::vector<long long>& people, long long gid); // scrolls if necessary
void paintTileRow(const RECT& area, std::vector<long long> people, long long gid); // ends with "+7" if not all fit
