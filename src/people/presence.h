// The presence of people: their status, its name, the menu for my own, and the status that replaces it while I am away
// or playing. Called by every list of people, the sidebar's user panel, Game Mode and the timers. UI thread.
#pragma once
#include <string>

#include "platform/platform.h"

// "online", "idle", "dnd", "invisible" or "offline", as the service knows it. Only my own can be "invisible".
std::string ustatus(long long uid);
std::wstring statusText(const std::string& status);

// My own choice, and my text for others (`custom`). An empty status leaves my status as it is. If the connection is
// lost before the service has confirmed them, they are sent again.
void setStatus(const std::string& status, const std::string& custom);
// Shows another status in place of my choice; an empty one ends that. If I have chosen "invisible", that stays. A
// status that I choose, here or on another device, also ends it.
void standIn(const std::string& status);
void userAway(unsigned ms); // time without a key or the mouse: after ten minutes the user is away, and "idle" is shown
void wroteElsewhere();      // a message from another device of mine: I am only away from this one
void followStatus();        // called when my own record or a refusal has come
void resumeStatus();        // called when "ready" has brought the records; sends my last choice again if they lack it

void statusMenu(RECT anchor); // client coordinates of the main window

extern bool g_away; // the user is away from this computer, whatever the status says
