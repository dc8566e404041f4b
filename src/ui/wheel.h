// The wheel, or two fingers on a touchpad, over a window while a popup is open. Called by the procedures of windows
// that scroll, except popups. UI thread only.
#pragma once

// Closes the anchored popups and returns how far to scroll, in 120ths of a notch as `turn`. Returns 0 and leaves them
// open while the movement is so small that the fingers may only have trembled.
int wheelBesidePopup(int turn);
