// Dropdown lists under (or above) the control that owns them, with typing to filter.
// Select boxes call openDropdown(). UI thread only.
// A second press on the control closes the list; callers need no guard of their own.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "ui/action.h"
#include "ui/icons.h"

struct DdItem {
    std::wstring label;
    std::wstring right; // a tag at the right end
    int flag = -1;      // of a country; there are none
    Ic icon = Ic::None;
    COLORREF colour = 0; // a disc; goes before the icon
    std::function<void()> action;
};

// `anchor` in client coordinates of the main window; `selected` is the current choice, -1 for none.
void openDropdown(std::vector<DdItem> items, RECT anchor, int width, bool search, int selected);
