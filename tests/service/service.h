// The service at work: connections, the loop that serves them, and the table of requests.
// Called by the files that answer requests, through requests.h, and standin.cpp, the door for tests.
// Everything is guarded by `m`; the loop's thread holds it while it works, others while they look in.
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
    int no = 0; // 1 for the first connection, 2 for the next
    std::unique_ptr<Wire> wire;
    Id uid = 0; // 0 until signed in
    std::string token;
    std::string captchaId, captcha; // only the newest picture counts
    Id screenBytes = 0;             // of its shared screen, in this connection
    std::string ad;                 // being watched since `adAt`
    Id adAt = 0;
    bool greeted = false, ending = false;
};

struct Request; // requests.h

enum Answer {
    OK,    // "ok" when it went well
    OWN,   // packets of its own
    QUIET, // nothing relied on: not even a refusal is sent
};

struct Route {
    void (*run)(Request&);
    Answer answer;
};
using Routes = std::map<std::string, Route>;

struct Heard {
    int client = 0;
    Pkt packet;
    bool taken = false; // a test has waited for it
};

struct Rule { // how tests change the answer to a type of packet
    int delay = 0;
    bool ignore = false, refuse = false;
    std::string text;
};

struct Service {
    Service();
    ~Service();

    World w;

    // ---- sending; packets go out in the order of the calls ----
    void send(Client& c, const Pkt& p);
    void toAccount(Id uid, const Pkt& p);
    void toServer(Id gid, const std::function<Pkt(Id viewer)>& make); // an empty type sends nothing
    void toChannel(const Channel& c, const Pkt& p);
    void toAll(const std::function<Pkt(Id viewer)>& make);
    // Tell everybody concerned how something looks now.
    void syncAccount(Id uid, bool self = true);
    void syncServer(Id gid);
    Pkt channelFor(const Channel& c, Id viewer);
    void syncChannel(const Channel& c);
    void syncChannels(Id gid);
    void syncMember(Id gid, Id uid);
    void syncVoice(Id uid);
    void remove(Id uid, const Rec& what); // "remove" to one account

    bool online(Id uid) const;
    void end(Client& c); // after what was sent so far
    void later(int ms, std::function<void()> action);
    void say(const std::string& line) const {
        if (print) print(line);
    }
    void log(Id gid, Id actor, const std::string& action, const std::string& target, const std::string& detail,
             std::function<void()> undo = {});

    // ---- life ----
    void start(int port, int webPort);
    void stop();
    void wake();

    Identity identity, webIdentity; // of the web route's outer server
    std::mutex m;
    std::condition_variable changed; // something was heard, or somebody came or went
    std::list<Client> clients;
    Udp udp{*this};
    int port = 0, webPort = 0;
    std::function<void(const std::string&)> print;
    std::function<void(const Message&)> onMessage; // the people of the demonstration listen
    bool mail = true, gifs = true, screenAcks = false, captchas = true;
    std::map<std::string, std::string> mailbox; // newest code sent to an address

    // ---- for tests ----
    bool remember = false;
    std::deque<Heard> heard;
    std::map<std::string, Rule> rules;
    bool silent = false; // nothing is sent, not even by TLS
    bool deaf = false;   // nothing is read
    long framesSent = 0;
    long cutAfter = 0;     // frames left until the connection that gets the last of them is cut
    long cutAtRequest = 0; // the same for frames of the clients
    bool carryOutLast = false;
    std::function<std::vector<Pkt>(const Pkt&)> rephrase;
    int echoes = 0; // so many further requests are followed by the records of what they name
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
    std::multimap<Id, std::function<void()>> timers; // milliseconds of the steady clock
};

inline Pkt packet(const char* type) { return Pkt{type, {}}; }
Pkt packet(const char* type, std::vector<Rec> records);

} // namespace standin
