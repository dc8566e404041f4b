// The service's end of voice over UDP, on the port of the TLS route. Written apart from the client's end, to check it.
// Called by the loop with its socket, by voice.cpp to give out keys and to forward, and by tests to lose datagrams.
// Runs on the service's thread, under its lock.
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

    void offer(const Client& c, Pkt& ok);          // adds "utok" and "ukey"; a session keeps them for all its calls
    bool forward(const Client& to, const Pkt& va); // returns false if that client can't be reached by UDP

    int socket = -1;

    // ---- for tests ----
    bool offered = true;
    int lossPercent = 0, jitterMs = 0; // on the way to the clients
    long voices = 0, repeats = 0;      // datagrams with voice; datagrams with a counter that was used before

private:
    struct Peer {
        std::string key, session;
        int client = 0;                          // the newest connection of the session
        std::set<uint64_t> counters;             // the newest ones received
        uint64_t sent = uint64_t(nowMs()) << 16; // counter of the last datagram sent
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
