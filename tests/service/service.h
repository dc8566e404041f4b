// The service at work: connections, the loop that serves them, and the table of requests.
// Comes in here: the files that answer requests (accounts.cpp, messages.cpp, ...) and standin.cpp, the door for tests.
// Everything is guarded by `m`; the loop's thread holds it while it works, others while they look in.
#pragma once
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
    bool ending = false;
};

// What a request throws to be answered by "error"; the text is for the person at the client.
struct Refusal {
    std::string text;
};

struct Service;

struct Request {
    Service& s;
    World& w;
    Client& from;
    const Pkt& p;
    Pkt ok; // the answer of requests that end in "ok"; add keys or a text

    std::string text(const char* key) const { return p.g(key); }
    Id num(const char* key) const { return toNum(p.g(key)); }
    bool flag(const char* key) const { return p.g(key) == "1"; }
    void say(const std::string& text) { ok.s("msg", text); }

    Account& me() const; // refuses when nobody is signed in
    // These refuse when the thing does not exist or is not for the one who asks.
    Server& server(Id needed = 0) const; // of "gid", with these permissions
    Channel& channel(Id needed = 0) const;
    Message& message(Id needed = 0) const;
};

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
    World w;

    // ---- sending; packets go out in the order of the calls ----
    void send(Client& c, const Pkt& p);
    void toAccount(Id uid, const Pkt& p);
    void toServer(Id gid, const std::function<Pkt(Id viewer)>& make); // an empty type sends nothing
    void toChannel(const Channel& c, const Pkt& p);
    void toAll(const std::function<Pkt(Id viewer)>& make);
    // Tell everybody concerned how something looks now.
    void syncAccount(Id uid);
    void syncServer(Id gid);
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

    Identity identity;
    std::mutex m;
    std::condition_variable changed; // something was heard, or somebody came or went
    std::list<Client> clients;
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
    long framesSent = 0;
    long cutAfter = 0; // frames left until the connection that gets the last of them is cut
    int refuseWeb = 0;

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

// One function for each file of requests.
void signInRoutes(Routes& routes);
void accountRoutes(Routes& routes);
void peopleRoutes(Routes& routes);
void serverRoutes(Routes& routes);
void channelRoutes(Routes& routes);
void roleRoutes(Routes& routes);
void moderationRoutes(Routes& routes);
void messageRoutes(Routes& routes);
void fileRoutes(Routes& routes);
void voiceRoutes(Routes& routes);
void gifRoutes(Routes& routes);
void pluginRoutes(Routes& routes);
void extraRoutes(Routes& routes);

void leaveVoice(Service& s, Id uid);             // voice.cpp; also when a connection ends
void signIn(Request& r, Account& a, bool fresh); // signin.cpp: everything a client needs to show its window
bool checkCode(Request& r, Account& a, const std::string& code);  // account.cpp: two-factor, recovery or e-mailed code
Attachment attachmentOf(const File& file);                        // files.cpp
bool runCommand(Request& r, Channel& c, const std::string& text); // plugins.cpp: false when it is no command
std::vector<const Message*> findMessages(World& w, const Channel& asked, Id viewer, const std::string& query,
                                         size_t most,
                                         bool& more); // search.cpp: newest first
std::string sendCode(Service& s, const std::string& address, const std::string& why);
std::string randomText(int length, const char* letters = "abcdefghijkmnpqrstuvwxyz23456789");
void joinServer(Service& s, Id gid, Id uid);               // servers.cpp
void leaveServer(Service& s, Id gid, Id uid);              // servers.cpp
Pkt wholeServer(Service& s, Id gid, Id viewer);            // servers.cpp: the packet "guild"
Id newServer(World& w, Id owner, const std::string& name); // servers.cpp: with a default role and two channels
Channel& newChannel(World& w, Id gid, const std::string& type, const std::string& name, Id parent); // channels.cpp
Channel& openDirect(World& w, Id me, Id them);                                                      // people.cpp
Message& post(Service& s, Message m);                  // messages.cpp: gives it an id and shows it to everybody
std::string gifAddress(size_t number);                 // gifs.cpp
std::string captchaPicture(const std::string& answer); // captcha.cpp: PNG
void fillDemo(Service& s);                             // demo.cpp

inline Pkt packet(const char* type) { return Pkt{type, {}}; }
Pkt packet(const char* type, std::vector<Rec> records);

} // namespace standin
