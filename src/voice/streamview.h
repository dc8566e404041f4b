// A shared screen as part of the voice room. The view that fills the window is painted here too; its door is share.h.
// Called by the room and its tiles.
// UI thread, inside a frame.
#pragma once
#include "platform/platform.h"

RECT fit16to9(const RECT& area);
void liveBadge(int x, int y);

// The picture on black, over a ground of C.bg; false while there is none.
bool paintStreamCard(long long uid, const RECT& r, float radius);
void paintStage(long long uid, const RECT& r); // the same with whose it is, and its buttons
