// Tells the user what a lost connection has prevented. Some requests have no dialog that waits for the answer, such as
// deleting a message or blocking somebody. If the connection is lost before the answer, the next "ready" tells if they
// were carried out, and a notice names those that were not. Nothing is sent again. UI thread only.
#pragma once
#include <functional>
#include <optional>
#include <string>

#include "net/packet.h"

struct Wish {          // a field of its request, until that is answered
    std::wstring what; // for the notice: "Ines was unbanned"
    // Tells whether it was carried out; no value if this packet doesn't say. Null if the user need not be told.
    std::function<std::optional<bool>(const Pkt& news)> done;
    Pkt question; // the request that finds out what "ready" doesn't say; without a type if none is needed
};

Wish wishOf(const Pkt& sent);
// A wish that removes an entry from one of the server's lists, or changes one that was like `as`. The list doesn't name
// its server, but its request does.
Wish removalWish(const std::wstring& what, const Pkt& list, const Rec& as);
void settleWishes(const Pkt& news); // called with each packet, after it has changed the records
