// TLS on a socket that never blocks: reads and writes what goes at the moment and says what to wait for.
// Called by the session, its routes and the WebSocket route.
// One thread for each connection; contexts may be shared.
#pragma once
#include <cstddef>
#include <string>

#include <openssl/ssl.h>

SSL_CTX* newTlsContext(int oldestVersion); // checks no certificate: that is the caller's part

struct TlsStream {
    int socket = -1;
    SSL* tls = nullptr;
    // What poll has to report before the next call can get anywhere: POLLIN, POLLOUT, or 0 for nothing.
    short readNeeds = 0, writeNeeds = 0;

    long read(char* to, size_t size);          // bytes; 0: none now; -1: the connection is over
    long write(const char* from, size_t size); // the same; after 0 offer the same bytes again
    long peek(char* to, size_t size);          // as read, which then finds them again; of one record at most
    void polled(short events);                 // what poll reported for the socket

    // For the start of a connection, when there is nothing else to do meanwhile.
    bool open(SSL_CTX* context, int connected, const char* serverName, int ms); // the handshake
    bool await(unsigned long long deadline);                                    // by GetTickCount64
    bool say(std::string text, unsigned long long deadline);                    // all of it
    void close();                                                               // the socket too
};

// Why the last call failed, for people. A silent end has no reason of its own.
std::string tlsError();
