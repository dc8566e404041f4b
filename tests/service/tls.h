// The service's certificate, and TLS over memory: bytes of the peer in, plain text out, without a socket.
// Called by wire.cpp for every connection, service.cpp at the start.
// One thread per object; identities may be shared.
#pragma once
#include <openssl/ssl.h>

#include <memory>
#include <string>
#include <string_view>

namespace standin {

struct Identity {
    std::shared_ptr<SSL_CTX> context;
    std::string fingerprint; // SHA-256 of the certificate, "6D:CD:..."
    std::string pem;         // the certificate itself, for tests that want the system's store to trust it
};

// With a folder the certificate is read from it, or made and written there. Without one it lives as long as the
// process.
Identity loadIdentity(const std::string& folder);
Identity makeIdentity();

class Tls {
public:
    explicit Tls(SSL_CTX* context);

    // Appends what the peer's bytes hold to `plain`. False once the session is over.
    bool take(std::string_view bytes, std::string& plain);
    // Plain text for the peer; waits inside until the handshake is done.
    void put(std::string_view plain);
    void finish(); // says good-bye
    // The bytes to send to the peer, which are then forgotten here.
    std::string out();

private:
    void write();

    std::unique_ptr<SSL, void (*)(SSL*)> ssl;
    std::string waiting;
};

} // namespace standin
