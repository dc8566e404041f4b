// A whole chat service on the loopback address, in memory, for tests and demonstrations.
// Tests start one in their own process, add people and messages, control its answers and read what it received.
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
    int port = 0;       // 0 picks a free one
    int webPort = -1;   // port of the WebSocket route; 0 picks a free one, -1 means no such route
    std::string folder; // keeps the certificate, and the web route's own in "web" if that exists; empty: a new one
    bool demo = false;  // with servers, people and conversations (sign in as DEMO_NAME)
    bool mail = true, gifs = true, screenAcks = false;
    bool udp = true;                               // offers voice over UDP
    bool captchas = true;                          // false accepts any answer
    std::function<void(const std::string&)> print; // receives codes, captchas and sign-ins, a line each
};

extern const char* const DEMO_NAME;
extern const char* const DEMO_PASSWORD; // the same for every account of the demonstration
extern const char* const DEMO_TOKEN;    // a session of DEMO_NAME that always exists

class Standin {
public:
    using Id = long long;

    explicit Standin(const StandinOptions& options = {}); // starts it
    ~Standin();

    void start(); // starts it again, on the same ports and with the same data
    void stop();  // closes every connection and refuses new ones

    int port() const;
    int webPort() const;
    std::string address() const;     // "127.0.0.1:47555", for --server
    std::string fingerprint() const; // as the client shows it
    std::string certificate() const; // PEM

    // ---- add things; clients that are signed in see them immediately ----
    Id addUser(const std::string& name, const std::string& password = "password", const std::string& display = "");
    Id addServer(const std::string& name,
                 Id owner); // with a default role, the text channel "general" and a voice channel
    Id addChannel(Id gid, const std::string& name, const std::string& type = "text", Id parent = 0);
    Id addRole(Id gid, const std::string& name, Id perms = 0, Id colour = 0);
    void join(Id gid, Id uid);
    void befriend(Id a, Id b);
    Id openDm(Id a, Id b);
    // Returns the message's id. `ts`: when it was written, in ms; 0 for now.
    Id say(Id cid, Id uid, const std::string& text, const std::string& files = "", Id ts = 0);
    std::string addFile(const std::string& name, const std::string& bytes, int w = 0, int h = 0);
    Id publishPlugin(const std::string& name, const std::string& code); // a known name gets a new version
    std::string token(Id uid);                                          // for "resume", and for session.dat
    void offerSecondFactor(Id uid); // sends "totp_setup", which the client has not requested

    // ---- look things up ----
    Id user(const std::string& name) const;
    Id server(const std::string& name) const;
    Id channel(const std::string& name, Id gid = 0) const; // the first one with that name
    std::string code(const std::string& email) const;      // the newest one sent to that address
    std::string captcha() const;                           // the answer to the newest captcha
    std::string authenticator(Id uid) const;               // the code that the user's app shows now

    // ---- what clients sent ----
    // A packet "probe" is sent back unchanged, after all earlier answers; it is neither remembered nor counted.
    struct Heard {
        int client = 0; // 1 for the first connection, 2 for the next one
        Pkt packet;
    };
    // Returns the oldest packet of that type that no earlier call has returned, or one without a type after `ms`.
    Heard waitFor(const std::string& type, int ms = 30000);
    std::vector<Heard> heard(const std::string& type = "") const; // all so far, also those that waitFor has returned
    void forget();
    int clients() const; // number of connections
    bool waitForClients(int count, int ms = 30000);

    // ---- faults ----
    void send(const Pkt& packet, int client = 0);             // 0 is every connection
    void sendBytes(const std::string& bytes, int client = 0); // any bytes, inside the TLS session
    void drop(int client = 0);                                // closes the connection without ending the TLS session
    void hangUp(int client = 0); // closes it in order, after everything that was sent before
    void dropAfter(long frames); // closes the connection on which the last of that many further frames is sent
    // Closes the connection on which the last of that many further frames arrives. That one gets no answer.
    void dropAtRequest(long frames, bool carriedOut);
    bool callOffDrop(); // cancels both; returns true if one was still to come
    void refuse(const std::string& type, const std::string& text); // answers with "error"
    void delay(const std::string& type, int ms);
    void ignore(const std::string& type); // never answers
    void behave();                        // ends refuse, delay, ignore, silence and deafness
    // Imitates services that word their answers differently: `words` returns what to send for each packet. {} ends it.
    void rephrase(std::function<std::vector<Pkt>(const Pkt&)> words);
    void echo(int requests);    // follows each of that many requests with the records that it names
    void silence(bool on);      // sends nothing, not even a TLS handshake; what has waited is sent afterwards
    void deafness(bool on);     // reads nothing: what clients send has to wait
    void refuseWeb(int status); // HTTP status that answers new upgrades of the web route; 0 accepts them
    void messyWeb(bool on);     // for new web routes: splits and joins frames anywhere, with pings between them
    long pongs() const;         // number of right answers to those pings
    long framesSent() const;

    // ---- voice by UDP ----
    void spoilUdp(int lossPercent, int jitterMs = 0); // only towards the clients; 100 blocks both directions
    long udpVoices() const;                           // number of voice datagrams received
    long udpRepeats() const;                          // number of datagrams with a counter that was used before

private:
    std::unique_ptr<standin::Service> s;
};
