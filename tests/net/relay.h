// Forwards TCP connections and datagrams between clients and the stand-in service. Tests of the connection and of whole
// programs can make it stall, lose data, forget connections and recover. Any thread.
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
    explicit Relay(int target, const std::string& address = "127.0.0.1", int web = -1); // no datagrams at 0.0.0.0
    ~Relay();
    Relay(const Relay&) = delete;

    int port = 0;
    int webPort = 0; // leads to the target's port `web`, if there is one

    void stall(bool on); // forwards nothing; TCP data waits
    // Like a router that was restarted: drops everything on the current connections without closing them.
    void forget(bool on = true);
    void lose(bool on);   // loses what current clients send; TCP sends it again
    void refuse(bool on); // refuses new connections
    void cut();           // closes all current connections
    void deafen(bool on); // loses datagrams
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
    struct Talker { // datagrams of one client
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
