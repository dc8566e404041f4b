// The maker's window: title bar, tabs and start screen.
// Called by the dialogs' painter and the guide; opening and painting it are in plugins.h. UI thread only.
// Both switches keep their value while the maker is closed, but not after a restart.
#pragma once

extern bool g_plFill;      // the maker fills the whole window instead of a card
extern bool g_plGuideOnly; // without an open plugin: shows the guide instead of the start screen
