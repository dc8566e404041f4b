// What is read: the one place that decides it, from what the window shows and who sits before it.
// Called by the main window after each packet and each frame; who tells of a message asks. UI thread only.
#pragma once

bool inSight(long long cid); // its newest messages show in the window in front, and somebody is there to see them
void reviewSight();          // what is in sight is read
