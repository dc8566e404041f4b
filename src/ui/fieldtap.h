// Called for every text field that is drawn, also for those that are scrolled out of view, which are not in g_tab.
// Set by a scrolled pane while it paints, so that Tab also reaches these. UI thread.
#pragma once
#include "platform/platform.h"

extern void (*g_fieldTap)(int slot, const RECT& frame);
