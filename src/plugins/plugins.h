// What the rest of the client asks of the plugin subsystems.
// Comes in here: the packet dispatcher.
// UI thread.
#pragma once
#include <string>

#include "net/packet.h"

bool plOnPacket(Pkt& p); // packets whose type begins with "pl_"; false: not handled

// The answer to a request of type `ctx`; true when a plugin request had asked and took it.
bool plOnResult(const std::string& ctx, bool ok, const std::wstring& message);
