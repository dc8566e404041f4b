// A minimal client: sends packets and waits for answers. Called by tests of the stand-in service, on the test's thread;
// every call may block for some seconds.
#pragma once
#include "net/packet.h"
#include "standin.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <openssl/ssl.h>
#include <openssl/x509.h>
#include <sys/socket.h>
#include <unistd.h>

#include <gtest/gtest.h>

// The constructor connects, makes the TLS handshake and sends hello. If connecting fails, open
// stays false and sends do nothing.
class Caller {
public:
    explicit Caller(const Standin& service) : context(SSL_CTX_new(TLS_client_method())), ssl(SSL_new(context)) {
        socket = ::socket(AF_INET, SOCK_STREAM, 0);
        // As a limit on the socket it also bounds the handshake in SSL_connect, not just later
        // reads.
        timeval limit{5, 0};
        setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        address.sin_port = htons(uint16_t(service.port()));
        SSL_set_fd(ssl, socket);
        open = connect(socket, (sockaddr*)&address, sizeof address) == 0 && SSL_connect(ssl) == 1;
        send({"hello", {{{"client", "Quorvel/2.0"}, {"ver", "44"}, {"os", "mac"}}}});
    }
    ~Caller() {
        SSL_free(ssl);
        SSL_CTX_free(context);
        close(socket);
    }

    void send(const Pkt& p) { sendBytes(encode(p)); }
    void sendBytes(const std::string& bytes) {
        // After one failure nothing more is written. Only writes clear this; a connection whose
        // end next() has seen still counts as open.
        open = open && SSL_write(ssl, bytes.data(), int(bytes.size())) == int(bytes.size());
    }

    // Returns the next packet, or one without a type if the connection has ended or nothing came for five seconds.
    Pkt next() {
        std::string head = read(4);
        if (head.size() < 4) return {};
        size_t size = 0;
        // The length comes first, highest byte first: 00 00 01 02 gives 258. Without the cast a
        // byte from 80 hex on could become negative and spoil the sum.
        for (char c : head) size = size << 8 | (unsigned char)c;
        Pkt p;
        EXPECT_TRUE(decode(read(size), p));
        return p;
    }

    // Skips other packets until one of that type comes.
    Pkt expect(const std::string& type) {
        for (;;) {
            Pkt p = next();
            // An empty type means that nothing more will come, so it ends the loop with a failed
            // check.
            if (p.type == type || p.type.empty()) {
                EXPECT_EQ(p.type, type);
                return p;
            }
            if (p.type == "error") ADD_FAILURE() << "waiting for " << type << ": " << p.g("ctx") << ": " << p.g("msg");
        }
    }

    Pkt ask(const Pkt& question, const std::string& answer) {
        send(question);
        return expect(answer);
    }

    std::string fingerprint() {
        X509* cert = SSL_get1_peer_certificate(ssl);
        unsigned char digest[32];
        X509_digest(cert, EVP_sha256(), digest, nullptr);
        X509_free(cert);
        std::string text;
        char pair[4];
        for (unsigned char byte : digest) text += (snprintf(pair, sizeof pair, "%02X:", byte), pair);
        // 32 bytes give 96 characters; the last colon is dropped.
        return text.substr(0, 95);
    }

    bool open = false;

private:
    // Returns exactly size bytes or nothing: SSL_read may deliver less at a time, and a part is
    // discarded if the rest doesn't come.
    std::string read(size_t size) {
        std::string data(size, 0);
        size_t at = 0;
        while (at < size) {
            int got = SSL_read(ssl, data.data() + at, int(size - at));
            if (got <= 0) return {};
            at += size_t(got);
        }
        return data;
    }

    SSL_CTX* context;
    SSL* ssl;
    int socket;
};

inline Pkt pkt(const char* type, const Rec& fields = {}) { return {type, {fields}}; }

// Call it first on a new Caller: it expects the hello_ok that answers the constructor's hello,
// then auth_ok, and returns the ready packet.
inline Pkt signIn(Caller& c, Standin& s, long long uid) {
    c.send(pkt("resume", {{"token", s.token(uid)}}));
    c.expect("hello_ok");
    EXPECT_EQ(c.expect("auth_ok").g("uid"), std::to_string(uid));
    return c.expect("ready");
}
