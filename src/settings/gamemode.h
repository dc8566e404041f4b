// Game Mode: a status and a quiet client for the time of a game, and everything back afterwards.
// Called by its shortcut, the tray menu, the status menu and the settings. UI thread only.
// What it silences is told by Prefs::gmmask.
#pragma once
#include <string>

void setGameMode(bool on);    // saves the preferences, tells the service and repaints
std::string gameModeStatus(); // the one that it sets, empty to leave mine

// What it changes, changed while it may be on. The caller saves the preferences.
void setGameModeStatus(int status); // Prefs::gmstatus
void gameMaskChanged();
