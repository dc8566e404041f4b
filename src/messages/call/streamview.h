// Paints a shared screen, in the voice room or in full screen.
// Called by the voice room and its tiles. UI thread, inside a frame.
#pragma once
#include "platform/platform.h"

RECT fit16to9(const RECT& area);
void liveBadge(int x, int y);

// Paints the shared picture with round corners on a background of C.bg. Returns false if there is no picture yet.
bool paintStreamCard(long long uid, const RECT& r, float radius);
void paintStage(long long uid, const RECT& r); // also shows the person's name and buttons

void toggleStreamFullscreen();
void paintStreamFullscreen(RECT area);
void leaveEndedShare(); // ends the full screen if the share has ended; called by settle()
