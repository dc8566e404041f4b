// The running service: its connections, the loop that serves them, and the table of requests.
// Called by the files that answer requests, through requests.h, and by standin.cpp, the interface for tests.
// `m` guards everything: every thread holds it while it works here.
#pragma once
#include "udp.h"
#include "wire.h"
#include "world.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <list>
#include <mutex>
#include <thread>

namespace standin {

struct Client {
    int no = 0; // 1 for the first connection, 2 for the next one
    std::unique_ptr<Wire> wire;
    Id uid = 0; // 0 until signed in
    std::string token;
    std::string captchaId, captcha; // only the newest captcha is valid
    Id screenBytes = 0;             // bytes of shared screen received on this connection
    std::string ad;                 // the ad that is being watched since `adAt`
    Id adAt = 0;
    bool greeted = false, ending = false;
};

struct Request; // requests.h

enum Answer {
    OK,    // "ok" if nothing was refused
    OWN,   // the request sends its own packets
    QUIET, // no answer, not even a refusal
};

struct Route {
    void (*run)(Request&);
    Answer answer;
};
using Routes = std::map<std::string, Route>;

struct Heard {
    int client = 0;
    Pkt packet;
    bool taken = false; // waitFor has returned it
};

struct Rule { // how a test has changed the answer to one type of packet
    int delay = 0;
    bool ignore = false, refuse = false;
    std::string text;
};

struct Service {
    Service();
    ~Service();

    World w;

    // ---- sending; packets are sent in the order of the calls ----
    void send(Client& c, const Pkt& p);
    void toAccount(Id uid, const Pkt& p);
    void toServer(Id gid, const std::function<Pkt(Id viewer)>& make); // a packet without a type is not sent
    void toChannel(const Channel& c, const Pkt& p);
    void toAll(const std::function<Pkt(Id viewer)>& make);
    // These send the new record to everybody who may see it.
    void syncAccount(Id uid, bool self = true);
    void syncServer(Id gid);
    Pkt channelFor(const Channel& c, Id viewer);
    void syncChannel(const Channel& c);
    void syncChannels(Id gid);
    void syncMember(Id gid, Id uid);
    void syncVoice(Id uid);
    void remove(Id uid, const Rec& what); // sends "remove" to one account

    bool online(Id uid) const;
    void end(Client& c); // after everything that was sent before
    void later(int ms, std::function<void()> action);
    void say(const std::string& line) const {
        if (print) print(line);
    }
    void log(Id gid, Id actor, const std::string& action, const std::string& target, const std::string& detail,
             std::function<void()> undo = {});

    // ---- starting and stopping ----
    void start(int port, int webPort);
    void stop();
    void wake();

    Identity identity, webIdentity; // webIdentity: of the web route's outer TLS server
    std::mutex m;
    std::condition_variable changed; // notified after each request and each change of `clients`
    std::list<Client> clients;
    Udp udp{*this};
    int port = 0, webPort = 0;
    std::function<void(const std::string&)> print;
    std::function<void(const Message&)> onMessage; // called for each message; the people of the demonstration answer
    bool mail = true, gifs = true, screenAcks = false, captchas = true;
    std::map<std::string, std::string> mailbox; // the newest code sent to each address

    // ---- for tests ----
    bool remember = false;
    std::deque<Heard> heard;
    std::map<std::string, Rule> rules;
    bool silent = false; // nothing is sent, not even by TLS
    bool deaf = false;   // nothing is read
    long framesSent = 0;
    // After this number of further frames, the connection that got the last one is closed. 0: no connection is closed.
    long cutAfter = 0;
    long cutAtRequest = 0;     // the same for frames from clients
    bool carryOutLast = false; // the service still handles the last of these
    std::function<std::vector<Pkt>(const Pkt&)> rephrase;
    int echoes = 0; // number of requests still to be followed by the records that they name
    int refuseWeb = 0;
    bool messyWeb = false;

private:
    void run();
    void welcome(int listener, bool web);
    void serve(Client& c, const std::string& body);
    void answer(Client& c, const Pkt& p);
    void closed(Client& c);

    Routes routes;
    std::thread thread;
    bool stopping = false;
    int listener = -1, webListener = -1, wakeRead = -1, wakeWrite = -1, lastClient = 0;
    std::multimap<Id, std::function<void()>> timers; // by time, in milliseconds of the steady clock
};

inline Pkt packet(const char* type) { return Pkt{type, {}}; }
Pkt packet(const char* type, std::vector<Rec> records);

} // namespace standin
