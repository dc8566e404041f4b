// The Plugins tab of a server's settings: what is installed, the library, the settings form and the activity log.
// Called by the server settings, which scroll and clip it; they call plServerOpen when the tab is chosen.
// UI thread, inside a frame.
#pragma once
#include "plugins/server/state.h"

int plServerTab(long long gid, int x, int y, int width); // returns the y below it
