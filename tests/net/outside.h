// The outside world for tests of the connection: the clock, the name service, and servers that misbehave. The functions
// affect the whole process.
#pragma once
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include <openssl/ssl.h>

// While this exists, it can move the clock of GetTickCount() forward. Waits that have begun before don't notice.
struct Clock {
    ~Clock();
    void skip(int seconds);
    void sleep(int seconds); // imitates a sleeping computer: only the clock that includes sleep moves on
};

// While this exists, the computer seems to have lost the address 127.0.0.1: no socket can be bound to it.
struct LostAddress {
    LostAddress();
    ~LostAddress();
    LostAddress(const LostAddress&) = delete;
};

// SERVICE_HOST leads to this computer. Looking up SLOW_HOST takes some seconds, and fails.
inline const char* const SLOW_HOST = "slow.example";
inline const char* const UNKNOWN_HOST = "unknown.example"; // does not exist

// Accepts connections on a port of its own and calls the test's function for each, one after another. The function must
// return when the client has closed the connection. Port 0 picks a free one.
class Server {
public:
    explicit Server(std::function<void(int socket)> serve, int port = 0);
    // Behind a web server's TLS; `serve` is called after "GET /app" was read. The folder keeps the certificate.
    explicit Server(std::function<void(SSL* web)> serve, int port = 0, const std::string& folder = "");
    ~Server();
    Server(const Server&) = delete;
    int port = 0;

private:
    int listener = -1;
    std::thread thread;
};

int deadPort(int port = 0); // opens a port that ignores attempts to connect
