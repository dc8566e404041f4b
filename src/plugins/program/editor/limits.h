// How large a plugin may grow, and the notices when it is full.
// Called by all that adds an event, a function or a setting, and by the status bar. UI thread only. The maker enforces
// the limits of events and settings. Blocks and commands are only counted here: the service's check refuses too many.
#pragma once

constexpr int PL_MAX_BLOCKS = 600;
constexpr int PL_MAX_EVENTS = 40; // including functions
constexpr int PL_MAX_COMMANDS = 20;
constexpr int PL_MAX_SETTINGS = 16;

// Return true if that many more fit into the plugin being edited. Otherwise they show a notice.
bool plRoomForEvents(int more = 1);
bool plRoomForSettings(int more = 1);
