// A whole chat service on the loopback address, in memory: the partner of tests and demonstrations.
// Tests start one in their own process, put people and messages in, steer its answers and read what it heard.
// Every function may be called from any thread; the service has one thread of its own.
#pragma once
#include "net/packet.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace standin {
struct Service;
}

struct StandinOptions {
    int port = 0;       // 0 takes a free one
    int webPort = -1;   // of the WebSocket route; 0 takes a free one, -1 leaves it out
    std::string folder; // keeps the certificate, and in "web" the web route's own if there is one; empty: of now
    bool demo = false;  // lively servers, people and conversations (sign in as DEMO_NAME)
    bool mail = true, gifs = true, screenAcks = false;
    bool udp = true;                               // voice by datagrams is offered
    bool captchas = true;                          // false takes any answer
    std::function<void(const std::string&)> print; // codes, captchas and sign-ins, a line each
};

extern const char* const DEMO_NAME;
extern const char* const DEMO_PASSWORD; // of every account of the demonstration
extern const char* const DEMO_TOKEN;    // a session of DEMO_NAME that is always there

class Standin {
public:
    using Id = long long;

    explicit Standin(const StandinOptions& options = {}); // starts it
    ~Standin();

    void start(); // again, on the same ports, with everything it knew
    void stop();  // closes every connection and refuses new ones

    int port() const;
    int webPort() const;
    std::string address() const;     // "127.0.0.1:47555", for --server
    std::string fingerprint() const; // in the client's form
    std::string certificate() const; // PEM

    // ---- put things in; clients that are signed in see them at once ----
    Id addUser(const std::string& name, const std::string& password = "password", const std::string& display = "");
    Id addServer(const std::string& name,
                 Id owner); // with a default role, the text channel "general" and a voice channel
    Id addChannel(Id gid, const std::string& name, const std::string& type = "text", Id parent = 0);
    Id addRole(Id gid, const std::string& name, Id perms = 0, Id colour = 0);
    void join(Id gid, Id uid);
    void befriend(Id a, Id b);
    Id openDm(Id a, Id b);
    Id say(Id cid, Id uid, const std::string& text, const std::string& files = ""); // the message's id
    std::string addFile(const std::string& name, const std::string& bytes, int w = 0, int h = 0);
    Id publishPlugin(const std::string& name, const std::string& code); // a known name gets a new version
    std::string token(Id uid);                                          // for "resume", and for session.dat
    void offerSecondFactor(Id uid);                                     // "totp_setup" unasked

    // ---- look things up ----
    Id user(const std::string& name) const;
    Id server(const std::string& name) const;
    Id channel(const std::string& name, Id gid = 0) const; // the first of that name
    std::string code(const std::string& email) const;      // the newest that was sent there
    std::string captcha() const;                           // the answer to the newest picture
    std::string authenticator(Id uid) const;               // the code that the person's app shows now

    // ---- what clients said ----
    // A packet "probe" is sent back as it is, after all earlier answers; it is neither heard nor counted.
    struct Heard {
        int client = 0; // 1 for the first connection, 2 for the next
        Pkt packet;
    };
    // The oldest packet of that type that no earlier call has returned; an empty type when none came in time.
    Heard waitFor(const std::string& type, int ms = 30000);
    std::vector<Heard> heard(const std::string& type = "") const; // all so far, whether waited for or not
    void forget();
    int clients() const; // connections now
    bool waitForClients(int count, int ms = 30000);

    // ---- misbehave ----
    void send(const Pkt& packet, int client = 0);             // 0 is every connection
    void sendBytes(const std::string& bytes, int client = 0); // anything, inside the session
    void drop(int client = 0);                                // ends without a good-bye
    void hangUp(int client = 0);                              // in good order, after what was sent
    void dropAfter(long frames); // the connection that gets the last of so many further frames ends then
    // The connection that brings the last of so many further frames ends then, without an answer to it.
    void dropAtRequest(long frames, bool carriedOut);
    bool callOffDrop();                                            // of either kind; true when it was still to come
    void refuse(const std::string& type, const std::string& text); // answers "error"
    void delay(const std::string& type, int ms);
    void ignore(const std::string& type); // never answers
    void behave();                        // ends the three above, `silence` and `deafness`
    // Another service may word things in another way: this is asked what to send in place of each packet. {} ends it.
    void rephrase(std::function<std::vector<Pkt>(const Pkt&)> words);
    void echo(int requests);    // after each of so many it sends the records of what they name
    void silence(bool on);      // sends nothing at all, not even a TLS handshake; it goes out afterwards
    void deafness(bool on);     // reads nothing; what clients say piles up on the way
    void refuseWeb(int status); // the answer to new upgrades of the web route; 0 accepts them
    void messyWeb(bool on);     // new web routes: frames cut and joined anywhere, with pings between
    long pongs() const;         // right answers to those pings
    long framesSent() const;

    // ---- voice by UDP ----
    void spoilUdp(int lossPercent, int jitterMs = 0); // on the way to the clients; 100 blocks both ways
    long udpVoices() const;                           // frames that came this way
    long udpRepeats() const;                          // datagrams whose counter had come before

private:
    std::unique_ptr<standin::Service> s;
};
