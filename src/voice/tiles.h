// The people of a voice room as tiles: all of them in a grid, or one row of them under a shared screen.
// Called by the room's painter; and the lists that show who is in a room, for the faces.
// UI thread, inside a frame.
#pragma once
#include <vector>

#include "platform/platform.h"

// A ring while he speaks, and a mark when I have turned him off. `ground` is the colour behind.
void voiceFace(int x, int y, int size, long long uid, COLORREF ground);

// There is at least one person. `gid` is the server for the member menu, 0 in a call.
void paintTileGrid(const RECT& area, const std::vector<long long>& people, long long gid); // scrolls when it must
void paintTileRow(const RECT& area, std::vector<long long> people, long long gid); // ends with "+7" when it must
