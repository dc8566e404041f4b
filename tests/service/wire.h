// One client's socket with its TLS session, direct or through the web route. Returns whole frames, and takes bytes.
// Called by the service's loop, on its thread. Nothing here ever blocks.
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
    Wire(int socket, const Identity& identity, const Identity* web); // web is null for a direct connection
    ~Wire();
    Wire(const Wire&) = delete;

    // Reads what has arrived and appends the bodies of whole frames. Returns false if the connection is over.
    bool read(std::vector<std::string>& bodies);
    void put(std::string_view bytes); // sends it inside the TLS session
    bool flush();                     // sends what the socket accepts now; returns false if the connection is broken
    bool pending() const { return !toSend.empty(); }
    size_t backlog() const { return toSend.size(); }
    void end(); // sends what waits, then closes its direction and reads on until the client has closed, too

    const int socket;
    long pongs() const { return web.pongs; }

    int refuseWeb = 0; // HTTP status that refuses the upgrade; 0 accepts it
    bool messyWeb = false;

private:
    bool take(std::string_view bytes);
    void collect();
    void mess(std::string_view bytes);

    Tls inner;
    std::unique_ptr<Tls> outer; // TLS session of the web route
    Web web;
    std::string plain, toSend;
    bool ending = false;
};

} // namespace standin
