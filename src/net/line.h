// A connection to the service that has shaken hands and shown who answers, and what this computer knows of its ways
// out. Called by dialling, which makes lines; the session, which talks over one; its pauses.
// A line belongs to one thread at a time; the functions are for any.
#pragma once
#include <string>

#include "net/tls.h"

struct Line {
    TlsStream stream;
    int wire = -1; // another handle of its TCP socket, which on the WebSocket route is the bridge's
    int route = 0;
    DWORD calmAt = GetTickCount(); // when what it sends was last confirmed without being repeated

    explicit operator bool() const { return stream.tls; }
    void close();
    void abandon(); // what the system still has to send is not sent: it would arrive after it was given up for lost
    void repeatOften(bool on); // what is not confirmed leaves again after 2 s at most; called each second
};

bool addressGone(int socket);   // this computer no longer has the address that the socket speaks from
bool goesUnheard(int socket);   // what it sends is not confirmed, however often; the other way may still be open
std::string networkAddresses(); // all that it has where a cable or a radio is connected; only good for comparing
long long sleptMs();            // since it was started, in all
