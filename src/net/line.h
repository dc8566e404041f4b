// A connection to the service that is ready for packets; and what this computer knows about its network.
// Called by dialling, which creates lines, by the session, which uses them, and by the pauses between attempts.
// A line belongs to one thread at a time. The other functions may be called from any thread.
#pragma once
#include <string>

#include "net/tls.h"

struct Line {
    TlsStream stream;
    int wire = -1; // another handle of its TCP socket, which leads to the web server on the WebSocket route
    int route = 0; // a port, or -1 for the WebSocket route
    DWORD calmAt = GetTickCount(); // tick at which the system last had no data to repeat

    explicit operator bool() const { return stream.tls; }
    void close();
    void abandon();            // doesn't send the rest of the data, since the caller has given it up as lost
    void repeatOften(bool on); // if on, repeats unconfirmed data at least every 2 s; call it each second
};

bool addressGone(int socket);   // true if this computer has lost the address from which the socket sends
bool goesUnheard(int socket);   // true if repeated data is still not confirmed; the other direction may work
std::string networkAddresses(); // those of all active network interfaces; only for comparison
long long sleptMs();            // how long the computer has slept since it was started, in all
