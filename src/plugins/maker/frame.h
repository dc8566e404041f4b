// The maker's window: title bar, tabs and start screen.
// Called by the dialogs' painter and the guide; opening and painting it are in plugins.h. UI thread only.
// Both switches outlast the maker, but not the program.
#pragma once

extern bool g_plFill;      // it fills the whole window instead of a card
extern bool g_plGuideOnly; // without an open plugin: the guide shows instead of the start screen
