// TLS on a non-blocking socket: reads and writes as much as possible, and tells what to wait for.
// Called by the session and its routes. One thread for each connection; contexts may be shared.
#pragma once
#include <cstddef>
#include <string>

#include <openssl/ssl.h>

SSL_CTX* newTlsContext(int oldestVersion); // checks no certificates: the caller must do it

struct TlsStream {
    int socket = -1;
    SSL* tls = nullptr;
    // What poll must report before the next call can succeed: POLLIN, POLLOUT, or 0 for nothing.
    short readNeeds = 0, writeNeeds = 0;

    long read(char* to, size_t size);          // returns the number of bytes; 0: none now; -1: the connection is over
    long write(const char* from, size_t size); // the same; after 0 pass the same bytes again
    long peek(char* to, size_t size); // like read, but the bytes stay and can be read again; at most one TLS record
    void polled(short events);        // tell it what poll reported for the socket

    // These wait, for the start of a connection.
    bool open(SSL_CTX* context, int connected, const char* serverName, int ms); // the handshake
    bool await(unsigned long long deadline);                 // false if the socket is not ready by this GetTickCount64
    bool say(std::string text, unsigned long long deadline); // sends the whole text
    void close();                                            // also closes the socket
};

// The reason why the last call failed, as text for the user.
std::string tlsError();
