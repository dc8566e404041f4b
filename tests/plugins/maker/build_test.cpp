// The regions of the Build tab.
#include "plugins/maker/maker.h"

using MakerBuild = Maker;

// The rectangle limits the search to the strip above the side panel, as words such as Code and
// Test may also appear elsewhere.
TEST_F(MakerBuild, TheSwitchChoosesTheSidePanel) {
    open("");
    const RECT side{1000, 140, 1400, 190};
    for (auto [name, panel] : {std::pair("Variables", PL_PANEL_VARIABLES), std::pair("Code", PL_PANEL_CODE),
                               std::pair("Test", PL_PANEL_TEST), std::pair("Edit", PL_PANEL_EDIT)}) {
        click(name, side);
        EXPECT_EQ(g_ped.panel, panel) << name;
    }
}
