// Notices in the corner of the main window, and tooltips.
// toast() is for everybody on the UI thread; worker threads post a notice to the main window instead.
// Widgets ask for a tooltip by writing g_tipText and g_tipRect while they are painted.
#pragma once
#include <climits>
#include <deque>
#include <functional>
#include <string>

#include "ui/icons.h"

struct Toast {
    std::wstring title;
    std::wstring text;
    COLORREF colour = 0;
    Ic icon = Ic::None;
    unsigned birth = 0; // a ptick(), unique among the live ones: the notice's key
    unsigned life = 0;  // milliseconds; shortened to dismiss it
    HWND hwnd = nullptr;
    int alpha = 255;
    std::function<bool()> holds; // whether what it says is still so
};
extern std::deque<Toast> g_toasts; // oldest first

// The same title and text again, while the first is still up, only prolongs it.
void toast(const std::wstring& title, const std::wstring& text, COLORREF colour, Ic icon, unsigned lifeMs,
           std::function<bool()> holds = {});
void toastErr(const std::wstring& detail); // "Something went wrong" with this text

void layoutToasts(); // drops what has expired and places the rest
RECT keptClear();    // on the screen: the lower end of the main window, where no notice lies

// Tooltips of the main window. The texts last for one frame.
extern std::wstring g_tipText;
extern RECT g_tipRect;
extern bool g_tipInstant; // without the usual delay
extern std::wstring g_tipShown, g_tipPending;

void tip(const RECT& r, const std::wstring& text);    // asks for it while r is hovered in the main window
void tipNow(const RECT& r, const std::wstring& text); // without the delay, in popups too
void updateTooltip();                                 // after every frame of the main window
void showTooltip();                                   // the delay is over
