// Notices in the corner of the main window, and tooltips.
// Called from anywhere on the UI thread; other threads post WM_QV_NOTICE to the main window instead.
// Widgets call tip() while they are painted.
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
    unsigned birth = 0; // ptick() when it appeared; unique, so that it identifies the notice
    unsigned life = 0;  // in milliseconds; shortened to dismiss it
    HWND hwnd = nullptr;
    int alpha = 255;
    std::function<bool()> holds; // returns false when the notice is no longer true, which closes it
};
extern std::deque<Toast> g_toasts; // oldest first

// Shows a notice for `lifeMs`, or longer if its text is long. If the same one is still open, that one stays longer.
void toast(const std::wstring& title, const std::wstring& text, COLORREF colour, Ic icon, unsigned lifeMs,
           std::function<bool()> holds = {});
void toastErr(const std::wstring& detail); // "Something went wrong" with this text

void layoutToasts();    // removes expired notices and places the others
RECT areaBelowToasts(); // the lower end of the main window, which notices must not cover; in screen coordinates

// Tooltips of the main window. g_tipText is set again in each frame.
extern std::wstring g_tipText;
extern RECT g_tipRect;
extern bool g_tipInstant;                     // without the usual delay
extern std::wstring g_tipShown, g_tipPending; // the visible one, and the one that is visible or waits for its delay

void tip(const RECT& r, const std::wstring& text);    // shows it while the mouse is over r; main window only
void tipNow(const RECT& r, const std::wstring& text); // without a delay, and also in popups
void updateTooltip();                                 // called after every frame of the main window
void showTooltip();                                   // called when the delay is over
