// One frame of a window: painters draw everything again, and register the regions that react to the mouse with hit().
// Called by every painter; the window procedures begin and end the frame. UI thread only.
// A region's callbacks live until the next frame, so they capture ids by value, never pointers into records.
#pragma once
#include <functional>
#include <map>
#include <set>
#include <vector>

#include "ui/action.h"
#include "ui/window.h"

struct Hit {
    RECT rect{};
    Action click;
    Action second;                      // right button; main window only
    std::function<void(int, int)> drag; // runs at the press and on every move while the button is down
    bool text = false;                  // shows selectable text: I-beam, and a press keeps the selection
};

// The immediate-mode state of one window. Each popup has its own.
struct UiCtx {
    std::vector<Hit> hits;
    std::vector<RECT> zones; // areas that look different under the mouse, with or without a region
    POINT mouse{-1, -1};     // (-1, -1) while it is outside
    bool mouseInside = false;
    bool mouseDown = false;
    int hover = -2; // index in hits; -1: none, -2: not known yet
    Hit pressed;    // a copy, because frames before the release replace `hits`
    std::function<void(int, int)> drag;
    std::map<unsigned long long, float> anim;
    std::set<unsigned long long> animUsed;
    double frameMsPrecise = 0; // preciseMs() when its last frame began
    bool moves = false;        // the last frame has asked for another one
};

extern UiCtx g_mainCtx;
extern UiCtx* g_ctx;        // the window being painted or hit-tested
extern float g_frameDt;     // milliseconds since the previous frame of that window, 1 to 50
extern bool g_hoverBlocked; // hovered() is false for what is being painted, as it lies under a dialog
extern unsigned g_paintAt;  // tick of the main window's last frame; records note it when they are drawn

// Run once, by the current or else the next frame, after the screen and below the dialogs: tooltips of the rail, say.
extern std::vector<std::function<void()>> g_late;

void beginFrame();
void endFrame(); // drops the animations of widgets that were not drawn

// Registers a region, above all earlier ones. Set `drag` or `text` before the next call, which invalidates the pointer.
Hit* hit(const RECT& r, Action click = {}, Action second = {});
int hitIndexAt(POINT p); // -1 for none
int hitIndexAt(const UiCtx& ctx, POINT p);
void clipHits(size_t from, const RECT& area); // limits the regions from this index on to the visible part of a list

bool hovered(const RECT& r);
bool crossesZone(const UiCtx& ctx, POINT to); // true if the answer of a hovered() changes when the mouse moves there
float hovT(const RECT& r);                    // hover fade, 0 to 1

// The animation key of a widget is its rectangle. A second animation on the same rectangle XORs it with a constant.
inline unsigned long long rectKey(const RECT& r) {
    return (unsigned long long)(r.left & 0xFFFF) << 48 | (unsigned long long)(r.top & 0xFFFF) << 32 |
           (unsigned long long)(r.right & 0xFFFF) << 16 | (unsigned long long)(r.bottom & 0xFFFF);
}
