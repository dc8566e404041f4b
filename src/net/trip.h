// Measures the round trip of the session's connection, without the time that data waits in this computer.
// Called by the host of a screen share, to tell a full connection from one that only sends slowly. Network thread only.
#pragma once
#include <cstdint>
#include <optional>

std::optional<uint32_t> sessionTripMs(); // no value without a connection, and on the WebSocket route
