// One frame of one window: painters draw everything anew and register the regions that take the mouse.
// Called by every painter, through hit(); the window procedures begin and end the frame. UI thread only.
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
    bool unread = false;                // it has only just come, unasked: see Unasked
};

// What a region was when its frame was on the screen.
struct Spot {
    RECT rect{};
    const void* line = nullptr; // these three are its action's
    size_t thing = 0;
    unsigned owner = 0;
};

// The immediate-mode state of one window. Each popup has its own.
struct UiCtx {
    std::vector<Hit> hits;
    std::vector<RECT> zones; // what looks different under the mouse, whether or not it takes it
    POINT mouse{-1, -1};     // (-1, -1) while outside
    bool mouseInside = false;
    bool mouseDown = false;
    int hover = -2; // index in hits; -1 none, -2 not measured yet
    Hit pressed;    // a copy: what acts at the release is what was pressed
    std::function<void(int, int)> drag;
    std::map<unsigned long long, float> anim;
    std::set<unsigned long long> animUsed;
    double frameMsPrecise = 0;
    bool moves = false;      // the last frame was to be followed by another
    std::vector<Spot> spots; // of the last whole frame; from here on it is ui/press.cpp's
    bool brought = false;    // the next frame shows what the user has asked for
    bool entered = false;    // and what appears beside the pointer
    unsigned news = 0;       // that it has shown
};

extern UiCtx g_mainCtx;
extern UiCtx* g_ctx;        // the window being painted or hit-tested
extern float g_frameDt;     // milliseconds since its previous frame, 1 to 50
extern bool g_hoverBlocked; // the layer being painted lies under a dialog
extern unsigned g_paintAt;  // tick of the main window's frame; what carries it is on screen

// While one lives, what is painted belongs to something that opened by itself at that tick: a call, a notice. For 1.5
// seconds it takes no press from a hand that rests, which meant what lay there before.
class Unasked {
public:
    explicit Unasked(unsigned openedAt);
    ~Unasked();
    Unasked(const Unasked&) = delete;
    static bool isNew(unsigned openedAt);
    static bool unread; // what is being painted takes no press yet

private:
    bool outer;
};

// Painted after the screen and under the dialogs: tooltips of the rail and the like. Emptied once per frame.
extern std::vector<std::function<void()>> g_late;

void beginFrame();
void endFrame(); // forgets the animations of widgets that were not drawn

// The last registered region wins. The pointer is valid until the next call: set `drag` or `text` at once.
Hit* hit(const RECT& r, Action click = {}, Action second = {});
int hitIndexAt(POINT p); // -1 for none
int hitIndexAt(const UiCtx& ctx, POINT p);
void clipHits(size_t from, const RECT& area); // what a clipped list registered reacts only where it shows

bool hovered(const RECT& r);
bool crossesZone(const UiCtx& ctx, POINT to); // the mouse would enter or leave something that asked hovered()
float hovT(const RECT& r);                    // hover fade, 0 to 1

// The animation key of a widget is its rectangle; a second animation on it XORs a constant of its own.
inline unsigned long long rectKey(const RECT& r) {
    return (unsigned long long)(r.left & 0xFFFF) << 48 | (unsigned long long)(r.top & 0xFFFF) << 32 |
           (unsigned long long)(r.right & 0xFFFF) << 16 | (unsigned long long)(r.bottom & 0xFFFF);
}
