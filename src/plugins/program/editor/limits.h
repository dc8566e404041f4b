// How large a plugin may grow, and the refusals when it is full.
// Called by whatever adds an event, a function or a setting, and the status bar. UI thread only.
// The maker enforces events and settings; blocks and commands it only counts, for the service's check to refuse.
#pragma once

constexpr int PL_MAX_BLOCKS = 600;
constexpr int PL_MAX_EVENTS = 40; // functions included
constexpr int PL_MAX_COMMANDS = 20;
constexpr int PL_MAX_SETTINGS = 16;

// Whether so many more fit into the plugin being edited. When they do not, a toast says so.
bool plRoomForEvents(int more = 1);
bool plRoomForSettings(int more = 1);
