// Popups: small layered windows with a frame of their own that never take the focus. Menus, dropdowns, pickers, cards,
// tooltips and notices are made of them. Called by whoever opens one; keys arrive through the main window.
// UI thread only. A popup may be destroyed by any callback: look it up in g_overlays before touching it afterwards.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "ui/frame.h"

// Bits of Overlay::kind
enum : int {
    OV_MENU = 1,
    OV_CARD = 2,   // keys that it does not handle go on to the window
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
    std::function<void(RECT)> paint;     // runs every frame with the client rectangle
    std::function<bool(unsigned)> onKey; // virtual key; true when it was taken
    std::function<void(wchar_t)> onChar;
    int sel = -1;                        // highlighted row of menus and dropdowns
    float scroll = 0;                    // moved by the wheel; painters keep it inside their content
    std::wstring search;                 // typed into a dropdown or picker
    long long ownerId = 0, ownerId2 = 0; // what it shows; menus and pickers use the second for a jump that is due
    RECT anchor{};                       // screen rectangle of the control that opened it
    int x = 0, y = 0, w = 0, h = 0;
    float fadeIn = 0;
    HDC backDC = nullptr;
    HBITMAP backBmp = nullptr;
    int bufW = 0, bufH = 0;
    bool closing = false; // fades out, is no longer in g_overlays and ignores the mouse
    int slide = 0;
    float fadeOut = 0;
    double openedAt = 0, closedAt = 0;
    bool takesText = false; // an OV_CARD that accepts typed characters at the moment
    POINT keyedAt{-1, -1};  // where the mouse stood when a key was pressed
};

extern std::vector<Overlay*> g_overlays; // oldest first, the last one is on top
extern RECT g_pendingAnchor;             // for the next anchored popup
extern RECT g_closedAnchor;              // of the anchored popup closed last, at g_closedAt
extern unsigned g_closedAt;
extern bool g_overlayDesktop;    // the next popup belongs to the desktop: no owner, above other programs
extern std::wstring g_inlineTip; // a widget inside a popup asks for a tooltip during the popup's paint
extern RECT g_inlineTipRect;

// Shows a popup at a screen position. Fill onKey, onChar, sel, scroll and the ids of the result afterwards.
Overlay* createOverlay(int kind, int x, int y, int w, int h, std::function<void(RECT)> paint);
void resizeOverlay(Overlay* o, int w, int h); // stays on its screen, the left edge never moves
void destroyOverlay(Overlay* o);              // fades it out where it should; does nothing when it is not open
void letThrough(Overlay* o);                  // from now on the mouse reaches what lies beneath
void closeOverlays(int kinds);                // every popup with one of these bits

// Call it before opening a popup for a control, with the control's screen rectangle. True: do not open it,
// this press closed it.
bool toggleGuard(RECT anchor);

bool appActive(); // the user looks at the main window

RECT workArea(POINT p); // of the screen nearest to it
RECT toScreen(RECT r);  // from a place in the main window, for what opens beside it

// While a popup is painted: the row under the mouse takes the highlight. After a key the mouse has to move first.
bool mouseLeads(const Overlay* o);

// For the window procedures: true when a popup took the key or character.
bool overlayKey(unsigned vk);
bool overlayChar(wchar_t ch);
HWND overlayBox(); // of the popup that writes characters down, or null
LRESULT CALLBACK OverlayProc(HWND wnd, UINT msg, WPARAM wp, LPARAM lp);

// Held while callbacks of a popup run: one that they end keeps its record until the outermost of these is gone.
struct OverlayUse {
    OverlayUse();
    ~OverlayUse();
    OverlayUse(const OverlayUse&) = delete;
    OverlayUse& operator=(const OverlayUse&) = delete;
};
void endOverlay(Overlay* o); // at once, without a fade; it has left g_overlays before
