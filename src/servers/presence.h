// Whether a person is around: the presence of anyone, its words, and the menu that sets my own.
// Comes in here: every list of people, the sidebar's user panel, Game Mode.
// UI thread.
#pragma once
#include <string>

#include "platform/platform.h"

// "online", "idle", "dnd", "invisible" or "offline". My own may be "invisible"; others never are.
std::string ustatus(long long uid);
std::wstring statusText(const std::string& status);

// The one way to change my presence. It is kept until the service has confirmed it: a line may be dead unnoticed.
void setStatus(const std::string& status, const std::string& custom);
void followStatus();   // my own record has come
void sendKeptStatus(); // "ready" has brought the records. All other changes that waited went with the connection

void statusMenu(RECT anchor); // client coordinates of the main window

extern bool g_autoIdled; // my status became "idle" by itself and goes back by itself
