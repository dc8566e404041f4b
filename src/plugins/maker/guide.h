// The maker's manual: sections with tables and worked examples, and a search through all of them.
// Called by the maker's frame, F1, and the inspector's book icon. UI thread only.
// It can be opened as a tab beside a plugin, and without one (g_plGuideOnly).
#pragma once
#include "platform/platform.h"

void plPaintGuide(RECT r);

void plOpenGuide(int section); // opens the Guide tab at the top of this section (PL_GUIDE_...), and ends a search
