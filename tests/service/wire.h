// One client's socket with its TLS session, directly or through the web route; gives whole frames, takes bytes.
// Called by the service's loop.
// The service's thread only. Nothing here ever blocks.
#pragma once
#include "tls.h"
#include "web.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace standin {

class Wire {
public:
    Wire(int socket, const Identity& identity, const Identity* web); // null: not through the web route
    ~Wire();
    Wire(const Wire&) = delete;

    // Reads what has arrived and appends the bodies of whole frames. False when the connection is over.
    bool read(std::vector<std::string>& bodies);
    void put(std::string_view bytes); // inside the session
    bool flush();                     // sends what the socket takes now; false when the connection is broken
    bool pending() const { return !toSend.empty(); }
    size_t backlog() const { return toSend.size(); }
    void end(); // sends what waits, then closes its side and reads on until the client has closed

    const int socket;
    long pongs() const { return web.pongs; }

    int refuseWeb = 0; // HTTP status for the upgrade
    bool messyWeb = false;

private:
    bool take(std::string_view bytes);
    void collect();
    void mess(std::string_view bytes);

    Tls inner;
    std::unique_ptr<Tls> outer; // of the web route
    Web web;
    std::string plain, toSend;
    bool ending = false;
};

} // namespace standin
