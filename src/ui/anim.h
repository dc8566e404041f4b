// Animated values and the thread that keeps frames coming while something moves.
// Painters ask animTo() in every frame; the window procedures ask for frames afterwards. UI thread only;
// the thread "frame pacing" does nothing but invalidate the windows that want frames.
#pragma once
#include <atomic>
#include <mutex>
#include <vector>

#include "platform/platform.h"

extern bool g_animating;     // set during a frame: the window needs another one
extern bool g_reducedMotion; // values jump to their targets, popups do not fade
extern std::atomic<bool> g_wantFrames;
extern std::mutex g_ovFrM;
extern std::vector<HWND> g_ovFr; // popups that want frames; under g_ovFrM

double preciseMs();
inline unsigned ptick() { return (unsigned)(unsigned long long)preciseMs(); }

// The value of `key` in the current context, moved toward `target`. `rate` is the time in milliseconds in which it
// falls by 1; it rises in 0.6 of that. A key that was not used in the last frame starts at its target.
float animTo(unsigned long long key, float target, float rate);

void startAnim();                    // frames for the main window, until one of them moves nothing
void ovFrames(HWND popup, bool add); // the same for a popup

// Ends the pacing thread and joins it. Later requests for frames start nothing.
void stopFramePump();
