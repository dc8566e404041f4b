// The maker with hands and eyes for its side panel, whose texts the palette and the canvas often have as well.
// Called by tests of the side panels.
// Lists that drop down from the panel lie inside it.
#pragma once
#include "base/text.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/view.h"
#include "plugins/maker/maker.h"

struct MakerPanel : Maker {
    static RECT panel() { return {g_plView.right, g_plView.top, g_W, 100000}; }
    bool has(const std::string& text) { return find(text, panel()).has_value(); }
    void tap(const std::string& text) {
        g_closedAnchor = {}; // else the list that has just closed takes this for the same click
        click(text, panel());
    }
    void select(PlPath path) {
        plSelect(std::move(path));
        frame();
    }
    static PlNode& block() { return *plAt(g_ped.selPath); }

    // Opens the select box that shows `current`, and searches its list.
    void search(const std::string& current, const std::string& wanted) {
        tap(current);
        ASSERT_FALSE(g_overlays.empty());
        g_overlays.back()->search = W(wanted);
        frame();
        click(wanted);
    }

    // An icon button, looked for along a line.
    void tapTool(const std::string& tooltip, int y) {
        for (int x = g_W - 50; x > panel().left; x -= 14) {
            move({x, y});
            if (g_tipPending == W(tooltip) || g_tipShown == W(tooltip)) return click(POINT{x, y});
        }
        FAIL() << "no button " << tooltip;
    }
};
