// Decides what I have read: the newest messages of the open channel, if somebody is there to see them.
// UI thread only.
#pragma once

bool inSight(long long cid); // the newest messages are visible in the window in front, and the user is not away
void reviewSight();          // called after each packet and each frame, and each second
