// Lets the frames of an animation draw only the part of the main window that moves.
// Called by painters that know where they move something. All others set g_animating (anim.h), and everything is drawn,
// as always in popups, which are small. UI thread, inside a frame.
#pragma once
#include "platform/platform.h"

void moveIn(const RECT& place); // requests another frame, which draws only this rectangle
// animTo() for a value that changes only this rectangle.
float animIn(const RECT& place, unsigned long long key, float target, float rate);

// ---- around the frame ----

void beginMotion();
void endMotion(); // sets g_animating also if moveIn() was called

// Requests more frames for the main window. They draw what moved in this one, unless startAnim() is called meanwhile.
void followMotion();
void drawAll();          // the next frames draw everything
void invalidateMoving(); // called by the thread "frame pacing"
