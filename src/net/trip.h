// How long the session's last bytes were on the line, there and back. What waits in my own socket does not count.
// Called by the host of a share, to tell a queue on the line from a connection that only holds back.
// The network thread.
#pragma once
#include <cstdint>
#include <optional>

std::optional<uint32_t> lineTripMs(); // nothing without a connection, and on the WebSocket route
