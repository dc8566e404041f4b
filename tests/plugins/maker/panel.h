// The maker with access to its side panel, whose texts often appear in the palette and on the canvas, too.
// Used by tests of the side panels.
// Dropdown lists of the panel lie inside it.
#pragma once
#include "base/text.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/view.h"
#include "plugins/maker/maker.h"

struct MakerPanel : Maker {
    static RECT panel() { return {g_plView.right, g_plView.top, g_W, 100000}; }
    bool has(const std::string& text) { return find(text, panel()).has_value(); }
    void tap(const std::string& text) {
        g_closedAnchor = {}; // otherwise this would count as part of the click that closed the last list
        click(text, panel());
    }
    void select(PlPath path) {
        plSelect(std::move(path));
        frame();
    }
    static PlNode& block() { return *plAt(g_ped.selPath); }

    // Opens the dropdown field that shows `current`, searches its list and chooses `wanted`.
    void search(const std::string& current, const std::string& wanted) {
        tap(current);
        ASSERT_FALSE(g_overlays.empty());
        g_overlays.back()->search = W(wanted);
        frame();
        click(wanted);
    }

    // Clicks the icon button with this tooltip in the row at `y`.
    void tapTool(const std::string& tooltip, int y) {
        for (int x = g_W - 50; x > panel().left; x -= 14) {
            move({x, y});
            if (g_tipPending == W(tooltip) || g_tipShown == W(tooltip)) return click(POINT{x, y});
        }
        FAIL() << "no button " << tooltip;
    }
};
