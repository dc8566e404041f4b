// The world outside the process as the connection meets it: the clock, the name service, and servers that misbehave.
// Called by tests of the connection. The functions act on the whole process.
#pragma once
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include <openssl/ssl.h>

// Moves the clock that ticks are counted by, and puts it back at its end. Waits that have begun do not notice.
struct Clock {
    ~Clock();
    void skip(int seconds);
    void sleep(int seconds); // as the computer does: ticks stand still, and another clock tells
};

// While it lives, this computer no longer has the address 127.0.0.1, as far as it tells.
struct LostAddress {
    LostAddress();
    ~LostAddress();
    LostAddress(const LostAddress&) = delete;
};

// SERVICE_HOST leads to this machine, and this name to a name server that does not answer for some seconds.
inline const char* const SLOW_HOST = "slow.example";
inline const char* const UNKNOWN_HOST = "unknown.example"; // known to nobody

// Accepts connections on a port of its own and does with each what the test says, one after another. It ends when the
// client has gone: a test's function must return then. Port 0 takes a free one.
class Server {
public:
    explicit Server(std::function<void(int socket)> serve, int port = 0);
    // Behind a web server's TLS, as far as "GET /app" has been read. The folder keeps its certificate.
    explicit Server(std::function<void(SSL* web)> serve, int port = 0, const std::string& folder = "");
    ~Server();
    Server(const Server&) = delete;
    int port = 0;

private:
    int listener = -1;
    std::thread thread;
};

int deadPort(int port = 0); // a port where attempts to connect get no answer at all
