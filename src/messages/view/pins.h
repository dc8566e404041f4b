// The popup with a channel's pinned messages. They are requested each time it opens.
// Called by the chat page's header; the packet handlers bring the answer. UI thread.
#pragma once
#include <vector>

#include "platform/platform.h"
#include "store/messages.h"

extern long long g_pinsCid;
extern std::vector<Msg> g_pins; // in the service's order
extern bool g_pinsLoaded;
extern std::wstring g_pinsRefusal; // shown instead of messages

void openPins(long long cid, RECT button); // client coordinates; a second click closes it
