// The service's certificate, and TLS in memory: takes the peer's bytes and returns plain text, without a socket.
// Called by wire.cpp for every connection, and by service.cpp at the start.
// Each object belongs to one thread; identities may be shared.
#pragma once
#include <openssl/ssl.h>

#include <memory>
#include <string>
#include <string_view>

namespace standin {

struct Identity {
    std::shared_ptr<SSL_CTX> context;
    std::string fingerprint; // SHA-256 of the certificate, "6D:CD:..."
    std::string pem;         // the certificate itself, for tests that add it to those the system trusts
};

// Reads the certificate from the folder, or creates it there. Without a folder it lives as long as the process.
Identity loadIdentity(const std::string& folder);
Identity makeIdentity();

class Tls {
public:
    explicit Tls(SSL_CTX* context);

    // Decrypts the peer's bytes and appends them to `plain`. Returns false once the session is over.
    bool take(std::string_view bytes, std::string& plain);
    // Encrypts plain text for the peer; keeps it until the handshake is done.
    void put(std::string_view plain);
    void finish(); // tells the peer that the session ends
    // Returns the bytes to send to the peer, and forgets them.
    std::string out();

private:
    void write();

    std::unique_ptr<SSL, void (*)(SSL*)> ssl;
    std::string waiting;
};

} // namespace standin
