// The maker's manual: sections with tables and worked examples, and a search through all of them.
// Called by the maker's frame, F1, and the inspector's book. UI thread only.
// It shows with a plugin open, as a tab, and without one (g_plGuideOnly).
#pragma once
#include "platform/platform.h"

void plPaintGuide(RECT r);

void plOpenGuide(int section); // PL_GUIDE_...: the Guide tab at that section's top, without a search
