// Animated values and the thread that keeps frames coming while something moves.
// Painters call animTo() in every frame; the window procedures request more frames afterwards. UI thread only;
// the thread "frame pacing" only invalidates the windows that need frames.
#pragma once
#include <atomic>
#include <mutex>
#include <vector>

#include "platform/platform.h"

extern bool g_animating;               // set while a frame is painted: the window needs another one
extern bool g_reducedMotion;           // values jump to their targets, and popups don't fade
extern std::atomic<bool> g_wantFrames; // the thread repaints the main window until a frame finds that nothing moves
extern std::mutex g_ovFrM;
extern std::vector<HWND> g_ovFr; // popups that need frames; guarded by g_ovFrM

double preciseMs(); // the time of GetTickCount() with fractions; ptick() is the same without them
inline unsigned ptick() { return (unsigned)(unsigned long long)preciseMs(); }

// Moves the value of `key` in the current window a step towards `target`, and returns it. It falls by 1 in `rate`
// milliseconds, and rises by 1 in 60 % of that. A key that the last frame didn't use starts at its target.
float animTo(unsigned long long key, float target, float rate);

void startAnim();                    // repaints the main window until nothing moves in it
void ovFrames(HWND popup, bool add); // `add`: repaints a popup in each frame from now on; else stops that

// Ends the pacing thread. Later requests for frames have no effect.
void stopFramePump();
