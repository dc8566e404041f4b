// What moves in the main window, so that a frame of an animation draws that and no more.
// Called by painters that know where they move something. All others set g_animating (anim.h), and everything is drawn;
// so it is in popups, which are small. UI thread, inside a frame.
#pragma once
#include "platform/platform.h"

void moveIn(const RECT& place); // another frame is needed, but only for what lies there
// animTo() for a value that shows only there.
float animIn(const RECT& place, unsigned long long key, float target, float rate);

// ---- around the frame ----

void beginMotion();
void endMotion(); // from here on g_animating tells of both kinds

// More frames for the main window. They draw what moved in this one, unless somebody calls startAnim() meanwhile.
void followMotion();
void drawAll();
void invalidateMoving(); // for the thread "frame pacing"
