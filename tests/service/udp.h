// The service's end of voice by UDP, on the port of the TLS route. Written apart from the client's end, to check it.
// Called by the loop with its socket, voice.cpp to give out keys and to forward, tests to spoil the line.
// The service's thread, under its lock.
#pragma once
#include "net/packet.h"
#include "world.h"

#include <netinet/in.h>

#include <random>

namespace standin {

struct Service;
struct Client;

class Udp {
public:
    explicit Udp(Service& s) : s(s) {}

    bool open(int port);
    void close();
    void receive();

    void offer(const Client& c, Pkt& ok);          // "utok" and "ukey"; a session keeps them from call to call
    bool forward(const Client& to, const Pkt& va); // false: that client is not reached this way

    int socket = -1;

    // ---- for tests ----
    bool offered = true;
    int lossPercent = 0, jitterMs = 0; // on the way to the clients
    long voices = 0, repeats = 0;      // datagrams with voice that came; counters that came twice

private:
    struct Peer {
        std::string key, session;
        int client = 0;                          // the connection that was offered it last
        std::set<uint64_t> counters;             // the newest that came
        uint64_t sent = uint64_t(nowMs()) << 16; // the last counter that left
        sockaddr_in address{};
        Id heardAt = 0;
    };
    void take(const std::string& datagram, const sockaddr_in& from);
    void send(const std::string& token, const std::string& plain);

    Service& s;
    std::map<std::string, Peer> peers; // by token
    std::minstd_rand dice;
};

} // namespace standin
