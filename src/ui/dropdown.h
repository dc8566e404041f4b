// Dropdown lists below or above the control that opens them; typing filters the rows.
// Called by select boxes and buttons. UI thread only.
// A second click on the control closes the list; callers need not care.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "ui/action.h"
#include "ui/icons.h"

struct DdItem {
    std::wstring label;
    std::wstring right; // shown at the right end
    int flag = -1;      // unused
    Ic icon = Ic::None;
    COLORREF colour = 0; // a disc, instead of the icon
    std::function<void()> action;
};

// `anchor`: the control, in the main window's client area. `search`: with a search box. `selected`: an index, or -1.
void openDropdown(std::vector<DdItem> items, RECT anchor, int width, bool search, int selected);
