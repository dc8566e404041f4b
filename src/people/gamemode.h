// Game Mode: while the user plays, the client shows a status of its own and silences what Prefs::gmmask says.
// Called by its shortcut, the tray menu, the status menu and the settings. UI thread.
#pragma once
#include <string>

void setGameMode(bool on);    // saves the preferences, tells the service and repaints
std::string gameModeStatus(); // the status that it sets; empty if it keeps mine

// Change its settings, immediately if it is on. The caller saves the preferences.
void setGameModeStatus(int status); // a value of Prefs::gmstatus
void gameMaskChanged();             // called after a change of Prefs::gmmask
