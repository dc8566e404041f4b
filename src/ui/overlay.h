// Popups: small windows that never get the focus. Menus, dropdowns, pickers, cards, tooltips and notices are popups.
// Called by all code that opens one, and by the main window, which passes keys on. UI thread only.
// Any callback may close a popup: afterwards look it up in g_overlays before you use it.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "ui/frame.h"

// Bits of Overlay::kind
enum : int {
    OV_MENU = 1,
    OV_CARD = 2,   // a profile, a search; keys that it doesn't handle go to the main window
    OV_PICKER = 4, // takes typed text
    OV_TIP = 8,
    OV_NOTICE = 16,
    OV_CALL = 32, // the desktop notice of a ringing call, together with OV_NOTICE
    OV_ANCHORED = OV_MENU | OV_CARD | OV_PICKER,
};

struct Overlay {
    HWND hwnd = nullptr;
    int kind = 0;
    UiCtx ctx;
    std::function<void(RECT)> paint;     // called in every frame with the client rectangle
    std::function<bool(unsigned)> onKey; // gets a virtual key; returns true if it was used
    std::function<void(wchar_t)> onChar;
    int sel = -1;                        // highlighted row of menus and dropdowns
    float scroll = 0;                    // changed by the wheel; painters limit it to their content
    std::wstring search;                 // typed into a dropdown or picker
    long long ownerId = 0, ownerId2 = 0; // what a card or notice shows; in menus and pickers ownerId2 asks for a scroll
    RECT anchor{};                       // screen rectangle of the control that opened it
    int x = 0, y = 0, w = 0, h = 0;      // on the screen
    unsigned movedAt = 0;                // tick at which a desktop notice made room for another one, or slid in
    float fadeIn = 0;
    HDC backDC = nullptr;
    HBITMAP backBmp = nullptr;
    int bufW = 0, bufH = 0;
    bool closing = false; // it is fading out: no longer in g_overlays, and ignores the mouse
    int slide = 0;        // how far it moves while it fades in, in pixels
    float fadeOut = 0;
    double openedAt = 0, closedAt = 0;
    bool takesText = false; // an OV_CARD that accepts typed text at the moment
    POINT keyedAt{-1, -1};  // where the mouse was at the last key press, see mouseSelects()
};

extern std::vector<Overlay*> g_overlays; // oldest first, the last one is on top
extern RECT g_pendingAnchor;             // of the next popup that opens, set by toggleGuard()
extern RECT g_closedAnchor;              // anchor of the popup that was closed last, at the tick g_closedAt
extern unsigned g_closedAt;
extern bool g_overlayDesktop;    // the next popup lies above other programs, as desktop notices do
extern std::wstring g_inlineTip; // a widget inside a popup asks for a tooltip during the popup's paint
extern RECT g_inlineTipRect;

// Opens a popup at a screen position. Set onKey, onChar, sel, scroll and the ids of the result afterwards.
Overlay* createOverlay(int kind, int x, int y, int w, int h, std::function<void(RECT)> paint);
void resizeOverlay(Overlay* o, int w, int h); // moves it up if it would leave the screen
void destroyOverlay(Overlay* o);   // closes it, menus and the like with a fade; does nothing if it isn't open
void passMouseThrough(Overlay* o); // from now on the mouse acts on what lies below it
void closeOverlays(int kinds);     // closes all popups that have one of these bits

// Call it before opening a popup for a control, with the control's screen rectangle. Returns true if the popup was
// open: then this click has closed it, and you must not open it again.
bool toggleGuard(RECT anchor);

bool appActive(); // true if the main window is in front

RECT workArea(POINT p); // of the screen nearest to it
RECT toScreen(RECT r);  // converts client coordinates of the main window
// Returns the corner of a popup in the client area of the main window, or {0, 0} for that window itself.
POINT cornerOf(const UiCtx& window);

// For painters of popups: true if the row under the mouse becomes the selected one. After a key it has to move first.
bool mouseSelects(const Overlay* o);

// For the window procedures: true if a popup has used the key or character.
bool overlayKey(unsigned vk);
bool overlayChar(wchar_t ch);
HWND overlayBox(); // the popup that takes typed text, or null; for the input method
LRESULT CALLBACK OverlayProc(HWND wnd, UINT msg, WPARAM wp, LPARAM lp);

// Exists while callbacks of a popup run. A popup that they close is deleted only after the outermost one has returned.
struct OverlayUse {
    OverlayUse();
    ~OverlayUse();
    OverlayUse(const OverlayUse&) = delete;
    OverlayUse& operator=(const OverlayUse&) = delete;
};
void destroyOverlayNow(Overlay* o); // closes it immediately; it must already be gone from g_overlays
