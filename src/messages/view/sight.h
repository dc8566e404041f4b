// Decides when a channel becomes read. UI thread only.
//
// When does a channel become read? As soon as the user can see its newest messages. Then all of this is true:
// - The channel is open, its newest messages are loaded and in view, and no jump to an older message is pending.
// - The window is in front, no dialog is open, and no other program has the keyboard (the screen may be locked).
// - The user is not away: mouse or keyboard were used within the last ten minutes.
// What the user reads on another device counts, too: see store/unread.h.
// Mentions far above the newest messages have not been in view then. One notice tells about them.
#pragma once

bool inSight(long long cid); // the user can see the channel's newest loaded messages
void reviewSight();          // marks what the user sees as read; called after each packet and frame, and each second
void reviewMentions(); // tells about mentions above the view; called after each frame, which shows what is in view
