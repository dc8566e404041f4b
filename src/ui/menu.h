// Context menus: rows of actions, switches, sliders and headings at a screen point.
// Called by screens, from a right click or a button. UI thread only.
// The menu has a copy of the rows: an action changes the caller's own state, not the row.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "ui/action.h"
#include "ui/icons.h"

struct MenuItem {
    std::wstring label;
    Ic icon = Ic::None;
    std::function<void()> action;
    bool danger = false;
    bool separator = false;
    bool check = false; // shows `checked` as a switch, or as a box inside a group
    bool checked = false;
    bool keepOpen = false;
    bool header = false;
    COLORREF dotColour = 0;  // a disc before the label
    COLORREF dotColour2 = 0; // used if dotColour is 0
    int group = 0;           // consecutive rows of the same group scroll, with five visible; 0: none
    bool slider = false;
    std::function<float()> get; // of a slider: 0 to 1, shown as 0 to 200 %. Of a switch or box: replaces `checked`
    std::function<void(float)> set;
};

inline MenuItem MI(const std::wstring& label, Ic icon = Ic::None, std::function<void()> action = {},
                   bool danger = false) {
    MenuItem m;
    m.label = label;
    m.icon = icon;
    m.action = std::move(action);
    m.danger = danger;
    return m;
}
inline MenuItem menuSeparator() {
    MenuItem m;
    m.separator = true;
    return m;
}
inline MenuItem menuHeader(const std::wstring& label) {
    MenuItem m;
    m.label = label;
    m.header = true;
    return m;
}

void openMenu(std::vector<MenuItem> items, POINT screenPoint);
