/*
 * Divides the maker's area among toolbar, status bar, side panel and the middle, and passes each
 * painter its rectangle. The places are worked out again from the given rectangle in each frame.
 * g_ped.codeMode decides both what fills the middle and which panels the side offers, while the
 * chosen panel is kept in g_ped.panel, which a click changes and the next painting reads. With
 * blocks, the canvas comes before the palette and the panel, and the dragged blocks come last, so
 * that they lie over all of them.
 */
#include "plugins/maker/build.h"

#include "plugins/canvas/codebox.h"
#include "plugins/canvas/drag.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/panels.h"
#include "ui/ui.h"

namespace {

constexpr int TOOLBAR_H = 46, STATUS_H = 30, PALETTE_W = 244;

struct SidePanel {
    const wchar_t* name;
    int id;
    void (*paint)(RECT);
};

std::vector<SidePanel> sidePanels() {
    if (g_ped.codeMode)
        return {{L"Insert", PL_PANEL_EDIT, plPaintCodeHelp},
                {L"Test", PL_PANEL_TEST, plPaintTest},
                {L"Can do", PL_PANEL_CAN_DO, plPaintCanDo}};
    return {{L"Edit", PL_PANEL_EDIT, plPaintInspector},
            {L"Variables", PL_PANEL_VARIABLES, plPaintVars},
            {L"Test", PL_PANEL_TEST, plPaintTest},
            {L"Code", PL_PANEL_CODE, plPaintCodeView}};
}

void showPanel(int id) {
    g_ped.panel = id;
    if (g_ped.codeMode) plCodeFocus();
    else SetFocus(g_hwnd);
}

void paintSidePanel(RECT r) {
    std::vector<SidePanel> panels = sidePanels();
    std::vector<std::wstring> names;
    int shown = 0; // the first one, if the selected panel does not exist in this mode
    for (const SidePanel& panel : panels) {
        if (panel.id == g_ped.panel) shown = (int)names.size();
        names.push_back(panel.name);
    }
    // Written back, so that a panel this mode lacks is really replaced: Variables becomes Insert
    // in code mode, and after switching back Edit is shown, not Variables.
    g_ped.panel = panels[shown].id;
    segmented({r.left + px(12), r.top + px(8), r.right - px(12), r.top + px(40)}, names, shown,
              [panels](int i) { showPanel(panels[i].id); });
    panels[shown].paint({r.left, r.top + px(48), r.right, r.bottom});
}

} // namespace

void plPaintBuild(RECT r, int titleX) {
    int line = std::max(1, px(1));
    RECT status{r.left, r.bottom - px(2) - px(STATUS_H), r.right, r.bottom - px(2)};
    RECT body{r.left + 1, r.top + px(TOOLBAR_H), r.right - 1, status.top};
    // About a quarter of the width, within limits. At 100 % scaling a body of 1000 pixels would
    // give 260, raised to 300, and one of 1600 would give 416, cut to 370.
    int panelW = std::clamp(int(0.26f * (body.right - body.left)), px(300), px(370));
    RECT panel{body.right - panelW, body.top, body.right, body.bottom};
    auto divider = [&](int x) { fillRect({x, body.top, x + line, body.bottom}, C.alt); };

    fillRect({body.left, body.top - line, body.right, body.top}, C.alt);
    fillRect({body.left, body.bottom, body.right, body.bottom + line}, C.alt);
    divider(panel.left - line);
    plPaintToolbar({r.left, r.top, r.right, body.top}, titleX);
    plPaintStatusBar(status);

    if (g_ped.codeMode) {
        plPaintCodeArea({body.left + px(14), body.top + px(10), panel.left - px(14), body.bottom - px(10)});
        paintSidePanel(panel);
        return;
    }
    RECT palette{body.left, body.top, body.left + px(PALETTE_W), body.bottom};
    divider(palette.right);
    plPaintCanvas({palette.right + line, body.top, panel.left - line, body.bottom});
    // Holds only while the palette and the panel are painted. The old value is put back below, and
    // if it was already true, it stays true here.
    bool hidden = std::exchange(g_fieldsHidden, g_fieldsHidden || plDragging()); // they would cover what is dragged
    plPaintPalette(palette);
    paintSidePanel(panel);
    g_fieldsHidden = hidden;
    plPaintDrag(body);
}
