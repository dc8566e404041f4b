// Hears of every text field that is drawn, also of those that have scrolled out of sight and so are not in g_tab.
// A scrolled pane sets it for as long as it paints.
// UI thread.
#pragma once
#include "platform/platform.h"

extern void (*g_fieldTap)(int slot, const RECT& frame);
