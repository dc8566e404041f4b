// A line between a client and the stand-in service, on a port of its own, which stalls, dies, forgets its connections
// and comes back as a test says; by TCP and by datagrams. Called by tests of the connection and of whole programs. Its
// functions may be called from any thread.
#pragma once
#include <atomic>
#include <list>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include <poll.h>

class Relay {
public:
    explicit Relay(int target, const std::string& address = "127.0.0.1", int web = -1); // 0.0.0.0 is not for datagrams
    ~Relay();
    Relay(const Relay&) = delete;

    int port = 0;
    int webPort = 0; // leads to the target's port of the web route, when there is one

    void stall(bool on); // nothing passes; what TCP has taken waits
    // As a router that was restarted: nothing passes on the connections of now, and nobody says so.
    void forget(bool on = true);
    void lose(bool on);   // what the clients of now send; TCP sends it again
    void refuse(bool on); // new connections
    void cut();           // ends all of now
    void deafen(bool on); // datagrams are lost
    long accepted() const { return count; }

private:
    struct Way {
        int from, to;
        std::string waiting;
        bool over = false;
    };
    struct Pair {
        int client, service;
        Way up, down;
        bool forgotten = false;
    };
    struct Talker { // one client's datagrams
        std::string address;
        int socket;
    };
    void run();
    void accept(int listener, int target);
    bool move(Way& way, short events);
    void datagrams(const std::vector<pollfd>& ready);

    const std::string address;
    const int target, webTarget;
    int listener = -1, webListener = -1, datagramSocket = -1;
    std::mutex m;
    std::list<Pair> pairs;
    std::vector<Talker> talkers;
    std::atomic<bool> stalled{false}, refusing{false}, deaf{false}, ended{false};
    std::atomic<long> count{0};
    std::thread thread;
};
