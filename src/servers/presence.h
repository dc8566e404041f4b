// Whether a person is around: the presence of anyone, its words, the menu that sets my own, and what sets it in my
// place. Called by every list of people, the sidebar's user panel, Game Mode, the clock of those who are away. UI
// thread.
#pragma once
#include <string>

#include "platform/platform.h"

// "online", "idle", "dnd", "invisible" or "offline", as the service knows it. My own may be "invisible"; others never
// are.
std::string ustatus(long long uid);
std::wstring statusText(const std::string& status);

// My own choice; an empty status leaves it as it is. It is kept until the service has confirmed it: a line may be dead
// unnoticed.
void setStatus(const std::string& status, const std::string& custom);
// What the client shows in place of my choice, which comes back with an empty one. It never shows whom I have hidden,
// and what I choose meanwhile, here or on another device, ends it.
void standIn(const std::string& status);
void userAway(unsigned ms); // without a key or the mouse: after ten minutes he is away, and "idle" stands in
void wroteElsewhere();      // on another device, so he is only away from here
void followStatus();        // my own record has come, or a refusal
void resumeStatus();        // "ready" has brought the records. All other changes that waited went with the connection

void statusMenu(RECT anchor); // client coordinates of the main window

extern bool g_away; // nobody sits at this computer, whatever my status says
