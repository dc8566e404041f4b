// Turns of the wheel, or of two fingers on a touchpad, beside an open popup. Called by the window procedures of what
// scrolls there. UI thread only.
#pragma once

// `turn`: in 120ths of a notch. Closes the anchored popups, and returns how far to scroll. While the fingers only
// tremble the popups stay, and it returns 0.
int scrollBeside(int turn);
